#include "PlimFill/Fill/AutoFillList.h"

#include <algorithm>
#include <map>
#include <set>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Vault/PublicSuffixes.h"

namespace PlimFill::AutoFillList {

using PlimCore::KeptSecret;
using PlimCore::WebOrigin;

std::vector<WebOrigin> pages(const std::vector<std::string>& sites) {
  std::vector<WebOrigin> pages;
  for (const std::string& each : sites) {
    if (auto origin = WebOrigin::of(each)) pages.push_back(*std::move(origin));
  }
  return pages;
}

Offer offer(const std::vector<WebOrigin>& pages, const std::vector<KeptSecret>& items,
            const PlimCore::PublicSuffixes& suffixes) {
  std::map<std::string, VaultCandidate> best;
  for (const WebOrigin& page : pages) {
    for (VaultCandidate& each : logins(PlimCore::SignInPlace::page(page), items, suffixes)) {
      const auto [known, isNew] = best.try_emplace(each.kept.name(), each);
      const PlimCore::VaultMatch::Fit &now = each.fit, &before = known->second.fit;
      const bool isBetter = now.fit > before.fit || (now.fit == before.fit && before.downgraded && !now.downgraded);
      if (!isNew && isBetter) known->second = std::move(each);
    }
  }
  Offer offer;
  for (const KeptSecret& each : items) {
    if (each.item.kind.login() && !best.contains(each.name())) offer.rest.push_back(each);
  }
  for (auto& [name, candidate] : best) offer.fit.push_back(std::move(candidate));
  std::ranges::stable_sort(offer.fit, isBefore);
  std::ranges::stable_sort(offer.rest, {}, [](const KeptSecret& each) { return Base::nfc(each.name()); });
  return offer;
}

std::vector<KeptPasskey> passkeys(const std::string& site, const std::vector<Base::Data>& allowed,
                                  const std::vector<KeptSecret>& items) {
  std::vector<KeptPasskey> found = passkeysOf(items);
  const std::string asked = Base::lower(site);
  std::erase_if(found, [&](const KeptPasskey& each) {
    const bool isAllowed = allowed.empty() || std::ranges::find(allowed, each.passkey.credential) != allowed.end();
    return each.passkey.site != asked || !isAllowed;
  });
  std::ranges::stable_sort(found, {}, [](const KeptPasskey& each) { return Base::nfc(each.name()); });
  return found;
}

std::vector<Identity> identities(const std::vector<KeptSecret>& items) {
  std::vector<Identity> identities;
  std::set<Identity> known;
  const auto add = [&](Identity identity) {
    if (known.insert(identity).second) identities.push_back(std::move(identity));
  };
  for (const KeptSecret& each : items) {
    const PlimCore::VaultKind::Login* login = each.item.kind.login();
    for (const PlimCore::VaultPlace& place : each.item.places) {
      if (!login || !place.site()) continue;
      const std::string& host = place.site()->origin.host;
      if (each.item.hasPassword) {
        add({Identity::Kind::password, host, login->account.empty() ? each.name() : login->account, each.name()});
      }
      if (each.item.hasOneTime) add({Identity::Kind::oneTimeCode, host, each.name(), each.name()});
    }
  }
  return identities;
}

std::string personPart(PlimCore::SecretFilter& filter, const PlimCore::SecretRef& ref) {
  const std::string text = ref.description();
  const PlimCore::Resolved resolved = filter.resolve({PlimCore::Action::Type{text}}, PlimCore::SecretUse::person());
  const auto* typed = resolved.action.as<PlimCore::Action::Type>();
  // A name that none can have is no reference, and stays as it is.
  if (!typed || typed->text == text) throw PlimCore::SecretUnknown(ref);
  return typed->text;
}

}  // namespace PlimFill::AutoFillList
