#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace Desktop {
class Apps;
}
namespace PlimWords {
enum class Lang;
}

namespace plim_host {

class BrowserWindows;
class CommentWindows;
class GuideWindows;
class MenuWindows;
class OwnerWindows;
class ReviewAlerts;
class SettingsWindow;
class VaultWindows;

/// What the trace of the keyboard needs. It is called on the thread of the windows.
struct FocusServices {
  struct Press {
    double x = 0, y = 0;  ///< in points of the desktop
    double ago = 0;       ///< in seconds
  };
  Desktop::Apps& apps;
  std::function<std::optional<Press>()> lastPress;  ///< by a device; missing when there was none
  std::function<void(const std::string&)> log;
};

/// The host's own windows. They make up a library that is loaded when the first of them is wanted, so that a host
/// without windows neither waits for it nor holds it in memory. They only show and report: the rules stay in the host.
class HostWindows {
 public:
  /// On the program's main thread, once, and before any other thread made a picture: what draws both takes the first
  /// thread that uses it for the one of the windows. There has to be a display. Throws std::runtime_error when the
  /// library cannot be loaded.
  static std::unique_ptr<HostWindows> open();
  virtual ~HostWindows() = default;

  /// Serves the windows until `end`; on the main thread too.
  virtual void run() = 0;
  /// From any thread.
  virtual void end() = 0;

  virtual MenuWindows& menuWindows() = 0;
  virtual CommentWindows& commentWindows() = 0;
  virtual GuideWindows& guideWindows() = 0;
  virtual ReviewAlerts& reviewAlerts() = 0;
  virtual OwnerWindows& ownerWindows() = 0;
  virtual VaultWindows& vaultWindows() = 0;
  virtual SettingsWindow& settingsWindow() = 0;
  /// `lang`: of their texts. Before the first of them opens.
  virtual BrowserWindows& browserWindows(PlimWords::Lang lang) = 0;
  /// From now on the log tells where the keyboard goes. On the main thread; asked again, nothing happens.
  virtual void traceFocus(const FocusServices& services) = 0;
};

}  // namespace plim_host
