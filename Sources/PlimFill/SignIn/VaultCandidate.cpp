#include "PlimFill/SignIn/VaultCandidate.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Vault/PublicSuffixes.h"

namespace PlimFill {

std::vector<VaultCandidate> logins(const PlimCore::SignInPlace& at, const std::vector<PlimCore::KeptSecret>& items,
                                   const PlimCore::PublicSuffixes& suffixes) {
  std::vector<VaultCandidate> found;
  for (const PlimCore::KeptSecret& each : items) {
    if (!each.item.kind.login()) continue;
    if (const auto fit = PlimCore::VaultMatch::fit(each.item, at, suffixes)) found.push_back({each, *fit});
  }
  std::ranges::stable_sort(found, isBefore);
  return found;
}

bool isBefore(const VaultCandidate& a, const VaultCandidate& b) {
  if (a.fit.fit != b.fit.fit) return a.fit.fit > b.fit.fit;
  if (a.fit.downgraded != b.fit.downgraded) return b.fit.downgraded;
  if (a.kept.kept != b.kept.kept) return a.kept.kept > b.kept.kept;  // a missing date is the earliest
  return Base::nfc(a.kept.name()) < Base::nfc(b.kept.name());
}

}  // namespace PlimFill
