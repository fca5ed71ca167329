#include "PlimCore/Vault/VaultItem.h"

#include <algorithm>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

constexpr size_t longestCollection = 40;

bool isBundlePiece(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    char32_t point = Base::nextCodePoint(text, at);
    if (!Base::isAlphanumeric(point) && point != U'-' && point != U'_') return false;
  }
  return !text.empty();
}

// Reading takes much: old and foreign data differ, and an item that does not read is a secret lost.

/// The value under a key when it is there and reads.
template <class T>
std::optional<T> readable(const Base::JSON& json, std::string_view key, const Base::JSONForm& form) {
  const Base::JSON* found = json[key];
  if (!found) return std::nullopt;
  try {
    return Base::fromJSON<std::optional<T>>(*found, form);
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

/// A list without the entries that do not read.
template <class T>
std::vector<T> readableList(const Base::JSON& json, std::string_view key, const Base::JSONForm& form) {
  const Base::JSON* found = json[key];
  std::vector<T> list;
  if (!found || found->isNull()) return list;
  for (const Base::JSON& each : Base::fromJSON<std::vector<Base::JSON>>(*found, form)) {
    try {
      list.push_back(Base::fromJSON<T>(each, form));
    } catch (const Base::JSONError&) {
    }
  }
  return list;
}

/// The parts of a record that follow the ordinary rules.
struct Plainly {
  std::string name;
  std::optional<std::string> kind, account, agents;
  std::optional<bool> hasPassword, hasOneTime, hold;
  std::optional<std::vector<std::string>> formerNames;
};
BASE_JSON(Plainly);
BASE_FIELDS(Plainly) {
  field("name", it.name);
  field("kind", it.kind);
  field("account", it.account);
  field("agents", it.agents);
  field("password", it.hasPassword);
  field("oneTime", it.hasOneTime);
  field("hold", it.hold);
  field("formerly", it.formerNames);
}

VaultKind kindOf(const Plainly& plainly, const Base::JSON& json, const Base::JSONForm& form) {
  const std::string word = plainly.kind.value_or("value");
  if (word == "value") return {};
  if (word == "note") return VaultKind::note();
  if (word == "passkey") return {Base::fromJSON<Passkey>(json, form)};
  if (word != "login") return {VaultKind::Unknown{word}};
  if (!plainly.account) throw Base::JSONError("\"account\" is missing");
  return VaultKind::login(*plainly.account);
}

}  // namespace

std::string VaultKind::word() const {
  // The other places of a new kind stand in docs/code.md.
  return std::visit(
      Base::ByKind{[](const Value&) { return std::string("value"); }, [](const Login&) { return std::string("login"); },
                   [](const Passkey&) { return std::string("passkey"); },
                   [](const Note&) { return std::string("note"); }, [](const Unknown& it) { return it.word; }},
      value);
}

bool lets(VaultAgents agents, AgentDoor door) {
  return agents == VaultAgents::all || (agents == VaultAgents::local && door == AgentDoor::local);
}

std::string VaultPlace::text() const {
  if (const std::string* app = bundleID()) return *app;
  return site()->match == VaultSite::Match::site ? site()->origin.host : site()->origin.text();
}

bool VaultPlace::isBundleID(std::string_view text) {
  std::vector<std::string_view> pieces = Base::split(text, '.', true);
  return pieces.size() >= 2 && Base::characters(text) <= 255 && std::ranges::all_of(pieces, isBundlePiece);
}

std::optional<std::string> VaultItem::collection() const {
  return collections.empty() ? std::nullopt : std::optional(collections.front());
}

void VaultItem::setCollection(const std::optional<std::string>& name) {
  collections = name ? collectionNames({*name}) : std::vector<std::string>();
}

std::optional<std::string> VaultItem::collectionName(std::string_view text) {
  std::string name = Base::joined(Base::words(text), " ");
  if (name.empty()) return std::nullopt;
  return std::string(Base::first(name, longestCollection));
}

std::vector<std::string> VaultItem::collectionNames(const std::vector<std::string>& texts) {
  std::vector<std::string> names;
  for (const std::string& text : texts) {
    std::optional<std::string> name = collectionName(text);
    if (name && std::ranges::find(names, *name) == names.end()) names.push_back(std::move(*name));
  }
  return names;
}

bool VaultItem::forAgents(AgentDoor door) const { return kind.forAgents() && lets(agents, door) && hasValue(); }

bool VaultItem::hiddenByScope(AgentDoor door) const { return !lets(agents, door) && kind.forAgents() && hasValue(); }

std::vector<Passkey> VaultItem::signing() const {
  if (const Passkey* own = kind.passkey()) return {*own};
  return kind.login() ? passkeys : std::vector<Passkey>();
}

bool VaultItem::fills() const { return !kind.passkey() && hasValue(); }

Base::JSON recordToJSON(const VaultPlace& place, const Base::JSONForm&) {
  if (const std::string* app = place.bundleID()) return {{"app", *app}};
  return {{"site", place.site()->origin.text()}, {"match", Base::textOf(place.site()->match)}};
}

void recordFromJSON(VaultPlace& place, const Base::JSON& json, const Base::JSONForm& form) {
  if (const Base::JSON* site = json["site"]) {
    std::string address = Base::fromJSON<std::string>(*site, form);
    const Base::JSON* match = json["match"];
    std::optional<WebOrigin> origin = WebOrigin::of(address);
    if (!origin) throw Base::JSONError("site: not a site: " + address);
    place = VaultPlace::site(std::move(*origin),
                             match ? Base::fromJSON<VaultSite::Match>(*match, form) : VaultSite::Match::site);
    return;
  }
  const Base::JSON* app = json["app"];
  if (!app || !app->string() || !VaultPlace::isBundleID(*app->string())) {
    throw Base::JSONError("a place is a site or an app");
  }
  place = VaultPlace::app(*app->string());
}

Base::JSON recordToJSON(const VaultItem& item, const Base::JSONForm& form) {
  Base::JSON::Object out{{"name", item.name}, {"kind", item.kind.word()}};
  auto put = [&](std::string_view key, const auto& value, bool written) {
    if (written) out[key] = Base::toJSON(value, form);
  };
  if (const VaultKind::Login* login = item.kind.login()) out["account"] = login->account;
  if (const Passkey* passkey = item.kind.passkey()) {
    const Base::JSON written = Base::toJSON(*passkey, form);
    for (const auto& [key, value] : *written.object()) out[key] = value;
  }
  put("passkeys", item.passkeys, !item.passkeys.empty());
  put("password", false, !item.hasPassword);
  put("places", item.places, !item.places.empty());
  put("oneTime", true, item.hasOneTime);
  put("agents", item.agents, item.agents != VaultAgents::all);
  put("hold", true, item.hold);
  put("plain", true, item.plain);
  put("formerly", item.formerNames, !item.formerNames.empty());
  put("refused", item.refused, item.refused.has_value());
  put("collection", item.collection(), !item.collections.empty());
  put("collections", item.collections, !item.collections.empty());
  return out;
}

void recordFromJSON(VaultItem& item, const Base::JSON& json, const Base::JSONForm& form) {
  const auto plainly = Base::fromJSON<Plainly>(json, form);
  item = {};
  item.name = plainly.name;
  item.kind = kindOf(plainly, json, form);
  item.passkeys = readableList<Passkey>(json, "passkeys", form);
  item.places = readableList<VaultPlace>(json, "places", form);
  item.hasPassword = plainly.hasPassword.value_or(true);
  item.hasOneTime = plainly.hasOneTime.value_or(false);
  item.hold = plainly.hold.value_or(false);
  item.plain = readable<bool>(json, "plain", form).value_or(false);
  item.formerNames = plainly.formerNames.value_or(std::vector<std::string>());
  item.refused = readable<RefusedSignIn>(json, "refused", form);
  // A scope that a newer version wrote is no agent's.
  item.agents = Base::fromText<VaultAgents>(plainly.agents.value_or("all")).value_or(VaultAgents::none);
  auto collections = readable<std::vector<std::string>>(json, "collections", form);
  if (!collections) {
    collections.emplace();
    if (auto one = readable<std::string>(json, "collection", form)) collections->push_back(std::move(*one));
  }
  item.collections = VaultItem::collectionNames(*collections);
}

void VaultItem::narrow(const VaultItem& other) {
  agents = std::max(agents, other.agents);
  hold = hold && other.hold;
  plain = plain && other.plain;
}

}  // namespace PlimCore
