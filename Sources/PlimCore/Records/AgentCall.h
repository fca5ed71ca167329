#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Threads/Bound.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Actions/Actor.h"

namespace PlimCore {

/// One detour inside a call: a wait, a window brought to the front, a nested call.
struct CallStep {
  std::string what;
  std::string how;
  std::optional<std::string> detail;
  std::optional<int64_t> ms;

  bool operator==(const CallStep&) const = default;

  static constexpr std::string_view waited = "waited";
  static constexpr std::string_view pixels = "pixels";
};
BASE_JSON(CallStep);

/// The steps of the running call. Beyond `most` they are only counted, in one last step "more".
class CallSteps {
 public:
  explicit CallSteps(size_t most) : most_(most) {}

  std::vector<CallStep> all() const;
  void add(CallStep step);

  /// Adds to the steps of the running call; nothing outside of a call.
  static void note(CallStep step);
  static const Base::Bound<std::shared_ptr<CallSteps>> current;

 private:
  const size_t most_;
  mutable Base::Monitor monitor_;
  std::vector<CallStep> list_ GUARDED_BY(monitor_);
};

/// The time left to the running call, which long waits never pass.
namespace CallBudget {
using Left = std::function<double()>;
Left of(double seconds, const Base::Clock& clock);
extern const Base::Bound<Left> left;
/// The seconds, or what is left of the call when that is less; never below 0.
double cap(double seconds);
}  // namespace CallBudget

/// Whoever waits for the answer to the running call.
namespace CallClient {
/// Stops when its connection is lost. The call may go on all the same, and nobody reads its answer then.
extern const Base::Bound<std::stop_token> gone;
bool isGone();
}  // namespace CallClient

/// What one outermost tool call leaves behind.
struct AgentCall {
  double at = 0;  ///< since 1970
  AgentDoor door = AgentDoor::local;
  std::optional<std::string> client;
  std::optional<std::string> credential;
  std::optional<std::string> identity;  ///< which agent it was: see Actor
  std::optional<std::string> agent;
  std::optional<std::string> conv;
  std::optional<std::string> way;
  std::string tool;
  std::string code;
  std::optional<std::string> reason;
  std::optional<std::string> about;
  std::optional<std::string> head;
  std::optional<std::string> summary;
  std::optional<std::string> app;
  std::optional<std::string> site;
  int64_t ms = 0;
  int64_t bytes = 0;
  int64_t images = 0;
  std::vector<CallStep> steps;

  /// Not done yet, although nothing went wrong.
  bool waiting() const;
  bool failed() const;

  static constexpr std::string_view withPersonCode = "with_person";

  /// One line of at most n characters; missing when nothing is left.
  static std::optional<std::string> shortText(const std::optional<std::string>& text, size_t n);
  /// The application that a call was aimed at: a tab of the agent browser counts as the browser.
  static std::optional<std::string> appOf(const std::optional<std::string>& text);
  /// The host of an address, in lower case.
  static std::optional<std::string> siteOf(const std::optional<std::string>& text);
  /// The newest `most` of those from the last `days`, oldest first.
  static std::vector<AgentCall> kept(std::vector<AgentCall> calls, double now, double days, size_t most);

  bool operator==(const AgentCall&) const = default;
};
BASE_JSON(AgentCall);

}  // namespace PlimCore
