#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimMCP/Pairing/PairNumber.h"
#include "PlimMCP/Pairing/PairRequest.h"
#include "PlimMCP/Pairing/Pairs.h"
#include "PlimMCP/SignIn/KeyRequest.h"

namespace PlimMCP {

class KeyBook;
class PairWindow;

/// What the door needs to give agent keys to other machines of the person. References outlive the door.
struct Pairing {
  Pairs pairs;
  PairWindow& window;
  const KeyBook& keys;
  PairNumber::SHA256 sha256;
  std::function<bool(const std::string& hostKey, const std::string& message, const std::string& signature)> verify;
  std::function<std::string()> random;                         ///< a new challenge
  std::function<PairAnswer(const PairCard&)> ask;              ///< waits for the person
  ReadVaultNames names = {};                                   ///< of the vault
  std::function<std::optional<std::string>()> remoteURL = {};  ///< the door's address for agents from elsewhere
};

/// Serves GET /pairs/challenge and POST /pair-agent-keys.
void addPairing(ToolDoor& door, Pairing pairing);

}  // namespace PlimMCP
