#include "PlimMCP/Tools/VaultArguments.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Shared/WebOrigin.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimMCP::ToolArguments {
namespace {

using PlimCore::Action;
using PlimCore::SecretRef;

/// The text is that one reference and nothing else.
std::optional<SecretRef> onlyRef(std::string_view text) {
  auto refs = SecretRef::all(text);
  if (refs.size() != 1 || refs[0].first != Base::Range{0, text.size()}) return std::nullopt;
  return refs[0].second;
}

std::string newName(const JSON::Object& arguments) {
  std::string name = string("name", arguments);
  if (!SecretRef::isName(name)) {
    throw ArgumentError("name is 1 to 64 lower-case letters, digits, - _ or ., starting with a letter or digit");
  }
  return name;
}

/// Adds the kept names of a list, each once. False when something else is in it.
bool addNames(const JSON::Array& list, Action::Names& names) {
  for (const JSON& each : list) {
    if (!each.string() || !SecretRef::isName(*each.string())) return false;
    if (std::ranges::find(names, *each.string()) == names.end()) names.push_back(*each.string());
  }
  return true;
}

/// A member's list when it has anything in it.
const JSON::Array* filledList(const JSON* value) {
  const JSON::Array* list = value ? value->array() : nullptr;
  return list && !list->empty() ? list : nullptr;
}

Action keepFile(std::string file, std::string name, const JSON::Object& arguments) {
  if (arguments.contains("secret")) throw ArgumentError("pass secret or file, not both");
  if (!isPath(file)) throw ArgumentError("file starts with / or ~/");
  bool remove = boolean("remove", arguments, false);
  return {Action::KeepFile{std::move(file), std::move(name), remove, collection(arguments)}};
}

std::optional<std::string> account(const JSON::Object& arguments) {
  std::optional<std::string> given = optionalString("account", arguments);
  if (!given) return std::nullopt;
  std::string account(Base::trimmed(*given));
  if (account.empty()) throw ArgumentError("account is the account you sign up as; leave it out for a value");
  return account;
}

std::optional<std::string> site(const JSON::Object& arguments) {
  std::optional<std::string> given = optionalString("site", arguments);
  if (!given) return std::nullopt;
  std::string site(Base::trimmedBlanks(*given));
  if (!PlimCore::WebOrigin::of(site)) throw ArgumentError("site is a web address such as https://github.com");
  return site;
}

}  // namespace

bool isPath(std::string_view text) { return text.starts_with("/") || text.starts_with("~/"); }

std::optional<std::string> collection(const JSON::Object& arguments) {
  std::optional<std::string> given = optionalString("collection", arguments);
  if (!given) return std::nullopt;
  std::optional<std::string> name = PlimCore::VaultItem::collectionName(*given);
  if (!name) throw ArgumentError("collection is a group's name, e.g. tavu");
  return name;
}

Action::Groups groups(std::string_view key, const JSON::Object& arguments) {
  const JSON* value = arguments.find(key);
  if (!value) return {};
  std::string name(key);
  if (!value->object()) {
    throw ArgumentError(name + R"( maps a group's name to item names, e.g. {"tavu": ["tavu-key-a"]})");
  }
  Action::Groups groups;
  for (const auto& [member, items] : *value->object()) {
    std::optional<std::string> group = PlimCore::VaultItem::collectionName(member);
    if (!group) throw ArgumentError(JSON(member).encoded() + " is not a group's name");
    const JSON::Array* list = filledList(&items);
    if (!list) throw ArgumentError(name + "." + member + " is a list of item names");
    if (!addNames(*list, groups[*group])) {
      throw ArgumentError(name + "." + member + " holds item names, as secrets lists them");
    }
  }
  return groups;
}

Action::Names keptNames(const JSON::Object& arguments) {
  const JSON::Array* list = filledList(arguments.find("names"));
  if (!list) throw ArgumentError("names is a list of kept names, as `names` in secrets lists them");
  Action::Names names;
  if (!addNames(*list, names)) throw ArgumentError("names holds kept names, as secrets lists them");
  return names;
}

