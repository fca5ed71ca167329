#pragma once

#include <map>
#include <memory>

#include "Base/Threads/Monitor.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/VaultInputService/VaultInputCards.h"
#include "PlimMCP/VaultInputService/VaultInputCreationAdapter.h"

namespace PlimMCP {

/// The agent keys, the vault and the person's card behind requests for secrets. Each step looks again whether the
/// request, its key and the vault are what they were.
class LiveVaultInputEffects : public VaultInputEffects {
 public:
  struct Services {
    const KeyBook& keys;
    const PlimCore::SecretFilter& filter;
    const PlimCore::ToolPolicy& policy;
  };
  /// All outlive it.
  LiveVaultInputEffects(const Services& services, const VaultInputCreationAdapter& storage, VaultInputCards& cards)
      : services_(services), storage_(storage), cards_(cards) {}

  std::string currentStoreID() override;
  void authorizeReceipt(const std::string& owner, const VaultInputRequest* input,
                        const VaultInputScope* scope) override;
  VaultInputPrepared prepare(const std::string& owner, const VaultInputRequest& input) override;
  VaultInputDecision ask(const std::string& operationID, const std::string& owner, const VaultInputRequest& input,
                         const VaultInputPrepared& prepared) override;
  void withCommitAuthority(const std::string& owner, const VaultInputPrepared& prepared,
                           const std::function<void()>& body) override;
  VaultInputWrite write(const std::string& operationID, const VaultInputRequest& input,
                        const VaultInputPrepared& prepared, const std::string& value) override;
  std::optional<VaultInputCommit> evidence(const std::string& operationID, const VaultInputRequest& input) override {
    return storage_.evidence(operationID, input);
  }
  void withdraw(const std::string& operationID) override { cards_.withdraw(operationID); }

 private:
  /// What a request was when it was prepared.
  struct Binding {
    std::string owner;
    VaultInputRequest input;
    AgentKeys::Key key;
    VaultInputCard card;
  };

  std::shared_ptr<const Binding> bound(const VaultInputPrepared& prepared, const std::string* owner,
                                       const VaultInputRequest* input) const;

  const Services services_;
  const VaultInputCreationAdapter& storage_;
  VaultInputCards& cards_;
  mutable Base::Monitor monitor_;
  std::map<std::string, std::shared_ptr<const Binding>> bindings_ GUARDED_BY(monitor_);
};

}  // namespace PlimMCP
