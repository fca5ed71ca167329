#include "PlimVault/Book/VaultCodes.h"

#include "Base/Text/Text.h"

namespace PlimVault {
namespace {

constexpr std::string_view qrStart = "plim-vault-join:";

}  // namespace

JoinCode JoinCode::made(const VaultSealer& sealer) { return JoinCode(sealer.newVaultKey().raw.substr(0, seedBytes)); }

std::optional<JoinCode> JoinCode::fromQR(std::string_view text) {
  if (!text.starts_with(qrStart)) return std::nullopt;
  try {
    return fromWords(text.substr(qrStart.size()));
  } catch (const WordCodeError&) {
    return std::nullopt;
  }
}

std::string JoinCode::qr() const { return std::string(qrStart) + Base::joined(words(), " "); }

RecoveryCode::RecoveryCode(std::string seed) : seed_(std::move(seed)) {
  if (seed_.size() != seedBytes) throw WordCodeError::seedBytes(seed_.size(), seedBytes);
}

bool RecoveryCode::matches(std::string_view typed, size_t place) const {
  const std::vector<std::string> all = words();
  return place < all.size() && WordCode::matches(typed, all[place]);
}

}  // namespace PlimVault
