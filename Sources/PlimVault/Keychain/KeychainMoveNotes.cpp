#include "PlimVault/Keychain/KeychainMoveNotes.h"

#include "Base/Text/Coding.h"
#include "PlimVault/Keychain/KeychainVaultDevice.h"
#include "System/Crypto/Digest.h"

namespace PlimVault {

KeychainMoveNotes::KeychainMoveNotes(std::shared_ptr<const System::Keychain> keychain)
    : text_(deviceText(std::move(keychain), "moves")) {}

std::string KeychainMoveNotes::digest(const PlimCore::StoredItem& item) const {
  return Base::hex(System::sha256(Base::toJSON(item.item).encoded() + '\0' + item.value));
}

std::map<std::string, PlimCore::MoveNotes::Left> KeychainMoveNotes::load() {
  const std::optional<std::string> text = text_.read();
  if (!text) return {};
  try {
    return Base::fromJSON<std::map<std::string, Left>>(Base::JSON::parse(*text));
  } catch (const Base::JSONError&) {
    return {};
  }
}

void KeychainMoveNotes::save(const std::map<std::string, Left>& places) { text_.write(Base::toJSON(places).encoded()); }

}  // namespace PlimVault
