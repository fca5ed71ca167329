#include "PlimCore/Vault/MemoryStore.h"

#include "PlimCore/Secrets/SecretErrors.h"

namespace PlimCore {
namespace {

SecretUnknown unknown(const std::string& name) { return SecretUnknown({SecretRef::Kind::named, name}); }

}  // namespace

MemoryStore::MemoryStore(const std::map<std::string, std::string>& values) {
  for (const auto& [name, value] : values) held_[name] = {value, KeptSecret::value(name).item};
}

PlimWords::Phrase MemoryStore::place() const { return PlimWords::phrase("메모리 (plim-host를 끄면 사라져요)"); }

std::vector<KeptSecret> MemoryStore::items() {
  Base::Monitor::Hold hold(monitor_);
  std::vector<KeptSecret> items;
  for (const auto& [name, stored] : held_) items.push_back({stored.item, {}});
  return items;
}

std::optional<std::string> MemoryStore::value(const std::string& name) {
  Base::Monitor::Hold hold(monitor_);
  auto found = held_.find(name);
  return found == held_.end() ? std::nullopt : std::optional(found->second.value);
}

void MemoryStore::doKeep(const std::vector<StoredItem>& items) {
  Base::Monitor::Hold hold(monitor_);
  for (const StoredItem& each : items) held_[each.item.name] = each;
}

void MemoryStore::doDescribe(const VaultItem& item) {
  Base::Monitor::Hold hold(monitor_);
  auto found = held_.find(item.name);
  if (found == held_.end()) throw unknown(item.name);
  found->second.item = item;
}

void MemoryStore::doRename(const std::string& old, const VaultItem& item) {
  Base::Monitor::Hold hold(monitor_);
  auto found = held_.find(old);
  if (found == held_.end()) throw unknown(old);
  if (held_.contains(item.name)) throw SecretNameTaken(item.name);
  held_[item.name] = {std::move(found->second.value), item};
  held_.erase(old);
}

void MemoryStore::doRemove(const std::string& name) {
  Base::Monitor::Hold hold(monitor_);
  held_.erase(name);
}

ReadOnceStore::ReadOnceStore(SecretStore& source)
    : place_(source.place()), kept_(source.items()), values_(source.allValues()) {}

std::optional<std::string> ReadOnceStore::value(const std::string& name) {
  auto found = values_.find(name);
  return found == values_.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace PlimCore
