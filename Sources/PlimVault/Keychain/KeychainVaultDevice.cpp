#include "PlimVault/Keychain/KeychainVaultDevice.h"

#include <cstdlib>

namespace PlimVault {
namespace {

const std::string keysItem = "keys", heldItem = "held", codeItem = "code", memoryItem = "seen ",
                  givenUpItem = "given up";
const std::string deviceService = "app.plim.vault.device";
constexpr Base::JSON::Style exactly{.exactWholes = true};

/// The private keys as bare numbers.
struct DeviceSecrets {
  Base::Data signing, sealing;
};
BASE_JSON(DeviceSecrets);
BASE_FIELDS(DeviceSecrets) {
  field("signing", it.signing);
  field("sealing", it.sealing);
}

/// Missing when there is none.
template <class Record>
std::optional<Record> recordOf(const KeychainText& text) {
  const std::optional<std::string> kept = text.read();
  return kept ? std::optional(Base::fromJSON<Record>(Base::JSON::parse(*kept))) : std::nullopt;
}

/// In memory, gone with the person's login: a machine that is lost and taken out of the vault has nothing of it on its
/// disk. Missing where there is no such folder.
std::optional<Base::Path> stateFile() {
  const char* folder = std::getenv("XDG_RUNTIME_DIR");
  return folder && *folder ? std::optional(Base::Path(folder) / "plim-shared-vault.json") : std::nullopt;
}

}  // namespace

KeychainText deviceText(std::shared_ptr<const System::Keychain> keychain, const std::string& name) {
  return {std::move(keychain), deviceService, name, "plim vault: " + name};
}

bool KeychainVaultDevice::isMemory(const System::KeychainItem& item) {
  return item.service == deviceService && item.account.starts_with(memoryItem);
}

CryptoSealer KeychainVaultDevice::sealer() const {
  return CryptoSealer([keys = text(keysItem)] {
    std::optional<DeviceSecrets> secrets = recordOf<DeviceSecrets>(keys);
    if (!secrets) {
      const DeviceSecrets made{{System::P256Key::make().raw()}, {System::P256Key::make().raw()}};
      keys.writeFirst(Base::toJSON(made).encoded());
      secrets = recordOf<DeviceSecrets>(keys);
    }
    return CryptoSealer::Keys{System::P256Key::fromRaw(secrets.value().signing.bytes),
                              System::P256Key::fromRaw(secrets.value().sealing.bytes)};
  });
}

std::optional<VaultHeld> KeychainVaultDevice::load() { return recordOf<VaultHeld>(text(heldItem)); }
void KeychainVaultDevice::save(const VaultHeld& now) { text(heldItem).write(Base::toJSON(now).encoded(exactly)); }
void KeychainVaultDevice::forget() {
  text(heldItem).remove();
  if (const auto file = stateFile()) std::filesystem::remove(*file);
}

std::optional<VaultState> KeychainVaultDevice::lastState() {
  const auto file = stateFile();
  const std::optional<std::string> kept = file ? Base::readFile(*file) : std::nullopt;
  return kept ? std::optional(Base::fromJSON<VaultState>(Base::JSON::parse(*kept))) : std::nullopt;
}
void KeychainVaultDevice::keepState(const VaultState& state) {
  if (const auto file = stateFile()) Base::writeFile(*file, Base::toJSON(state).encoded(exactly));
}

VaultMemory KeychainVaultDevice::memory(const std::string& vault) {
  return recordOf<VaultMemory>(text(memoryItem + vault)).value_or(VaultMemory());
}
void KeychainVaultDevice::remember(const std::string& vault, const VaultMemory& memory) {
  text(memoryItem + vault).write(Base::toJSON(memory).encoded());
}

std::vector<VaultHeld> KeychainVaultDevice::givenUp() {
  return recordOf<std::vector<VaultHeld>>(text(givenUpItem)).value_or(std::vector<VaultHeld>());
}
void KeychainVaultDevice::keepGivenUp(const std::vector<VaultHeld>& all) {
  text(givenUpItem).write(Base::toJSON(all).encoded(exactly));
}

std::optional<std::string> KeychainVaultDevice::unshownCode() { return text(codeItem).read(); }

void KeychainVaultDevice::keepUnshownCode(const std::optional<std::string>& seed) {
  if (seed) {
    text(codeItem).write(*seed);
  } else {
    text(codeItem).remove();
  }
}

}  // namespace PlimVault
