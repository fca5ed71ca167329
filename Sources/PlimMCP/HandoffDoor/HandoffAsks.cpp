#include "PlimMCP/HandoffDoor/HandoffAsks.h"

#include "PlimMCP/Keys/Tokens.h"

namespace PlimMCP {

HandoffAsks::HandoffAsks(const Base::Clock& clock, const Base::WallClock& wall, double keep,
                         std::optional<OpenFile> file)
    : clock_(clock), wall_(wall), keep_(keep), file_(std::move(file)) {
  try {
    if (file_) published_ = file_->read().value_or(published_);
  } catch (const std::exception&) {
    published_ = {{}};
  }
  publish();  // what an earlier run asked is forgotten
}

HandoffAsks::~HandoffAsks() {
  {
    Hold hold(monitor_);
    asks_.clear();
  }
  publish();
}

HandoffAsks::Opening HandoffAsks::open(const std::string& owner, const Handoff::Request& request, double life) {
  Hold hold(monitor_);
  prune();
  if (const Entry* there = uncollected(owner, request)) {
    return {there->ask.state == State::asked ? Found::pending : Found::ended, there->ask.id};
  }
  std::string id = "ask_" + randomToken().substr(0, 12);
  asks_[id].ask = {.id = id, .owner = owner, .request = request, .expiresAt = wall_.since1970() + life};
  return {Found::opened, std::move(id)};
}

bool HandoffAsks::carries(const std::string& owner, const Handoff::Request& request) {
  Hold hold(monitor_);
  return uncollected(owner, request);
}

std::optional<HandoffAsks::Ask> HandoffAsks::ask(const std::string& id, const std::string& owner) {
  Hold hold(monitor_);
  prune();
  const Entry* entry = find(id);
  return entry && entry->ask.owner == owner ? std::optional(entry->ask) : std::nullopt;
}

std::vector<HandoffAsks::Ask> HandoffAsks::open() {
  Hold hold(monitor_);
  std::vector<Ask> asked;
  for (const auto& [id, entry] : asks_) {
    if (entry.ask.state == State::asked && !entry.moving) asked.push_back(entry.ask);
  }
  return asked;
}

bool HandoffAsks::raised(const std::string& id, int64_t card, double expiresAt,
                         std::optional<PlimCore::AgentSession> wakes) {
  const bool isOpen = [&] {
    Hold hold(monitor_);
    Entry* entry = find(id);
    if (!entry) return false;
    entry->ask.card = card;
    entry->ask.expiresAt = expiresAt;
    entry->ask.wakes = std::move(wakes);
    entry->opened = wall_.since1970();
    return entry->ask.state == State::asked;
  }();
  publish();
  return isOpen;
}

bool HandoffAsks::begin(const std::string& id) {
  Hold hold(monitor_);
  Entry* entry = find(id);
  if (!entry || entry->ask.state != State::asked) return false;
  return entry->moving = true;
}

void HandoffAsks::end(const std::string& id, Outcome outcome) {
  {
    Hold hold(monitor_);
    if (Entry* entry = find(id)) finish(hold, *entry, std::move(outcome));
  }
  publish();
}

bool HandoffAsks::withdraw(const std::string& id) {
  const bool isBack = [&] {
    Hold hold(monitor_);
    Entry* entry = find(id);
    return entry && !entry->moving && finish(hold, *entry, {State::withdrawn});
  }();
  publish();
  return isBack;
}

/// The first ending counts.
bool HandoffAsks::finish(Hold& hold, Entry& entry, Outcome outcome) {
  if (entry.ask.state != State::asked) return false;
  entry.ask.state = outcome.state;
  entry.ask.endedAt = wall_.since1970();
  entry.ask.result = std::move(outcome.result);
  entry.ask.status = outcome.status;
  hold.changed();
  return true;
}

void HandoffAsks::took(const std::string& id) {
  Hold hold(monitor_);
  if (Entry* entry = find(id)) entry->ask.delivered = entry->ask.state != State::asked;
}

bool HandoffAsks::isAttended(const std::string& id) {
  Hold hold(monitor_);
  const Entry* entry = find(id);
  return entry && entry->attending > 0;
}

void HandoffAsks::count(const std::string& id, int change) {
  Hold hold(monitor_);
  if (Entry* entry = find(id)) entry->attending += change;
}

void HandoffAsks::wait(const std::string& id, double seconds) {
  Hold hold(monitor_);
  hold.wait(clock_, clock_.now() + seconds, [&]() HOLDING(monitor_) {
    const Entry* entry = find(id);
    return !entry || entry->ask.state != State::asked;
  });
}

HandoffAsks::Entry* HandoffAsks::find(const std::string& id) {
  auto found = asks_.find(id);
  return found == asks_.end() ? nullptr : &found->second;
}

/// The key's ask for that request which is open, or else the one that ended last and still waits for the asker.
HandoffAsks::Entry* HandoffAsks::uncollected(const std::string& owner, const Handoff::Request& request) {
  Entry* last = nullptr;
  for (auto& [id, entry] : asks_) {
    const Ask& ask = entry.ask;
    if (ask.owner != owner || ask.request != request) continue;
    if (ask.state == State::asked) return &entry;
    const bool hasAnswer = ask.state != State::timedOut && ask.state != State::withdrawn;
    if (!hasAnswer || ask.delivered || ask.expiresAt <= wall_.since1970()) continue;
    if (!last || ask.endedAt > last->ask.endedAt) last = &entry;
  }
  return last;
}

void HandoffAsks::prune() {
  const double now = wall_.since1970();
  std::erase_if(asks_, [&](const auto& each) {
    const std::optional<double>& ended = each.second.ask.endedAt;
    return ended && now - *ended > keep_;
  });
}

std::vector<PlimCore::OpenAsk> HandoffAsks::openAsks() {
  Hold hold(monitor_);
  std::vector<PlimCore::OpenAsk> open;
  for (const auto& [id, entry] : asks_) {
    if (entry.ask.state == State::asked) open.push_back({id, entry.opened.value_or(wall_.since1970())});
  }
  return open;
}

/// Nothing depends on it but the wish not to be restarted now.
void HandoffAsks::publish() {
  if (!file_) return;
  publishing_.run({}, [this](const auto&) {
    std::vector<PlimCore::OpenAsk> open = openAsks();
    if (open == published_) return;
    try {
      file_->write(open);
      published_ = std::move(open);
    } catch (const Base::FileError&) {
    }
  });
}

}  // namespace PlimMCP