Action keepSecret(const JSON::Object& arguments) {
  std::string name = newName(arguments);
  std::optional<std::string> file = optionalString("file", arguments);
  if (file) return keepFile(std::move(*file), std::move(name), arguments);
  if (arguments.contains("remove")) throw ArgumentError("remove goes with file: the file to delete once kept");
  std::string secret = string("secret", arguments);
  std::optional<SecretRef> ref = onlyRef(secret);
  if (!ref || ref->kind != SecretRef::Kind::seen) {
    throw ArgumentError(
        "secret is one {{secret:ID}} from a result, and nothing else; a key file on the computer goes as file");
  }
  return {Action::KeepSecret{std::move(secret), std::move(name), collection(arguments)}};
}

Action makePassword(const JSON::Object& arguments) {
  if (boolean("previous", arguments, false)) {
    for (const char* each : {"length", "symbols", "account", "site", "collection"}) {
      if (arguments.contains(each)) throw ArgumentError("previous goes with name alone: nothing new is made");
    }
    Action::MakePassword back{.name = newName(arguments), .length = 0, .symbols = true};
    back.previous = true;
    return {std::move(back)};
  }
  Action::MakePassword made{.name = newName(arguments),
                            .length = 0,
                            .symbols = true,
                            .account = account(arguments),
                            .site = site(arguments),
                            .collection = {}};
  if (made.account && !made.site) {
    throw ArgumentError("a sign-up's password needs site too: a login goes in only on its sites");
  }
  made.symbols = boolean("symbols", arguments, true);
  made.length = integer("length", arguments).value_or(0);
  made.collection = collection(arguments);
  return {std::move(made)};
}

Action groupSecrets(const JSON::Object& arguments) {
  Action::Groups joining = groups("groups", arguments);
  Action::Groups leaving = groups("leaving", arguments);
  if (joining.empty() && leaving.empty()) {
    throw ArgumentError(R"(groups maps a group's name to item names to add, e.g. {"tavu": ["tavu-key-a"]}; )"
                        "leaving maps a group's name to item names to take out");
  }
  return {Action::GroupSecrets{std::move(joining), std::move(leaving)}};
}

Action forgetSecret(const JSON::Object& arguments) {
  std::string name = string("name", arguments);
  if (!SecretRef::isName(name)) throw ArgumentError("name is a kept name, as secrets lists it");
  return {Action::ForgetSecret{std::move(name)}};
}

Action takeSecrets(const JSON::Object& arguments) {
  Action::Groups items;
  for (std::string& name : keptNames(arguments)) items[std::move(name)];
  return {Action::TakeSecrets{std::move(items)}};
}

Action giveBackSecrets(const JSON::Object& arguments) {
  Action::Names names = keptNames(arguments);
  std::ranges::sort(names);
  return {Action::GiveBackSecrets{std::move(names)}};
}

Action setKeyNames(const JSON::Object& arguments) {
  if (!arguments.contains("on")) throw ArgumentError("on is true or false");
  bool on = boolean("on", arguments, false);
  return {Action::SetKeyNames{.key = string("key", arguments), .agent = "", .on = on}};
}

Action setPlain(const JSON::Object& arguments) {
  Action::Names names = keptNames(arguments);
  return {Action::SetPlain{std::move(names), boolean("on", arguments, true)}};
}

Action answerPrompt(const JSON::Object& arguments) {
  std::optional<std::string> password = optionalString("password", arguments);
  if (password && !onlyRef(*password)) {
    throw ArgumentError("password is only {{vault:name}} or {{secret:ID}}, never the value itself");
  }
  return {Action::AnswerPrompt{string("button", arguments), std::move(password)}};
}

}  // namespace PlimMCP::ToolArguments
