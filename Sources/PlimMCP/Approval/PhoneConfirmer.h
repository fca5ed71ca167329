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
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimMCP/Approval/CardMirror.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/Approval/PersonDesk.h"
#include "PlimMCP/Approval/PhoneCard.h"

namespace PlimMCP {

/// The one way in which the host puts a question to the person. A card goes to this machine's screen and all paired
/// devices, and the first answer counts; later ones and those to cards of earlier runs are refused. Any thread may
/// call.
///
/// A call of an agent never waits for long: when its time is up the card stays open, and the same call made again finds
/// it, or the answer that came in between. An answer is used once.
class PhoneConfirmer : public PlimCore::Confirmer, public PersonDesk {
 public:
  using Card = PhoneCard;

  /// So many cards can be open at once for one agent, and in all: nobody answers more, and an agent that asks without
  /// end keeps the others from their answers.
  static constexpr size_t mostCardsOfOne = 10, mostCards = 50;

  /// The number of the first card when the host has no better one.
  static constexpr int64_t firstID = PlimCore::PersonCardID::confirmBase;

  /// References and pointers outlive the confirmer. The functions return at once and call nothing of the confirmer.
  struct Services {
    const PlimCore::ToolPolicy& policy;
    const Base::Clock& clock;
    const PlimCore::SecretFilter& filter;
    PlimCore::YesBook& yeses;
    std::function<void(const Card&)> show;
    std::function<void(int64_t id)> gone;
    std::function<void(const std::string& command)> remember;  ///< it runs without asking from now on
    std::function<void(const std::string& line)> log;
    PlimCore::CardAnswers* cards = nullptr;            ///< the history
    std::function<PlimCore::AutoApproval()> standing;  ///< the person's choice now
    std::function<bool()> vaultOpen;
    ApprovalQueue* queue = nullptr;
    /// Whether somebody has the cards that are shown: a device, or a window of this machine. Missing: always.
    std::function<bool()> isSeen = {};
    int64_t first = firstID;  ///< one that no earlier run has reached
  };

  /// A pressed button.
  struct Tap {
    int64_t button = 0;
    std::optional<std::string> text = {};    ///< what the person typed, on a card that takes something
    std::optional<std::string> device = {};  ///< on which they answered
    bool operator==(const Tap&) const = default;
  };

  explicit PhoneConfirmer(Services services);
  ~PhoneConfirmer() override;

  /// An agent's risky step. A yes is used up by one call; each identical one that waits beside it asks again.
  PlimCore::Confirmation confirm(const PlimCore::StepQuestion& step,
                                 const std::optional<std::string>& summary) override;

  // The questions of tools.
  Picked pick(const Pick& pick) override;
  PersonDesk::Answer ask(const Question& question) override;
  void grant(const std::vector<PlimCore::Action>& actions, const PlimCore::Actor& to) override;

  /// A question of the host itself: waits that many seconds for the answer, and not at all when nobody has the card.
  /// The card's number is set here.
  std::optional<Tap> ask(Card card, double wait);
  /// Waits in any case for a secret that the person types, with the second button as the main one: a device may come.
  std::optional<Tap> askSecureInput(Card card, double wait);

  /// The person pressed a button. False when the card is not open, was answered before or has no such button; a card
  /// that has a button for no takes that one then.
  bool answer(int64_t id, int64_t button, std::optional<std::string> text = {}, std::optional<std::string> by = {});
  bool answer(int64_t id, PlimCore::PromptAnswer answer);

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
    int calls = 0;  ///< that wait for its end
    bool ended = false;
    PlimCore::Actor by;              ///< who asked
    bool taken = false;              ///< a call has taken the outcome
    bool used = false;               ///< its yes has let a call through
    bool unseen = false;             ///< nobody could have answered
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
  struct Open {
    const Card& card;
    std::optional<Tap> answer = {};
    bool unseen = false;  ///< nobody can answer it
  };
  class Beside;
  struct QueueSide;
  using Hold = Base::Monitor::Hold;

  int64_t takeNumber();
  void number(Card& card);
  bool wait(Hold& hold, Pending& pending, double until);
  static bool isLeft(const Pending& pending) { return pending.ended && pending.calls == 0 && !pending.taken; }

  Shared asked(const Step& step);
  Shared begin(const Step& step, const std::optional<std::string>& summary);
  void checkRoom(const PlimCore::Actor& by) const;
  void decide(const Step& step, Card card, Pending& pending);
  bool settle(const Step& step, const Card& card, Pending& pending, const std::optional<Tap>& answer,
              bool recorded = false);
  void askQueue(const Step& step, const Card& card, std::stop_token ended, QueueSide& side);
  void closeQueue(const Step& step, const Card& card, const std::optional<Tap>& answer, const QueueSide& side,
                  bool returned);

  PersonDesk::Answer pickOn(const std::string& key, Card card);
  void keep(const std::string& key, const Shared& pending);
  void settlePick(const std::string& key, Card card, const Shared& pending);
  void offerChoice(const Card& card, std::stop_token ended, QueueSide& side);

  std::optional<Tap> standingYes(const Card& card);
  std::string inLog(const Card& card) const;
  std::optional<Tap> show(Card card, double wait, const std::function<void()>& opened = {});
  bool isSeen() const { return !services_.isSeen || services_.isSeen(); }
  void endUnseen(int64_t id);
  void record(const Card& card, const std::optional<Tap>& answer, bool byRule = false);

  const Services services_;
  const std::unique_ptr<CardMirror> mirror_;  // missing without a queue
  Base::Monitor monitor_;
  int64_t next_;                            // guarded by monitor_, as all below
  std::map<int64_t, Open> open_;            // the cards that can be answered
  std::vector<Asking> asking_;              // oldest first
  std::map<std::string, Shared> picking_;   // by their keys
  std::map<std::string, HeldPick> picked_;  // by their keys
  Base::Tasks deciding_;                    // not guarded; ends first
};

}  // namespace PlimMCP
