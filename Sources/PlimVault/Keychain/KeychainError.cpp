#include "PlimVault/Keychain/KeychainError.h"

namespace PlimVault {

KeychainError::KeychainError(int status, const std::string& doing, const std::string& why)
    : std::runtime_error("keychain could not " + doing + ": " +
                         (why.empty() ? "status " + std::to_string(status) : why)),
      status(status) {}

}  // namespace PlimVault
