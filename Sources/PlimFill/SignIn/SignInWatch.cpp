#include "PlimFill/SignIn/SignInWatch.h"

#include <algorithm>

namespace PlimFill {

using PlimCore::KeptSecret;

SignInOutcome SignInWatch::judge(const PlimCore::SignInLook& look) {
  if (!look.passwordShown) return sawPassword_ ? SignInOutcome::passed : SignInOutcome::open;
  sawPassword_ = true;
  const bool isAlerted = !std::ranges::includes(baseline.alerts, look.alerts);
  return isAlerted || (look.invalid && !baseline.invalid) ? SignInOutcome::refused : SignInOutcome::open;
}

bool signedIn(PlimCore::SecretStore& store, const std::string& name, SignInOutcome outcome,
              const PlimCore::RefusedSignIn& refusal) {
  return store.asOne([&](PlimCore::SecretStore& store) {
    if (outcome == SignInOutcome::open) return false;
    const std::vector<KeptSecret> items = store.items();
    const KeptSecret* found = PlimCore::named(items, name);
    if (!found || !found->item.kind.login()) return false;
    PlimCore::VaultItem item = found->item;
    if (outcome == SignInOutcome::refused) {
      item.refused = refusal;
    } else if (!item.refused) {
      return false;
    } else {
      item.refused.reset();
    }
    store.describe(item);
    return true;
  });
}

void dismissRefused(PlimCore::SecretStore& store, const std::string& name) {
  store.asOne([&](PlimCore::SecretStore& store) {
    for (KeptSecret& each : store.items()) {
      if (each.name() != name) continue;
      if (each.item.refused) {
        each.item.refused.reset();
        store.describe(each.item);
      }
      return;
    }
  });
}

}  // namespace PlimFill
