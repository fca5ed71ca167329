#include "PlimHost/Handoff/KeychainHandoffShelf.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "Desktop/Keyring/Keyring.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimHost/Secrets/FileFilter.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace plim_host {
namespace {

using PlimCore::Action;
using PlimCore::AgentDoor;
using PlimCore::SecretRef;
using PlimCore::SecretUse;
using PlimCore::VaultItem;
using PlimMCP::Handoff::Address;

SecretRef refOf(const std::string& name) { return {SecretRef::Kind::named, name}; }
SecretUse useOf(const std::string& by, bool leave = false) {
  return SecretUse::agent(std::nullopt, AgentDoor::local, by, leave);
}
/// As the filter is asked for a value that another program keeps.
Action keeping(const std::string& name) { return {Action::KeepSecret{refOf(name).description(), name, {}}}; }

Desktop::Keyring::Attributes attributesOf(const Address& address) {
  return {{"service", address.service}, {"account", address.account}, {"group", address.group}};
}

/// Runs a step on the keyring; `doing` ends the sentence "keychain could not".
template <class Step>
auto inKeyring(const std::string& doing, const Address& address, Step step) {
  try {
    return step(attributesOf(address));
  } catch (const Desktop::KeyringError& error) {
    throw Desktop::KeyringError("keychain could not " + doing + " " + address.text() + ": " + error.what());
  }
}

/// Writing over anything else would lose more than a value.
bool isPlain(const VaultItem& item) { return item.kind.isValue() && !item.hasOneTime && item.passkeys.empty(); }

std::optional<VaultItem> itemOf(PlimCore::SecretStore& vault, const std::string& name) {
  const std::vector<PlimCore::KeptSecret> items = vault.items();
  const PlimCore::KeptSecret* found = PlimCore::current(items, name);
  return found ? std::optional(found->item) : std::nullopt;
}

/// Missing when a value may be kept under the name of that item, or of none.
std::optional<std::string> whyNotOver(const std::optional<VaultItem>& item, bool replace) {
  if (!item || (replace && isPlain(*item))) return std::nullopt;
  const std::string kept = "the vault item " + item->name + " is kept already";
  return kept + (isPlain(*item) ? "; send replace: true to write over it"
                                : ", and is more than a value: it is never written over");
}

}  // namespace

KeychainHandoffShelf::KeychainHandoffShelf(FileFilter& filter, Desktop::Keyring& keyring, const Base::Path& folder,
                                           Log log)
    : filter_(filter), keyring_(keyring), groups_(folder / "keychain-groups.json"), log_(std::move(log)) {}

PlimCore::SecretStore& KeychainHandoffShelf::vault() const { return *filter_.parts().store; }

std::vector<PlimCore::VaultLeave> KeychainHandoffShelf::leaving(const std::string& name) const {
  return filter_.leaving(keeping(name), AgentDoor::local, [] { return std::nullopt; });
}

std::vector<std::string> KeychainHandoffShelf::placesOf(const std::string& name) {
  const std::vector<PlimCore::VaultLeave> leaves = leaving(name);
  return leaves.empty() ? std::vector<std::string>() : leaves.front().places;
}

std::optional<std::string> KeychainHandoffShelf::vaultValue(const std::string& name, const std::string& by,
                                                            const std::vector<std::string>& warned) {
  try {
    if (auto why = refusesToGive(name)) throw std::runtime_error(*why);
    const bool knew = !warned.empty() && placesOf(name) == warned;
    const PlimCore::Resolved resolved = filter_.resolve(keeping(name), useOf(by, knew));
    return resolved.action.as<Action::KeepSecret>()->secret;
  } catch (const PlimCore::SecretUnknown&) {
    return std::nullopt;
  }
}

std::optional<std::string> KeychainHandoffShelf::refusesToGive(const std::string& name) {
  const std::optional<VaultItem> item = itemOf(vault(), name);
  if (!item) return std::nullopt;
  if (!item->kind.forAgents() || !item->hasPassword) {
    return "the vault item " + name + " has no value that can be moved; nothing was asked";
  }
  const std::vector<PlimCore::VaultLeave> leaves = leaving(name);
  if (leaves.empty() || !leaves.front().hidden) return std::nullopt;
  return "the vault item " + name + " is kept off limits to agents; nothing was asked";
}

std::optional<std::string> KeychainHandoffShelf::refusesToKeep(const std::string& name, bool replace) {
  return whyNotOver(itemOf(vault(), name), replace);
}

void KeychainHandoffShelf::keep(const std::string& value, const std::string& name,
                                const std::optional<std::string>& collection, bool replace) {
  vault().asOne([&](PlimCore::SecretStore& vault) {
    if (auto why = whyNotOver(itemOf(vault, name), replace)) throw PlimMCP::HandoffExists(*why);
    keepValue(vault, value, name, collection);
  });
  log_("vault: kept " + name + " from a handoff");
}

std::optional<std::string> KeychainHandoffShelf::forbids(const std::optional<std::string>& service,
                                                         const std::string& group) {
  using PlimVault::KeychainStore;
  if (group == KeychainStore::group || service == KeychainStore::service) {
    return "plim's own vault is not a place to write to";
  }
  if (holds(group)) return std::nullopt;
  return "plim may not touch the keychain group " + group + ": the person has not listed it in " +
         groups_.path().string() + " (a list of texts); tell them";
}

bool KeychainHandoffShelf::holds(const std::string& group) const {
  return std::ranges::any_of(groups_.loadClosed(log_), [&](std::string_view each) {
    return each.ends_with(".*") ? group.starts_with(each.substr(0, each.size() - 1)) : group == each;
  });
}

bool KeychainHandoffShelf::has(const Address& address) {
  return inKeyring("look for", address, [&](const auto& item) { return keyring_.has(item); });
}

std::optional<PlimMCP::HandoffSnapshot> KeychainHandoffShelf::snapshot(const Address& address) {
  std::optional<Desktop::Keyring::Item> found =
      inKeyring("read", address, [&](const auto& item) { return keyring_.find(item); });
  if (!found) return std::nullopt;
  return PlimMCP::HandoffSnapshot{std::move(found->value), std::move(found->revision)};
}

void KeychainHandoffShelf::put(const std::string& value, const Address& address, bool replace) {
  const bool written = inKeyring(replace ? "replace" : "write", address, [&](const auto& item) {
    return keyring_.put(item, address.service + " / " + address.account, value, replace);
  });
  if (!written) throw PlimMCP::HandoffExists();
}

void KeychainHandoffShelf::keychainRemove(const Address& address) {
  inKeyring("remove", address, [&](const auto& item) { keyring_.remove(item); });
}

void KeychainHandoffShelf::record(const PlimMCP::HandoffDone& done) {
  log_("handoff: " + done.by + " moved to " + done.to.text() + ": " + std::string(Base::textOf(done.outcome)));
  const auto* item = std::get_if<PlimMCP::Handoff::Source::Vault>(&done.source.value);
  const auto& uses = filter_.parts().uses;
  if (!item || !uses || done.outcome != PlimMCP::HandoffDone::Outcome::declined) return;
  uses->record(refOf(item->name), useOf(done.by), PlimCore::VaultUse::Outcome::declined);
}

}  // namespace plim_host
