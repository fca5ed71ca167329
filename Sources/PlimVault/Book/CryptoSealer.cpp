#include "PlimVault/Book/CryptoSealer.h"

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/Seal.h"

namespace PlimVault {
namespace {

constexpr size_t keySize = 32, entryIDSize = 16, pointSize = 65;

// Part of what devices agree on: a vault sealed under other labels does not open.
constexpr std::string_view wrapping = "plim vault key";
constexpr std::string_view recoverySigning = "plim recovery signing", recoverySealing = "plim recovery sealing";

}  // namespace

const CryptoSealer::Keys& CryptoSealer::keys() const {
  if (read_) std::call_once(isRead_, [this] { keys_.emplace(read_()); });
  return *keys_;
}

DeviceKey CryptoSealer::me() const { return {{keys().signing.publicKey()}, {keys().sealing.publicKey()}}; }

VaultKey CryptoSealer::newVaultKey() const { return {Base::randomBytes(keySize)}; }

std::string CryptoSealer::newEntryID() const { return Base::hex(Base::randomBytes(entryIDSize)); }

std::string CryptoSealer::seal(std::string_view plain, const VaultKey& key) const {
  return System::aesSeal(key.raw, plain);
}

std::string CryptoSealer::open(std::string_view box, const VaultKey& key) const {
  return System::aesOpen(key.raw, box);
}

std::string CryptoSealer::wrap(const VaultKey& key, const DeviceKey& device) const {
  return System::hpkeWrap(device.sealing.bytes, wrapping, key.raw);
}

VaultKey CryptoSealer::unwrap(std::string_view wrapped) const {
  if (wrapped.size() <= pointSize) throw VaultRefusal(VaultRefusal::Kind::cannotOpen);
  return {System::hpkeUnwrap(keys().sealing, wrapping, wrapped)};
}

std::string CryptoSealer::sign(std::string_view bytes) const { return keys().signing.sign(bytes); }

bool CryptoSealer::verify(std::string_view signature, std::string_view bytes, const DeviceKey& by) const {
  return System::signedBy(by.signing.bytes, signature, bytes);
}

std::string CryptoSealer::derive(std::string_view secret, std::string_view label, size_t count) const {
  return System::hkdf(secret, label, count);
}

std::unique_ptr<VaultSealer> CryptoSealer::recoverySealer(std::string_view seed) const {
  auto key = [&](std::string_view label) { return System::P256Key::fromRaw(derive(seed, label, keySize)); };
  return std::make_unique<CryptoSealer>(key(recoverySigning), key(recoverySealing));
}

}  // namespace PlimVault
