#include <algorithm>
#include <atomic>
#include <limits>
#include <mutex>

#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP {

using PlimCore::CardAnswer;
using PlimCore::CardAsk;

/// A card in the approval queue. Its end may come before the queue has taken it.
struct SignIn::Mirrored {
  std::mutex lock;
  std::optional<QueuedTicket> ticket;                     // guarded by lock
  std::optional<std::pair<CardMirror::End, bool>> ended;  // guarded by lock
  std::stop_source watch;
  Base::Answer<bool> queued;
  std::atomic<bool> open = true;  // it can be answered there, as far as we know
};

SignIn::SignIn(Services services)
    : services_(std::move(services)), next_(services_.first), time_("sign-in", [this] { keepTime(); }) {}

/// Beyond the last one another kind of cards has its numbers.
int64_t SignIn::takeNumber() {
  const int64_t number = next_++;
  if (next_ == PlimCore::PersonCardID::confirmBase) next_ = 1;
  return number;
}

SignIn::Held SignIn::open(Card card, CardAsk asked, Holding how, std::shared_ptr<Mirrored>& mirrored) {
  const std::optional<QueuedAsk> queued =
      services_.mirror ? CardMirror::handoffAsk(card, how.life) : std::optional<QueuedAsk>();
  if (queued) mirrored = std::make_shared<Mirrored>();
  const std::optional<PlimCore::AgentSession> session = card.session;
  Held held;
  {
    Base::Monitor::Hold hold(monitor_);
    prune();
    held = {.id = takeNumber(), .until = now() + how.life};
    card.id = held.id;
    keyAsks_.emplace(held.id, KeyAsk{std::move(asked), std::move(card), std::move(how), held.until, mirrored});
    line_.push_back(held.id);
    advance();
    hold.changed();
  }
  const auto there = [=, this] {
    mirror(held.id, *queued, session, *mirrored);
    Base::Monitor::Hold hold(monitor_);
    mirrored->open = false;
    hold.changed();
  };
  if (queued && !mirroring_.start(there)) mirrored->queued.settle(false);
  return held;
}

SignIn::Held SignIn::hold(Card card, CardAsk asked, Holding how) {
  std::shared_ptr<Mirrored> mirrored;
  Held held = open(std::move(card), std::move(asked), std::move(how), mirrored);
  held.queued = mirrored && mirrored->queued.wait().value_or(false);
  return held;
}

SignIn::Confirmed SignIn::confirmed(Card card, CardAsk asked) {
  auto answer = std::make_shared<Base::Answer<std::optional<bool>>>();
  std::shared_ptr<Mirrored> mirrored;
  const Held held = open(std::move(card), std::move(asked),
                         {.life = services_.policy.mcpSignInAskLife,
                          .inRequest = [] { return true; },
                          .ended = [answer](std::optional<bool> approved) { answer->settle(approved); }},
                         mirrored);
  std::optional<std::optional<bool>> approved = answer->wait();
  if (!approved) {
    withdraw(held.id);
    approved = answer->wait(std::stop_token());
  }
  if (!approved || !*approved) return {Verdict::timedOut, held.id};
  return {**approved ? Verdict::approved : Verdict::refused, held.id};
}

SignIn::KeyAnswer SignIn::askKey(const std::string& agent, const AgentKeys::Reach& reach) {
  if (!services_.agentKeys) return {KeyAnswer::Off()};
  if (!isSeen()) return {KeyAnswer::Nobody()};
  const Confirmed confirmed = this->confirmed({.asker = agent, .reach = reach}, {CardAsk::AgentKey{agent}});
  if (confirmed.verdict == Verdict::refused) return {KeyAnswer::Refused()};
  if (confirmed.verdict == Verdict::timedOut) return {KeyAnswer::TimedOut{confirmed.card}};
  std::optional<KeyBook::Material> made = services_.agentKeys->issue(agent, reach);
  if (!made) return {KeyAnswer::NotKept()};
  return {KeyAnswer::Issued{made->record.id, made->value}};
}

/// Puts the card into the approval queue too and waits there for the answer.
void SignIn::mirror(int64_t id, const QueuedAsk& ask, const std::optional<PlimCore::AgentSession>& session,
                    Mirrored& there) {
  std::stop_callback ends(Base::currentStop(), [&] { there.watch.request_stop(); });
  std::optional<QueuedTicket> ticket = services_.mirror->post(ask, session);
  there.queued.settle(ticket.has_value());
  if (!ticket) return;
  {
    std::lock_guard hold(there.lock);
    if (there.ended) return services_.mirror->close(*ticket, there.ended->first, there.ended->second);
    there.ticket = ticket;
  }
  services_.mirror->watch(*ticket, there.watch.get_token(),
                          [&](bool approved) { return answer(id, approved, std::string(queueName)); });
}

