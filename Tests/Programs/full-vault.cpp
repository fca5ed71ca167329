#include <iostream>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimVault/Keychain/KeychainStore.h"

/// Keeps so many logins in the vault of the user whose home folder this is.
int main(int count, char** texts) {
  const auto items = count == 2 ? Base::wholeNumber(texts[1]) : std::nullopt;
  if (!items) {
    std::cerr << "usage: full-vault COUNT\n";
    return 2;
  }
  std::vector<PlimCore::StoredItem> all;
  for (int64_t number = 0; number < *items; number++) {
    PlimCore::VaultItem item;
    item.name = "login-" + std::to_string(number);
    item.kind = PlimCore::VaultKind::login("ann@example.com");
    item.places = {
        PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("https://site" + std::to_string(number) + ".example"),
                                   PlimCore::VaultSite::Match::site)};
    all.push_back({Base::base64URL(Base::randomBytes(15)), std::move(item)});
  }
  PlimVault::KeychainStore(std::make_shared<System::Keychain>(System::Keychain::standardFile())).keepAll(all);
}
