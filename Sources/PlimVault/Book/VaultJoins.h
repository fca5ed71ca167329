#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "PlimVault/Book/VaultCodes.h"
#include "PlimVault/Book/VaultSealer.h"

/// How a device gets into the vault of the others: it shows a join code, the person types that into a member, and both
/// meet in a mailbox on the vault server whose name and key come from the code.
namespace PlimVault {

struct JoinAsk {
  std::string name;  ///< under which the device will be a member
  DeviceKey key;
  bool operator==(const JoinAsk&) const = default;
};
BASE_JSON(JoinAsk);

struct JoinAnswer {
  std::string vault;  ///< its id
  DeviceKey addedBy;
  std::string name;             ///< of the member that added the device
  std::optional<int64_t> list;  ///< the version of the list that let it in; older devices do not tell
  bool operator==(const JoinAnswer&) const = default;
};
BASE_JSON(JoinAnswer);

namespace VaultBook {

/// The mailbox's name: 32 hexadecimal digits.
std::string joinID(const JoinCode& code, const VaultSealer& sealer);
VaultKey joinKey(const JoinCode& code, const VaultSealer& sealer);

// What lies in the mailbox. What does not open or read throws System::CryptoError or Base::JSONError.

std::string seal(const JoinAsk& ask, const JoinCode& code, const VaultSealer& sealer);
std::string seal(const JoinAnswer& answer, const JoinCode& code, const VaultSealer& sealer);
JoinAsk openAsk(std::string_view box, const JoinCode& code, const VaultSealer& sealer);
JoinAnswer openAnswer(std::string_view box, const JoinCode& code, const VaultSealer& sealer);

}  // namespace VaultBook

}  // namespace PlimVault
