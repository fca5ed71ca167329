#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "System/Processes/Child.h"
#include "System/QRCode.h"

namespace plim_host {

/// "pair": shows a code in a window until a phone has read it, it has run out, or the window is closed. The running
/// host finds the offer in its file. Gives the exit status.
int pairDevice(const std::vector<std::string>& arguments);

/// The flags of the host that runs now: a phone must find it under the same key and port. Their paths may begin in its
/// folder, which becomes this process's own. Empty when none runs.
std::vector<std::string> flagsOfHost();

/// The same window, opened by this program in a process of its own. It may outlive this.
class PairingWindow {
 public:
  /// For the host that runs, or without one for that with these flags. One that is still open gives way. Throws
  /// System::ProcessError.
  void open(const std::vector<std::string>& hostFlags);

 private:
  std::unique_ptr<System::Child> shown_;
};

/// What the window shows, and whom it asks.
struct PairingShown {
  System::QRCode code;
  std::string title, heading, note, codeName, waiting;
  std::function<double()> left;  ///< seconds until it runs out
  std::function<std::string(int64_t seconds)> leftText;
  std::function<std::optional<std::string>()> end;  ///< what the person reads once it is over
  double look;                                      ///< seconds between two questions
  double endShown;                                  ///< seconds until the window closes then
};

}  // namespace plim_host
