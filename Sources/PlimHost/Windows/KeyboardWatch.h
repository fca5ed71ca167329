#pragma once

#include <sys/types.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Desktop/Geometry.h"
#include "Desktop/Input/PersonInput.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimHost/Windows/Whose.h"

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
    PlimCore::Activity& activity;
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
  /// A shell command of an agent, which may ask a program that runs already for a window.
  struct Command {
    std::string startupID;             ///< for its environment: what it asks for tells so by this
    std::shared_ptr<const void> runs;  ///< as long as this lives
  };
  Command commandStarts();

  /// When the person last did something in the window.
  double touched(uint32_t window) const;
  /// Whether the person was the last to do something in the windows of that process.
  bool isPersonsTurn(pid_t pid) const;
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
  };

  void activeIs(uint32_t window);
  bool isRaised(uint32_t window) const;
  bool isElsewhere(uint32_t window) const;
  bool isClosed(uint32_t window) const;
  bool leaveClosed();
  std::optional<Change> changeTo(uint32_t window, double now, WindowFacts& facts);
  bool decide(Change change, WindowFacts facts, double since);
  bool hasClosed(const Change& change) const;
  void settle(const Change& kept, PlimCore::HandUse what);
  bool isDecided() const;
  void keepHome(const Change& change);
  bool bringBack(const Change& change);
  void follow();
  bool hasAgents() const;
  void guardKeys();

  void does(PlimCore::Deed what, double at);
  double lastPress() const;
  double lastStart() const;
  PlimCore::HandUse lastUse() const;
  bool isAtWork(double now) const;
  void goesTo(uint32_t window) HOLDING(monitor_);

  WindowFacts factsOf(Change& change, WindowFacts facts);
  WindowFacts::Asked askedFor(uint32_t window) const;
  bool isCalled(const Desktop::Window& theirs, const Desktop::Window& its);
  bool isJustStarted(const Desktop::Window& its);
  bool isOfAgentsStep(const Desktop::Window& theirs, const Desktop::Window& its) const;
  std::optional<std::string> workedIn(pid_t pid) const;
  bool isOnly(const Desktop::Window& its) const;
  bool isOpenedByPerson(const Desktop::Window& its) const;
  Desktop::Window underPointer() const;
  std::optional<Desktop::Window> lastClicked() const;
  bool hasMovedInto(const Desktop::Rectangle& frame) const;
  bool returnTo(uint32_t home);
  bool restore(uint32_t window);

  const Services services_;
  PlimCore::Activity& activity_ = services_.activity;
  mutable Base::Monitor monitor_;
  bool hasAgents_ GUARDED_BY(monitor_) = false;  ///< one has done something
  uint32_t raised_ GUARDED_BY(monitor_) = 0;     ///< for an agent, as `comesUp` was told
  uint32_t active_ GUARDED_BY(monitor_) = 0;
  bool isDeciding_ GUARDED_BY(monitor_) = false;                 ///< whether that keeps the keyboard
  std::optional<Change> kept_ GUARDED_BY(monitor_);              ///< the person's keys stay out of the active window
  Change left_ GUARDED_BY(monitor_) = {0, 0};                    ///< the last such, while no window is active
  uint32_t home_ GUARDED_BY(monitor_) = 0;                       ///< where the person worked last
  std::optional<Desktop::Window> clicked_ GUARDED_BY(monitor_);  ///< by their last press; missing for a key
  bool hasPressed_ GUARDED_BY(monitor_) = false;                 ///< and it is not told yet what that does
  pid_t started_ GUARDED_BY(monitor_) = 0;  ///< the last program of an agent that came up just after its start
  std::optional<Desktop::Point> pointer_ GUARDED_BY(monitor_);  ///< when the person last wrote
  double uncoveredUntil_ GUARDED_BY(monitor_) = PlimCore::Activity::never;
  Base::Monitor guarding_;  ///< before the other one
  Base::Tasks deciding_{"plim.keyboard"};
  std::unique_ptr<Desktop::Windows::Watch> watch_;  // ends first
};

}  // namespace plim_host
