#include "PlimVault/Keychain/KeychainError.h"

#include "PlimVault/Keychain/KeychainStore.h"

namespace PlimVault {
namespace {

std::string sentence(int status, const std::string& doing, const std::string& why) {
  if (status == noSharedKeychain) {
    return "plim.app에 키체인 그룹(" + std::string(KeychainStore::group) +
           ") 권한이 없어요. 프로필을 넣어 다시 서명해야 해요 (scripts/host-app.sh)";
  }
  return "keychain could not " + doing + ": " + (why.empty() ? "status " + std::to_string(status) : why);
}

}  // namespace

KeychainError::KeychainError(int status, const std::string& doing, const std::string& why)
    : std::runtime_error(sentence(status, doing, why)), status(status) {}

}  // namespace PlimVault