bool SignIn::withdraw(int64_t id) {
  std::optional<KeyAsk> ask;
  {
    Base::Monitor::Hold hold(monitor_);
    ask = take(id, true);
    advance();
    hold.changed();
  }
  if (!ask) return false;
  finish(std::move(*ask), CardMirror::End::withdrawn, {}, {});
  return true;
}

bool SignIn::answer(int64_t id, bool approved, const std::optional<std::string>& by) {
  const bool there = by == queueName;
  std::optional<KeyAsk> ask;
  {
    Base::Monitor::Hold hold(monitor_);
    prune();
    ask = take(id, there);
    advance();
    hold.changed();
    if (!ask) return answerSignIn(id, approved, by);
  }
  using End = CardMirror::End;
  const End end = there ? (approved ? End::yesThere : End::noThere) : (approved ? End::tappedYes : End::tappedNo);
  finish(std::move(*ask), end, approved, by);
  return true;
}

/// Tells everybody that an ask has ended, which no book holds any more.
void SignIn::finish(KeyAsk ask, CardMirror::End end, std::optional<bool> approved,
                    const std::optional<std::string>& by) {
  if (!approved && !ask.reached) reaches_.set(ask.card.id, {});
  if (services_.cards) {
    using Ending = CardAnswer::Ending;
    services_.cards->record(std::move(ask.asked), approved ? (*approved ? Ending::yes : Ending::no) : Ending::timedOut,
                            {}, by);
  }
  if (ask.mirrored) {
    const bool returned = approved && ask.card.session && !ask.how.inRequest();
    std::lock_guard hold(ask.mirrored->lock);
    ask.mirrored->ended = {end, returned};
    ask.mirrored->watch.request_stop();
    if (ask.mirrored->ticket) services_.mirror->close(*ask.mirrored->ticket, end, returned);
  }
  if (ask.how.ended) ask.how.ended(approved);
}

std::optional<SignIn::KeyAsk> SignIn::take(int64_t id, bool offDevices) {
  auto found = keyAsks_.extract(id);
  if (!found) return std::nullopt;
  std::erase(line_, id);
  if (offDevices && found.mapped().shown) services_.gone(id);
  return std::move(found.mapped());
}

/// Shows the next card when the devices have none.
void SignIn::advance() {
  if (std::ranges::any_of(keyAsks_, [](const auto& each) { return each.second.shown; })) return;
  if (line_.empty()) return;
  KeyAsk& next = keyAsks_.at(line_.front());
  line_.pop_front();
  const double remaining = std::max(next.until - now(), 1.0);
  const double life = std::min(next.how.deviceLife.value_or(remaining), remaining);
  next.shown = next.reached = true;
  next.leaves = life < remaining ? now() + life : std::numeric_limits<double>::infinity();
  Card card = next.card;
  card.life = life;
  services_.show(card);
}

/// When nobody can answer it any more: its devices have dropped it, and the queue does not have it.
double SignIn::endOf(const KeyAsk& ask) {
  const bool elsewhere = ask.mirrored && ask.mirrored->open;
  return ask.reached && !elsewhere ? std::min(ask.leaves, ask.until) : ask.until;
}

std::vector<SignIn::KeyAsk> SignIn::takeOver(double now) {
  std::vector<int64_t> over;
  for (auto& [id, ask] : keyAsks_) {
    if (endOf(ask) <= now) {
      over.push_back(id);
    } else if (ask.shown && ask.leaves <= now) {
      ask.shown = false;
      services_.gone(id);
    }
  }
  std::vector<KeyAsk> taken;
  for (int64_t id : over) taken.push_back(std::move(*take(id, true)));
  return taken;
}

double SignIn::nextMoment() const {
  double next = std::numeric_limits<double>::infinity();
  for (const auto& [key, ask] : asks_) next = std::min(next, ask.until);
  for (const auto& [id, ask] : keyAsks_) next = std::min({next, endOf(ask), ask.shown ? ask.leaves : next});
  return next;
}

/// Ends what nobody answered in time.
void SignIn::keepTime() {
  Base::Monitor::Hold hold(monitor_);
  while (!Base::currentStop().stop_requested()) {
    prune();
    std::vector<KeyAsk> over = takeOver(now());
    advance();
    if (!over.empty()) {
      hold.away([&] {
        for (KeyAsk& ask : over) finish(std::move(ask), CardMirror::End::timedOut, {}, {});
      });
    }
    const double next = nextMoment();
    auto isEarlier = [&] { return nextMoment() < next; };
    if (next < std::numeric_limits<double>::infinity()) {
      hold.wait(services_.clock, next, isEarlier);
    } else {
      hold.wait(isEarlier);
    }
  }
}

}  // namespace PlimMCP
