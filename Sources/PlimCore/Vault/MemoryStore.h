#pragma once

#include <map>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {

/// A vault that is gone when the host ends. Any thread may call.
class MemoryStore : public SecretStore::Writing {
 public:
  /// Values under their names, as plain value items.
  explicit MemoryStore(const std::map<std::string, std::string>& values = {});

  PlimWords::Phrase place() const override;
  std::vector<KeptSecret> items() override;
  std::optional<std::string> value(const std::string& name) override;

 protected:
  void doKeep(const std::vector<StoredItem>& items) override;
  void doDescribe(const VaultItem& item) override;
  void doRename(const std::string& old, const VaultItem& item) override;
  void doRemove(const std::string& name) override;

 private:
  Base::Monitor monitor_;
  std::map<std::string, StoredItem> held_ GUARDED_BY(monitor_);  // by the item's name
};

/// What another store held at one moment. It never changes, and writing to it throws ReadOnly.
class ReadOnceStore : public SecretStore {
 public:
  struct ReadOnly : std::runtime_error {
    ReadOnly() : std::runtime_error("this copy of the vault can only be read") {}
  };

  /// Reads everything at once, or throws the store's error.
  explicit ReadOnceStore(SecretStore& source);

  PlimWords::Phrase place() const override { return place_; }
  std::vector<KeptSecret> items() override { return kept_; }
  std::optional<std::string> value(const std::string& name) override;
  std::map<std::string, std::string> allValues() override { return values_; }
  void doAsOne(const Steps&) override { throw ReadOnly(); }

 private:
  const PlimWords::Phrase place_;
  const std::vector<KeptSecret> kept_;
  const std::map<std::string, std::string> values_;
};

}  // namespace PlimCore
