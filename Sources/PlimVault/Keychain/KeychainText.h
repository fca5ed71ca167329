#pragma once

#include <memory>
#include <optional>
#include <string>

#include "System/Keychain/Keychain.h"

namespace PlimVault {

/// One text in the user's keychain. Throws KeychainError.
class KeychainText {
 public:
  KeychainText(std::shared_ptr<const System::Keychain> keychain, std::string service, std::string account,
               std::string label = {})
      : keychain_(std::move(keychain)),
        service_(std::move(service)),
        account_(std::move(account)),
        label_(std::move(label)) {}

  /// Missing when there is none.
  std::optional<std::string> read() const;
  void write(const std::string& text) const;
  /// The same where there is none yet; another process may be first.
  void writeFirst(const std::string& text) const;
  void remove() const;

 private:
  void put(const std::string& text, bool isReplacing) const;

  std::shared_ptr<const System::Keychain> keychain_;
  std::string service_, account_, label_;
};

}  // namespace PlimVault
