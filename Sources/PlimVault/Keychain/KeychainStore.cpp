#include "PlimVault/Keychain/KeychainStore.h"

#include <algorithm>

#include "Base/JSON/CarryOver.h"
#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimVault/Keychain/KeychainError.h"

namespace PlimVault {

namespace {

using PlimCore::KeptSecret;
using PlimCore::SecretCreationError;
using PlimCore::SecretCreationReceipt;
using PlimCore::SecretRef;
using PlimCore::SecretUnknown;
using PlimCore::StoredItem;
using PlimCore::VaultItem;
using System::KeychainItem;
using System::KeychainItems;
using Draft = System::Keychain::Draft;

const std::string ofVault(KeychainStore::service);

/// The description of a created item holds its receipt in one member more.
struct Evidence {
  int64_t v = 1;
  SecretCreationReceipt receipt;
};
BASE_JSON(Evidence);
BASE_FIELDS(Evidence) {
  field("v", it.v);
  field("receipt", it.receipt);
}
constexpr std::string_view evidenceKey = "creation";

/// With what a newer build noted on the item, but without its receipt.
Base::Data described(const VaultItem& item, const Base::Data& before) {
  const Base::JSON fresh = Base::toJSON(item);
  if (before.bytes.empty()) return {fresh.encoded()};
  try {
    const Base::JSON old = Base::JSON::parse(before.bytes);
    const Base::JSON known = Base::toJSON(Base::fromJSON<VaultItem>(old));
    Base::JSON::Object noted = *old.object();
    noted.erase(std::string(evidenceKey));
    return {Base::carryingOver(fresh, known, noted).encoded()};
  } catch (const Base::JSONError&) {
    return {fresh.encoded()};
  }
}

/// Missing when a newer version wrote it, or something else.
std::optional<VaultItem> description(const KeychainItem& kept) {
  try {
    return Base::fromJSON<VaultItem>(Base::JSON::parse(kept.about.bytes));
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

KeptSecret listed(const KeychainItem& kept) {
  KeptSecret secret;
  if (!kept.about.bytes.empty()) {
    std::optional<VaultItem> item = description(kept);
    if (item) secret.item = std::move(*item);
    if (!item) secret.item.agents = PlimCore::VaultAgents::none;  // it may be anything
  }
  secret.item.name = kept.account;
  secret.kept = kept.made;
  return secret;
}

/// Gives an item another description. One that this version cannot read is left to those that can.
void describeAnew(Draft& draft, KeychainItem kept, const VaultItem& item, const std::string& doing) {
  if (!kept.about.bytes.empty() && !description(kept)) {
    throw KeychainError(0, doing, "its description cannot be read, perhaps a newer version wrote it");
  }
  kept.about = described(item, kept.about);
  draft.put(std::move(kept));
}

std::string labelOf(const std::string& name) { return "plim: " + name; }

const KeychainItem& found(const Draft& draft, const std::string& name) {
  const KeychainItem* kept = draft.find(ofVault, name);
  if (!kept) throw SecretUnknown({SecretRef::Kind::named, name});
  return *kept;
}

bool isPlainValue(const VaultItem& item) {
  return SecretRef::isName(item.name) && !item.plain && !item.hold && item.agents != PlimCore::VaultAgents::none &&
         !item.hasOneTime && item.passkeys.empty() && item.formerNames.empty() && !item.refused && item.hasPassword;
}

}  // namespace

PlimWords::Phrase KeychainStore::place() const { return PlimWords::phrase("이 Mac의 키체인 (app.plim.vault)"); }

std::vector<KeptSecret> KeychainStore::items() {
  const auto kept = read("list");
  Base::Monitor::Hold hold(monitor_);
  if (kept != listedFrom_) {
    listed_.clear();
    for (const KeychainItem& each : *kept) {
      if (each.service == ofVault) listed_.push_back(listed(each));
    }
    std::ranges::stable_sort(listed_, {}, &KeptSecret::name);
    listedFrom_ = kept;
  }
  return listed_;
}

std::optional<std::string> KeychainStore::value(const std::string& name) {
  const std::string doing = "read " + name;
  const auto kept = read(doing);
  const KeychainItem* item = System::Keychain::find(*kept, ofVault, name);
  if (!item) return std::nullopt;
  return Base::repaired(inKeychain(doing, [&] { return keychain_->value(*item); }));
}

std::map<std::string, std::string> KeychainStore::allValues() {
  const auto kept = read("list");
  std::vector<const KeychainItem*> own;
  for (const KeychainItem& each : *kept) {
    if (each.service == ofVault) own.push_back(&each);
  }
  if (own.empty()) return {};
  std::vector<std::string> opened = inKeychain("read all values", [&] { return keychain_->values(own); });
  std::map<std::string, std::string> values;
  for (size_t at = 0; at < own.size(); at++) values[own[at]->account] = Base::repaired(std::move(opened[at]));
  return values;
}

void KeychainStore::doKeep(const std::vector<StoredItem>& items) {
  change("keep " + items.front().item.name, [&](Draft& draft) {
    for (const auto& [value, item] : items) {
      const KeychainItem* kept = draft.find(ofVault, item.name);
      KeychainItem next = kept ? *kept : KeychainItem{ofVault, item.name, labelOf(item.name), {}, {}, {}, {}, {}};
      next.about = described(item, next.about);
      draft.put(std::move(next), value);
    }
  });
}

void KeychainStore::doDescribe(const VaultItem& item) {
  const std::string doing = "describe " + item.name;
  change(doing, [&](Draft& draft) { describeAnew(draft, found(draft, item.name), item, doing); });
}

void KeychainStore::doRename(const std::string& old, const VaultItem& item) {
  const std::string doing = "rename " + old;
  change(doing, [&](Draft& draft) {
    KeychainItem kept = found(draft, old);
    if (item.name != old && draft.find(ofVault, item.name)) throw PlimCore::SecretNameTaken(item.name);
    kept.account = item.name;
    kept.label = labelOf(item.name);
    describeAnew(draft, std::move(kept), item, doing);
    if (item.name != old) draft.remove(ofVault, old);
  });
}

void KeychainStore::doRemove(const std::string& name) {
  change("remove " + name, [&](Draft& draft) { draft.remove(ofVault, name); });
}

SecretCreationReceipt KeychainStore::createSecret(const std::string& value, const VaultItem& item,
                                                  const std::string& storeID, const std::string& operationID) {
  using enum SecretCreationError::Kind;
  if (!supportsSecretCreation() || !item.kind.isValue()) throw SecretCreationError(unsupported);
  if (!isPlainValue(item)) throw SecretCreationError(invalidItem);
  if (value.empty() || value.find('\0') != std::string::npos) throw SecretCreationError(invalidValue);
  if (Base::trimmed(storeID).empty()) throw SecretCreationError(invalidIdentity);

  const SecretCreationReceipt receipt{storeID, operationID, item.name, Base::randomUUID()};
  const Base::JSON description = Base::toJSON(item);
  Base::JSON::Object about = *description.object();
  about[evidenceKey] = Base::toJSON(Evidence{1, receipt});
  change("create", [&](Draft& draft) {
    if (draft.find(ofVault, item.name)) throw SecretCreationError(nameTaken);
    draft.put({ofVault, item.name, labelOf(item.name), {Base::JSON(about).encoded()}, {}, {}, {}, {}}, value);
  });
  return receipt;
}

std::optional<SecretCreationReceipt> KeychainStore::creationEvidence(const std::string& name,
                                                                     const std::string& storeID,
                                                                     const std::string& operationID) {
  if (!supportsSecretCreation()) throw SecretCreationError(SecretCreationError::Kind::unsupported);
  const auto kept = read("creation evidence");
  const KeychainItem* item = System::Keychain::find(*kept, ofVault, name);
  if (!item) return std::nullopt;
  try {
    const Base::JSON about = Base::JSON::parse(item->about.bytes);
    const Base::JSON* creation = about[evidenceKey];
    if (!creation || Base::fromJSON<VaultItem>(about).name != name) return std::nullopt;
    const auto evidence = Base::fromJSON<Evidence>(*creation);
    const SecretCreationReceipt& receipt = evidence.receipt;
    const bool isIt =
        evidence.v == 1 && receipt.name == name && receipt.storeID == storeID && receipt.operationID == operationID;
    return isIt ? std::optional(receipt) : std::nullopt;
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

std::shared_ptr<const KeychainItems> KeychainStore::read(const std::string& doing) const {
  return inKeychain(doing, [&] { return keychain_->items(); });
}

void KeychainStore::change(const std::string& doing, const std::function<void(Draft&)>& work) const {
  inKeychain(doing, [&] { keychain_->change(work); });
}

}  // namespace PlimVault
