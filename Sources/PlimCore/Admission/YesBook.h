#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Secrets/SecretUse.h"
#include "PlimCore/Shared/SignInPlace.h"

namespace Base {
class Clock;
}

namespace PlimCore {

struct CorePolicy;

/// What the person is asked about an agent's step. The same question finds the same card, and the same answer.
struct StepQuestion {
  Action action;
  Actor by;                              ///< compared without its conversation
  std::optional<SignInPlace> at = {};    ///< where it happens
  std::vector<VaultLeave> leaving = {};  ///< vault values that it would send out
  std::string file = {};                 ///< the digest of a file that it would
  bool fileHides = false;                ///< and whether agents are not to read all of that

  bool operator==(const StepQuestion& other) const;
};

/// The one book of what the person approved and no call has used yet: a yes that came after the call which asked had
/// left, one whose action could not run, and what was allowed beforehand. Each is good for one call. Any thread may use
/// it.
class YesBook {
 public:
  /// A yes, for as long as it can be used.
  struct Yes {
    StepQuestion to;
    double until = 0;                  ///< on the clock
    std::optional<int64_t> card = {};  ///< that it was given on, when no call waited there any more
    bool anywhere = false;             ///< wherever the action goes
  };
  using Log = std::function<void(const std::string&)>;

  /// The clock and the settings outlive the book; `log` returns at once.
  YesBook(const Base::Clock& clock, const CorePolicy& policy, Log log = {})
      : clock_(clock), policy_(policy), log_(std::move(log)) {}

  /// The person has just said yes, on that card.
  void keep(StepQuestion question, int64_t card, bool anywhere = false);
  /// Puts back what was taken and not used.
  void giveBack(Yes yes);
  /// Uses up the yes to that question, if there is one.
  std::optional<Yes> take(const StepQuestion& question);
  /// All of it is asked again.
  void clear();

 private:
  const Base::Clock& clock_;
  const CorePolicy& policy_;
  const Log log_;
  Base::Monitor monitor_;
  std::vector<Yes> all_ GUARDED_BY(monitor_);  // oldest first
};

}  // namespace PlimCore
