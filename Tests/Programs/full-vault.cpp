#include <iostream>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace {

PlimCore::StoredItem login(int64_t number) {
  PlimCore::VaultItem item;
  item.name = "login-" + std::to_string(number);
  item.kind = PlimCore::VaultKind::login("ann@example.com");
  item.places = {
      PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("https://site" + std::to_string(number) + ".example"),
                                 PlimCore::VaultSite::Match::site)};
  return {Base::base64URL(Base::randomBytes(15)), std::move(item)};
}

}  // namespace

/// Fills the vault of the user whose home folder this is, with so many logins or with values of your own.
int main(int count, char** texts) {
  std::vector<PlimCore::StoredItem> all;
  const auto logins = count == 2 ? Base::wholeNumber(texts[1]) : std::nullopt;
  for (int64_t number = 0; number < logins.value_or(0); number++) all.push_back(login(number));
  for (int i = 1; !logins && i < count; i++) {
    const std::string text = texts[i];
    const size_t end = text.find('=');
    if (end == text.npos) break;
    PlimCore::VaultItem item;
    item.name = text.substr(0, end);
    all.push_back({text.substr(end + 1), std::move(item)});
  }
  if (all.empty()) {
    std::cerr << "usage: full-vault COUNT\n   or: full-vault NAME=VALUE...\n";
    return 2;
  }
  PlimVault::KeychainStore(std::make_shared<System::Keychain>(System::Keychain::standardFile())).keepAll(all);
}
