#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Admission/YesBook.h"
#include "PlimMCP/Approval/ApprovalQueue.h"
#include "PlimMCP/Approval/PhoneCard.h"

namespace PlimCore {
struct ToolPolicy;
class SecretFilter;
}  // namespace PlimCore

namespace PlimMCP {

struct SignInCard;

/// Puts cards into the approval queue as well, so that the person can answer there, in the language that it names. Any
/// thread may call.
class CardMirror {
 public:
  using Log = std::function<void(const std::string&)>;

  /// How a card ended.
  enum class End {
    tappedYes,  ///< on a device
    tappedNo,
    yesThere,  ///< the queue answered first
    noThere,
    closedThere,  ///< the queue took the ask away without an answer
    lateYes,      ///< the queue said yes when the card could take no answer any more
    timedOut,
    withdrawn  ///< by whoever asked
  };

  /// All but the log outlive the mirror. Texts pass the filter before they go to the queue.
  CardMirror(ApprovalQueue& queue, const PlimCore::SecretFilter& filter, const PlimCore::ToolPolicy& policy,
             const Base::Clock& clock, Log log);

  /// The ask for a step, of which `text` is what its card says; missing when it is too long. `late`: a yes is still
  /// good after the card has ended.
  std::optional<QueuedAsk> ask(const PlimCore::Action& action, const PlimWords::Phrase& text, bool late) const;
  /// The ask for a card that moves a secret.
  std::optional<QueuedAsk> handoffAsk(const SignInCard& card, double lives) const;

  /// Takes up the ask that was left open for the same step, or makes a new one.
  std::optional<QueuedPost> open(const QueuedAsk& ask, const PlimCore::StepQuestion& step, bool reuse);
  /// Makes a new ask in any case. Missing when the queue did not take it.
  std::optional<QueuedTicket> post(const QueuedAsk& ask, const std::optional<PlimCore::AgentSession>& session);
  /// Reads the verdict until there is one or the card has `ended`. `deliver` hands a yes or no to the card and tells
  /// whether the card took it.
  std::optional<End> watch(const QueuedTicket& ticket, std::stop_token ended, const std::function<bool(bool)>& deliver);
  /// The card has ended. With `late`, an ask without an answer stays open for the same step.
  void settle(const QueuedTicket& ticket, const PlimCore::StepQuestion& step, End end, bool late, bool returned);
  /// Withdraws an ask that the queue did not answer itself. Returns at once.
  void close(const QueuedTicket& ticket, End end, bool returned);

  /// Tells the person that a card can only be answered on their own devices. `step` stands before what it says.
  std::optional<PersonTicket> say(const PlimWords::Phrase& onlyHere, const std::string& step = {});
  /// Puts the choice among the card's buttons to the person.
  std::optional<PersonTicket> choose(const PhoneCard& card);
  /// Reads the choice until there is one or the card has `ended`, and delivers the index of its button.
  void watchChoice(const PersonTicket& ticket, std::stop_token ended, const std::function<void(int64_t)>& deliver);
  std::vector<PersonOption> options(const PhoneCard& card) const;

  /// The card behind a notice or choice has ended.
  void finish(const PersonTicket& ticket);

 private:
  /// An ask that outlived its card.
  struct Left {
    PlimCore::StepQuestion step;
    QueuedTicket ticket;
    double until = 0;
  };
  std::string text(const PlimWords::Phrase& phrase) const;
  /// A text of a card as the person reads it there.
  std::string shown(const std::string& text) const;
  std::optional<QueuedTicket> takeLeft(const PlimCore::StepQuestion& step);

  ApprovalQueue& queue_;
  const PlimCore::SecretFilter& filter_;
  const PlimCore::ToolPolicy& policy_;
  const Base::Clock& clock_;
  const Log log_;
  Base::Monitor monitor_;
  std::vector<Left> left_ GUARDED_BY(monitor_);  // oldest first
  Base::Tasks closing_;                          // ends first
};

}  // namespace PlimMCP
