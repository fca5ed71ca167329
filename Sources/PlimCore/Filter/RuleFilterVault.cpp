#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "PlimCore/Filter/Around.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/PasswordStrength.h"
#include "PlimCore/Secrets/Readings.h"
#include "PlimCore/Secrets/ShellValues.h"
#include "PlimCore/Vault/DigestingStore.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultMatch.h"
#include "PlimCore/Vault/VaultValue.h"

// What the filter puts into actions, and what of the vault may go where.

namespace PlimCore {
namespace {

using Kind = SecretRef::Kind;

bool isOfVault(const SecretRef& ref) {
  return ref.kind == Kind::named || ref.kind == Kind::account || ref.kind == Kind::oneTime;
}

/// The item has what such a reference stands for.
bool hasPart(const VaultItem& item, Kind kind) {
  if (kind == Kind::account) return item.kind.login();
  return item.kind.forAgents() && (kind == Kind::oneTime ? item.hasOneTime : item.hasPassword);
}

/// What a door may not have, or not in this place; nothing when the item may go there.
std::optional<VaultLeave> leave(const VaultItem& item, const Action& action, AgentDoor door,
                                const SecretFilter::PlaceOf& at) {
  VaultLeave leave{item.name, {}, item.hiddenByScope(door)};
  for (const VaultPlace& place : item.places) leave.places.push_back(place.text());
  if (leave.hidden) return leave;
  if (item.places.empty()) return std::nullopt;
  std::optional<SignInPlace> place = hasPlace(action) ? at() : std::nullopt;
  return place && VaultMatch::fits(item, *place, PublicSuffixes::standard()) ? std::nullopt
                                                                             : std::optional(std::move(leave));
}

SecretRefused goesNowhere(const SecretRef& ref) {
  return {ref,
          ref.description() +
              " was not put in: nobody can tell which field it would go into. Where another application is in front, "
              "call focus_app and click the field first; no value of the vault goes into a page of no site (data:, "
              "about: or a file), nor into a program that a command started: quit that, and open it with open_app"};
}

/// The text with each reference replaced.
std::string filled(const std::string& text, const std::function<std::string(const SecretRef&)>& value) {
  std::string out;
  size_t from = 0;
  for (const auto& [range, ref] : SecretRef::all(text)) {
    out += text.substr(from, range.from - from) + value(ref);
    from = range.to;
  }
  return out + text.substr(from);
}

}  // namespace

/// What agents wrote is no secret of anybody's.
void RuleFilter::noteWritten(const Action& action) {
  if (auto* open = action.as<Action::OpenURL>()) {
    parts_.seen->wrote(open->url);
    parts_.seen->wrote(Readings::decoded(open->url).text());
  }
  Action given = action;
  const std::string* text = secretText(given);
  if (!text) return;
  parts_.seen->wrote(*text);
}

/// What was read for an action before its turn.
struct RuleFilter::Fetched {
  SecretStore* store;
  int64_t writes;
  std::vector<KeptSecret> items;
  std::map<std::string, std::optional<std::string>> values;

