#include "PlimCore/Filter/Around.h"

#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Vault/PublicSuffixes.h"

namespace PlimCore {
namespace {

std::string ofSite(const std::string& host) { return "site " + PublicSuffixes::standard().registrable(host); }

}  // namespace

std::string Around::ofApp(const std::string& bundleID) { return "app " + bundleID; }

std::string Around::of(const TextPlace& place) {
  if (place.site && !place.site->empty()) return ofSite(*place.site);  // a file is of no site
  return place.app ? ofApp(*place.app) : "";
}

std::string Around::of(const SignInPlace& place) {
  return place.origin() ? ofSite(place.origin()->host) : ofApp(*place.bundleID());
}

}  // namespace PlimCore
