#pragma once

#include "PlimVault/Keychain/KeychainText.h"

// For programs that use this library from outside: none here does.
namespace PlimVault {

/// A yes or no in the user's keychain. Throws KeychainError.
class KeychainFlag {
 public:
  KeychainFlag(std::shared_ptr<const System::Keychain> keychain, std::string service, std::string account)
      : text_(std::move(keychain), std::move(service), std::move(account)) {}

  /// Missing when it was never written.
  std::optional<bool> read() const {
    const std::optional<std::string> text = text_.read();
    return text ? std::optional(*text == "1") : std::nullopt;
  }
  void write(bool value) const { text_.write(value ? "1" : "0"); }

 private:
  KeychainText text_;
};

}  // namespace PlimVault
