#include "PlimMCP/SignIn/KeyRequest.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP {
namespace {

constexpr size_t mostNames = 64;
constexpr size_t longestAgent = 40;

HTTPResponse bad(std::string_view note) { return doorFailure(400, "bad_request", note); }

/// An empty list when there is no such member; missing when it is no short list of texts.
std::optional<std::vector<std::string>> namesIn(const JSON::Object& body, std::string_view key) {
  const JSON* list = body.find(key);
  if (!list) return std::vector<std::string>();
  if (!list->array() || list->array()->size() > mostNames) return std::nullopt;
  std::vector<std::string> names;
  for (const JSON& each : *list->array()) {
    if (!each.string()) return std::nullopt;
    names.push_back(*each.string());
  }
  return names;
}

std::vector<std::string> sortedOnce(std::vector<std::string> names) {
  std::ranges::sort(names);
  names.erase(std::ranges::unique(names).begin(), names.end());
  return names;
}

struct Answer {
  const CardReaches& reaches;

  HTTPResponse operator()(const SignIn::KeyAnswer::Issued& made) const {
    return doorAnswer(200, {{"id", made.id}, {"key", made.key}});
  }
  HTTPResponse operator()(const SignIn::KeyAnswer::TimedOut& late) const { return cardTimedOut(late.card, reaches); }
  HTTPResponse operator()(const SignIn::KeyAnswer::Refused&) const { return doorAnswer(403, {{"error", "refused"}}); }
  HTTPResponse operator()(const SignIn::KeyAnswer::Nobody&) const {
    return doorFailure(503, "nobody", SignIn::nobodyText);
  }
  HTTPResponse operator()(const SignIn::KeyAnswer::Off&) const {
    return doorFailure(503, "off", "this door keeps no agent keys");
  }
  HTTPResponse operator()(const SignIn::KeyAnswer::NotKept&) const {
    return doorFailure(500, "not_kept", "the person approved, but the key could not be stored");
  }
};

HTTPResponse answer(const HTTPRequest& request, SignIn& signIn, const ReadVaultNames& names) {
  std::variant<KeyRequest, HTTPResponse> read = KeyRequest::read(bodyOf(request));
  if (auto* refusal = std::get_if<HTTPResponse>(&read)) return *refusal;
  const KeyRequest& asked = std::get<KeyRequest>(read);
  if (std::optional<HTTPResponse> refusal = unknownNames(asked.reach, names)) return *refusal;
  return std::visit(Answer{signIn.reaches()}, signIn.askKey(asked.agent, asked.reach).value);
}

}  // namespace

bool isLine(std::string_view text, size_t longest) {
  const size_t length = Base::characters(text);
  return length >= 1 && length <= longest && std::ranges::none_of(Base::codePoints(text), Base::isControl);
}

std::variant<KeyRequest, HTTPResponse> KeyRequest::read(const JSON::Object& body) {
  if (body.contains("vaults")) return bad("vaults is gone: send collections (group names) and items (item names)");
  const JSON* names = body.find("names");
  if (names && !names->boolean()) return bad("names is true or false");
  KeyRequest request;
  request.agent = Base::trimmedBlanks(body.textAt("agent").value_or(request.agent));
  std::optional<std::vector<std::string>> collections = namesIn(body, "collections");
  std::optional<std::vector<std::string>> items = namesIn(body, "items");
  if (!collections || !items || !isLine(request.agent, longestAgent)) {
    return bad("agent is 1 to 40 characters; collections is a list of group names and items a list of item names");
  }
  std::vector<std::string> clean = PlimCore::VaultItem::collectionNames(*collections);
  if (clean.size() != collections->size() || !std::ranges::all_of(*items, PlimCore::SecretRef::isName)) {
    return bad("collections are group names as the vault keeps them; items are item names as secrets lists them");
  }
  request.reach = {sortedOnce(std::move(clean)), sortedOnce(std::move(*items)), names && *names->boolean()};
  return request;
}

std::optional<VaultNames> vaultNames(PlimCore::SecretStore& vault) {
  try {
    VaultNames names;
    for (const PlimCore::KeptSecret& kept : vault.items()) {
      names.items.insert(kept.name());
      names.collections.insert(kept.item.collections.begin(), kept.item.collections.end());
    }
    return names;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

JSON reachOf(const CardReaches::Reach& reach) { return {{"connected", reach.connected}, {"pushed", reach.pushed}}; }

HTTPResponse cardTimedOut(std::optional<int64_t> card, const CardReaches& reaches) {
  JSON::Object answer = {{"error", "timed_out"}};
  if (std::optional<CardReaches::Reach> reach = card ? reaches.reach(*card) : std::nullopt) {
    answer["card"] = reachOf(*reach);
    if (!reach->shown) {
      answer["note"] = "the card never showed on the devices: cards asked before it were still open";
    }
  }
  return doorAnswer(408, std::move(answer));
}

std::optional<HTTPResponse> unknownNames(const AgentKeys::Reach& reach, const ReadVaultNames& names) {
  if (reach.collections.empty() && reach.items.empty()) return std::nullopt;
  const VaultNames known = (names ? names() : std::nullopt).value_or(VaultNames());
  auto refuse = [](std::string_view error, std::string_view kind, const std::string& name) {
    return doorFailure(400, error,
                       "the vault keeps no " + std::string(kind) + " called " + name + "; nothing was asked");
  };
  for (const std::string& each : reach.collections) {
    if (!known.collections.contains(each)) return refuse("unknown_collection", "모음", each);
  }
  for (const std::string& each : reach.items) {
    if (!known.items.contains(each)) return refuse("unknown_item", "item", each);
  }
  return std::nullopt;
}

void addKeyRequests(ToolDoor& door, SignIn& signIn, ReadVaultNames names) {
  door.add({"/agent-keys", "POST",
            [&door, &signIn, names = std::move(names)](const HTTPRequest& request) {
              if (std::optional<HTTPResponse> refusal = foreignOrigin(request)) return *refusal;
              std::variant<Caller, HTTPResponse> caller = door.callerOf(request);
              if (auto* refusal = std::get_if<HTTPResponse>(&caller)) return *refusal;
              return answer(request, signIn, names);
            },
            "POST JSON to /agent-keys"});
}

}  // namespace PlimMCP
