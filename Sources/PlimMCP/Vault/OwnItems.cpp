#include "PlimMCP/Vault/OwnItems.h"

#include <algorithm>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultShelf.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::KeptSecret;
using Names = Action::Names;

ToolResult success(JSON::Object answer) { return {.structured = std::move(answer)}; }
ToolFailure notStored() { return {"failed", "your key's list could not be stored. Nothing was changed"}; }

/// The caller has a list, in a book that can change it.
bool hasList(const CoreRunner& runner, const Caller& caller) { return caller.keyID && runner.agentKeys; }

/// The items that agents may use at this door, with their collections.
Action::Groups forAgents(const CoreRunner& runner) {
  Action::Groups known;
  try {
    for (const KeptSecret& kept : runner.vault->items()) {
      if (kept.item.forAgents(runner.door)) known.try_emplace(kept.name(), kept.item.collections);
    }
  } catch (const std::exception&) {
    throw ToolFailure("failed", "the vault could not be read");
  }
  return known;
}

std::optional<ToolResult> narrow(const CoreRunner& runner, const Caller& caller, Action::TakeSecrets& wanted) {
  if (!caller.roles) {
    return success({{"taken", JSON::Array()},
                    {"note", "your credential opens every item an agent may use at this door; nothing to take"}});
  }
  if (!hasList(runner, caller)) throw ToolFailure("failed", "this door cannot keep a name for your key");
  const Action::Groups known = forAgents(runner);
  Names all, unknown;
  Action::Groups taking;
  for (const auto& [name, none] : wanted.items) {
    all.push_back(name);
    auto kept = known.find(name);
    if (kept == known.end()) {
      unknown.push_back(name);
    } else if (!caller.roles->lets(caller.subject, name, kept->second)) {
      taking.insert(*kept);
    }
  }
  if (!unknown.empty()) {
    throw ToolFailure("unknown_name", "not in your list: " + Base::joined(unknown, ", ") +
                                          "; `names` in secrets lists what is kept. Nothing was changed");
  }
  if (taking.empty()) return success({{"taken", JSON::Array()}, {"already_yours", Base::toJSON(all)}});
  wanted.items = std::move(taking);
  return std::nullopt;
}

std::optional<ToolResult> narrow(const CoreRunner& runner, const Caller& caller, Action::GiveBackSecrets& wanted) {
  if (!caller.roles) {
    return success(
        {{"given_back", JSON::Array()}, {"note", "your credential has no list of its own; nothing to give back"}});
  }
  if (!hasList(runner, caller)) throw ToolFailure("failed", "this door cannot change a key's list");
  const Names own = caller.roles->reach(caller.subject).items;
  Names giving;
  std::ranges::copy_if(wanted.names, std::back_inserter(giving),
                       [&](const std::string& name) { return std::ranges::find(own, name) != own.end(); });
  if (giving.empty()) {
    return success({{"given_back", JSON::Array()},
                    {"not_in_your_list_of_items", Base::toJSON(wanted.names)},
                    {"note",
                     "your key's own list holds none of these names (a group the key opens is the person's to "
                     "narrow)"}});
  }
  wanted.names = std::move(giving);
  return std::nullopt;
}

/// The collections in which a new item lies, as far as the vault can be read.
Names collectionsOf(const CoreRunner& runner, const std::string& name, const std::optional<std::string>& given) {
  if (given) return {*given};
  try {
    const std::vector<KeptSecret> items = runner.vault->items();
    const KeptSecret* kept = PlimCore::current(items, name);
    if (kept && !kept->item.collections.empty()) return kept->item.collections;
    if (auto home = PlimCore::VaultShelf::home(name, items)) return {*home};
  } catch (const std::exception&) {
  }
  return {};
}

ToolResult keeping(const CoreRunner& runner, const Caller& caller, const std::string& name,
                   const std::optional<std::string>& collection, ToolResult result) {
  if (!hasList(runner, caller) || !caller.roles) return result;
  if (caller.roles->lets(caller.subject, name, collectionsOf(runner, name, collection))) return result;
  if (!runner.agentKeys->setItems(true, {name}, *caller.keyID)) return result;
  if (result.isError || !result.structured.object()) return result;
  JSON::Object answer = *result.structured.object();
  answer["yours"] = true;
  answer["your_key_opens"] = name + " only, not the group it is in: use, replace and delete it (forget_secret)";
  return success(std::move(answer));
}

ToolResult taking(const CoreRunner& runner, const Caller& caller, const Action::TakeSecrets& done) {
  Names names;
  for (const auto& [name, collections] : done.items) names.push_back(name);
  if (hasList(runner, caller) && !runner.agentKeys->setItems(true, names, *caller.keyID)) throw notStored();
  return success({{"taken", Base::toJSON(names)},
                  {"next",
                   "use {{vault:name}} (the person approves each use), replace with keep_secret replace: true, "
                   "or forget_secret; only these names opened, not their groups"}});
}

ToolResult givingBack(const CoreRunner& runner, const Caller& caller, const Action::GiveBackSecrets& done) {
  if (hasList(runner, caller) && !runner.agentKeys->setItems(false, done.names, *caller.keyID)) throw notStored();
  return success({{"given_back", Base::toJSON(done.names)},
                  {"note",
                   "only your key's list changed; the items and their values are kept, and take_secrets asks "
                   "the person again to have one back"}});
}

}  // namespace

std::optional<ToolResult> narrowToChanges(const CoreRunner& runner, const Caller& caller, Action& action) {
  if (auto* it = std::get_if<Action::TakeSecrets>(&action.value)) return narrow(runner, caller, *it);
  if (auto* it = std::get_if<Action::GiveBackSecrets>(&action.value)) return narrow(runner, caller, *it);
  return std::nullopt;
}

ToolResult followedByKey(const CoreRunner& runner, const Caller& caller, const Action& done, ToolResult result) {
  return std::visit(
      Base::ByKind{[&](const Base::OneOf<Action::KeepSecret, Action::KeepFile, Action::MakePassword> auto& it) {
                     return keeping(runner, caller, it.name, it.collection, std::move(result));
                   },
                   [&](const Action::TakeSecrets& it) { return taking(runner, caller, it); },
                   [&](const Action::GiveBackSecrets& it) { return givingBack(runner, caller, it); },
                   [&](const Action::ForgetSecret& it) {
                     if (hasList(runner, caller)) runner.agentKeys->setItems(false, {it.name}, *caller.keyID);
                     return success({{"forgotten", it.name}});
                   },
                   // They change no item's place on the list of a key.
                   [&](const Base::OneOf<Action::GroupSecrets, Action::SetPlain> auto&) { return std::move(result); },
                   [&](const auto& it) {
                     static_assert(!PlimCore::VaultAction<std::decay_t<decltype(it)>>);
                     return std::move(result);
                   }},
      done.value);
}

}  // namespace PlimMCP
