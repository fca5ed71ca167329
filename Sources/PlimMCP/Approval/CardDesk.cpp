#include "PlimMCP/Approval/CardDesk.h"

#include <algorithm>

#include "PlimCore/Session/Interfaces.h"
#include "PlimMCP/Approval/CardWords.h"

namespace PlimMCP {
namespace {

constexpr int64_t approve = 1;  // of a sign-in's two buttons

int64_t meant(const DeskCard& card, int64_t button) {
  if (std::holds_alternative<SignInCard>(card)) return button == approve ? approve : 0;
  const PhoneCard& step = std::get<PhoneCard>(card);
  if (step.hasButton(button)) return button;
  const auto no = step.answers.find(PlimCore::PromptAnswer::no);
  return no == step.answers.end() ? CardDesk::Tap::noButton : no->second;
}

/// Each card goes through here, whoever wrote what it says.
DeskCard straightened(DeskCard card) {
  if (auto* step = std::get_if<PhoneCard>(&card)) {
    CardWords::straighten(*step);
  } else {
    auto& signIn = std::get<SignInCard>(card);
    signIn.asker = CardWords::straight(std::move(signIn.asker));
    auto* move = signIn.handoff ? std::get_if<Handoff::Card::Move>(&signIn.handoff->value) : nullptr;
    if (move && move->note) move->note = CardWords::straight(std::move(*move->note));
  }
  return card;
}

}  // namespace

CardDesk::CardDesk(Services services)
    : services_(std::move(services)),
      nextConfirm_(services_.firstConfirm),
      nextSignIn_(services_.firstSignIn),
      time_("cards", [this] { keepTime(); }) {}

template <class Work>
auto CardDesk::change(Work work) {
  std::vector<Over> over;
  auto result = [&] {
    Hold hold(monitor_);
    auto result = work();
    advance();
    over = std::exchange(over_, {});
    if (!over.empty()) telling_++;
    hold.changed();
    return result;
  }();
  tell(std::move(over));
  return result;
}

void CardDesk::tell(std::vector<Over> over) {
  if (over.empty()) return;
  for (Over& each : over) {
    if (each.entry.how.ended) each.entry.how.ended(each.end);
    each.entry.end->settle(std::move(each.end));
  }
  over.clear();
  Hold hold(monitor_);
  telling_--;
  hold.changed();
}

CardDesk::Asked CardDesk::ask(DeskCard card, Asking how) {
  return change([&]() HOLDING(monitor_) {
    const bool isSignIn = std::holds_alternative<SignInCard>(card);
    checkRoom(how.by, isSignIn);
    const int64_t id = takeNumber(isSignIn);
    const double until = services_.clock.now() + how.life;
    auto end = std::make_shared<Base::Answer<End>>();
    Entry& entry = open_.emplace_back(Entry{id, id, straightened(std::move(card)), std::move(how), end, until});
    if (!entry.how.later && !endUnseen(entry) && !entry.how.inLine) put(entry);
    return Asked{id, until, end};
  });
}

void CardDesk::show(int64_t id) {
  change([&]() HOLDING(monitor_) {
    Entry* entry = find(id);
    return entry && entry->waiting && put(*entry);
  });
}

void CardDesk::onlyHere(int64_t id) {
  change([&]() HOLDING(monitor_) {
    Entry* entry = find(id);
    if (!entry) return false;
    entry->how.elsewhere = false;
    return !entry->waiting && endUnseen(*entry);
  });
}

bool CardDesk::answer(int64_t number, int64_t button, std::optional<std::string> text,
                      std::optional<std::string> device, std::optional<std::string> key) {
  return change([&]() HOLDING(monitor_) {
    const auto found = std::ranges::find(open_, number, &Entry::number);
    if (found == open_.end()) return false;
    const PhoneCard* step = std::get_if<PhoneCard>(&found->card);
    const auto* signIn = std::get_if<SignInCard>(&found->card);
    if (!(step && step->takes) && !(signIn && signIn->takesNumber)) text.reset();
    finish(found->id, End::Way::answered,
           {meant(found->card, button), std::move(text), std::move(device), std::move(key)});
    return true;
  });
}

bool CardDesk::answerElsewhere(int64_t id, int64_t button, std::string by) {
  return change([&]() HOLDING(monitor_) {
    const Entry* entry = find(id);
    if (!entry) return false;
    finish(id, End::Way::answered, {meant(entry->card, button), {}, std::move(by)});
    return true;
  });
}

bool CardDesk::withdraw(int64_t id) {
  return change([&]() HOLDING(monitor_) {
    if (!find(id)) return false;
    finish(id, End::Way::withdrawn, {});
    return true;
  });
}

void CardDesk::withdrawIn(int64_t id, std::optional<double> seconds) {
  change([&]() HOLDING(monitor_) {
    Entry* entry = find(id);
    if (entry) entry->withdrawn = seconds ? services_.clock.now() + *seconds : never;
    return entry != nullptr;
  });
}

void CardDesk::renew(int64_t number) {
  change([&]() HOLDING(monitor_) {
    const auto found = std::ranges::find(open_, number, &Entry::number);
    if (found == open_.end() || !found->shown) return false;
    takeAway(*found);
    found->number = takeNumber(std::holds_alternative<SignInCard>(found->card));
    return put(*found);
  });
}

bool CardDesk::hasCards() {
  Hold hold(monitor_);
  return !open_.empty();
}

int64_t CardDesk::spareNumber() {
  Hold hold(monitor_);
  return takeNumber(false);
}

void CardDesk::forget(const void* owner) {
  Hold hold(monitor_);
  std::erase_if(open_, [&](const Entry& each) { return each.how.owner == owner; });
  hold.wait([&]() HOLDING(monitor_) { return telling_ == 0; }, {});
}

/// Each kind of cards has a range of numbers, by which devices tell them apart; beyond its end it starts over.
int64_t CardDesk::takeNumber(bool isSignIn) {
  using ID = PlimCore::PersonCardID;
  int64_t& next = isSignIn ? nextSignIn_ : nextConfirm_;
  const int64_t number = next++;
  if (next == (isSignIn ? ID::confirmBase : -ID::unlockWire)) next = isSignIn ? 1 : ID::confirmBase;
  return number;
}

void CardDesk::checkRoom(const std::string& by, bool isSignIn) const {
  if (by.empty()) return;
  size_t own = 0, all = 0;
  for (const Entry& each : open_) {
    if (each.how.by.empty() || std::holds_alternative<SignInCard>(each.card) != isSignIn) continue;
    all++;
    own += each.how.by == by;
  }
  const bool isFull = all >= mostInAll;
  if (own < mostOfOne && !isFull) return;
  throw PlimCore::CannotAsk((isFull ? "too many cards wait for the person (" + std::to_string(all)
                                    : "too many of your cards wait for the person (" + std::to_string(own)) +
                            "); nothing was asked or done. Go on once they have answered some, and ask only for what "
                            "you need next");
}

CardDesk::Entry* CardDesk::find(int64_t id) {
  const auto found = std::ranges::find(open_, id, &Entry::id);
  return found == open_.end() ? nullptr : &*found;
}

/// True when nobody could answer the card: it is over then.
bool CardDesk::endUnseen(const Entry& entry) {
  if (entry.how.waits || entry.how.elsewhere || isSeen()) return false;
  finish(entry.id, End::Way::unseen, {});
  return true;
}

/// Shows a card for as long as it has; false when it ended instead.
bool CardDesk::put(Entry& entry) {
  if (endUnseen(entry)) return false;
  const double now = services_.clock.now();
  const bool begins = !entry.how.inLine && !entry.wasShown;
  if (begins) entry.until = now + entry.how.life;
  const double left = begins ? entry.how.life : std::max(entry.until - now, 1.0);
  const double life = std::min(entry.how.onDevices.value_or(left), left);
  entry.waiting = false;
  entry.shown = entry.wasShown = true;
  entry.leaves = life < left ? now + life : never;
  std::visit(
      [&](auto& card) {
        card.id = entry.number;
        card.life = life;
      },
      entry.card);
  services_.show(entry.card);
  return true;
}

void CardDesk::takeAway(Entry& entry) {
  if (!std::exchange(entry.shown, false)) return;
  if (entry.leaves < never) entry.how.onDevices = std::max(0.0, entry.leaves - services_.clock.now());
  services_.gone(entry.number);
}

void CardDesk::finish(int64_t id, End::Way way, Tap tap) {
  const auto found = std::ranges::find(open_, id, &Entry::id);
  takeAway(*found);
  const bool wasShown = found->wasShown;
  over_.push_back({std::move(*found), {id, way, std::move(tap), wasShown}});
  open_.erase(found);
}

/// Shows the next card of the line when none is up, or when somebody waits for the next one and nobody for that which
/// is: it comes back later.
void CardDesk::advance() {
  while (Entry* next = nextInLine()) {
    const auto up = std::ranges::find_if(open_, [](const Entry& each) { return each.how.inLine && each.shown; });
    if (up != open_.end()) {
      if (isAwaited(*up) || !isAwaited(*next)) return;
      takeAway(*up);
      up->waiting = true;
    }
    if (put(*next)) return;
  }
}

CardDesk::Entry* CardDesk::nextInLine() {
  Entry* next = nullptr;
  for (Entry& each : open_) {
    if (!each.how.inLine || !each.waiting) continue;
    if (!next || (isAwaited(each) && !isAwaited(*next))) next = &each;
  }
  return next;
}

/// When nobody can answer it any more.
double CardDesk::endOf(const Entry& entry) {
  if (entry.waiting && entry.how.later) return never;
  return entry.waiting || entry.how.elsewhere ? entry.until : std::min(entry.leaves, entry.until);
}

std::optional<double> CardDesk::lastMoment(int64_t id) {
  Hold hold(monitor_);
  const Entry* entry = find(id);
  if (!entry) return std::nullopt;
  if (!entry->waiting || entry->how.elsewhere) return endOf(*entry);
  // The cards before it have their time first.
  double begins = services_.clock.now();
  for (const Entry& each : open_) {
    if (each.how.inLine && each.shown) begins = std::max(begins, std::min(each.leaves, each.until));
  }
  for (const Entry& each : open_) {
    if (each.how.inLine && each.waiting) begins += each.how.onDevices.value_or(each.how.life);
    if (each.id == id) break;
  }
  return std::min(begins, entry->until);
}

bool CardDesk::endLate() {
  const double now = services_.clock.now();
  std::vector<std::pair<int64_t, End::Way>> late;
  for (Entry& each : open_) {
    if (each.withdrawn <= now) {
      late.emplace_back(each.id, End::Way::withdrawn);
    } else if (endOf(each) <= now) {
      late.emplace_back(each.id, End::Way::timedOut);
    } else if (each.leaves <= now) {
      takeAway(each);
    }
  }
  for (const auto& [id, way] : late) finish(id, way, {});
  return !late.empty();
}

double CardDesk::nextMoment() const {
  double next = never;
  for (const Entry& each : open_) {
    next = std::min({next, endOf(each), each.shown ? each.leaves : never, each.withdrawn});
  }
  return next;
}

/// Ends what nobody answered in time.
void CardDesk::keepTime() {
  while (!Base::currentStop().stop_requested()) {
    change([&]() HOLDING(monitor_) { return endLate(); });
    Hold hold(monitor_);
    const double next = nextMoment();
    const auto isEarlier = [&]() HOLDING(monitor_) { return nextMoment() < next; };
    if (next < never) {
      hold.wait(services_.clock, next, isEarlier);
    } else {
      hold.wait(isEarlier);
    }
  }
}

}  // namespace PlimMCP
