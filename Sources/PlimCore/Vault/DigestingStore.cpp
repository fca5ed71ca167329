#include "PlimCore/Vault/DigestingStore.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

constexpr char between = '\0';

std::vector<std::string> ofNote(std::string_view text, size_t wordMin) {
  std::vector<std::string> found;
  for (std::string_view line : Base::lines(text)) {
    std::vector<std::string_view> words = Base::words(line);
    if (words.size() == 1) found.emplace_back(words.front());
  }
  for (std::string_view word : Base::words(text)) {
    if (Base::characters(word) >= wordMin) found.emplace_back(word);
  }
  return found;
}

}  // namespace

DigestingStore::DigestingStore(std::shared_ptr<SecretStore> inner, std::shared_ptr<VaultDigests> digests,
                               std::string tag)
    : inner_(std::move(inner)), digests_(std::move(digests)), tag_(std::move(tag)) {}

std::string DigestingStore::key(const std::string& name) const { return tag_ + between + name; }

std::string DigestingStore::nameIn(const std::string& key) { return key.substr(key.rfind(between) + 1); }

void DigestingStore::digest(const std::string& stored, const VaultItem& item) {
  if (item.isOpen()) {
    digests_->setOpen(key(item.name), VaultValue::of(stored).main);
  } else {
    digests_->set(key(item.name), secrets(stored, item, digests_->noteWordMin));
  }
}

std::vector<std::string> DigestingStore::secrets(const std::string& stored, const VaultItem& item, size_t noteWordMin) {
  if (item.isOpen()) return {};
  if (item.kind.isNote()) return ofNote(stored, noteWordMin);
  const VaultValue value = VaultValue::of(stored);
  std::vector<std::string> found = KnownTexts::parts(value.main);
  for (const std::string& each : value.previous) std::ranges::move(KnownTexts::parts(each), std::back_inserter(found));
  return found;
}

std::map<std::string, std::string> DigestingStore::allValues() {
  uint64_t before;
  {
    Base::Monitor::Hold hold(monitor_);
    before = writes_;
  }
  std::map<std::string, std::string> values = inner_->allValues();
  std::map<std::string, VaultItem> items;
  for (KeptSecret& each : inner_->items()) items[each.name()] = std::move(each.item);
  Base::Monitor::Hold hold(monitor_);
  isRead_ = true;
  std::set<std::string> keys;
  for (const auto& [name, number] : last_) {
    if (number > before) keys.insert(key(name));  // written since: the table knows better
  }
  for (const auto& [name, stored] : values) {
    auto item = items.find(name);
    if (!keys.insert(key(name)).second) continue;
    digest(stored, item == items.end() ? KeptSecret::value(name).item : item->second);
  }
  digests_->keep(key({}), keys);
  return values;
}

void DigestingStore::expect(SecretStore& copy) {
  const std::vector<StoredItem> items = storedItems(copy);
  Base::Monitor::Hold hold(monitor_);
  if (isRead_ || writes_ > 0) return;
  for (const auto& [value, item] : items) digest(value, item);
}

std::optional<std::string> DigestingStore::value(const std::string& name) {
  std::optional<std::string> stored = inner_->value(name);
  if (!stored) return stored;
  const std::string main = VaultValue::of(*stored).main;
  if (digests_->holds(main) || digests_->isOpen(main)) return stored;
  for (const KeptSecret& each : inner_->items()) {
    if (each.name() == name) wrote(name, [&] { digest(*stored, each.item); });
  }
  return stored;
}

void DigestingStore::wrote(const std::string& name, const std::function<void()>& update) {
  Base::Monitor::Hold hold(monitor_);
  last_[name] = ++writes_;
  update();
}

/// The inner store while it is written to. The table follows once all of it is there.
class DigestingStore::Writing : public WritingOn {
 public:
  Writing(SecretStore::Writing& inner, DigestingStore& its) : WritingOn(inner), its_(its) {}

  void doKeep(const std::vector<StoredItem>& items) override {
    inner_.doKeep(items);
    for (const auto& [value, item] : items) kept(value, item);
  }
  void doDescribe(const VaultItem& item) override {
    const std::vector<KeptSecret> items = inner_.items();
    const KeptSecret* kept = current(items, item.name);
    const bool isKnown = kept && kept->item.isOpen() == item.isOpen();
    inner_.doDescribe(item);
    if (isKnown) return;
    if (auto value = inner_.value(item.name)) this->kept(*value, item);
  }
  void doRename(const std::string& old, const VaultItem& item) override {
    inner_.doRename(old, item);
    wrote(old, [] {});
    wrote(item.name, [its = &its_, old, name = item.name] { its->digests_->move(its->key(old), its->key(name)); });
  }
  void doRemove(const std::string& name) override {
    inner_.doRemove(name);
    wrote(name, [its = &its_, name] { its->digests_->remove(its->key(name)); });
  }

  /// What the table has to learn, by name and in order.
  Updates updates;

 private:
  void wrote(const std::string& name, std::function<void()> update) { updates.emplace_back(name, std::move(update)); }
  void kept(const std::string& value, const VaultItem& item) {
    wrote(item.name, [its = &its_, value, item] { its->digest(value, item); });
  }

  DigestingStore& its_;
};

void DigestingStore::doAsOne(const Steps& steps) {
  Updates updates;
  uint64_t change = 0;
  const auto write = [&](SecretStore::Writing& inner) {
    Writing writing(inner, *this);
    try {
      steps(writing);
    } catch (...) {
      updates = std::move(writing.updates);
      throw;
    }
    updates = std::move(writing.updates);
    Base::Monitor::Hold hold(monitor_);
    change = ++changes_;
  };
  try {
    inner_->doAsOne(write);
  } catch (...) {
    if (!updates.empty()) readAgain();  // some of it may be there
    throw;
  }
  if (!follow(updates, change)) readAgain();
}

/// Brings the table in step with a change; false when it knew a later one already, which this may have undone.
bool DigestingStore::follow(const Updates& updates, uint64_t change) {
  Base::Monitor::Hold hold(monitor_);
  for (const auto& [name, update] : updates) {
    last_[name] = ++writes_;
    update();
  }
  const bool isInTurn = updates.empty() || change > followed_;
  if (!updates.empty()) followed_ = std::max(followed_, change);
  return isInTurn;
}

void DigestingStore::readAgain() {
  try {
    refresh();
  } catch (const std::exception&) {
    // The next refresh does it.
  }
}

SecretCreationStore& DigestingStore::creating() const {
  auto* store = dynamic_cast<SecretCreationStore*>(inner_.get());
  if (!store) throw SecretCreationError(SecretCreationError::Kind::unsupported);
  return *store;
}

bool DigestingStore::supportsSecretCreation() const {
  auto* store = dynamic_cast<SecretCreationStore*>(inner_.get());
  return store && store->supportsSecretCreation();
}

SecretCreationReceipt DigestingStore::createSecret(const std::string& value, const VaultItem& item,
                                                   const std::string& storeID, const std::string& operationID) {
  SecretCreationStore& store = creating();
  // Known before it is kept, and under a key of its own: nobody learns whether the creation came about.
  digests_->set(std::string("creation") + between + Base::randomUUID() + between + item.name, {value});
  SecretCreationReceipt receipt = store.createSecret(value, item, storeID, operationID);
  wrote(item.name, [&] { digest(value, item); });
  return receipt;
}

std::optional<SecretCreationReceipt> DigestingStore::creationEvidence(const std::string& name,
                                                                      const std::string& storeID,
                                                                      const std::string& operationID) {
  return creating().creationEvidence(name, storeID, operationID);
}

}  // namespace PlimCore
