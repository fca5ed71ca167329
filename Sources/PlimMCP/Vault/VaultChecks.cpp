#include "PlimMCP/Vault/VaultChecks.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimMCP/Approval/PersonDesk.h"
#include "PlimMCP/Keys/ShelfRoles.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::KeptSecret;
using Items = std::vector<KeptSecret>;
using Names = Action::Names;

Items itemsOf(const CoreRunner& runner) {
  try {
    return runner.vault->items();
  } catch (const std::exception&) {
    throw ToolFailure("failed", "the vault could not be read");
  }
}

/// Of a vault that cannot be read, the keeping that follows tells. Only a plain value gives way to another: a login
/// would lose its account, its codes and its passkeys.
void checkNewValue(const CoreRunner& runner, const Caller& caller, const std::string& name, bool replace,
                   bool isPassword = false) {
  Items items;
  try {
    items = runner.vault->items();
  } catch (const std::exception&) {
    return;
  }
  const KeptSecret* kept = PlimCore::current(items, name);
  if (!kept) return;
  if (caller.roles && !caller.roles->lets(caller.subject, name, kept->item.collections)) {
    throw ToolFailure("not_in_your_list",
                      "not in your list: " + name +
                          " is kept already and your key does not open it, so it is not replaced. Choose another name, "
                          "or take_secrets to have the person make it your key's");
  }
  if (!kept->item.forAgents(runner.door) || !(kept->item.kind.isValue() || isPassword)) {
    throw ToolFailure("name_taken", "the vault uses the name " + name + " for something else; choose another name");
  }
  if (!replace) {
    throw ToolFailure("would_replace", "the vault already keeps " + name +
                                           "; pass replace: true to put the new value in its place, or choose another "
                                           "name");
  }
}

/// Nobody is asked about a password that was the only one.
void checkPrevious(const CoreRunner& runner, const Caller& caller, const std::string& name) {
  const Items items = itemsOf(runner);
  const KeptSecret* kept = PlimCore::current(items, name);
  if (!kept || !mayUse(*kept, runner, caller)) {
    throw ToolFailure("unknown_name", "not in your list: " + name + "; secrets lists the names. Nothing was changed");
  }
  const std::optional<std::string> value = runner.vault->value(name);
  if (value && !PlimCore::VaultValue::of(*value).previous.empty()) return;
  throw ToolFailure("no_previous", "the vault keeps no earlier password of " + name + "; nothing was changed");
}

/// The items of those names, all of which the caller may use.
std::vector<const KeptSecret*> usable(const CoreRunner& runner, const Caller& caller, const Items& items,
                                      const Names& names) {
  std::vector<const KeptSecret*> found;
  Names others;
  for (const std::string& name : names) {
    const KeptSecret* kept = PlimCore::current(items, name);
    if (kept && mayUse(*kept, runner, caller)) {
      found.push_back(kept);
    } else {
      others.push_back(name);
    }
  }
  if (others.empty()) return found;
  throw ToolFailure("unknown_name", "not in your list: " + Base::joined(others, ", ") +
                                        "; secrets lists the names. Nothing was changed");
}

void checkGroups(const CoreRunner& runner, const Caller& caller, const Action::GroupSecrets& wanted) {
  Names names;
  for (const Action::Groups* groups : {&wanted.groups, &wanted.leaving}) {
    for (const auto& [group, its] : *groups) names.insert(names.end(), its.begin(), its.end());
  }
  usable(runner, caller, itemsOf(runner), names);
}

void checkPlain(const CoreRunner& runner, const Caller& caller, const Action::SetPlain& wanted) {
  const Items items = itemsOf(runner);
  Names others;
  for (const KeptSecret* kept : usable(runner, caller, items, wanted.names)) {
    if (wanted.on && !kept->item.kind.isValue()) others.push_back(kept->name());
  }
  if (others.empty()) return;
  throw ToolFailure("not_a_value", Base::joined(others, ", ") +
                                       " is a login or another kind: only a plain value can be no secret. Nothing was "
                                       "changed");
}

void checkForgetting(const CoreRunner& runner, const Caller& caller, const std::string& name) {
  const Items items = itemsOf(runner);
  const KeptSecret* kept = PlimCore::current(items, name);
  if (kept && mayUse(*kept, runner, caller)) return;
  throw ToolFailure("not_in_your_list",
                    "not in your list: " + name +
                        "; secrets lists the names your key may use (take_secrets asks the person to make a kept name "
                        "your key's). Nothing was deleted");
}

