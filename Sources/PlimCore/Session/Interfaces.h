#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Time/Clock.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Actions/Admission.h"
#include "PlimCore/Session/Activity.h"
#include "PlimCore/Shared/Errors.h"

/// What the session core is given: it decides and orders an agent's work, and touches nothing outside itself.
namespace PlimCore {

struct ShellOutput;
class ShellJob;
struct SignInPlace;
struct StepQuestion;
struct KeyMeaning;

using TimeSource = Base::Clock;
using WallClock = Base::WallClock;
using Environment = std::map<std::string, std::string>;

/// One of the person's.
using HandUse = Deed;

/// The windows of an application, with when the person last did something in each. A dialog counts as the window that
/// it belongs to.
struct AppWindows {
  static constexpr double never = Activity::never;

  std::optional<uint32_t> keyboard = {};  ///< into which keys for it go; missing where that is not known
  std::map<uint32_t, double> all = {};

  double touched(uint32_t window) const;
  /// In any of them.
  double lastTouched() const;
};

/// Where actions land. What only looks, `conceal` and `endCommands` never throw, unless they say so.
class InputSink {
 public:
  virtual ~InputSink() = default;
  virtual void perform(const Action& action) = 0;
  /// In the named application, or in the named tab of the agent browser.
  virtual void perform(const Action& action, const std::string& inApp);
  /// Runs a shell command to its end.
  virtual ShellOutput shell(const std::string& command, const Environment& environment);
  /// Starts one. It runs on when nobody keeps the job.
  virtual std::shared_ptr<ShellJob> startShell(const std::string& command, const Environment& environment);
  /// Through accessibility alone, without taking the pointer or the keyboard from the person.
  virtual void performQuietly(const Action& action, const std::optional<std::string>& inApp);
  /// The process of the terminal in which the action's input would land, where it runs as commands; 0 when that is not
  /// known. Missing for input that goes elsewhere. Throws where that cannot be told, as of a program that hangs.
  virtual std::optional<int64_t> terminalOf(const Action& action, const std::optional<std::string>& inApp);
  /// The command that the action would start by opening a program that an agent may have put there; missing for all
  /// else.
  virtual std::optional<std::string> startedBy(const Action& action);
  /// Puts an agent's text on the clipboard, where agents read it as it was written.
  virtual void copy(const std::string& text, const std::string& written);
  /// Whether the action could paste what agents are not to read. `meaning`: of the key that it presses, or of the item
  /// of a menu that it chooses.
  virtual bool pastesHidden(const Action& action, const KeyMeaning& meaning);
  /// Whether the field into which the action writes is a password field, which never shows what it holds.
  virtual bool showsNothing(const Action& action, const std::optional<std::string>& inApp);
  /// From now on nothing reads what the field holds into which the action writes.
  virtual void conceal(const Action& action, const std::optional<std::string>& inApp);
  /// To be called before an agent's step, which lasts as long as what this gives: a text in which the step leaves a
  /// hidden value no longer whole is concealed then, and `StepResult::opened` noted. Null when there is nothing to see
  /// to.
  virtual std::shared_ptr<const void> watchTexts(const Action& action, const std::optional<std::string>& inApp,
                                                 const KeyMeaning& meaning);
  /// Begins to end all commands, with all that they started.
  virtual void endCommands() {}
  virtual AppWindows windowsOf(const std::string& app);
  /// The window of the element or point at which the action aims, one of `windowsOf`; missing where that is not known.
  virtual std::optional<uint32_t> windowOf(const Action& action);
  /// The person did something at that time of the session core's clock.
  virtual void personDid(HandUse what, double at);
  /// An agent is about to act in the application, which may take the keyboard for it, then or later.
  virtual void agentComes(const std::string& app);
  /// Where values that the action enters would land.
  virtual std::optional<SignInPlace> place(const Action& action, const std::optional<std::string>& inApp);
};

class ActionLog {
 public:
  virtual ~ActionLog() = default;
  /// Called once for every action that was decided. `at` is a time of the session core's clock.
  virtual void record(const Action& action, const Actor& by, const std::optional<std::string>& summary,
                      const Admission& outcome, const std::optional<std::string>& failure, double at) = 0;
};

enum class Confirmation { yes, no, stillAsking };

/// The person cannot be asked now; `what()` tells the agent why, and what would change that. Nothing was done.
struct CannotAsk : AgentError {
  using AgentError::AgentError;
};

/// Asks the person.
class Confirmer {
 public:
  virtual ~Confirmer() = default;
  /// `summary` is the agent's account of the action. Throws CannotAsk.
  virtual Confirmation confirm(const StepQuestion& question, const std::optional<std::string>& summary) = 0;
};

/// One action that the person performed through the session core.
struct HumanTouch {
  std::string action;      ///< its name
  int64_t waitedMs = 0;    ///< until its turn came
  int64_t ms = 0;          ///< that it took
  int64_t agentsBusy = 0;  ///< lanes in which agents worked when its turn came
  bool ok = false;         ///< it ended without an error

  bool operator==(const HumanTouch&) const = default;
};

/// Stored times that may have been taken on the host's monotonic clock.
namespace WallRepair {
constexpr double plausible = 1.6e9;  ///< no stored wall-clock time is earlier
std::optional<double> since1970(double time, double hostNow, double wallNow);
}  // namespace WallRepair

}  // namespace PlimCore
