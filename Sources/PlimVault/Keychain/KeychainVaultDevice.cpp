#include "PlimVault/Keychain/KeychainVaultDevice.h"

#include "PlimVault/Keychain/KeychainError.h"

namespace PlimVault {
namespace {

using Draft = System::Keychain::Draft;

const std::string ofDevice = "app.plim.vault.device", keysItem = "keys", heldItem = "held", codeItem = "code";

/// The private keys as bare numbers.
struct DeviceSecrets {
  Base::Data signing, sealing;
};
BASE_JSON(DeviceSecrets);
BASE_FIELDS(DeviceSecrets) {
  field("signing", it.signing);
  field("sealing", it.sealing);
}

void put(Draft& draft, const std::string& name, const std::string& value) {
  const System::KeychainItem* kept = draft.find(ofDevice, name);
  draft.put(kept ? *kept : System::KeychainItem{ofDevice, name, "plim vault: " + name, {}, {}, {}, {}, {}}, value);
}

}  // namespace

CryptoSealer KeychainVaultDevice::sealer() const {
  std::optional<std::string> kept = read(keysItem);
  if (!kept) {
    const DeviceSecrets made{{System::P256Key::make().raw()}, {System::P256Key::make().raw()}};
    inKeychain("keep the vault's " + keysItem, [&] {
      keychain_->change([&](Draft& draft) {
        // Another process may have made them by now.
        if (!draft.find(ofDevice, keysItem)) put(draft, keysItem, Base::toJSON(made).encoded());
      });
    });
    kept = read(keysItem);
  }
  const auto secrets = Base::fromJSON<DeviceSecrets>(Base::JSON::parse(kept.value()));
  return CryptoSealer(System::P256Key::fromRaw(secrets.signing.bytes), System::P256Key::fromRaw(secrets.sealing.bytes));
}

std::optional<VaultHeld> KeychainVaultDevice::load() {
  const std::optional<std::string> kept = read(heldItem);
  if (!kept) return std::nullopt;
  return Base::fromJSON<VaultHeld>(Base::JSON::parse(*kept));
}

void KeychainVaultDevice::save(const VaultHeld& now) {
  write(heldItem, Base::toJSON(now).encoded({.exactWholes = true}));
}

void KeychainVaultDevice::forget() { remove(heldItem); }

std::optional<std::string> KeychainVaultDevice::unshownCode() { return read(codeItem); }

void KeychainVaultDevice::keepUnshownCode(const std::optional<std::string>& seed) {
  if (seed) {
    write(codeItem, *seed);
  } else {
    remove(codeItem);
  }
}

std::optional<std::string> KeychainVaultDevice::read(const std::string& name) const {
  return inKeychain("read the vault's " + name, [&]() -> std::optional<std::string> {
    const auto items = keychain_->items();
    const System::KeychainItem* item = System::Keychain::find(*items, ofDevice, name);
    return item ? std::optional(keychain_->value(*item)) : std::nullopt;
  });
}

void KeychainVaultDevice::write(const std::string& name, const std::string& value) const {
  inKeychain("keep the vault's " + name, [&] { keychain_->change([&](Draft& draft) { put(draft, name, value); }); });
}

void KeychainVaultDevice::remove(const std::string& name) const {
  inKeychain("forget the vault's " + name,
             [&] { keychain_->change([&](Draft& draft) { draft.remove(ofDevice, name); }); });
}

}  // namespace PlimVault
