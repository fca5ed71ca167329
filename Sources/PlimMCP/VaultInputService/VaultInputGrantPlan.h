#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "PlimMCP/Keys/AgentKey.h"

/// How the book of agent keys changes when the person lets a key ask for a secret, or no longer. Nothing is written
/// here. All throw Refusal.
namespace PlimMCP::VaultInputGrantPlan {

/// The person reads it.
struct Refusal : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct Plan {
  std::vector<AgentKeys::Key> keys;  ///< the whole book
  AgentKeys::Key key;                ///< the one that changed
  VaultInputGrant grant;             ///< the one that was added, or the first that was taken back
};

/// For a new plain value, with no limit to where it is used.
VaultInputGrant grant(const std::string& storeID, const std::string& name, const std::vector<std::string>& shelves,
                      const std::string& agents);
Plan adding(const VaultInputGrant& grant, const std::string& keyID, const std::vector<AgentKeys::Key>& keys);
Plan removing(const std::string& name, const std::string& storeID, const std::string& keyID,
              const std::vector<AgentKeys::Key>& keys);
std::string summary(const VaultInputGrant& grant, const AgentKeys::Key& key);

}  // namespace PlimMCP::VaultInputGrantPlan