  static thread_local const Fetched* now;
};
thread_local const RuleFilter::Fetched* RuleFilter::Fetched::now = nullptr;

std::shared_ptr<const void> RuleFilter::fetch(const Action& action) {
  const std::vector<SecretRef> refs = secretRefs(action);
  if (refs.empty() || !parts_.writes) return {};
  try {
    Fetched made{parts_.store.get(), parts_.writes(), parts_.store->items(), {}};
    for (const SecretRef& ref : refs) {
      if (const std::optional<VaultItem> item = itemOf(ref, made.items)) {
        made.values[item->name] = parts_.store->value(item->name);
      }
    }
    const auto kept = new Fetched(std::move(made));
    Fetched::now = kept;
    return {kept, [](const Fetched* each) {
              if (Fetched::now == each) Fetched::now = nullptr;
              delete each;
            }};
  } catch (const std::exception&) {
    return {};  // resolving says what is wrong with the vault
  }
}

const RuleFilter::Fetched* RuleFilter::fetched() const {
  const Fetched* now = Fetched::now;
  return now && now->store == parts_.store.get() && now->writes == parts_.writes() ? now : nullptr;
}

std::vector<KeptSecret> RuleFilter::items() const {
  const Fetched* now = fetched();
  return now ? now->items : parts_.store->items();
}

std::optional<std::string> RuleFilter::stored(const std::string& name) const {
  const Fetched* now = fetched();
  const auto found = now ? now->values.find(name) : std::map<std::string, std::optional<std::string>>::const_iterator();
  return now && found != now->values.end() ? found->second : parts_.store->value(name);
}

Resolved RuleFilter::resolve(const Action& action, const SecretUse& use) {
  const SecretUse::Agent* agent = use.agent();
  if (agent) noteWritten(action);
  if (!carriesSecret(action)) return {action, {}};
  auto put = [&](const SecretRef& ref) {
    std::string its = value(ref, action, use);
    if (agent) notePut(ref.kind, its, action, *agent);
    return its;
  };
  if (const Action::Shell* shell = action.as<Action::Shell>()) return withShellValues(shell->command, put);
  Resolved resolved{action, {}};
  std::string* text = secretText(resolved.action);
  const std::vector<SecretRef> refs = secretRefs(action);
  // Who the person is may stand in a longer text, which the agent reads on.
  const bool isSecret = SecretRef::isOneRef(Base::trimmed(*text)) ||
                        std::ranges::any_of(refs, [](const SecretRef& ref) { return ref.kind != Kind::account; });
  resolved.conceals = agent && hasPlace(action) && isSecret;
  *text = filled(*text, put);
  return resolved;
}

/// The value is looked for from now on, as pages and windows may show it.
void RuleFilter::notePut(Kind kind, const std::string& value, const Action& action, const SecretUse::Agent& agent) {
  if (kind == Kind::given) return;
  const bool isPersonal = kind == Kind::account || kind == Kind::oneTime;
  std::vector<std::string> around;
  if (agent.at) around.push_back(Around::of(*agent.at));
  if (agent.at && agent.app) around.push_back(Around::ofApp(*agent.app));
  if (action.as<Action::SetClipboard>()) around.emplace_back(SeenSecrets::clipboard);
  // What could be guessed is covered in what this command writes; others have too much that looks like it.
  if (action.as<Action::Shell>()) around.emplace_back(isPersonal ? "commands" : "");
  if (around.empty()) around.emplace_back();
  for (const std::string& each : around) {
    isPersonal ? parts_.seen->putPersonal(value, each) : parts_.seen->put(value, each, agent.shows);
  }
}

void RuleFilter::pasted(const SignInPlace& at) { parts_.seen->pasted(Around::of(at)); }

std::string RuleFilter::value(const SecretRef& ref, const Action& action, const SecretUse& use) {
  if (isOfVault(ref)) return kept(ref, action, use);
  if (ref.kind == Kind::given) {
    std::optional<SeenSecrets::Given> given = parts_.seen->given(ref);
    const SecretUse::Agent* agent = use.agent();
    const bool isElsewhere = agent && given && agent->at && *agent->at != given->at;
    if (!given || !hasPlace(action) || isElsewhere) throw SecretUnknown(ref);
    return given->code;
  }
  std::optional<SeenSecrets::Seen> seen = parts_.seen->find(ref);
  if (!seen) throw SecretUnknown(ref);
  if (!seen->keptAs.empty()) return kept(ref, action, use);
  if (seen->value.empty()) {
    throw SecretRefused(ref, ref.description() +
                                 " covers all that looks like a value you put in there, and stands for none of it; "
                                 "write {{vault:NAME}} for the value");
  }
  if (use.agent() && action.as<Action::Shell>() && parts_.seen->isWritten(seen->value)) {
    throw SecretRefused(ref, ref.description() +
                                 " stands for a text that an agent wrote itself; write it in the command, where the "
                                 "person can read it");
  }
  return seen->value;
}

SecretRef RuleFilter::give(const std::string& code, const SignInPlace& at) {
  return parts_.seen->give(code, at, Around::of(at));
}

std::optional<VaultItem> RuleFilter::itemOf(const SecretRef& ref, const std::vector<KeptSecret>& items) const {
  std::vector<std::string> names = {ref.text};
  if (ref.kind == Kind::given) return std::nullopt;
  if (ref.kind == Kind::seen) {
    std::optional<SeenSecrets::Seen> seen = parts_.seen->find(ref);
    names = seen ? std::move(seen->keptAs) : std::vector<std::string>();
  }
  for (const std::string& name : names) {
    if (const KeptSecret* found = named(items, name)) return found->item;
  }
  return std::nullopt;
}

std::string RuleFilter::kept(const SecretRef& ref, const Action& action, const SecretUse& use) {
  std::optional<VaultItem> item = itemOf(ref, items());
  const SecretUse::Agent* agent = use.agent();
  // What agents may never use they need not know of; a note they saw is one of the values they saw.
  if (!item || (agent && isOfVault(ref) && !item->kind.forAgents())) throw SecretUnknown(ref);
  const SecretRef named{ref.kind == Kind::seen ? Kind::named : ref.kind, item->name};
  if (agent && hasPlace(action) && !agent->at) throw goesNowhere(ref);
  if (agent && !agent->leave) {
    if (auto leaves = leave(*item, action, agent->door, [&] { return agent->at; })) {
      if (parts_.uses) parts_.uses->record(named, use, VaultUse::Outcome::refused);
      throw SecretRefused(ref, ref.description() +
                                   (leaves->hidden ? " is kept off limits to agents" : " is not kept for this place") +
                                   ", so it was not put in");
    }
  }
  pass(named, use);
  std::string value = part(ref, *item);
  if (parts_.uses) parts_.uses->record(named, use, VaultUse::Outcome::used);
  return value;
}

void RuleFilter::pass(const SecretRef& named, const SecretUse& use) {
  if (!parts_.gate) return;
  try {
    parts_.gate->pass(named);
  } catch (const VaultLocked&) {
    if (parts_.uses) parts_.uses->record(named, use, VaultUse::Outcome::locked);
    throw;
  }
}

std::string RuleFilter::part(const SecretRef& ref, const VaultItem& item) const {
  if (ref.kind == Kind::account) {
    if (!item.kind.login()) throw SecretUnknown(ref);
    return item.kind.login()->account;
  }
  const std::optional<std::string> stored = this->stored(item.name);
  if (!stored) throw SecretUnknown(ref);
  if (ref.kind == Kind::seen) {
    for (std::string& each : DigestingStore::secrets(*stored, item, parts_.digests->noteWordMin)) {
      if (parts_.seen->isFor(ref, each)) return std::move(each);
    }
    throw SecretUnknown(ref);
  }
  VaultValue value = VaultValue::of(*stored);
  if (ref.kind == Kind::named) {
    if (value.main.empty()) throw SecretUnknown(ref);
    return std::move(value.main);
  }
  std::optional<std::string> code = value.oneTime && parts_.code ? parts_.code(*value.oneTime) : std::nullopt;
  if (!code) throw SecretUnknown(ref);
  return std::move(*code);
}

std::vector<VaultLeave> RuleFilter::leaving(const Action& action, AgentDoor door, const PlaceOf& at) {
  std::vector<VaultLeave> leaving;
  const std::vector<SecretRef> refs = secretRefs(action);
  for (const SecretRef& ref : refs) {
    if (ref.kind == Kind::seen && !parts_.seen->find(ref)) throw SecretUnknown(ref);
  }
  if (std::ranges::none_of(refs, isOfVault)) return leaving;
  std::vector<KeptSecret> items;
  try {
    items = this->items();
  } catch (const std::exception&) {
    return leaving;  // resolving says what is wrong with the vault
  }
  for (const SecretRef& ref : refs) {
    std::optional<VaultItem> item = itemOf(ref, items);
    if (isOfVault(ref) && !(item && hasPart(*item, ref.kind))) throw SecretUnknown(ref);
    std::optional<VaultLeave> one = item ? leave(*item, action, door, at) : std::nullopt;
    if (one && std::ranges::find(leaving, *one) == leaving.end()) leaving.push_back(std::move(*one));
  }
  if (hasPlace(action) && !at()) throw goesNowhere(refs.front());  // whatever the person would say
  return leaving;
}

bool RuleFilter::held(const Action& action, const Actor& by, const PlaceOf& at) {
  const std::vector<SecretRef> refs = secretRefs(action);
  if (!parts_.holds || refs.empty() || action.needsThePerson() || !hasPlace(action)) return false;
  if (!std::ranges::all_of(refs, isOfVault) || (parts_.gate && !parts_.gate->isOpen())) return false;
  try {
    const std::vector<KeptSecret> items = this->items();
    std::optional<SignInPlace> place;
    for (const SecretRef& ref : refs) {
      std::optional<VaultItem> item = itemOf(ref, items);
      if (!item || !item->hold) return false;
      if (!place && !(place = at())) return false;
      if (!parts_.holds->has({item->name, by, *place})) return false;
    }
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

void RuleFilter::approved(const Action& action, const Actor& by, const PlaceOf& at) {
  const std::vector<SecretRef> refs = secretRefs(action);
  if (!parts_.holds || refs.empty() || !hasPlace(action)) return;
  try {
    if (!leaving(action, *by.door(), at).empty()) return;
    const std::vector<KeptSecret> items = this->items();
    std::optional<SignInPlace> place;
    for (const SecretRef& ref : refs) {
      std::optional<VaultItem> item = itemOf(ref, items);
      if (!item || !item->hold) continue;
      if (!place && !(place = at())) return;
      parts_.holds->add({item->name, by, *place});
    }
  } catch (const std::exception&) {
    // Nothing is held, and the person is asked again.
  }
}

std::string RuleFilter::account(const std::string& text, const SecretUse& use) {
  const auto refs = SecretRef::all(text);
  if (refs.empty()) return text;
  const SecretRef& ref = refs.front().second;
  if (!SecretRef::isOneRef(text) || ref.kind != Kind::named) throw SecretUnknown(ref);
  std::optional<VaultItem> item = itemOf(ref, items());
  const bool isLogin = item && item->kind.login();
  return kept(isLogin ? SecretRef{Kind::account, ref.text} : ref, {Action::Type{text}}, use);
}

PasskeyKey RuleFilter::passkey(const std::string& name, const std::string& credential, const SecretUse& use) {
  const SecretRef ref{Kind::named, name};
  std::optional<VaultItem> item = itemOf(ref, items());
  if (!item) throw SecretUnknown(ref);
  const std::vector<Passkey> passkeys = item->signing();
  auto found = std::ranges::find(passkeys, credential, [](const Passkey& each) { return each.credential.bytes; });
  if (found == passkeys.end()) throw SecretUnknown(ref);
  if (const SecretUse::Agent* agent = use.agent()) {
    const bool fits = agent->at && agent->at->origin() && found->fits(*agent->at->origin());
    if (!lets(item->agents, agent->door) || !fits) {
      throw SecretRefused(ref, "the passkey of " + ref.description() + " is not for this agent or this page");
    }
  }
  pass({Kind::named, item->name}, use);
  const VaultValue value = VaultValue::of(this->stored(item->name).value_or(""));
  std::optional<std::string> key = value.keyOf(*item, credential);
  if (!key) throw SecretUnknown(ref);
  if (parts_.uses) parts_.uses->record({Kind::named, item->name}, use, VaultUse::Outcome::used);
  return {item->name, *found, std::move(*key)};
}

std::string RuleFilter::own(const std::string& name) {
  const SecretRef ref{Kind::named, name};
  std::string value = kept(ref, {Action::Type{}}, SecretUse::person());
  if (!parts_.digests || !parts_.digests->holds(value))
    parts_.seen->reference(value, SecretWhy::vault, TextSource::result);
  return value;
}

}  // namespace PlimCore
