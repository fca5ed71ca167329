#include "PlimMCP/Vault/KeyReach.h"

#include <algorithm>
#include <map>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace PlimMCP {
namespace {

using PlimCore::SecretRef;
using Names = std::vector<std::string>;

bool namesItem(const SecretRef& ref) {
  return ref.kind == SecretRef::Kind::named || ref.kind == SecretRef::Kind::account ||
         ref.kind == SecretRef::Kind::oneTime;
}

/// The items that the texts in a value refer to, each once.
void collect(const JSON& value, Names& names) {
  if (const std::string* text = value.string()) {
    for (const auto& [range, ref] : SecretRef::all(*text)) {
      if (namesItem(ref) && std::ranges::find(names, ref.text) == names.end()) names.push_back(ref.text);
    }
  } else if (const JSON::Array* list = value.array()) {
    for (const JSON& each : *list) collect(each, names);
  } else if (const JSON::Object* members = value.object()) {
    for (const auto& [key, each] : *members) collect(each, names);
  }
}

/// Those of the names that the subject may not use.
Names beyond(const ShelfRoles& roles, const std::string& subject, Names names,
             const std::map<std::string, Names>& shelves) {
  std::erase_if(names, [&](const std::string& name) {
    auto its = shelves.find(name);
    return roles.lets(subject, name, its == shelves.end() ? Names() : its->second);
  });
  return names;
}

/// The shelves of each item. Without a vault that can be read they are not known, and open nothing.
std::map<std::string, Names> shelves(PlimCore::SecretStore* vault) {
  std::map<std::string, Names> shelves;
  if (!vault) return shelves;
  try {
    for (const PlimCore::KeptSecret& kept : vault->items()) shelves.try_emplace(kept.name(), kept.item.collections);
  } catch (const std::exception&) {
    shelves.clear();
  }
  return shelves;
}

}  // namespace

bool mayUse(const PlimCore::KeptSecret& kept, const CoreRunner& runner, const Caller& caller) {
  if (!kept.item.forAgents(runner.door)) return false;
  return !caller.roles || caller.roles->lets(caller.subject, kept.name(), kept.item.collections);
}

void checkReach(const CoreRunner& runner, const Call& call) {
  if (!call.caller.roles) return;
  Names names;
  for (const auto& [key, value] : call.arguments) collect(value, names);
  if (names.empty()) return;
  names = beyond(*call.caller.roles, call.caller.subject, std::move(names), shelves(runner.vault));
  if (names.empty()) return;
  throw ToolFailure("not_in_your_list",
                    "not in your list: " + Base::joined(names, ", ") + "; secrets lists the names your key may use");
}

PlimCore::Actor actorOf(const CoreRunner& runner, const Caller& caller, const PlimCore::Action& action) {
  PlimCore::Actor by = caller.actor(runner.door);
  if (!caller.roles || !caller.keyID || !runner.agentKeys) return by;
  Names names;
  for (const SecretRef& ref : PlimCore::secretRefs(action)) {
    if (namesItem(ref)) names.push_back(ref.text);
  }
  if (names.empty()) return by;
  std::get<PlimCore::Actor::Agent>(by.value).standing.holds = [&book = *runner.agentKeys, id = *caller.keyID, names,
                                                               known = shelves(runner.vault), holds = caller.holds] {
    if (holds && !holds()) return false;
    const std::vector<AgentKeys::Key> keys = book.all();
    const auto key = std::ranges::find(keys, id, &AgentKeys::Key::id);
    return key != keys.end() && beyond(ShelfRoles::declared(*key), id, names, known).empty();
  };
  return by;
}

}  // namespace PlimMCP
