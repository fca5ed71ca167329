#include "PlimCore/Secrets/ActionSecrets.h"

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

bool namesKept(const Action& action) { return !action.as<Action::AnswerPrompt>() && carriesSecret(action); }

}  // namespace PlimCore
