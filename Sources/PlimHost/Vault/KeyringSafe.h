#pragma once

#include <memory>

#include "Desktop/Keyring/Keyring.h"
#include "System/Keychain/KeychainKeys.h"

namespace plim_host {

/// The keys of the person's keychains in the keyring of their desktop.
class KeyringSafe : public System::KeychainKeys::Safe {
 public:
  std::optional<std::string> find(const std::string& id) override;
  void add(const std::string& id, const std::string& text) override;

 private:
  const std::unique_ptr<Desktop::Keyring> keyring_ = Desktop::makeKeyring(0);
};

/// Has the desktop ask for the keyring's password, in a window into which a phone can type it too. Waits for the
/// person.
void askForKeyring();

}  // namespace plim_host
