#include "PlimMCP/Approval/CardMirror.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/Approval/SignInCard.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::Phrase;

constexpr size_t mostCharacters = 1900;  // of one ask, all its texts together
constexpr size_t leastWhy = 81;
constexpr size_t mostNotice = 300;
constexpr double seatPoll = 0.2;  // seconds; a seat on this machine is asked in a moment
const Phrase closesItself = phrase("여기서 승인하면 컴퓨터·폰의 plim 카드는 저절로 닫혀요.");

/// The characters left for the reason; missing when they are too few to say anything.
std::optional<size_t> leftForWhy(const std::string& what, const std::string& change) {
  size_t used = Base::characters(what) + Base::characters(change);
  if (used + leastWhy > mostCharacters) return std::nullopt;
  return mostCharacters - used;
}

/// With what a new key would reach.
std::string textOf(const Handoff::Source& source, Lang lang) {
  const auto* key = std::get_if<Handoff::Source::AgentKey>(&source.value);
  if (!key) return source.text();
  std::vector<std::string> reach;
  for (const std::string& each : key->reach.collections) reach.push_back(say(phrase("모음 %@", each), lang));
  for (const std::string& each : key->reach.items) reach.push_back(say(phrase("항목 %@", each), lang));
  if (key->reach.names) reach.push_back(say(phrase("모든 이름 보기"), lang));
  return source.text() + (reach.empty() ? "" : "(" + Base::joined(reach, ", ") + ")");
}

/// What a hand-off is called and what it changes.
std::pair<Phrase, Phrase> saidOf(const Handoff::Card& card, Lang lang) {
  if (auto* key = std::get_if<Handoff::Card::Key>(&card.value)) {
    return {phrase("키체인 열쇠 받기"),
            phrase("키체인 %@, 쓸 수 있는 그룹: %@", key->to.text(), Base::joined(key->groups, ", "))};
  }
  const auto& move = std::get<Handoff::Card::Move>(card.value);
  const Phrase moved = phrase("%@ → %@", textOf(move.source, lang), move.to.text());
  return {phrase("값 옮기기"), move.replace ? phrase("%@ (덮어써요)", moved) : moved};
}

}  // namespace

CardMirror::CardMirror(ApprovalQueue& queue, const PlimCore::SecretFilter& filter, const PlimCore::ToolPolicy& policy,
                       const Base::Clock& clock, Log log)
    : queue_(queue), filter_(filter), policy_(policy), clock_(clock), log_(std::move(log)), closing_("close ask") {}

std::string CardMirror::text(const Phrase& phrase) const { return PlimWords::say(phrase, queue_.language()); }

std::string CardMirror::shown(const std::string& text) const { return filter_.veil(CardWords::straight(text)); }

std::optional<QueuedAsk> CardMirror::ask(const Action& action, const Phrase& asked, bool late) const {
  const std::string said = shown(text(asked));
  std::string what(Base::textOf(action.name()));
  std::string change = said;
  if (auto* shell = action.as<Action::Shell>()) {
    what = text(phrase("셸 명령 실행"));
    change = shown(shell->command);
  } else if (auto* pull = action.as<Action::PullFile>()) {
    what = text(phrase("이 컴퓨터의 파일 가져가기"));
    change = shown(pull->path);
  } else if (auto* push = action.as<Action::PushFile>()) {
    what = text(phrase("이 컴퓨터에 파일 놓기"));
    change = shown(push->path);
  }
  std::optional<size_t> budget = leftForWhy(what, change);
  if (!budget) return std::nullopt;
  std::string why = "plim: " + said;
  const std::string end = text(closesItself);
  why = Base::shortened(why, *budget - Base::characters(end) - 1) + " " + end;
  return QueuedAsk{what, change, why, late ? policy_.agentQueuedLives : policy_.agentConfirmTimeout};
}

std::optional<QueuedAsk> CardMirror::handoffAsk(const SignInCard& card, double lives) const {
  if (!card.handoff) return std::nullopt;
  const auto [called, changes] = saidOf(*card.handoff, queue_.language());
  const std::string what = text(called), change = CardWords::straight(text(changes));
  std::optional<size_t> budget = leftForWhy(what, change);
  if (!budget) return std::nullopt;
  std::string why = "plim: " + text(phrase("%@이(가) 요청해요. 값은 화면에 나오지 않아요.", card.asker));
  auto* move = std::get_if<Handoff::Card::Move>(&card.handoff->value);
  if (move && move->note) {
    why += text(phrase(" 요청한 쪽이 적은 설명(plim가 확인한 것이 아니에요): %@", *move->note));
  }
  if (move && !move->keptFor.empty()) {
    why += " " + text(phrase("이 값은 %@에 쓰려고 둔 거예요.", Base::joined(move->keptFor, ", ")));
  }
  why += " " + text(phrase("지금 직접 하는 중일 때만 승인해 주세요.")) + " " + text(closesItself);
  why = CardWords::straight(std::move(why));
  if (Base::characters(why) > *budget) return std::nullopt;
  return QueuedAsk{what, change, std::move(why), lives};
}

