#include "PlimCore/Secrets/ActionSecrets.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"

namespace PlimCore {

std::string* secretText(Action& action) {
  if (auto* type = std::get_if<Action::Type>(&action.value)) return &type->text;
  if (auto* set = std::get_if<Action::SetClipboard>(&action.value)) return &set->text;
  if (auto* shell = std::get_if<Action::Shell>(&action.value)) return &shell->command;
  if (auto* keep = std::get_if<Action::KeepSecret>(&action.value)) return &keep->secret;
  if (auto* set = std::get_if<Action::SetValue>(&action.value)) return &set->value;
  auto* answer = std::get_if<Action::AnswerPrompt>(&action.value);
  return answer && answer->password ? &*answer->password : nullptr;
}

std::vector<SecretRef> secretRefs(const Action& action) {
  std::vector<SecretRef> refs;
  const std::string* text = secretText(const_cast<Action&>(action));
  if (!text) return refs;
  for (auto& [range, ref] : SecretRef::all(*text)) refs.push_back(std::move(ref));
  return refs;
}

bool hasPlace(const Action& action) { return action.as<Action::Type>() || action.as<Action::SetValue>(); }

bool mayPaste(const Action& action) {
  const Action::Key* key = action.as<Action::Key>();
  if (!key) return action.as<Action::Click>() || action.as<Action::Drag>() || action.as<Action::Menu>();
  const std::string name = keyName(key->combo.key);
  const bool isFunction = name.size() > 1 && name.front() == 'f' && Base::ASCII::isDigit(name[1]);  // F10 opens menus
  if (name == "insert" || isFunction) return true;
  // What these do with Control is the same everywhere.
  constexpr std::string_view harmless[] = {"a",  "c",    "s",    "n",     "t",    "w",   "q",
                                           "up", "down", "left", "right", "home", "end", "tab"};
  const bool isHarmless = std::ranges::count(harmless, name) > 0;
  return std::ranges::any_of(key->combo.modifiers, [&](const std::string& each) {
    const std::string modifier = Base::lower(each);
    const bool isControl = modifier == "cmd" || modifier == "ctrl" || modifier == "control" || modifier == "command";
    return modifier != "shift" && !(isControl && isHarmless);
  });
}

bool namesKept(const Action& action) { return !action.as<Action::AnswerPrompt>() && carriesSecret(action); }

}  // namespace PlimCore
