#include "PlimVault/Keychain/KeychainText.h"

#include "PlimVault/Keychain/KeychainError.h"

namespace PlimVault {

using Draft = System::Keychain::Draft;

std::optional<std::string> KeychainText::read() const {
  return inKeychain("read " + service_ + "/" + account_, [&]() -> std::optional<std::string> {
    const auto items = keychain_->items();
    const System::KeychainItem* item = System::Keychain::find(*items, service_, account_);
    return item ? std::optional(keychain_->value(*item)) : std::nullopt;
  });
}

void KeychainText::write(const std::string& text) const { put(text, true); }
void KeychainText::writeFirst(const std::string& text) const { put(text, false); }

void KeychainText::put(const std::string& text, bool isReplacing) const {
  inKeychain("keep " + service_ + "/" + account_, [&] {
    keychain_->change([&](Draft& draft) {
      const System::KeychainItem* kept = draft.find(service_, account_);
      if (kept && !isReplacing) return;
      draft.put(kept ? *kept : System::KeychainItem{service_, account_, label_, {}, {}, {}, {}, {}}, text);
    });
  });
}

void KeychainText::remove() const {
  inKeychain("forget " + service_ + "/" + account_,
             [&] { keychain_->change([&](Draft& draft) { draft.remove(service_, account_); }); });
}

}  // namespace PlimVault
