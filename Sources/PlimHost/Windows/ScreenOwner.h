#pragma once

#include <sys/types.h>

#include <optional>
#include <string>

#include "Desktop/Geometry.h"

namespace Desktop {
struct App;
struct Window;
class Apps;
class Windows;
}  // namespace Desktop

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Whose window shows at a point of the screen, and whether an agent may act there.
class ScreenOwner {
 public:
  struct Owner {
    pid_t pid = 0;
    std::string name;
    std::string bundleID;  ///< empty when it is no application
    bool operator==(const Owner&) const = default;
  };

  ScreenOwner(Desktop::Windows& windows, Desktop::Apps& apps) : windows_(windows), apps_(apps) {}

  /// The frontmost one there, of those that agents and devices see.
  std::optional<Desktop::Window> window(Desktop::Point point) const;
  std::optional<Owner> at(Desktop::Point point) const;
  /// Throws HandsOff when a prompt that only the person answers shows there, and TargetError when it is a window of
  /// ours.
  void checkHandsOff(Desktop::Point point, const PlimCore::Policy& policy) const;
  /// The same for a window, by its number.
  void checkHandsOff(uint32_t window, const PlimCore::Policy& policy) const;
  /// The same for an application.
  static void checkHandsOff(const Desktop::App& app, const PlimCore::Policy& policy);
  /// The same for the one that an action names.
  void checkHandsOff(const std::string& bundleID, const PlimCore::Policy& policy) const;
  /// Throws TargetError for an application of ours, whether or not it runs.
  void refuseOurApp(const std::string& bundleID) const;
  /// Throws TargetError when another process than `pid` shows there; `id` names the element for the agent.
  void checkUncovered(Desktop::Point point, pid_t pid, const std::string& id) const;

 private:
  Desktop::Windows& windows_;
  Desktop::Apps& apps_;
};

}  // namespace plim_host
