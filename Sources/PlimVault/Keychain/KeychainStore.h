#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Vault/SecretCreation.h"
#include "PlimCore/Vault/SecretStore.h"
#include "System/Keychain/Keychain.h"

namespace PlimVault {

/// Keeps each vault item as one item of a keychain: its name is the account, its description lies beside the value.
/// Throws KeychainError.
class KeychainStore : public PlimCore::SecretStore::Writing, public PlimCore::SecretCreationStore {
 public:
  static constexpr std::string_view service = "app.plim.vault";
  /// Whose items a keychain that devices share would hold.
  static constexpr std::string_view group = "plim.app.plim.vault";

  enum class Place {
    login,  ///< the keychain of this machine's user
    own,    ///< a separate one, which also creates secrets under receipts
  };

  explicit KeychainStore(std::shared_ptr<const System::Keychain> keychain, Place place = Place::login)
      : keychain_(std::move(keychain)), place_(place) {}

  PlimWords::Phrase place() const override;
  std::vector<PlimCore::KeptSecret> items() override;
  std::optional<std::string> value(const std::string& name) override;
  std::map<std::string, std::string> allValues() override;

  bool supportsSecretCreation() const override { return place_ == Place::own; }
  PlimCore::SecretCreationReceipt createSecret(const std::string& value, const PlimCore::VaultItem& item,
                                               const std::string& storeID, const std::string& operationID) override;
  std::optional<PlimCore::SecretCreationReceipt> creationEvidence(const std::string& name, const std::string& storeID,
                                                                  const std::string& operationID) override;

 protected:
  void doKeep(const std::vector<PlimCore::StoredItem>& items) override;
  void doDescribe(const PlimCore::VaultItem& item) override;
  void doRename(const std::string& old, const PlimCore::VaultItem& item) override;
  void doRemove(const std::string& name) override;

 private:
  std::shared_ptr<const System::KeychainItems> read(const std::string& doing) const;
  void change(const std::string& doing, const std::function<void(System::Keychain::Draft&)>& work) const;

  const std::shared_ptr<const System::Keychain> keychain_;
  const Place place_;

  Base::Monitor monitor_;
  std::shared_ptr<const System::KeychainItems> listedFrom_ GUARDED_BY(monitor_);
  std::vector<PlimCore::KeptSecret> listed_ GUARDED_BY(monitor_);
};

}  // namespace PlimVault
