#pragma once

#include <sys/types.h>

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "Desktop/Geometry.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Session/Interfaces.h"

namespace Desktop {
class Apps;
class Input;
}  // namespace Desktop

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Keeps the keyboard with the person. A program takes it when it brings up a window. Where an agent has a hand in that
/// while the person writes in another window, theirs is active again at once, however late the new one comes. Any
/// thread.
class KeyboardWatch {
 public:
  /// All of it outlives the watch.
  struct Services {
    const PlimCore::Policy& policy;
    Desktop::Windows& windows;
    Desktop::Apps& apps;
    Desktop::Input& input;
  };

  explicit KeyboardWatch(Services services);

  /// At that time of the monotonic clock. Returns at once.
  void personDid(PlimCore::HandUse what, double at);
  /// While the person writes.
  void pointerIs(Desktop::Point at);
  /// An agent is about to act in the application with that id, or to start it.
  void agentComes(const std::string& app);
  /// A shell command of an agent starts, which may ask a program that runs already for a window.
  void commandStarts();

  /// When the person last did something in the window.
  double touched(uint32_t window) const;
  /// Whether a window of the application took the keyboard from the person, who has been at work ever since. What an
  /// agent does there behind them may take it again.
  bool hasTaken(const std::string& app) const;
  /// Whether that is the window in which the person worked last.
  bool isPersons(uint32_t window) const;
  /// After a step that took the keyboard for a moment: the window that had it before has it again, if it is theirs.
  void giveBack(uint32_t before);

 private:
  void activeIs(uint32_t window);
  void decide(uint32_t from, uint32_t by, PlimCore::HandUse last);
  bool isTaken(uint32_t from, uint32_t by, PlimCore::HandUse last);
  std::optional<std::string> agentsApp(pid_t pid) const;
  bool hasMovedInto(const Desktop::Rectangle& frame) const;
  void restore(uint32_t window);

  const Services services_;
  const Base::Clock& clock_ = Base::monotonicClock();
  mutable Base::Monitor monitor_;
  uint32_t active_ GUARDED_BY(monitor_) = 0;
  double came_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;  ///< when that got the keyboard
  bool isUnasked_ GUARDED_BY(monitor_) = false;                     ///< the person did nothing that could bring it up
  bool isDeciding_ GUARDED_BY(monitor_) = false;                    ///< whether it keeps the keyboard
  uint32_t home_ GUARDED_BY(monitor_) = 0;                          ///< where the person worked last
  std::map<uint32_t, double> touched_ GUARDED_BY(monitor_);         ///< by window
  PlimCore::HandUse last_ GUARDED_BY(monitor_) = PlimCore::HandUse::picks;
  double lastAt_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;
  double lastPick_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;
  double workSince_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;  ///< without a pause
  std::optional<Desktop::Point> pointer_ GUARDED_BY(monitor_);           ///< when the person last wrote
  std::map<std::string, double> agents_ GUARDED_BY(monitor_);            ///< when one last came to an application
  double command_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;
  std::map<std::string, double> taken_ GUARDED_BY(monitor_);  ///< when an application last took the keyboard
  Base::Tasks deciding_{"plim.keyboard"};
  std::unique_ptr<Desktop::Windows::Watch> watch_;  // ends first
};

}  // namespace plim_host
