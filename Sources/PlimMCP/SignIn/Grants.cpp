#include "PlimMCP/SignIn/Grants.h"

#include <algorithm>
#include <stdexcept>

#include "Base/Time/Clock.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Keys/Tokens.h"

namespace PlimMCP {
namespace {

constexpr size_t lineDigits = 32;  // of a refresh token's 64
constexpr double secondsToRenewAgain = 60;
constexpr double usedEach = 3600;  // seconds after which a use is written down again
constexpr std::string_view credential = "sign-in ";

std::string lineOf(const std::string& refresh) { return refresh.substr(0, lineDigits); }

void mustBeKept(bool kept) {
  if (!kept) throw std::runtime_error("The tokens of a sign-in could not be stored.");
}

}  // namespace

BASE_FIELDS(Grants::Grant) {
  field("id", it.id);
  field("asker", it.asker);
  field("made", it.made);
  field("access", it.access);
  field("accessUntil", it.accessUntil);
  field("refresh", it.refresh);
  field("refreshUntil", it.refreshUntil);
  field("line", it.line);
  field("before", it.before);
  field("client", it.client);
  field("used", it.used);
  field("approvedBy", it.approvedBy);
  field("renewed", it.renewed);
}

Grants::Grants(const PlimCore::ToolPolicy& policy, const Base::WallClock& clock, Store& store, Stolen stolen)
    : policy_(policy), clock_(clock), store_(store), stolen_(std::move(stolen)), began_(clock.since1970()) {}

/// Puts new tokens in the place of the old. All refresh tokens of a grant begin alike, so that any earlier one is known
/// for what it is.
Grants::Issued Grants::renewed(Grant& grant, const std::string& line, double now) const {
  Issued issued{randomToken(), line + randomToken().substr(lineDigits),
                static_cast<int64_t>(policy_.mcpGrantAccessLife), grant.id};
  grant.line = tokenHash(line);
  if (!grant.access.empty()) grant.before = grant.access;
  grant.access = tokenHash(issued.access);
  grant.accessUntil = now + policy_.mcpGrantAccessLife;
  grant.refresh = tokenHash(issued.refresh);
  grant.refreshUntil = now + policy_.mcpGrantRefreshLife;
  return issued;
}

Grants::Issued Grants::issue(const std::string& asker, const std::optional<std::string>& approvedBy) const {
  const double now = clock_.since1970();
  Grant grant{.id = randomToken().substr(0, 6), .asker = asker, .made = now, .approvedBy = approvedBy};
  Issued issued = renewed(grant, lineOf(randomToken()), now);
  mustBeKept(store_.change([&](std::vector<Grant>& grants) { grants.push_back(grant); }));
  return issued;
}

/// The answer that the token already got, or came with, while it may have it again.
std::optional<Grants::Issued> Grants::again(const std::string& hash, double now) const {
  std::erase_if(renewed_, [&](const auto& each) { return each.second.until <= now; });
  const auto found = std::ranges::find_if(
      renewed_, [&](const auto& each) { return each.first == hash || tokenHash(each.second.issued.refresh) == hash; });
  return found != renewed_.end() && lives(found->second.issued.id) ? std::optional(found->second.issued) : std::nullopt;
}

std::optional<Grants::Issued> Grants::renew(const std::string& refresh) const {
  const std::string hash = tokenHash(refresh), line = tokenHash(lineOf(refresh));
  const auto isIt = [&](const Grant& each) { return each.refresh == hash; };
  const auto hadIt = [&](const Grant& each) { return each.line == line && each.refresh != hash; };
  std::optional<Issued> issued;
  std::optional<std::string> copied;
  {
    Base::Monitor::Hold hold(monitor_);
    const double now = clock_.since1970();
    if (std::optional<Issued> answer = again(hash, now)) return answer;
    const std::vector<Grant> all = store_.load();
    // What the last run of the host answered shortly before is not known any more.
    const auto isAnswered = [&](const Grant& each) {
      if (each.renewed && *each.renewed >= began_) return false;
      return now < each.renewed.value_or(began_) + secondsToRenewAgain;
    };
    const auto grant = std::ranges::find_if(all, hadIt);
    if (grant != all.end() && !isAnswered(*grant)) copied = grant->id;
    if (std::ranges::any_of(all, isIt)) {
      mustBeKept(store_.change([&](std::vector<Grant>& grants) {
        const auto grant = std::ranges::find_if(grants, isIt);
        if (grant == grants.end() || now >= grant->refreshUntil) return;
        issued = renewed(*grant, lineOf(refresh), now);
        grant->renewed = now;
      }));
    }
    if (issued) renewed_[hash] = {*issued, now + secondsToRenewAgain};
  }
  if (copied) endStolen(*copied);
  return issued;
}

std::optional<Grants::Grant> Grants::end(const std::string& id) const {
  std::optional<Grant> ended;
  mustBeKept(store_.change([&](std::vector<Grant>& grants) {
    const auto grant = std::ranges::find(grants, id, &Grant::id);
    if (grant == grants.end()) return;
    ended = std::move(*grant);
    grants.erase(grant);
  }));
  return ended;
}

void Grants::endStolen(const std::string& id) const {
  const std::optional<Grant> ended = end(id);
  if (ended && stolen_) stolen_(*ended);
}

std::optional<Grants::Grant> Grants::holder(const std::string& access) const {
  const double now = clock_.since1970();
  const std::string hash = tokenHash(access);
  for (Grant& grant : store_.load()) {
    if (HTTPDoor::same(grant.access, hash) && now < grant.accessUntil) return std::move(grant);
  }
  return std::nullopt;
}

void Grants::use(const std::string& id, const std::optional<std::string>& client) const {
  const double now = clock_.since1970();
  {
    Base::Monitor::Hold hold(usesMonitor_);
    uses_[id] = now;
  }
  const auto isNews = [&](const Grant& each) {
    return each.id == id && ((client && each.client != client) || now - each.used.value_or(0) >= usedEach);
  };
  if (std::ranges::none_of(store_.load(), isNews)) return;
  store_.change([&](std::vector<Grant>& grants) {
    const auto grant = std::ranges::find(grants, id, &Grant::id);
    if (grant == grants.end()) return;
    if (client) grant->client = client;
    grant->used = now;
  });
}

std::optional<double> Grants::lastUse(const Grant& grant) const {
  Base::Monitor::Hold hold(usesMonitor_);
  const auto known = uses_.find(grant.id);
  return known == uses_.end() ? grant.used : known->second;
}

bool Grants::wasGood(const std::string& access) const {
  const std::string hash = tokenHash(access);
  return std::ranges::any_of(store_.load(),
                             [&](const Grant& each) { return each.access == hash || each.before == hash; });
}

bool Grants::lives(const std::string& id) const {
  const double now = clock_.since1970();
  return std::ranges::any_of(store_.load(),
                             [&](const Grant& each) { return each.id == id && now < each.refreshUntil; });
}

std::string credentialOf(const std::string& grant) { return std::string(credential) + grant; }

std::optional<std::string> grantOf(const std::string& given) {
  return given.starts_with(credential) ? std::optional(given.substr(credential.size())) : std::nullopt;
}

void addGrants(ToolDoor& door, const Grants& grants) {
  door.recognise([&grants](const std::string& token) -> std::optional<Caller> {
    std::optional<Grants::Grant> grant = grants.holder(token);
    if (!grant) return std::nullopt;
    return Caller{.credential = credentialOf(grant->id),
                  .subject = "caller",
                  .way = Caller::Way::signIn,
                  .holds = [&grants, id = grant->id] { return grants.lives(id); }};
  });
  door.remember([&grants](const std::string& token) { return grants.wasGood(token); });
}

}  // namespace PlimMCP
