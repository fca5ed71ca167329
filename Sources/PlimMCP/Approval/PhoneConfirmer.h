#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Admission/YesBook.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimMCP/Approval/CardDesk.h"
#include "PlimMCP/Approval/CardMirror.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/Approval/PersonDesk.h"

namespace PlimMCP {

/// Puts the steps of agents, the choices of tools and the host's own questions to the person. The first answer to a
/// card counts; later ones and those to cards of earlier runs are refused. Any thread may call.
///
/// A call of an agent never waits for long: when its time is up the card stays open, and the same call made again finds
/// it, or the answer that came in between. So it does after a lost connection, and for a minute after the agent's
/// client took the call back. An answer is used once.
class PhoneConfirmer : public PlimCore::Confirmer, public PersonDesk {
 public:
  using Card = PhoneCard;

  /// References and pointers outlive the confirmer. The functions return at once and call nothing of the confirmer.
  struct Services {
    const PlimCore::ToolPolicy& policy;
    const Base::Clock& clock;
    const PlimCore::SecretFilter& filter;
    PlimCore::YesBook& yeses;
    CardDesk& desk;
    /// The command runs without asking from now on. `by` is the key of the paired device that said so.
    std::function<void(const std::string& command, const std::optional<std::string>& by)> remember;
    /// The person allowed a step, which is not done before this returns.
    std::function<void(const PlimCore::StepQuestion& step, const std::optional<std::string>& by)> allowed = {};
    /// A value that was hidden will not be any more.
    std::function<void(const std::string& value, const std::optional<std::string>& by)> shown = {};
    /// A login will be used at one more place.
    std::function<void(const NewPlace& added, const std::optional<std::string>& by)> placed = {};
    std::function<void(const std::string& line)> log;
    PlimCore::CardAnswers* cards = nullptr;            ///< the history
    std::function<PlimCore::AutoApproval()> standing;  ///< the person's choice now
    std::function<bool()> vaultOpen;
    ApprovalQueue* queue = nullptr;
  };

  using Tap = CardDesk::Tap;

  explicit PhoneConfirmer(Services services);
  ~PhoneConfirmer() override;

  /// An agent's risky step. A yes is used up by one call; each identical one that waits beside it asks again.
  PlimCore::Confirmation confirm(const PlimCore::StepQuestion& step,
                                 const std::optional<std::string>& summary) override;

  // The questions of tools.
  Picked pick(const Pick& pick) override { return choose(pick).picked; }
  /// The same, with the device on which they answered.
  PersonDesk::Answer choose(const Pick& pick);
  PersonDesk::Answer ask(const Question& question) override;
  void grant(const std::vector<PlimCore::Action>& actions, const PlimCore::Actor& to) override;

  /// The person stopped agents: what they had asked is asked no more, and answers that none has used count for nothing.
  void endQuestions();
  /// The same for those agents alone whom the person has cut off.
  void endLapsed();

  /// A question of the host itself: waits that many seconds for the answer, and not at all when nobody has the card.
  std::optional<Tap> ask(Card card, double wait);
  /// Waits in any case for a secret that the person types, with the second button as the main one: a device may come.
  std::optional<Tap> askSecureInput(Card card, double wait);

  /// The history keeps how a question ended that was answered without its card; missing: its time ran out.
  void endedElsewhere(const Card& card, const std::optional<Tap>& answer) { record(card, answer); }

  CardDesk& desk() const { return services_.desk; }

  /// The button needs the owner's check now.
  bool needsFaceID(const Card& card, int64_t button) const;
  /// Some button does.
  bool asksFaceID(const Card& card) const;
  /// The mode under which the card would be answered without the person.
  std::optional<PlimCore::AutoApproval> standingMode(const Card& card) const;

 private:
  using Step = PlimCore::StepQuestion;
  /// A question that outlives the call that asked it.
  struct Pending {
    int64_t id = 0;
    std::optional<PlimCore::Actor> by = {};  ///< the agent that asks; missing for the host
    int calls = 0;                           ///< that wait for its end
    bool ended = false;
    bool over = false;               ///< its agent was stopped or cut off, so that no answer counts
    bool taken = false;              ///< a call has taken the outcome
    bool used = false;               ///< its yes has let a call through
    bool unseen = false;             ///< nobody could have answered
    bool deserted = false;           ///< its calls were taken back; unless one comes again, the card goes
    bool withdrawn = false;          ///< so it went
    bool allowed = false;            ///< the outcome for a step
    std::optional<Tap> answer = {};  ///< the outcome for a pick; missing when nobody answered
  };
  using Shared = std::shared_ptr<Pending>;
  struct Asking {
    Step step;
    Shared pending;
  };
  struct HeldPick {
    Shared pending;
    double until = 0;
  };
  /// A card that is open, as it was handed to the desk.
  struct Open {
    Card card;
    CardDesk::Asked asked;
    bool elsewhere = false;  ///< the approval queue is tried as well
  };
  class Beside;
  struct QueueSide;
  using Hold = Base::Monitor::Hold;

  Open open(Card card, CardDesk::Asking how, const PlimCore::Actor* by = nullptr);
  bool wait(Hold& hold, Pending& pending, double until);
  static bool isLeft(const Pending& pending) {
    return pending.ended && pending.calls == 0 && !pending.taken && !pending.over;
  }
  void end(const std::function<bool(const PlimCore::Actor& agent)>& whose);

  Shared asked(const Step& step) HOLDING(monitor_);
  Shared begin(const Step& step, const std::optional<std::string>& summary) HOLDING(monitor_);
  void decide(const Step& step, const Open& open, Pending& pending);
  bool settle(const Step& step, const Card& card, Pending& pending, const std::optional<Tap>& answer,
              bool recorded = false);
  void askQueue(const Step& step, const Card& card, std::stop_token ended, QueueSide& side);
  void closeQueue(const Step& step, const Card& card, const std::optional<Tap>& answer, const QueueSide& side,
                  bool returned);

  PersonDesk::Answer pickOn(const std::string& key, Card card);
  void keep(const std::string& key, const Shared& pending) HOLDING(monitor_);
  void settlePick(const std::string& key, const Open& open, const Shared& pending);
  void offerChoice(const Card& card, std::stop_token ended, QueueSide& side);

  std::optional<Tap> standingYes(const Card& card);
  std::string inLog(const Card& card) const;
  std::optional<CardDesk::End> show(const Open& open);
  std::optional<Tap> answerTo(const Open& open);
  void record(const Card& card, const std::optional<Tap>& answer, bool byRule = false);

  const Services services_;
  const std::unique_ptr<CardMirror> mirror_;  // missing without a queue
  Base::Monitor monitor_;
  std::vector<Asking> asking_ GUARDED_BY(monitor_);              // oldest first
  std::map<std::string, Shared> picking_ GUARDED_BY(monitor_);   // by their keys
  std::map<std::string, HeldPick> picked_ GUARDED_BY(monitor_);  // by their keys
  Base::Tasks deciding_;                                         // ends first
};

}  // namespace PlimMCP
