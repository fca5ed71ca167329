
#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP {

using PlimCore::CardAnswer;
using PlimCore::CardAsk;

/// A card in the approval queue. Its end may come before the queue has taken it.
struct SignIn::Mirrored {
  Base::Monitor lock;
  std::optional<QueuedTicket> ticket GUARDED_BY(lock);
  std::optional<std::pair<CardMirror::End, bool>> ended GUARDED_BY(lock);
  std::stop_source watch;
  Base::Answer<bool> queued;
};

/// `waits`: for somebody who could see it.
CardDesk::Asked SignIn::open(Card card, CardAsk asked, Holding how, bool waits, std::shared_ptr<Mirrored>& mirrored) {
  const std::optional<QueuedAsk> queued =
      services_.mirror ? services_.mirror->handoffAsk(card, how.life) : std::optional<QueuedAsk>();
  if (queued) mirrored = std::make_shared<Mirrored>();
  const std::optional<PlimCore::AgentSession> session = card.session;
  CardDesk::Asking asking{.life = how.life,
                          .by = how.by,
                          .waits = waits,
                          .elsewhere = queued.has_value(),
                          .inLine = true,
                          .onDevices = how.deviceLife,
                          .isAwaited = how.inRequest,
                          .owner = this};
  asking.ended = [this, ask = KeyAsk{std::move(asked), session, std::move(how), mirrored}](const CardDesk::End& end) {
    keyEnded(ask, end);
  };
  CardDesk::Asked open = services_.desk.ask(std::move(card), std::move(asking));
  const auto there = [=, this, id = open.id] {
    mirror(id, *queued, session, *mirrored);
    services_.desk.onlyHere(id);
  };
  if (queued && !mirroring_.start(there)) mirrored->queued.settle(false);
  return open;
}

SignIn::Held SignIn::hold(Card card, CardAsk asked, Holding how) {
  std::shared_ptr<Mirrored> mirrored;
  const CardDesk::Asked open = this->open(std::move(card), std::move(asked), std::move(how), true, mirrored);
  return {open.id, open.until, mirrored && mirrored->queued.wait().value_or(false)};
}

SignIn::Confirmed SignIn::confirmed(Card card, CardAsk asked) {
  using Way = CardDesk::End::Way;
  std::shared_ptr<Mirrored> mirrored;
  const bool waits = card.handoff.has_value();
  const CardDesk::Asked open =
      this->open(std::move(card), std::move(asked),
                 {.life = services_.policy.mcpSignInAskLife, .inRequest = [] { return true; }}, waits, mirrored);
  std::optional<CardDesk::End> end = open.end->wait();
  if (!end) {
    withdraw(open.id);
    end = open.end->wait(std::stop_token());
  }
  if (end->way == Way::unseen) return {Verdict::nobody, open.id};
  if (end->way != Way::answered) return {Verdict::timedOut, open.id};
  return {end->tap.button == 1 ? Verdict::approved : Verdict::refused, open.id, end->tap.key};
}

SignIn::KeyAnswer SignIn::askKey(const std::string& agent, const AgentKeys::Reach& reach) {
  if (!services_.agentKeys) return {KeyAnswer::Off()};
  const Confirmed confirmed = this->confirmed({.asker = agent, .reach = reach}, {CardAsk::AgentKey{agent}});
  if (confirmed.verdict == Verdict::nobody) return {KeyAnswer::Nobody()};
  if (confirmed.verdict == Verdict::refused) return {KeyAnswer::Refused()};
  if (confirmed.verdict == Verdict::timedOut) return {KeyAnswer::TimedOut{confirmed.card}};
  std::optional<KeyBook::Material> made = services_.agentKeys->issue(agent, reach, confirmed.by);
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
    Base::Monitor::Hold hold(there.lock);
    if (there.ended) return services_.mirror->close(*ticket, there.ended->first, there.ended->second);
    there.ticket = ticket;
  }
  services_.mirror->watch(*ticket, there.watch.get_token(),
                          [&](bool approved) { return answer(id, approved, std::string(queueName)); });
}

void SignIn::keyEnded(const KeyAsk& ask, const CardDesk::End& end) {
  using End = CardMirror::End;
  using Way = CardDesk::End::Way;
  std::optional<bool> approved;
  if (end.way == Way::answered) approved = end.tap.button == 1;
  if (!approved && !end.wasShown) reaches_.set(end.id, {});
  if (services_.cards && end.way != Way::unseen) {
    using Ending = CardAnswer::Ending;
    services_.cards->record(ask.asked,
                            !approved   ? Ending::timedOut
                            : *approved ? Ending::yes
                                        : Ending::no,
                            {}, end.tap.device);
  }
  if (ask.mirrored) {
    const bool there = end.tap.device == queueName;
    const End how = !approved   ? (end.way == Way::withdrawn ? End::withdrawn : End::timedOut)
                    : *approved ? (there ? End::yesThere : End::tappedYes)
                                : (there ? End::noThere : End::tappedNo);
    const bool returned = approved && ask.session && !ask.how.inRequest();
    Base::Monitor::Hold hold(ask.mirrored->lock);
    ask.mirrored->ended = {how, returned};
    ask.mirrored->watch.request_stop();
    if (ask.mirrored->ticket) services_.mirror->close(*ask.mirrored->ticket, how, returned);
  }
  if (ask.how.ended) ask.how.ended(approved, end.tap.key);
}

}  // namespace PlimMCP
