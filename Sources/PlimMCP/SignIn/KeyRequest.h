#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <variant>

#include "PlimMCP/Approval/CardReaches.h"
#include "PlimMCP/Door/HTTPResponse.h"
#include "PlimMCP/Server/ToolRunner.h"

namespace PlimCore {
class SecretStore;
}

namespace PlimMCP {

class ToolDoor;
class SignIn;

/// Between one and so many characters, and no line break or other control character.
bool isLine(std::string_view text, size_t longest);

/// What is said of an agent key that somebody asks for.
struct KeyRequest {
  std::string agent;
  AgentKeys::Reach reach;

  /// Reads "agent", "collections", "items" and "names"; or gives the answer that says what is wrong with them.
  static std::variant<KeyRequest, HTTPResponse> read(const JSON::Object& body);
};

struct VaultNames {
  std::set<std::string> collections;
  std::set<std::string> items;
};
/// Asks the vault; missing when it cannot be read now.
using ReadVaultNames = std::function<std::optional<VaultNames>()>;
std::optional<VaultNames> vaultNames(PlimCore::SecretStore& vault);

/// The answer to a reach with names that the vault does not have.
std::optional<HTTPResponse> unknownNames(const AgentKeys::Reach& reach, const ReadVaultNames& names);

/// The answer when nobody answered a card, with how far it got.
HTTPResponse cardTimedOut(std::optional<int64_t> card, const CardReaches& reaches);
/// How far a card got, as callers read it.
JSON reachOf(const CardReaches::Reach& reach);

/// Lets those who may call the tools ask the person for an agent key: POST /agent-keys.
void addKeyRequests(ToolDoor& door, SignIn& signIn, ReadVaultNames names);

}  // namespace PlimMCP
