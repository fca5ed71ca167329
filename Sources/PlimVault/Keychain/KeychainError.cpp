#include "PlimVault/Keychain/KeychainError.h"

namespace PlimVault {
namespace {

std::string sentence(int status, const std::string& doing, const std::string& why) {
  if (status == noSharedKeychain) {
    return "there is no keychain here that your devices share";
  }
  return "keychain could not " + doing + ": " + (why.empty() ? "status " + std::to_string(status) : why);
}

}  // namespace

KeychainError::KeychainError(int status, const std::string& doing, const std::string& why)
    : std::runtime_error(sentence(status, doing, why)), status(status) {}

}  // namespace PlimVault
