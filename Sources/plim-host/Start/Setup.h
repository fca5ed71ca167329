#pragma once

#include <deque>

#include "Base/Threads/Monitor.h"
#include "plim-host/Start/PairCommand.h"
#include "plim-host/Start/SetupPages.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

struct HostDesktop;

/// Leads a person through what a new machine needs: the host at login, and a phone. It looks at files and the desktop
/// alone, so it works beside a running host and without one.
class Setup {
 public:
  /// References outlive this.
  struct Services {
    const PlimCore::Policy& policy;
    HostDesktop& desktop;
    GuideWindows& windows;
    PlimWords::Lang lang;
    std::function<void()> closed = [] {};  ///< the person closed the window
    bool mayMove = false;                  ///< this program ends with the window, and can be opened elsewhere then
  };
  explicit Setup(Services services) : services_(std::move(services)) {}

  /// Shows the window, or brings the open one to the front. On a new machine it does at once what nobody has to decide.
  void open();

 private:
  void run();
  void begin();
  void press(SetupStep step, bool also);
  void moveToItsPlace();
  void pressDoor(bool also);
  void turnOnDoor();
  void toggleService();
  void takeOver();
  void restartService();
  void pair();
  void look();
  void close();

  const Services services_;
  Base::Monitor monitor_;
  bool isOpen_ GUARDED_BY(monitor_) = false;
  std::deque<std::pair<SetupStep, bool>> pressed_ GUARDED_BY(monitor_);  // oldest first
  SetupState state_;                                                     // the task's, as the next two
  std::optional<SetupPage> shown_;
  PairingWindow pairing_;
  Base::Task task_;  // while the window is open
};

/// The sub-command "open [ADDRESS]", and what the application does when the person opens it: the host that runs gets
/// the address, or shows the set-up window; without one that window stands alone until it is closed. Gives the exit
/// status.
int openApplication(const std::vector<std::string>& arguments);

}  // namespace plim_host