std::string reference(const std::string& name) {
  return PlimCore::SecretRef{PlimCore::SecretRef::Kind::named, name}.description();
}

std::string puttingBack(const std::string& name) {
  return fmt::format("make_password with name {} and previous: true puts the one before back", name);
}

ToolResult putBack(const Action::MakePassword& it) {
  const std::string use = reference(it.name);
  return {.structured = {{"kept", it.name},
                         {"use", use},
                         {"previous", true},
                         {"next", fmt::format("{} gives the password before the last one again; when the site refuses "
                                              "that too, the same call goes one further back. For another new one, "
                                              "call make_password with the length and symbols that the site takes",
                                              use)}}};
}

ToolResult made(const CoreRunner& runner, const Caller& caller, const Action::MakePassword& it) {
  const std::string use = reference(it.name);
  if (runner.desk) {
    const Action typing{Action::Type{use}};
    runner.desk->grant({typing, typing}, caller.actor(runner.door));
  }
  std::string next =
      fmt::format("type {} into the new-password field, then into its confirm field; no new card for {} s.", use,
                  static_cast<int64_t>(runner.policy.agentApprovalHold));
  if (it.site) next += " It goes in only on " + *it.site + ".";
  if (!it.onlyNew) next += " If the site refuses it, " + puttingBack(it.name) + ".";
  return {.structured = {
              {"kept", it.name}, {"use", use}, {"length", it.length}, {"next", next + " You never see the password"}}};
}

ToolResult kept(const Action::KeepFile& it) {
  const std::string use = reference(it.name);
  JSON::Object answer = {{"kept", it.name},
                         {"use", use},
                         {"next", "write " + use +
                                      " where the key goes (a shell gets it as an environment variable); you never see "
                                      "the file's content"}};
  if (it.remove) answer["removed"] = it.path;
  return {.structured = std::move(answer)};
}

JSON::Object counts(const Action::Groups& groups) {
  JSON::Object counts;
  for (const auto& [group, names] : groups) counts[group] = static_cast<int64_t>(names.size());
  return counts;
}

}  // namespace

void checkVaultChange(const CoreRunner& runner, const Caller& caller, const Action& action, bool replace) {
  std::visit(Base::ByKind{[&](const Base::OneOf<Action::KeepSecret, Action::KeepFile> auto& it) {
                            checkNewValue(runner, caller, it.name, replace);
                          },
                          [&](const Action::MakePassword& it) {
                            if (it.previous) return checkPrevious(runner, caller, it.name);
                            checkNewValue(runner, caller, it.name, replace, true);
                          },
                          [&](const Action::GroupSecrets& it) { checkGroups(runner, caller, it); },
                          [&](const Action::SetPlain& it) { checkPlain(runner, caller, it); },
                          [&](const Action::ForgetSecret& it) { checkForgetting(runner, caller, it.name); },
                          // They change the list of an agent's key, not the vault.
                          [](const Base::OneOf<Action::TakeSecrets, Action::GiveBackSecrets> auto&) {},
                          [](const auto& it) { static_assert(!PlimCore::VaultAction<std::decay_t<decltype(it)>>); }},
             action.value);
}

std::optional<ToolResult> vaultOutcome(const CoreRunner& runner, const Caller& caller, const Action& done) {
  if (auto* it = done.as<Action::MakePassword>()) return it->previous ? putBack(*it) : made(runner, caller, *it);
  if (auto* it = done.as<Action::KeepFile>()) return kept(*it);
  if (auto* it = done.as<Action::GroupSecrets>()) {
    return ToolResult{.structured = {{"added", counts(it->groups)}, {"removed", counts(it->leaving)}}};
  }
  if (auto* it = done.as<Action::SetPlain>()) {
    const char* note = it->on ? "the vault no longer hides these values: a {{vault:name}} you use comes back as the "
                                "value itself in what you read"
                              : "hidden again, as every kept value is";
    return ToolResult{.structured = {{"names", Base::toJSON(it->names)}, {"plain", it->on}, {"note", note}}};
  }
  return std::nullopt;
}

}  // namespace PlimMCP
