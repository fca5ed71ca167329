#pragma once

#include <functional>
#include <string>

#include "PlimCore/Vault/SwitchStore.h"
#include "PlimMCP/VaultInputService/VaultInputEffects.h"

namespace PlimCore {
class DigestingStore;
}

namespace PlimMCP {

/// The vault that secrets go into: the place in which the host keeps things when this is made. As soon as it is another
/// place, everything is refused. All throw VaultInputError and the store's errors.
class VaultInputCreationAdapter {
 public:
  using Context = VaultInputRequest::Context;

  /// The vault outlives it.
  VaultInputCreationAdapter(PlimCore::SwitchStore& vault, Context context);

  const Context& context() const { return context_; }
  const PlimWords::Phrase& title() const { return selection_.place.title; }

  void validateSelection() const;
  /// What a request would write, when it can.
  VaultInputScope prepare(const VaultInputRequest& input) const;
  /// Keeps the value, never in place of another. `scope` is what was prepared. When it throws, the value may be kept or
  /// not.
  VaultInputWrite write(const std::string& operationID, const VaultInputRequest& input, const VaultInputScope& scope,
                        const std::string& value) const;
  std::optional<VaultInputCommit> evidence(const std::string& operationID, const VaultInputRequest& input) const;

 private:
  using Step = std::function<void(PlimCore::DigestingStore&)>;

  const VaultInputScope& scopeOf(const VaultInputRequest& input) const;
  void inPlace(bool writes, const Step& step) const;

  PlimCore::SwitchStore& vault_;
  const Context context_;
  const PlimCore::SwitchStore::Selection selection_;
};

}  // namespace PlimMCP
