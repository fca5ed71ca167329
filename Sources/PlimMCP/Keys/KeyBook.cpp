#include "PlimMCP/Keys/KeyBook.h"

#include <algorithm>

#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace PlimMCP {
namespace {

using AgentKeys::Key;

/// Lets people and scanners see what the secret is.
constexpr std::string_view mark = "plim_";

}  // namespace

KeyBook::Material KeyBook::prepare(const std::string& agent, const AgentKeys::Reach& reach) const {
  Material made{.value = std::string(mark) + randomToken()};
  made.record = {.id = randomToken().substr(0, 6),
                 .agent = agent,
                 .reach = reach,
                 .rows = AgentKeys::rowsOf(reach),
                 .made = clock_.since1970(),
                 .hash = tokenHash(made.value)};
  return made;
}

std::optional<KeyBook::Material> KeyBook::issue(const std::string& agent, const AgentKeys::Reach& reach,
                                                const std::optional<std::string>& approvedBy) const {
  Material made = prepare(agent, reach);
  made.record.approvedBy = approvedBy;
  if (!store_.change([&](std::vector<Key>& keys) { keys.push_back(made.record); })) return std::nullopt;
  return made;
}

std::variant<KeyBook::Registered, KeyBook::Conflict> KeyBook::registerKey(
    const std::string& agent, const AgentKeys::Reach& reach, const std::string& hash, const std::string& pair,
    const std::optional<std::string>& approvedBy) const {
  Key made = prepare(agent, reach).record;
  made.hash = hash;
  made.pair = pair;
  made.approvedBy = approvedBy;
  std::variant<Registered, Conflict> outcome = Registered{made.id};
  const bool kept = store_.change([&](std::vector<Key>& keys) {
    auto there = std::ranges::find(keys, hash, &Key::hash);
    if (there == keys.end()) {
      keys.push_back(made);
    } else if (there->pair == pair && there->agent == agent && there->reach == reach) {
      outcome = Registered{there->id, true};
    } else {
      outcome = Conflict::taken;
    }
  });
  if (!kept) return Conflict::notKept;
  return outcome;
}

std::optional<int64_t> KeyBook::revokePair(const std::string& pair) const {
  size_t cut = 0;
  const bool kept = store_.change(
      [&](std::vector<Key>& keys) { cut = std::erase_if(keys, [&](const Key& key) { return key.pair == pair; }); });
  return kept ? std::optional(static_cast<int64_t>(cut)) : std::nullopt;
}

bool KeyBook::setNames(bool on, const std::string& id) const {
  return store_.change([&](std::vector<Key>& keys) {
    auto key = std::ranges::find(keys, id, &Key::id);
    if (key != keys.end()) *key = ShelfRoles::stepping(*key, AgentKeys::Step::names(on));
  });
}

bool KeyBook::setItems(bool on, const std::vector<std::string>& names, const std::string& id) const {
  return store_.change([&](std::vector<Key>& keys) {
    auto key = std::ranges::find(keys, id, &Key::id);
    if (key == keys.end()) return;
    for (const std::string& name : names) {
      const bool has = std::ranges::find(key->reach.items, name) != key->reach.items.end();
      if (has != on) *key = ShelfRoles::stepping(*key, AgentKeys::Step::item(name, on));
    }
  });
}

constexpr std::string_view credential = "agent key ";

std::optional<std::string> keyOf(const std::string& given) {
  return given.starts_with(credential) ? std::optional(given.substr(credential.size())) : std::nullopt;
}

void addAgentKeys(ToolDoor& door, const KeyBook& keys) {
  door.recognise([&keys](const std::string& token) -> std::optional<Caller> {
    std::optional<Key> key = keys.holder(token);
    if (!key) return std::nullopt;
    return Caller{.credential = std::string(credential) + key->id,
                  .subject = key->id,
                  .way = Caller::Way::agentKey,
                  .agent = key->agent,
                  .keyID = key->id,
                  .keyBinding = key->hash,
                  .roles = std::make_shared<ShelfRoles>(ShelfRoles::declared(*key)),
                  .holds = [&keys, its = *key] { return keys.has(its); }};
  });
}

}  // namespace PlimMCP
