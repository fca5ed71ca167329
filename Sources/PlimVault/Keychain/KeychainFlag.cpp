#include "PlimVault/Keychain/KeychainFlag.h"

#include "PlimVault/Keychain/KeychainError.h"

namespace PlimVault {
namespace {

constexpr std::string_view yes = "1", no = "0";

}  // namespace

std::optional<bool> KeychainFlag::read() const {
  return inKeychain("read " + name(), [&]() -> std::optional<bool> {
    const auto items = keychain_->items();
    const System::KeychainItem* item = System::Keychain::find(*items, service_, account_);
    return item ? std::optional(keychain_->value(*item) == yes) : std::nullopt;
  });
}

void KeychainFlag::write(bool value) const {
  inKeychain("keep " + name(), [&] {
    keychain_->change([&](System::Keychain::Draft& draft) {
      const System::KeychainItem* kept = draft.find(service_, account_);
      draft.put(kept ? *kept : System::KeychainItem{service_, account_, {}, {}, {}, {}, {}, {}}, value ? yes : no);
    });
  });
}

}  // namespace PlimVault
