#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Vault/SecretCreation.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultDigests.h"

namespace PlimCore {

/// Keeps a table of digests in step with a store, so that the secret filter finds the store's values. What fails in
/// the store leaves the table as it was.
class DigestingStore : public SecretStore, public SecretCreationStore {
 public:
  /// `tag` tells the stores apart that share one table.
  DigestingStore(std::shared_ptr<SecretStore> inner, std::shared_ptr<VaultDigests> digests, std::string tag);

  /// Reads all values afresh into the table. Throws the store's errors.
  void refresh() { allValues(); }
  /// The same from a copy of the store, for as long as nothing was read of the store itself.
  void expect(SecretStore& copy);
  /// The texts by which an item's value is recognised: none of an open one; a password with the earlier ones; of a note
  /// the lines that are one word, and its long words.
  static std::vector<std::string> secrets(const std::string& stored, const VaultItem& item, size_t noteWordMin);
  /// The item's name in a key of the table.
  static std::string nameIn(const std::string& key);

  PlimWords::Phrase place() const override { return inner_->place(); }
  std::vector<KeptSecret> items() override { return inner_->items(); }
  /// Also makes sure that the table knows it: another program or device may have kept it.
  std::optional<std::string> value(const std::string& name) override;
  /// Whoever reads all values brings the whole table in step with them.
  std::map<std::string, std::string> allValues() override;
  void doAsOne(const Steps& steps) override;

  bool supportsSecretCreation() const override;
  SecretCreationReceipt createSecret(const std::string& value, const VaultItem& item, const std::string& storeID,
                                     const std::string& operationID) override;
  std::optional<SecretCreationReceipt> creationEvidence(const std::string& name, const std::string& storeID,
                                                        const std::string& operationID) override;

 private:
  class Writing;

  std::string key(const std::string& name) const;
  /// After a write: brings the table in step, whatever a refresh reads meanwhile.
  void wrote(const std::string& name, const std::function<void()>& update);
  using Updates = std::vector<std::pair<std::string, std::function<void()>>>;
  bool follow(const Updates& updates, uint64_t change);
  void digest(const std::string& stored, const VaultItem& item);
  void readAgain();
  /// The inner store as one that creates secrets; throws when it does not.
  SecretCreationStore& creating() const;

  const std::shared_ptr<SecretStore> inner_;
  const std::shared_ptr<VaultDigests> digests_;
  const std::string tag_;

  Base::Monitor monitor_;                     // held for the steps of a write or a refresh in the table
  uint64_t writes_ GUARDED_BY(monitor_) = 0;  // so far
  bool isRead_ GUARDED_BY(monitor_) = false;
  std::map<std::string, uint64_t> last_ GUARDED_BY(monitor_);  // the number of each name's last write
  uint64_t changes_ GUARDED_BY(monitor_) = 0;                  // of the inner store so far
  uint64_t followed_ GUARDED_BY(monitor_) = 0;                 // the newest one that the table knows
};

}  // namespace PlimCore
