#pragma once

#include <memory>
#include <optional>
#include <string>

#include "Base/Files/JSONFile.h"
#include "PlimMCP/VaultInputService/VaultInputJournal.h"
#include "PlimVault/Keychain/PinnedKeychain.h"

/// The person's separate keychain for what agents have them type, and its registration: the file vault-input.json
/// (docs/vault-input.md). All throw when a file cannot be used or the keychain is another; then nothing has changed.
namespace plim_host::VaultInputSetup {

struct Manifest {
  int64_t v = 1;
  PlimVault::PinnedKeychain::Identity keychain;
  std::string journalID;
};
BASE_JSON(Manifest);

Base::JSONFile<Manifest> file();
PlimMCP::VaultInputJournal journal();

struct Registered {
  Manifest manifest;
  std::shared_ptr<PlimVault::KeychainStore> store;
};
/// Missing when there is none.
std::optional<Registered> read();
/// The same for a host that starts: a keychain on a disk that does not answer holds it up no longer than that.
std::optional<Registered> read(double seconds);

/// Throws unless the keychain could be registered now.
void checkFree(const std::string& path);
/// Registers an empty or used keychain, once for its life. Whatever a broken-off registration left stays, and stands in
/// the way of the next.
void registerKeychain(const std::string& path);

}  // namespace plim_host::VaultInputSetup
