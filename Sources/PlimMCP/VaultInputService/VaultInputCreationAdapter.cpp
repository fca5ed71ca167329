#include "PlimMCP/VaultInputService/VaultInputCreationAdapter.h"

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "PlimCore/Vault/DigestingStore.h"

namespace PlimMCP {
namespace {

using Code = VaultInputError::Code;
using PlimCore::SecretCreationError;
using PlimCore::SecretCreationReceipt;
using PlimCore::SwitchStore;

SwitchStore::Selection selected(const SwitchStore& vault) {
  try {
    return vault.selection();
  } catch (const SwitchStore::SelectionError&) {
    throw VaultInputError(Code::contextChanged);
  }
}

Code codeOf(SecretCreationError::Kind kind) {
  using enum SecretCreationError::Kind;
  switch (kind) {
    case invalidItem:
      return Code::scopeChanged;
    case invalidValue:
      return Code::badValue;
    case invalidIdentity:
      return Code::contextChanged;
    case nameTaken:
      return Code::nameTaken;
    case unsupported:
      break;
  }
  return Code::unsupported;
}

VaultInputCommit commitOf(const SecretCreationReceipt& receipt) {
  return {Base::ASCII::lower(receipt.operationID), receipt.storeID, receipt.name, Base::ASCII::lower(receipt.revision)};
}

}  // namespace

VaultInputCreationAdapter::VaultInputCreationAdapter(SwitchStore& vault, Context context)
    : vault_(vault), context_(std::move(context)), selection_(selected(vault)) {
  const bool isNamed = !Base::trimmed(context_.storeID).empty() && !Base::trimmed(context_.journalID).empty();
  if (!isNamed) throw VaultInputError(Code::contextChanged);
  validateSelection();
}

/// Runs the step on the store while nobody can move the vault.
void VaultInputCreationAdapter::inPlace(bool writes, const Step& step) const {
  const auto run = [&](const SwitchStore::Place& place) {
    auto* store = dynamic_cast<PlimCore::DigestingStore*>(place.store.get());
    if (!store || !store->supportsSecretCreation()) throw VaultInputError(Code::unsupported);
    step(*store);
  };
  try {
    writes ? vault_.writeInto(selection_, run) : vault_.withSelection(selection_, run);
  } catch (const SwitchStore::SelectionError&) {
    throw VaultInputError(Code::contextChanged);
  }
}

void VaultInputCreationAdapter::validateSelection() const {
  inPlace(false, [](const auto&) {});
}

const VaultInputScope& VaultInputCreationAdapter::scopeOf(const VaultInputRequest& input) const {
  const VaultInputRequest::Ask* ask = input.ask();
  if (!ask) throw VaultInputError(Code::badArguments);
  if (ask->context != context_) throw VaultInputError(Code::contextChanged);
  const VaultInputScope* scope = ask->change.newValue();
  if (!scope) throw VaultInputError(Code::unsupported);
  return *scope;
}

VaultInputScope VaultInputCreationAdapter::prepare(const VaultInputRequest& input) const {
  const VaultInputScope& scope = scopeOf(input);
  validateSelection();
  return scope;
}

VaultInputWrite VaultInputCreationAdapter::write(const std::string& operationID, const VaultInputRequest& input,
                                                 const VaultInputScope& scope, const std::string& value) const {
  try {
    if (scopeOf(input) != scope) throw VaultInputError(Code::scopeChanged);
    if (!Base::isUUID(operationID)) throw VaultInputError(Code::badArguments);
    const PlimCore::VaultItem item{
        .name = scope.name, .places = scope.places, .agents = scope.agents, .collections = scope.collections};
    std::optional<SecretCreationReceipt> receipt;
    inPlace(true, [&](auto& store) { receipt = store.createSecret(value, item, context_.storeID, operationID); });
    return commitOf(receipt.value());
  } catch (const SecretCreationError& error) {
    return codeOf(error.kind);
  } catch (const VaultInputError& error) {
    return error.code;
  }
}

std::optional<VaultInputCommit> VaultInputCreationAdapter::evidence(const std::string& operationID,
                                                                    const VaultInputRequest& input) const {
  const VaultInputScope& scope = scopeOf(input);
  if (!Base::isUUID(operationID)) throw VaultInputError(Code::badArguments);
  std::optional<SecretCreationReceipt> receipt;
  inPlace(false, [&](auto& store) { receipt = store.creationEvidence(scope.name, context_.storeID, operationID); });
  return receipt ? std::optional(commitOf(*receipt)) : std::nullopt;
}

}  // namespace PlimMCP
