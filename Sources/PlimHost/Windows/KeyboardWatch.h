#pragma once

#include <sys/types.h>

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "Desktop/Geometry.h"
#include "Desktop/Input/PersonInput.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Session/Interfaces.h"

namespace Desktop {
struct App;
class Apps;
class Input;
}  // namespace Desktop

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Keeps the keyboard with the person. A program takes it when it brings up a window. Where an agent has a hand in that
/// while the person writes in another window, theirs is active again at once, however late the new one comes. Where the
/// person rests, the agent's window stays in front, and their next key brings theirs back and goes in there: until they
/// go to the new one themselves, nothing that they write lands in it. Any thread.
class KeyboardWatch {
 public:
  /// All of it outlives the watch.
  struct Services {
    const PlimCore::Policy& policy;
    Desktop::Windows& windows;
    Desktop::Apps& apps;
    Desktop::Input& input;
    /// Whether a command of an agent was under way within those last seconds.
    std::function<bool(double seconds)> hasCommandRun = [](double) { return false; };
  };

  explicit KeyboardWatch(Services services);

  /// At that time of the monotonic clock. Returns at once.
  void personDid(PlimCore::HandUse what, double at);
  /// What they press on this machine. Tell this first.
  void presses(const Desktop::PersonInput::Touch& touch);
  /// Before this program sends keys for the person, who works from elsewhere: where an agent's window has the keyboard
  /// that they have not gone to, their own has it again when this returns.
  void comeHome();
  /// Before it sends what they do in that window, which they see: it is in front when this returns, and theirs. False
  /// where it does not come.
  bool goTo(uint32_t window);

  /// An agent is about to act in the application with that id, or to start it.
  void agentComes(const std::string& app);
  /// An agent is about to bring that window up: what the person writes on stays in theirs from the first letter.
  void comesUp(uint32_t window);
  /// The same for the first window of a program.
  void comesUp(const Desktop::App& app);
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
  /// Before a step in an application behind: what it brings up comes below the person's window, also where the manager
  /// puts it above without the keyboard. Returns at once.
  void keepUncovered();

 private:
  /// A window that has the keyboard instead of the one where the person worked last.
  struct Change {
    uint32_t window, home;
    std::string app = {};  ///< of an agent
    uint32_t before = 0;   ///< its window that had the keyboard until then
    bool unasked = false;  ///< whatever the person pressed, it was not for this
  };

  void activeIs(uint32_t window);
  bool isRaised(uint32_t window) const;
  bool isElsewhere(uint32_t window) const;
  bool leaveClosed();
  bool isJustStarted(uint32_t window);
  bool isOfAgentsStep(uint32_t window) const;
  std::optional<Change> changeTo(uint32_t window, double now, bool unasked, std::optional<PlimCore::HandUse>& last);
  void decide(Change change, std::optional<PlimCore::HandUse> last);
  void keepOut(Change change, double since);
  bool hasClosed(const Change& change) const;
  bool isSameAgents(const Change& change) const;
  bool isAgents(Change& change, std::optional<PlimCore::HandUse> last) const;
  void settle(const Change& kept, PlimCore::HandUse what);
  bool isDecided() const;
  bool bringBack(const Change& change);
  void agentActs();
  bool hasAgents() const;
  void guardKeys();
  void worksAt(double at) HOLDING(monitor_);
  void goesTo(uint32_t window) HOLDING(monitor_);
  bool isStartedByPerson(double since) const;
  bool isOpenedByPerson(uint32_t window) const;
  bool isAskedForByPerson(uint32_t window) const;
  std::optional<std::string> agentsApp(const Desktop::Window& its, std::optional<PlimCore::HandUse> last) const;
  uint32_t underPointer() const;
  bool hasMovedInto(const Desktop::Rectangle& frame) const;
  bool restore(uint32_t window);

  const Services services_;
  const Base::Clock& clock_ = Base::monotonicClock();
  mutable Base::Monitor monitor_;
  uint32_t raised_ GUARDED_BY(monitor_) = 0;  ///< for an agent, as `comesUp` was told
  uint32_t active_ GUARDED_BY(monitor_) = 0;
  bool isDeciding_ GUARDED_BY(monitor_) = false;             ///< whether that keeps the keyboard
  std::optional<Change> kept_ GUARDED_BY(monitor_);          ///< the person's keys stay out of the active window
  Change left_ GUARDED_BY(monitor_) = {0, 0};                ///< the last such, while no window is active
  uint32_t home_ GUARDED_BY(monitor_) = 0;                   ///< where the person worked last
  std::map<uint32_t, double> touched_ GUARDED_BY(monitor_);  ///< by window
  PlimCore::HandUse last_ GUARDED_BY(monitor_) = PlimCore::HandUse::picks;
  std::optional<uint32_t> picked_ GUARDED_BY(monitor_);  ///< what lies where they press now; 0 for a key
  bool hasClicked_ GUARDED_BY(monitor_) = false;         ///< their last press was one of the mouse
  pid_t started_ GUARDED_BY(monitor_) = 0;  ///< the last program of an agent that came up just after its start
  double lastAt_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;
  double lastMove_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;
  double lastStart_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;  ///< of what may bring up a window
  double workSince_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;  ///< without a pause
  std::optional<Desktop::Point> pointer_ GUARDED_BY(monitor_);           ///< when the person last wrote
  std::map<std::string, double> agents_ GUARDED_BY(monitor_);            ///< when one last came to an application
  double command_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;
  double lastAgent_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;  ///< when one last came to any, or to the shell
  double uncoveredUntil_ GUARDED_BY(monitor_) = PlimCore::AppWindows::never;
  std::map<std::string, double> taken_ GUARDED_BY(monitor_);  ///< when an application last took the keyboard
  Base::Monitor guarding_;                                    ///< before the other one
  Base::Tasks deciding_{"plim.keyboard"};
  std::unique_ptr<Desktop::Windows::Watch> watch_;  // ends first
};

}  // namespace plim_host
