#include "PlimMCP/Vault/KeyNamesTool.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace PlimMCP {
namespace {

using AgentKeys::Key;
using PlimCore::Action;
using Keys = std::vector<Key>;

const KeyBook& bookOf(const CoreRunner& runner) {
  if (!runner.agentKeys) throw ToolFailure("failed", "this door keeps no agent keys");
  return *runner.agentKeys;
}

Keys with(std::string Key::*field, const std::string& value, const Keys& keys) {
  Keys found;
  std::ranges::copy_if(keys, std::back_inserter(found), [&](const Key& key) { return key.*field == value; });
  return found;
}

bool seesNames(const Key& key) { return ShelfRoles::declared(key).reach(key.id).names; }

ToolFailure unknown(const std::string& wanted, const Keys& keys) {
  std::string list;
  for (const Key& key : keys) list += fmt::format("{}{} ({})", list.empty() ? "" : ", ", key.id, key.agent);
  return {"unknown_key",
          fmt::format("no key {}; the keys are: {}. Nothing was changed", wanted, list.empty() ? "none" : list)};
}

/// A caller's own key, and those that go by its agent's name, are the person's to change.
void checkOwn(const Caller& caller, const Keys& found, const Keys& keys) {
  auto own = std::ranges::find_if(keys, [&](const Key& key) { return key.id == caller.keyID; });
  if (own == keys.end()) return;
  bool isOwn = std::ranges::any_of(found, [&](const Key& key) { return key.id == own->id || key.agent == own->agent; });
  if (!isOwn) return;
  throw ToolFailure("not_allowed",
                    "your own key's switches (and those of a key with your agent's name) are the person's to change in "
                    "the vault window; this changes another agent's. Nothing was changed");
}

ToolFailure ambiguous(const std::string& wanted, const Keys& found) {
  std::string ids;
  for (const Key& key : found) ids += (ids.empty() ? "" : ", ") + key.id;
  return {"ambiguous_key",
          fmt::format("{} keys are called {}; give the id: {}. Nothing was changed", found.size(), wanted, ids)};
}

JSON::Object answer(const Action::SetKeyNames& done, bool changed) {
  return {{"key", done.key}, {"agent", done.agent}, {"names", done.on}, {"changed", changed}};
}

}  // namespace

std::optional<ToolResult> findKey(CoreRunner& runner, const Caller& caller, Action::SetKeyNames& wanted) {
  const Keys keys = bookOf(runner).all();
  Keys found = with(&Key::id, wanted.key, keys);
  if (found.empty()) found = with(&Key::agent, wanted.key, keys);
  if (found.empty()) throw unknown(wanted.key, keys);
  checkOwn(caller, found, keys);
  if (found.size() > 1) throw ambiguous(wanted.key, found);
  wanted.key = found[0].id;
  wanted.agent = found[0].agent;
  if (seesNames(found[0]) != wanted.on) return std::nullopt;
  return ToolResult{.structured = answer(wanted, false)};
}

ToolResult switchKeyNames(CoreRunner& runner, const Action::SetKeyNames& approved) {
  const KeyBook& book = bookOf(runner);
  book.setNames(approved.on, approved.key);
  // The book tells what holds now: the key may have been cut off while the person thought, or its file not be written.
  const Keys keys = book.all();
  const Keys found = with(&Key::id, approved.key, keys);
  if (found.empty()) throw unknown(approved.key, keys);
  if (seesNames(found[0]) != approved.on) {
    throw ToolFailure("failed", "the keys could not be stored. Nothing was changed");
  }
  JSON::Object done = answer(approved, true);
  done["note"] = "the key's next call sees it; it reads the switch on every call";
  return {.structured = std::move(done)};
}

}  // namespace PlimMCP
