#include "PlimCore/Vault/VaultMatch.h"

#include <algorithm>

#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimCore::VaultMatch {
namespace {

bool covers(const VaultSite& site, const WebOrigin& page) {
  const WebOrigin& its = site.origin;
  if (its.scheme == WebOrigin::Scheme::https && page.scheme == WebOrigin::Scheme::http) return false;
  if (its.host == page.host && its.port == page.port) return true;
  return site.match == VaultSite::Match::site && (its.host == page.host || page.host.ends_with("." + its.host));
}

}  // namespace

bool fits(const VaultItem& item, const SignInPlace& at) {
  return std::ranges::any_of(item.places, [&](const VaultPlace& place) {
    if (const VaultSite* site = place.site()) return at.origin() && covers(*site, *at.origin());
    return at.bundleID() && *at.bundleID() == *place.bundleID();
  });
}

std::string reach(const VaultSite& site) {
  if (site.match == VaultSite::Match::host) return "only " + site.origin.text();
  return site.origin.host + " and every subdomain of it";
}

}  // namespace PlimCore::VaultMatch
