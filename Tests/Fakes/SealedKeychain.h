#pragma once

#include <memory>
#include <string>

#include "Base/Text/Coding.h"
#include "System/Keychain/Keychain.h"
#include "System/Keychain/KeychainKeys.h"

/// Has the keychain in the file wait for the password, as where the desktop's keyring no longer has its key.
inline void sealKeychain(const Base::Path& file, const std::string& password) {
  struct Keyring : System::KeychainKeys::Safe {
    std::optional<std::string> find(const std::string&) override { return text; }
    void add(const std::string&, const std::string&) override {}
    std::string text;
  };
  const std::string id = Base::readFile(file).value().substr(16, 16);
  const auto keyring = std::make_shared<Keyring>();
  System::KeychainKeys keys(System::Keychain::standardFile().parent_path(), "now", keyring);
  keyring->text = Base::hex(keys.key(id)) + " before";
  keys.open(password, true);
}
