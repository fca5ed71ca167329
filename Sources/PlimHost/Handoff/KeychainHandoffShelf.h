#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "PlimCore/Secrets/SecretUse.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimMCP/HandoffDoor/HandoffShelf.h"

namespace Desktop {
class Keyring;
}

namespace plim_host {

class FileFilter;

/// Moves values between the vault and the keyring of this desktop, where other programs read theirs. An item's service,
/// account and group are its attributes there. It touches the groups that the person lists in keychain-groups.json, and
/// those alone.
class KeychainHandoffShelf : public PlimMCP::HandoffShelf {
 public:
  using Log = std::function<void(const std::string&)>;

  /// What is read from the vault passes the filter's checks and logs. References outlive the shelf.
  KeychainHandoffShelf(FileFilter& filter, Desktop::Keyring& keyring, const Base::Path& folder, Log log);

  std::vector<std::string> placesOf(const std::string& name) override;
  std::optional<std::string> vaultValue(const std::string& name, const std::string& by,
                                        const std::vector<std::string>& warned) override;
  std::optional<std::string> refusesToGive(const std::string& name) override;
  std::optional<std::string> refusesToKeep(const std::string& name, bool replace) override;
  void keep(const std::string& value, const std::string& name, const std::optional<std::string>& collection,
            bool replace) override;

  std::optional<std::string> forbids(const std::optional<std::string>& service, const std::string& group) override;
  bool has(const Address& address) override;
  std::optional<PlimMCP::HandoffSnapshot> snapshot(const Address& address) override;
  void put(const std::string& value, const Address& address, bool replace) override;
  void keychainRemove(const Address& address) override;

  void record(const PlimMCP::HandoffDone& done) override;

 private:
  std::vector<PlimCore::VaultLeave> leaving(const std::string& name) const;
  bool holds(const std::string& group) const;
  PlimCore::SecretStore& vault() const;

  FileFilter& filter_;
  Desktop::Keyring& keyring_;
  /// A name that ends in ".*" stands for all that begin so.
  const Base::JSONFile<std::vector<std::string>> groups_;
  const Log log_;
};

}  // namespace plim_host
