#pragma once

#include <memory>
#include <optional>
#include <string>

#include "System/Keychain/Keychain.h"

namespace PlimVault {

/// A yes or no in the user's keychain. Throws KeychainError.
class KeychainFlag {
 public:
  KeychainFlag(std::shared_ptr<const System::Keychain> keychain, std::string service, std::string account)
      : keychain_(std::move(keychain)), service_(std::move(service)), account_(std::move(account)) {}

  /// Missing when it was never written.
  std::optional<bool> read() const;
  void write(bool value) const;

 private:
  std::string name() const { return service_ + "/" + account_; }

  std::shared_ptr<const System::Keychain> keychain_;
  std::string service_, account_;
};

}  // namespace PlimVault
