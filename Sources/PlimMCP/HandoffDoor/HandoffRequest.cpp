#include "PlimMCP/HandoffDoor/HandoffRequest.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Vault/VaultItem.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Pairing/Pairs.h"
#include "PlimMCP/SignIn/KeyRequest.h"

namespace PlimMCP::Handoff {
namespace {

constexpr size_t longestName = 128;  // of a service, an account or a group
constexpr size_t longestNote = 200;
constexpr size_t teamLength = 10;

HTTPResponse bad(std::string_view note) { return doorFailure(400, "bad_request", note); }

HTTPResponse usage() {
  return bad(
      "send {from: {vault} | {agentKey} | {keychain}, to: {keychain} | {vault, collection?}, replace?, note?}: the "
      "vault or an agent key goes to a keychain item, a keychain item to the vault");
}

HTTPResponse badItem() { return bad("vault is an item name as secrets lists them"); }

std::variant<Place, HTTPResponse> readPlace(const JSON* value) {
  const JSON* vault = value ? (*value)["vault"] : nullptr;
  if (!vault || !vault->string()) {
    auto address = readAddress(value);
    if (auto* refusal = std::get_if<HTTPResponse>(&address)) return std::move(*refusal);
    return Place{std::move(std::get<Address>(address))};
  }
  if (!PlimCore::SecretRef::isName(*vault->string())) return badItem();
  Place::Vault place{*vault->string(), std::nullopt};
  if (const JSON* collection = (*value)["collection"]) {
    if (collection->string()) place.collection = PlimCore::VaultItem::collectionName(*collection->string());
    if (!place.collection) return bad("collection is a group name as the vault keeps them");
  }
  return Place{std::move(place)};
}

/// The secret's source, and the machine for whose door an agent key is made.
struct From {
  Source source;
  std::optional<std::string> mac = {};
};

std::variant<From, HTTPResponse> readKey(const JSON::Object& key) {
  std::optional<std::string> mac;
  if (const JSON* given = key.find("mac")) {
    if (!given->string() || !Pairs::isName(*given->string())) {
      return bad("mac is a paired computer's name: a to z, digits, - and _, 1 to 26 characters");
    }
    mac = *given->string();
  }
  auto read = KeyRequest::read(key);
  if (auto* refusal = std::get_if<HTTPResponse>(&read)) return std::move(*refusal);
  KeyRequest& asked = std::get<KeyRequest>(read);
  return From{{Source::AgentKey{std::move(asked.agent), std::move(asked.reach)}}, std::move(mac)};
}

std::variant<From, HTTPResponse> readSource(const JSON& from) {
  if (const JSON* vault = from["vault"]; vault && vault->string()) {
    if (!PlimCore::SecretRef::isName(*vault->string())) return badItem();
    return From{{Source::Vault{*vault->string()}}};
  }
  if (const JSON* key = from["agentKey"]; key && key->object()) return readKey(*key->object());
  if (!from["keychain"]) return usage();
  auto address = readAddress(&from);
  if (auto* refusal = std::get_if<HTTPResponse>(&address)) return std::move(*refusal);
  return From{{std::move(std::get<Address>(address))}};
}

}  // namespace

bool isGroup(std::string_view text) {
  using namespace Base::ASCII;
  const std::string_view team = text.substr(0, text.find('.'));
  if (team.size() != teamLength || team.size() + 1 >= text.size() || text.size() > longestName) return false;
  return std::ranges::all_of(team, [](char c) { return isUpper(c) || isDigit(c); }) &&
         std::ranges::all_of(text.substr(teamLength + 1), [](char c) {
           return isLower(c) || isUpper(c) || isDigit(c) || c == '.' || c == '_' || c == '-';
         });
}

std::variant<Address, HTTPResponse> readAddress(const JSON* value) {
  const JSON* keychain = value ? (*value)["keychain"] : nullptr;
  const auto text = [&](std::string_view key) {
    const JSON* member = keychain ? (*keychain)[key] : nullptr;
    return member ? member->string() : nullptr;
  };
  const std::string *service = text("service"), *account = text("account"), *group = text("group");
  if (!service || !account || !group) return bad("to is {keychain: {service, account, group}}");
  if (!isLine(*service, longestName) || !isLine(*account, longestName) || !isGroup(*group)) {
    return bad("service and account are names of 1 to 128 characters; group is a team id, a dot and a name");
  }
  return Address{*service, *account, *group};
}

std::variant<Request, HTTPResponse> Request::read(const JSON::Object& body) {
  const JSON* from = body.find("from");
  if (!from || !from->object() || from->object()->size() != 1) return usage();
  auto place = readPlace(body.find("to"));
  if (auto* refusal = std::get_if<HTTPResponse>(&place)) return std::move(*refusal);
  const JSON* replace = body.find("replace");
  if (replace && !replace->boolean()) return bad("replace is true or false");
  const JSON* note = body.find("note");
  if (note && (!note->string() || !isLine(*note->string(), longestNote))) return bad("note is 1 to 200 characters");
  auto source = readSource(*from);
  if (auto* refusal = std::get_if<HTTPResponse>(&source)) return std::move(*refusal);

  auto& [its, mac] = std::get<From>(source);
  const bool toVault = std::holds_alternative<Place::Vault>(std::get<Place>(place).value);
  if (std::holds_alternative<Address>(its.value) != toVault) return usage();
  return Request{.source = std::move(its),
                 .to = std::move(std::get<Place>(place)),
                 .replace = replace && *replace->boolean(),
                 .note = note ? std::optional(*note->string()) : std::nullopt,
                 .mac = std::move(mac)};
}

}  // namespace PlimMCP::Handoff
