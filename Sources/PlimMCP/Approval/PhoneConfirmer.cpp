#include "PlimMCP/Approval/PhoneConfirmer.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Shared/NobodyToAsk.h"

namespace PlimMCP {

using PlimCore::Action;
using PlimCore::CardAnswer;
using PlimCore::CardAsk;
using PlimCore::Confirmation;
using PlimCore::PromptAnswer;

/// What goes on in the approval queue beside a card. It begins at once and is over when the card has ended and the
/// request under way has come back; only the end of the confirmer breaks that off.
class PhoneConfirmer::Beside {
 public:
  explicit Beside(std::function<void(std::stop_token ended)> work)
      : task_("approval queue", [work = std::move(work), ended = ended_.get_token()] { work(ended); }),
        stopping_(Base::currentStop(), [this] { task_.stop(); }) {}
  ~Beside() { end(); }

  void end() {
    ended_.request_stop();
    task_.join();
  }

 private:
  std::stop_source ended_;
  Base::Task task_;
  std::stop_callback<std::function<void()>> stopping_;
};

/// What the queue knows of a card. Its task writes it, and it is read after the task.
struct PhoneConfirmer::QueueSide {
  std::optional<QueuedTicket> ticket;
  std::optional<CardMirror::End> end;
  std::optional<PersonTicket> question;
  Base::Answer<bool> heard;  ///< settled once the queue has said whether it takes the card
};

namespace {

constexpr double queueFirst = 2;      // seconds that the queue has to find an earlier yes before the card shows
constexpr double desertedStays = 60;  // seconds: clients also take calls back because their time is up, and ask again
const std::string queueName = "승인 대기열";
const std::string choiceName = "Vemo";
const std::string withdrawnText = ": its agent needs no answer any more";

std::string seconds(double time) { return std::to_string(static_cast<int64_t>(time)); }

/// What the pressed button of a step's card stands for.
PromptAnswer meaning(const PhoneCard& card, int64_t button) {
  for (const auto& [answer, its] : card.answers) {
    if (its == button) return answer;
  }
  return PromptAnswer::no;
}

/// A yes is still good after the card has ended.
bool isLateApprovable(const Action& action) {
  return action.as<Action::PullFile>() || action.as<Action::PushFile>() ||
         (action.as<Action::Shell>() && !PlimCore::carriesSecret(action));
}

bool isPlainChoice(const PhoneCard& card) {
  return !card.value && card.vault.empty() && card.owner.empty() && !card.takes && !card.shown && !card.tab &&
         !card.window && card.buttons.size() >= 2 && card.buttons.size() <= 10;
}

/// Whom the desk's limits count.
std::string askerOf(const PlimCore::Actor& by) {
  const auto* agent = std::get_if<PlimCore::Actor::Agent>(&by.value);
  return by.description() + "\n" + (agent ? agent->credential : "");
}

}  // namespace

PhoneConfirmer::PhoneConfirmer(Services services)
    : services_(std::move(services)),
      mirror_(services_.queue ? std::make_unique<CardMirror>(*services_.queue, services_.filter, services_.policy,
                                                             services_.clock, services_.log)
                              : nullptr),
      deciding_("card") {}

PhoneConfirmer::~PhoneConfirmer() = default;

/// Hands the card to the desk. `by` is the agent behind it.
PhoneConfirmer::Open PhoneConfirmer::open(Card card, CardDesk::Asking how, const PlimCore::Actor* by) {
  if (by) card.who = by->client();
  if (!card.note && asksFaceID(card)) {
    card.note = PlimWords::phrase("누르면 이 폰이 Face ID(또는 Touch ID)로 확인해요.");
  }
  how.by = by ? askerOf(*by) : "";
  how.elsewhere = mirror_ && by && by->session();
  const bool elsewhere = how.elsewhere;
  CardDesk::Asked asked = services_.desk.ask(card, std::move(how));
  card.id = asked.id;
  return {std::move(card), std::move(asked), elsewhere};
}

// Confirming an agent's step.

Confirmation PhoneConfirmer::confirm(const Step& step, const std::optional<std::string>& summary) {
  const double until = services_.clock.now() + PlimCore::CallBudget::cap(services_.policy.agentConfirmCallWait);
  Hold hold(monitor_);
  while (true) {
    if (services_.yeses.take(step)) return Confirmation::yes;
    Shared pending = asked(step);
    if (pending) {
      services_.log("confirm " + std::to_string(pending->id) + ": asked again by " + step.by.description() +
                    ", waiting on the same card");
    } else if (Base::currentStop().stop_requested()) {
      return Confirmation::stillAsking;  // nobody waits for it
    } else {
      pending = begin(step, summary);
    }
    if (!wait(hold, *pending, until)) {
      if (isLeft(*pending) && pending->allowed && !asked(step)) services_.yeses.keep(step, pending->id);
      return Confirmation::stillAsking;
    }
    if (pending->unseen) throw PlimCore::CannotAsk(std::string(PlimCore::nobodyToAsk));
    if (!pending->allowed) return Confirmation::no;
    if (!std::exchange(pending->used, true)) return Confirmation::yes;
  }
}

/// Puts a new card before the person.
PhoneConfirmer::Shared PhoneConfirmer::begin(const Step& step, const std::optional<std::string>& summary) {
  Card card = CardWords::card(0, {step.action, step.by, summary, step.at, step.leaving, step.fileHides});
  CardWords::showSeen(card, step.action, services_.filter);
  auto ask = PlimCore::AgentAsk::of(step.action, step.by, services_.filter);
  if (ask) card.asked = CardAsk{CardAsk::Agent{std::move(*ask)}};
  Open opened = open(std::move(card), {.life = services_.policy.agentConfirmTimeout, .later = true}, &step.by);
  auto pending = std::make_shared<Pending>(Pending{.id = opened.card.id, .by = step.by});
  deciding_.start([this, step, opened = std::move(opened), pending] { decide(step, opened, *pending); });
  asking_.push_back({step, pending});
  return pending;
}

/// The open question about the same step.
PhoneConfirmer::Shared PhoneConfirmer::asked(const Step& step) {
  auto asked = std::find_if(asking_.begin(), asking_.end(), [&](const Asking& each) { return each.step == step; });
  return asked == asking_.end() ? nullptr : asked->pending;
}

/// Waits for the card's end; false when the call's time was up, when nobody reads its answer, or when the card has
/// gone.
bool PhoneConfirmer::wait(Hold& hold, Pending& pending, double until) {
  std::stop_token stop = Base::currentStop();
  if (std::exchange(pending.deserted, false)) services_.desk.withdrawIn(pending.id, std::nullopt);
  pending.calls++;
  hold.wait(
      services_.clock, until, [&] { return pending.ended; }, stop);
  pending.calls--;
  if (!pending.ended && stop.stop_requested() && pending.calls == 0) {
    pending.deserted = true;
    services_.desk.withdrawIn(pending.id, desertedStays);
  }
  if (!pending.ended || pending.withdrawn || pending.over || stop.stop_requested() || PlimCore::CallClient::isGone())
    return false;
  pending.taken = true;
  return true;
}

/// The life of a step's card, on a thread of its own.
void PhoneConfirmer::decide(const Step& step, const Open& open, Pending& pending) {
  const Card& card = open.card;
  if (std::optional<Tap> byRule = standingYes(card)) {
    settle(step, card, pending, byRule, true);
    return;
  }

  QueueSide side;
  std::optional<Beside> beside;
  if (open.elsewhere) {
    beside.emplace([&](std::stop_token ended) {
      askQueue(step, card, ended, side);
      side.heard.settle(true);
    });
    // The person may have said yes there already.
    if (isLateApprovable(step.action)) side.heard.wait(services_.clock, services_.clock.now() + queueFirst);
  }
  const std::optional<CardDesk::End> end = show(open);
  if (!end) return;  // the host ends, and all that waits with it
  pending.unseen = end->way == CardDesk::End::Way::unseen;
  pending.withdrawn = end->way == CardDesk::End::Way::withdrawn;
  std::optional<Tap> answer = end->answer();
  const std::string name = "confirm " + std::to_string(card.id);
  if (!answer) {
    if (beside) beside->end();
    if (side.end == CardMirror::End::lateYes) {
      services_.log(name + ": a yes from the queue came as the card ran out, so yes");
      answer = Tap{.button = card.answers.at(PromptAnswer::yes), .device = queueName};
      pending.withdrawn = false;
    } else if (pending.withdrawn) {
      side.end = CardMirror::End::withdrawn;
      services_.log(name + withdrawnText);
    } else if (pending.unseen) {
      services_.log(name + ": nobody can be asked now");
    } else {
      services_.log(name + ": no answer in " + seconds(services_.policy.agentConfirmTimeout) + " s, so no");
    }
  }
  bool returned = settle(step, card, pending, answer);
  if (!beside) return;
  beside->end();
  closeQueue(step, card, answer, side, returned);
}

/// Hands the decision to the calls that wait for it, or keeps a yes for the next one. True when none waits any more.
/// Whoever reads the answer in the history can rely on it.
bool PhoneConfirmer::settle(const Step& step, const Card& card, Pending& pending, const std::optional<Tap>& answer,
                            bool recorded) {
  PromptAnswer said = answer ? meaning(card, answer->button) : PromptAnswer::no;
  if (said == PromptAnswer::always && card.command) services_.remember(*card.command, answer->key);
  if (said != PromptAnswer::no && services_.allowed) services_.allowed(step, answer->key);
  Hold hold(monitor_);
  std::erase_if(asking_, [&](const Asking& each) { return each.pending.get() == &pending; });
  pending.ended = true;
  pending.allowed = said != PromptAnswer::no;
  bool returned = pending.calls == 0;
  if (returned && pending.allowed && !pending.over) services_.yeses.keep(step, pending.id);
  if (!recorded && !pending.unseen && !pending.withdrawn) record(card, answer);
  hold.changed();
  return returned;
}

void PhoneConfirmer::askQueue(const Step& step, const Card& card, std::stop_token ended, QueueSide& side) {
  CardDesk& desk = services_.desk;
  const int64_t yes = card.answers.at(PromptAnswer::yes);
  const auto sendHere = [&] {
    side.question = mirror_->say(card.text, std::string(Base::textOf(step.action.name())) + ": ");
    desk.onlyHere(card.id);
  };
  // The queue gets no value, and nobody agrees to what they cannot read.
  if (needsFaceID(card, yes) || card.value) return sendHere();
  bool isLocked = false;  // meanwhile: a yes from there does not open the vault
  auto deliver = [&](bool said) {
    isLocked = said && needsFaceID(card, yes);
    return !isLocked && desk.answerElsewhere(card.id, said ? yes : card.answers.at(PromptAnswer::no), queueName);
  };
  const bool late = isLateApprovable(step.action);
  std::optional<QueuedAsk> ask = mirror_->ask(step.action, card.text, late);
  std::optional<QueuedPost> post = ask ? mirror_->open(*ask, step, late) : std::nullopt;
  if (!post) return desk.onlyHere(card.id);
  if (post->isReused()) {
    side.end = deliver(true) ? CardMirror::End::yesThere : CardMirror::End::lateYes;
  } else {
    side.heard.settle(true);
    side.ticket = post->ticket;
    side.end = mirror_->watch(*side.ticket, ended, deliver);
  }
  if (isLocked) {
    side.end.reset();
    side.ticket.reset();
    return sendHere();
  }
  if (post->isReused()) return;
  if (!side.end || side.end == CardMirror::End::closedThere) desk.onlyHere(card.id);
}

void PhoneConfirmer::closeQueue(const Step& step, const Card& card, const std::optional<Tap>& answer,
                                const QueueSide& side, bool returned) {
  if (side.question) mirror_->finish(*side.question);
  if (!side.ticket) return;
  CardMirror::End end = CardMirror::End::timedOut;
  if (answer) {
    bool yes = meaning(card, answer->button) != PromptAnswer::no;
    end = yes ? CardMirror::End::tappedYes : CardMirror::End::tappedNo;
  }
  bool endedThere = side.end == CardMirror::End::withdrawn || side.end == CardMirror::End::yesThere ||
                    side.end == CardMirror::End::noThere || (side.end == CardMirror::End::closedThere && !answer) ||
                    (side.end == CardMirror::End::lateYes && answer && answer->device == queueName);
  if (endedThere) end = *side.end;
  mirror_->settle(*side.ticket, step, end, isLateApprovable(step.action), returned);
}

// Questions of tools.

PersonDesk::Answer PhoneConfirmer::choose(const Pick& pick) {
  const PersonDesk::Answer answer = pickOn(pick.key, {.text = pick.text,
                                                      .buttons = pick.buttons,
                                                      .note = pick.note,
                                                      .said = pick.said,
                                                      .value = pick.value,
                                                      .vault = pick.vault,
                                                      .owner = pick.owner,
                                                      .auto_ = pick.auto_});
  const bool isShown = pick.shows && pick.value && answer.picked.button() == pick.shows;
  if (isShown && services_.shown) services_.shown(*pick.value, answer.by);
  const bool isPlaced = pick.adds && answer.picked.button() == pick.adds->button;
  if (isPlaced && services_.placed) services_.placed(*pick.adds, answer.by);
  return answer;
}

PersonDesk::Answer PhoneConfirmer::ask(const Question& question) {
  return pickOn(question.key, {.text = question.text,
                               .buttons = question.buttons,
                               .note = question.note,
                               .said = question.said,
                               .shown = question.shown,
                               .takes = question.field,
                               .primary = question.primary});
}

PersonDesk::Answer PhoneConfirmer::pickOn(const std::string& key, Card card) {
  const double until = services_.clock.now() + PlimCore::CallBudget::cap(services_.policy.agentConfirmCallWait);
  const PlimCore::Actor* by = PlimCore::Actor::current.get();
  auto outcome = [](const Pending& pending) -> PersonDesk::Answer {
    if (!pending.answer) return {Picked::unanswered()};
    return {Picked::tapped(pending.answer->button), pending.answer->text, pending.answer->key};
  };
  Hold hold(monitor_);
  std::erase_if(picked_, [now = services_.clock.now()](const auto& each) { return each.second.until <= now; });
  if (auto held = picked_.extract(key)) {
    const Pending& pending = *held.mapped().pending;
    services_.log("pick " + std::to_string(pending.id) +
                  ": its tap, given after the call that asked had left, used now");
    return outcome(pending);
  }

  Shared pending;
  if (auto picking = picking_.find(key); picking != picking_.end()) {
    pending = picking->second;
    services_.log("pick " + std::to_string(pending->id) + ": asked again, waiting on the same card");
  } else if (Base::currentStop().stop_requested()) {
    return {Picked::stillAsking()};
  } else {
    Open opened = open(std::move(card), {.life = services_.policy.agentConfirmTimeout, .later = true}, by);
    pending = std::make_shared<Pending>(Pending{.id = opened.card.id});
    if (by && by->isAgent()) pending->by = *by;
    deciding_.start([this, key, opened = std::move(opened), pending] { settlePick(key, opened, pending); });
    picking_.emplace(key, pending);
  }
  if (wait(hold, *pending, until)) {
    if (pending->unseen) throw PlimCore::CannotAsk(std::string(PlimCore::nobodyToAsk));
    return outcome(*pending);
  }
  if (isLeft(*pending) && !picking_.contains(key)) keep(key, pending);
  return {Picked::stillAsking()};
}

/// For the next call with the key.
void PhoneConfirmer::keep(const std::string& key, const Shared& pending) {
  if (!pending->answer) return;
  picked_.insert_or_assign(key, HeldPick{pending, services_.clock.now() + services_.policy.agentApprovalHold});
}

/// The life of a pick's card, on a thread of its own.
void PhoneConfirmer::settlePick(const std::string& key, const Open& open, const Shared& pending) {
  const Card& card = open.card;
  QueueSide side;
  std::optional<Beside> beside;
  if (open.elsewhere) beside.emplace([&](std::stop_token ended) { offerChoice(card, ended, side); });
  std::optional<Tap> answer = standingYes(card);
  if (!answer) {
    const std::optional<CardDesk::End> end = show(open);
    if (!end) return;  // the host ends, and all that waits with it
    pending->unseen = end->way == CardDesk::End::Way::unseen;
    pending->withdrawn = end->way == CardDesk::End::Way::withdrawn;
    answer = end->answer();
    if (!pending->unseen && !pending->withdrawn) record(card, answer);
  }
  if (!answer) {
    const std::string why = pending->withdrawn ? withdrawnText
                            : pending->unseen
                                ? ": nobody can be asked now"
                                : ": no answer in " + seconds(services_.policy.agentConfirmTimeout) + " s";
    services_.log("pick " + std::to_string(card.id) + why);
  }
  {
    Hold hold(monitor_);
    std::erase_if(picking_, [&](const auto& each) { return each.second == pending; });
    pending->ended = true;
    pending->answer = std::move(answer);
    if (isLeft(*pending)) keep(key, pending);
    hold.changed();
  }
  if (beside) beside->end();
  if (side.question) mirror_->finish(*side.question);
}

/// Puts a plain choice into the queue, and a notice for a card that only a device can answer.
void PhoneConfirmer::offerChoice(const Card& card, std::stop_token ended, QueueSide& side) {
  CardDesk& desk = services_.desk;
  if (isPlainChoice(card)) side.question = mirror_->choose(card);
  if (side.question) {
    mirror_->watchChoice(*side.question, ended,
                         [&](int64_t button) { desk.answerElsewhere(card.id, button, choiceName); });
  } else if (!card.value && asksFaceID(card)) {
    side.question = mirror_->say(card.text);
  }
  desk.onlyHere(card.id);
}

void PhoneConfirmer::grant(const std::vector<Action>& actions, const PlimCore::Actor& to) {
  for (const Action& action : actions) services_.yeses.keep({action, to}, services_.desk.spareNumber(), true);
}

void PhoneConfirmer::endQuestions() {
  end([](const PlimCore::Actor&) { return true; });
}

void PhoneConfirmer::endLapsed() {
  end([](const PlimCore::Actor& agent) { return !agent.holds(); });
}

void PhoneConfirmer::end(const std::function<bool(const PlimCore::Actor& agent)>& whose) {
  std::vector<Shared> all;
  {
    Hold hold(monitor_);
    for (const Asking& each : asking_) all.push_back(each.pending);
    for (const auto& [key, pending] : picking_) all.push_back(pending);
    for (const auto& [key, held] : picked_) all.push_back(held.pending);
  }
  std::erase_if(all, [&](const Shared& each) { return !each->by || !whose(*each->by); });  // which may read files
  {
    Hold hold(monitor_);
    for (const Shared& each : all) each->over = true;
    std::erase_if(asking_, [](const Asking& each) { return each.pending->over; });
    std::erase_if(picking_, [](const auto& each) { return each.second->over; });
    std::erase_if(picked_, [](const auto& each) { return each.second.pending->over; });
  }
  for (const Shared& each : all) services_.desk.withdraw(each->id);
}

// Questions of the host.

std::optional<PhoneConfirmer::Tap> PhoneConfirmer::ask(Card card, double wait) {
  const Open opened = open(std::move(card), {.life = wait, .later = true});
  std::optional<Tap> byRule = standingYes(opened.card);
  return byRule ? byRule : answerTo(opened);
}

std::optional<PhoneConfirmer::Tap> PhoneConfirmer::askSecureInput(Card card, double wait) {
  card.takes = PlimCore::CardField::input(PlimCore::PersonInput::password);
  card.primary = 1;
  return answerTo(open(std::move(card), {.life = wait, .later = true, .waits = true}));
}

/// Shows the card and gives its answer, with an entry in the history.
std::optional<PhoneConfirmer::Tap> PhoneConfirmer::answerTo(const Open& open) {
  using Way = CardDesk::End::Way;
  const CardDesk::End end = show(open).value_or(CardDesk::End{.way = Way::withdrawn});
  if (end.way == Way::unseen) {
    services_.log("card " + std::to_string(open.card.id) + ": nobody can be asked now");
    return std::nullopt;
  }
  // Whoever asked needs no answer any more, as when the person finished a tab by hand: nobody let it run out.
  if (end.way == Way::withdrawn) return std::nullopt;
  record(open.card, end.answer());
  return end.answer();
}

// Cards and their answers.

/// Puts the card before the person and waits for its end. Missing when the task was stopped first.
std::optional<CardDesk::End> PhoneConfirmer::show(const Open& open) {
  services_.log("confirm " + std::to_string(open.card.id) + " asked: " + inLog(open.card));
  services_.desk.show(open.card.id);
  std::optional<CardDesk::End> end = open.asked.end->wait();
  if (!end) services_.desk.withdraw(open.card.id);
  return end;
}

bool PhoneConfirmer::needsFaceID(const Card& card, int64_t button) const {
  auto holds = [&](const std::vector<int64_t>& buttons) {
    return std::find(buttons.begin(), buttons.end(), button) != buttons.end();
  };
  return holds(card.owner) || (holds(card.vault) && !services_.vaultOpen());
}

bool PhoneConfirmer::asksFaceID(const Card& card) const {
  for (size_t button = 0; button < card.buttons.size(); button++) {
    if (needsFaceID(card, static_cast<int64_t>(button))) return true;
  }
  return false;
}

std::optional<PlimCore::AutoApproval> PhoneConfirmer::standingMode(const Card& card) const {
  if (!card.auto_ || (card.takes && !card.mayStayEmpty) || card.auto_->button >= card.buttons.size())
    return std::nullopt;
  PlimCore::AutoApproval mode = services_.standing();
  bool faceID = needsFaceID(card, static_cast<int64_t>(card.auto_->button));
  return PlimCore::AutoApprove::takes(card.auto_->need, mode, faceID) ? std::optional(mode) : std::nullopt;
}

/// The answer that the person's standing approval gives, already in the history. The card is gone then.
std::optional<PhoneConfirmer::Tap> PhoneConfirmer::standingYes(const Card& card) {
  std::optional<PlimCore::AutoApproval> mode = standingMode(card);
  if (!mode) return std::nullopt;
  Tap answer{.button = static_cast<int64_t>(card.auto_->button)};
  record(card, answer, true);
  services_.log("card " + std::to_string(card.id) + ": auto-approved (" + std::string(Base::textOf(*mode)) + ") as " +
                say(card.buttons[card.auto_->button], PlimWords::Lang::en) + ": " + inLog(card));
  services_.desk.withdraw(card.id);
  return answer;
}

/// What the card asks, without the secrets that an agent wrote out.
std::string PhoneConfirmer::inLog(const Card& card) const {
  return Base::replaced(services_.filter.hide(say(card.text, PlimWords::Lang::en), PlimCore::TextSource::summary), "\n",
                        " ");
}

void PhoneConfirmer::record(const Card& card, const std::optional<Tap>& answer, bool byRule) {
  if (!services_.cards) return;
  std::optional<int64_t> button = answer ? std::optional(answer->button) : std::nullopt;
  CardAnswer::Ending ending = CardAnswer::endingOf(button, card.answers);
  std::optional<PlimWords::Phrase> label;
  if (ending == CardAnswer::Ending::picked && card.hasButton(*button))
    label = card.buttons[static_cast<size_t>(*button)];
  services_.cards->record(card.asked.value_or(CardAsk{CardAsk::Question{card.text}}), ending, std::move(label),
                          answer ? answer->device : std::nullopt, byRule);
}

}  // namespace PlimMCP
