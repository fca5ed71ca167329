#pragma once

#include <functional>
#include <string>

#include "Base/Files/JSONFile.h"
#include "PlimDevice/Reach/RouteNews.h"
#include "System/Loop.h"

// For programs that use this library from outside: none here does.
namespace PlimLink {

/// This machine's way into its networks in one line: "satisfied [eth0,wlan0] via [192.168.0.1]".
std::string networkPath();

/// Tells each new way, from a thread of its own, until it ends.
class NetworkWatch {
 public:
  explicit NetworkWatch(std::function<void(const std::string&)> onChange);

 private:
  void look();

  const std::function<void(const std::string&)> onChange_;
  const System::RouteNews news_;
  Base::LastSeen<std::string> seen_;
  System::Loop loop_{"network"};  // ends first
};

/// Whether the program may serve devices on its networks: nothing but a missing network forbids it here.
bool mayUseLocalNetwork();

}  // namespace PlimLink
