#include "PlimMCP/SignIn/Grants.h"

#include <algorithm>
#include <stdexcept>

#include "Base/Time/Clock.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Keys/Tokens.h"

namespace PlimMCP {
namespace {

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
}

/// Puts new tokens in the place of the old.
Grants::Issued Grants::renewed(Grant& grant, double now) const {
  Issued issued{randomToken(), randomToken(), static_cast<int64_t>(policy_.mcpGrantAccessLife)};
  grant.access = tokenHash(issued.access);
  grant.accessUntil = now + policy_.mcpGrantAccessLife;
  grant.refresh = tokenHash(issued.refresh);
  grant.refreshUntil = now + policy_.mcpGrantRefreshLife;
  return issued;
}

Grants::Issued Grants::issue(const std::string& asker) const {
  const double now = clock_.since1970();
  Grant grant{.id = randomToken().substr(0, 6), .asker = asker, .made = now};
  Issued issued = renewed(grant, now);
  mustBeKept(store_.change([&](std::vector<Grant>& grants) { grants.push_back(grant); }));
  return issued;
}

std::optional<Grants::Issued> Grants::renew(const std::string& refresh) const {
  const double now = clock_.since1970();
  const std::string hash = tokenHash(refresh);
  auto isLive = [&](const Grant& each) { return each.refresh == hash && now < each.refreshUntil; };
  if (std::ranges::none_of(store_.load(), isLive)) return std::nullopt;
  std::optional<Issued> issued;
  mustBeKept(store_.change([&](std::vector<Grant>& grants) {
    auto grant = std::ranges::find_if(grants, isLive);
    if (grant != grants.end()) issued = renewed(*grant, now);
  }));
  return issued;
}

std::optional<Grants::Grant> Grants::holder(const std::string& access) const {
  const double now = clock_.since1970();
  const std::string hash = tokenHash(access);
  for (Grant& grant : store_.load()) {
    if (HTTPDoor::same(grant.access, hash) && now < grant.accessUntil) return std::move(grant);
  }
  return std::nullopt;
}

bool Grants::lives(const std::string& id) const {
  const double now = clock_.since1970();
  return std::ranges::any_of(store_.load(),
                             [&](const Grant& each) { return each.id == id && now < each.refreshUntil; });
}

void addGrants(ToolDoor& door, const Grants& grants) {
  door.recognise([&grants](const std::string& token) -> std::optional<Caller> {
    std::optional<Grants::Grant> grant = grants.holder(token);
    if (!grant) return std::nullopt;
    return Caller{.credential = "sign-in " + grant->id,
                  .subject = "caller",
                  .way = Caller::Way::signIn,
                  .holds = [&grants, id = grant->id] { return grants.lives(id); }};
  });
}

}  // namespace PlimMCP
