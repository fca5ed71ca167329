#include "PlimCore/Vault/VaultMatch.h"

#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimCore::VaultMatch {
namespace {

std::optional<Fit> fitOf(const VaultSite& site, const WebOrigin& page, const PublicSuffixes& suffixes) {
  using Scheme = WebOrigin::Scheme;
  const WebOrigin& its = site.origin;
  const bool downgraded = its.scheme == Scheme::https && page.scheme == Scheme::http;
  if (its.host == page.host && its.port == page.port) return Fit{VaultFit::host, downgraded};
  const bool isSameSite =
      site.match == VaultSite::Match::site && suffixes.registrable(its.host) == suffixes.registrable(page.host);
  return isSameSite ? std::optional(Fit{VaultFit::site, downgraded}) : std::nullopt;
}

std::optional<Fit> fitOf(const VaultPlace& place, const SignInPlace& at, const PublicSuffixes& suffixes) {
  if (const VaultSite* site = place.site()) return at.origin() ? fitOf(*site, *at.origin(), suffixes) : std::nullopt;
  const bool isApp = at.bundleID() && *at.bundleID() == *place.bundleID();
  return isApp ? std::optional(Fit{VaultFit::app}) : std::nullopt;
}

bool isBetter(const Fit& a, const Fit& b) { return a.fit != b.fit ? a.fit > b.fit : !a.downgraded && b.downgraded; }

struct Best {
  const VaultPlace* place = nullptr;  ///< missing when none fits
  Fit fit;
};

Best best(const VaultItem& item, const SignInPlace& at, const PublicSuffixes& suffixes) {
  Best best;
  for (const VaultPlace& each : item.places) {
    const std::optional<Fit> fit = fitOf(each, at, suffixes);
    if (fit && (!best.place || isBetter(*fit, best.fit))) best = {&each, *fit};
  }
  return best;
}

}  // namespace

std::optional<Fit> fit(const VaultItem& item, const SignInPlace& at, const PublicSuffixes& suffixes) {
  const Best found = best(item, at, suffixes);
  return found.place ? std::optional(found.fit) : std::nullopt;
}

std::optional<std::string> reason(const VaultItem& item, const SignInPlace& at, const PublicSuffixes& suffixes) {
  const VaultPlace* place = best(item, at, suffixes).place;
  if (!place) return std::nullopt;
  if (const std::string* app = place->bundleID()) return "its app " + *app;
  return "its site " + reach(*place->site(), suffixes) + ", so " + at.text();
}

std::string reach(const VaultSite& site, const PublicSuffixes& suffixes) {
  if (site.match == VaultSite::Match::host) return "only " + site.origin.text();
  return suffixes.registrable(site.origin.host) + " and every subdomain of it";
}

}  // namespace PlimCore::VaultMatch
