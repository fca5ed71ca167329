#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimMCP/VaultInputService/VaultInputEffects.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {
class SecretFilter;
struct ToolPolicy;
}  // namespace PlimCore

namespace PlimMCP {

class PhoneConfirmer;

/// What the person reads before they type a secret.
struct VaultInputCard {
  /// Who asks for what, to be kept where.
  struct About {
    const VaultInputRequest& input;
    const VaultInputScope& scope;
    std::string owner;             ///< the id of the agent key
    std::string requester;         ///< its agent
    PlimWords::Phrase storeTitle;  ///< of the vault
  };
  /// Only for new plain values. Throws VaultInputError.
  static VaultInputCard of(const About& about, const PlimCore::SecretFilter& filter,
                           const PlimCore::ToolPolicy& policy);

  VaultInputRequest input;
  std::string owner;
  PlimWords::Phrase text;
  std::optional<std::string> said;  ///< the agent's reason

  bool operator==(const VaultInputCard&) const = default;
};

/// Shows the card of each operation once. Any thread may call.
class VaultInputCards {
 public:
  /// A card stays for `wait` seconds.
  VaultInputCards(PhoneConfirmer& confirmer, double wait) : confirmer_(confirmer), wait_(wait) {}

  /// Waits for the person; whoever asks with the same card meanwhile gets the same answer. A card that was answered or
  /// withdrawn before has expired.
  VaultInputDecision ask(const std::string& operationID, const VaultInputCard& card);
  /// Takes the card back, and returns when its `ask` is over.
  void withdraw(const std::string& operationID);

 private:
  struct Pending {
    VaultInputCard card;
    std::stop_source stop = {};
    std::optional<VaultInputDecision> decision = {};
  };

  PhoneConfirmer& confirmer_;
  const double wait_;
  Base::Monitor monitor_;
  std::map<std::string, std::shared_ptr<Pending>> pending_ GUARDED_BY(monitor_);  // by operation id
  std::set<std::string> ended_ GUARDED_BY(monitor_);                              // operation ids
};

}  // namespace PlimMCP