std::optional<QueuedTicket> CardMirror::takeLeft(const PlimCore::StepQuestion& step) {
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(left_, [now = clock_.now()](const Left& each) { return each.until <= now; });
  auto found = std::find_if(left_.begin(), left_.end(), [&](const Left& each) {
    return each.step == step && each.step.by.session() == step.by.session();
  });
  if (found == left_.end()) return std::nullopt;
  QueuedTicket ticket = std::move(found->ticket);
  left_.erase(found);
  return ticket;
}

std::optional<QueuedPost> CardMirror::open(const QueuedAsk& ask, const PlimCore::StepQuestion& step, bool reuse) {
  if (std::optional<QueuedTicket> left = takeLeft(step)) {
    QueuedVerdict verdict = queue_.verdict(*left);
    if (verdict == QueuedVerdict::yes) {
      log_("queue: a yes given there to " + left->name() + " was used for " + ask.what);
      return QueuedPost::reused();
    }
    if (verdict == QueuedVerdict::waiting) {
      log_("queue: card asked again, waiting on the ask " + left->name() + " left open");
      return QueuedPost::asked(*left);
    }
  }
  std::optional<QueuedPost> post = queue_.post(ask, step.by.session(), reuse);
  if (!post) {
    log_("queue: ask for " + ask.what + " not made; the card is the only way to answer");
  } else if (post->isReused()) {
    log_("queue: a yes given there was used for " + ask.what + " in " + step.by.session()->conv);
  }
  return post;
}

std::optional<QueuedTicket> CardMirror::post(const QueuedAsk& ask,
                                             const std::optional<PlimCore::AgentSession>& session) {
  std::optional<QueuedPost> post = queue_.post(ask, session, false);
  return post ? post->ticket : std::nullopt;
}

std::optional<CardMirror::End> CardMirror::watch(const QueuedTicket& ticket, std::stop_token ended,
                                                 const std::function<bool(bool)>& deliver) {
  const bool here = std::holds_alternative<QueuedTicket::Seat>(ticket.place);
  while (Base::pause(clock_, here ? seatPoll : policy_.agentQueuePoll, ended)) {
    switch (queue_.verdict(ticket)) {
      case QueuedVerdict::yes:
        return deliver(true) ? End::yesThere : End::lateYes;
      case QueuedVerdict::no:
        return deliver(false) ? std::optional(End::noThere) : std::nullopt;
      case QueuedVerdict::over:
        return End::closedThere;
      case QueuedVerdict::waiting:
        break;
    }
  }
  return std::nullopt;
}

void CardMirror::settle(const QueuedTicket& ticket, const PlimCore::StepQuestion& step, End end, bool late,
                        bool returned) {
  if (end != End::timedOut || !late) return close(ticket, end, returned);
  {
    Base::Monitor::Hold hold(monitor_);
    left_.push_back({step, ticket, clock_.now() + policy_.agentQueuedLives});
  }
  log_("queue: card timed out; the ask " + ticket.name() + " stays open for a late yes");
}

void CardMirror::close(const QueuedTicket& ticket, End end, bool returned) {
  auto withdraw = [&](std::string note, bool returned) {
    closing_.start([this, ticket, note = std::move(note), returned] { queue_.withdraw(ticket, note, returned); });
  };
  switch (end) {
    case End::yesThere:
    case End::noThere:
    case End::closedThere:
    case End::lateYes:
      return;  // the queue knows
    case End::tappedYes:
      return withdraw("here:approve", returned);
    case End::tappedNo:
      return withdraw("here:reject", returned);
    case End::timedOut:
      return withdraw(text(phrase("plim 카드의 시간이 지났어요")), false);
    case End::withdrawn:
      return withdraw(text(phrase("plim: 부탁한 쪽이 거두었어요")), false);
  }
}

std::optional<PersonTicket> CardMirror::say(const Phrase& onlyHere, const std::string& step) {
  const std::string what = shown(step + text(onlyHere));
  return queue_.notify(
      text(phrase("컴퓨터의 plim에서 Face ID로 해 주세요: %@\n이 카드는 Vemo에서 승인할 수 없어요. Face "
                  "ID는 이 폰에서만 확인돼요.",
                  Base::first(what, mostNotice))),
      text(phrase("plim: 컴퓨터·폰에서만 되는 승인")));
}

std::optional<PersonTicket> CardMirror::choose(const PhoneCard& card) {
  return queue_.choose(shown(text(card.text)), text(phrase("plim 카드")), options(card));
}

void CardMirror::finish(const PersonTicket& ticket) { queue_.finish(ticket, text(phrase("plim 카드가 끝났어요"))); }

void CardMirror::watchChoice(const PersonTicket& ticket, std::stop_token ended,
                             const std::function<void(int64_t)>& deliver) {
  while (Base::pause(clock_, policy_.agentQueuePoll, ended)) {
    PersonReading reading = queue_.reading(ticket);
    if (reading.state == PersonReading::State::waiting) continue;
    if (!reading.option.starts_with('b')) return;
    if (std::optional<int64_t> button = Base::wholeNumber(reading.option.substr(1))) deliver(*button);
    return;
  }
}

std::vector<PersonOption> CardMirror::options(const PhoneCard& card) const {
  std::vector<PersonOption> options;
  for (const PlimWords::Phrase& button : card.buttons) {
    options.push_back({"b" + std::to_string(options.size()), text(button)});
  }
  return options;
}

}  // namespace PlimMCP
