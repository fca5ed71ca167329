#include "PlimMCP/VaultInputService/LiveVaultInputEffects.h"

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "PlimMCP/VaultInputService/VaultInputOwners.h"

namespace PlimMCP {

using Code = VaultInputError::Code;

std::string LiveVaultInputEffects::currentStoreID() {
  try {
    storage_.validateSelection();
    return storage_.context().storeID;
  } catch (const std::exception&) {
    return {};
  }
}

void LiveVaultInputEffects::authorizeReceipt(const std::string& owner, const VaultInputRequest* input,
                                             const VaultInputScope* scope) {
  storage_.validateSelection();
  const bool isSame = input ? scope && storage_.prepare(*input) == *scope : !scope;
  if (!isSame) throw VaultInputError(Code::scopeChanged);
  VaultInputOwners::withKey(services_.keys, owner, scope, storage_.context().storeID, nullptr, [](const auto&) {});
}

VaultInputPrepared LiveVaultInputEffects::prepare(const std::string& owner, const VaultInputRequest& input) {
  const VaultInputPrepared prepared{storage_.prepare(input), Base::ASCII::lower(Base::randomUUID())};
  const auto bind = [&](const AgentKeys::Key& key) {
    VaultInputCard card = VaultInputCard::of({input, prepared.scope, key.id, key.agent, storage_.title()},
                                             services_.filter, services_.policy);
    Base::Monitor::Hold hold(monitor_);
    bindings_[prepared.binding] = std::make_shared<Binding>(Binding{owner, input, key, std::move(card)});
  };
  VaultInputOwners::withKey(services_.keys, owner, &prepared.scope, storage_.context().storeID, nullptr, bind);
  return prepared;
}

VaultInputDecision LiveVaultInputEffects::ask(const std::string& operationID, const std::string& owner,
                                              const VaultInputRequest& input, const VaultInputPrepared& prepared) {
  try {
    const auto binding = bound(prepared, &owner, &input);
    withCommitAuthority(owner, prepared, [] {});
    return cards_.ask(operationID, binding->card);
  } catch (const VaultInputError& error) {
    return {error.code};
  } catch (const std::exception&) {
    return {Code::storageUnavailable};
  }
}

void LiveVaultInputEffects::withCommitAuthority(const std::string& owner, const VaultInputPrepared& prepared,
                                                const std::function<void()>& body) {
  const auto binding = bound(prepared, &owner, nullptr);
  VaultInputOwners::withKey(services_.keys, owner, &prepared.scope, storage_.context().storeID, &binding->key,
                            [&](const auto&) {
                              storage_.prepare(binding->input);
                              body();
                            });
}

VaultInputWrite LiveVaultInputEffects::write(const std::string& operationID, const VaultInputRequest& input,
                                             const VaultInputPrepared& prepared, const std::string& value) {
  bound(prepared, nullptr, &input);
  return storage_.write(operationID, input, prepared.scope, value);
}

/// What was prepared, when the owner, the request and the vault are still the same.
std::shared_ptr<const LiveVaultInputEffects::Binding> LiveVaultInputEffects::bound(
    const VaultInputPrepared& prepared, const std::string* owner, const VaultInputRequest* input) const {
  std::shared_ptr<const Binding> binding;
  {
    Base::Monitor::Hold hold(monitor_);
    const auto found = bindings_.find(prepared.binding);
    if (found != bindings_.end()) binding = found->second;
  }
  const bool isSame = binding && (!owner || *owner == binding->owner) && (!input || *input == binding->input) &&
                      storage_.prepare(binding->input) == prepared.scope;
  if (!isSame) throw VaultInputError(Code::scopeChanged);
  return binding;
}

}  // namespace PlimMCP
