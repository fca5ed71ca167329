#include "PlimMCP/Vault/SecretsTool.h"

#include <algorithm>

#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultMatch.h"
#include "PlimMCP/Keys/ShelfRoles.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP {
namespace {

using PlimCore::KeptSecret;
using PlimCore::SecretRef;
using Items = std::vector<KeptSecret>;

constexpr std::string_view note =
    "write {{vault:name}} in type, set_value, set_clipboard or shell; the person approves each use. A login (or any "
    "item with places) goes only into a field on its sites or apps: on a sign-in form use sign_in. A login listed with "
    "code has a 2FA secret kept: {{totp:name}} is its code now, into the code field on its sites. `names`, when your "
    "key has it, lists every name an agent may use at this door, yours or not (yours: true), so you can look before "
    "you "
    "ask the person for a value that may be kept already";

JSON placeEntry(const PlimCore::VaultPlace& place) {
  if (const std::string* app = place.bundleID()) return {{"app", *app}};
  return {{"site", place.site()->origin.text()},
          {"covers", PlimCore::VaultMatch::reach(*place.site(), PlimCore::PublicSuffixes::standard())}};
}

/// What both lists tell of an item.
JSON::Object entry(const KeptSecret& kept) {
  JSON::Object entry = {{"name", kept.name()}, {"kind", kept.item.kind.word()}};
  if (kept.kept) entry["kept"] = kept.kept->iso8601();
  return entry;
}

/// What every item has.
JSON::Object shortEntry(const KeptSecret& kept) {
  return {{"name", kept.name()},
          {"kind", kept.item.kind.word()},
          {"use", SecretRef{SecretRef::Kind::named, kept.name()}.description()}};
}

JSON usableEntry(const KeptSecret& kept) {
  JSON::Object usable = shortEntry(kept);
  if (kept.kept) usable["kept"] = kept.kept->iso8601();
  JSON::Array places;
  for (const PlimCore::VaultPlace& place : kept.item.places) places.push_back(placeEntry(place));
  if (!places.empty()) usable["places"] = std::move(places);
  if (kept.item.isOpen()) usable["plain"] = true;
  if (kept.item.hasOneTime) usable["code"] = SecretRef{SecretRef::Kind::oneTime, kept.name()}.description();
  return usable;
}

/// Where the agent looked last: a page or an application.
std::optional<PlimCore::SignInPlace> placeOf(CoreRunner& runner, const Caller& caller) {
  const std::optional<std::string> app = runner.seen.lastApp(caller.identity);
  if (!app) return std::nullopt;
  return runner.core.place({PlimCore::Action::Type{}}, app);
}

/// All of a short list, and of a long one what belongs to the place first; of the others only what every item has.
JSON::Array usable(Items items, const std::optional<PlimCore::SignInPlace>& at) {
  constexpr size_t shownWhole = 30;
  const bool isShort = items.size() <= shownWhole;
  const auto isHere = [&](const KeptSecret& kept) {
    return at && PlimCore::VaultMatch::fits(kept.item, *at, PlimCore::PublicSuffixes::standard());
  };
  const auto others =
      isShort ? std::ranges::subrange(items.end(), items.end()) : std::ranges::stable_partition(items, isHere);
  JSON::Array list;
  for (auto each = items.begin(); each != others.begin(); ++each) list.push_back(usableEntry(*each));
  for (const KeptSecret& kept : others) list.push_back(shortEntry(kept));
  return list;
}

/// All that agents may use at this door, whosever it is.
JSON::Array names(Items items, const CoreRunner& runner, const Caller& caller) {
  std::ranges::stable_sort(items, {}, &KeptSecret::name);
  JSON::Array names;
  for (const KeptSecret& kept : items) {
    if (!kept.item.forAgents(runner.door)) continue;
    JSON::Object name = entry(kept);
    name["yours"] = mayUse(kept, runner, caller);
    if (!kept.item.collections.empty()) name["collections"] = Base::toJSON(kept.item.collections);
    names.push_back(std::move(name));
  }
  return names;
}

}  // namespace

ToolResult listSecrets(CoreRunner& runner, const Call& call) {
  if (!runner.vault) return ToolResult::failure("failed", "this computer has no vault");
  Items items;
  try {
    items = runner.vault->items();
  } catch (const std::exception& error) {
    return ToolResult::failure("failed", std::string("the vault could not be read: ") + error.what());
  }
  Items own;
  std::ranges::copy_if(items, std::back_inserter(own),
                       [&](const KeptSecret& kept) { return mayUse(kept, runner, call.caller); });
  JSON::Object answer = {{"secrets", usable(std::move(own), placeOf(runner, call.caller))}, {"note", note}};
  const ShelfRoles* roles = call.caller.roles.get();
  if (roles && roles->reach(call.caller.subject).names) answer["names"] = names(std::move(items), runner, call.caller);
  return {.structured = std::move(answer)};
}

}  // namespace PlimMCP
