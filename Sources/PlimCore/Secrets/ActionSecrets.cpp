#include "PlimCore/Secrets/ActionSecrets.h"

#include <algorithm>

namespace PlimCore {
namespace {

/// The text of the action that may hold references.
const std::string* textOf(const Action& action) {
  if (auto* type = action.as<Action::Type>()) return &type->text;
  if (auto* set = action.as<Action::SetClipboard>()) return &set->text;
  if (auto* shell = action.as<Action::Shell>()) return &shell->command;
  if (auto* keep = action.as<Action::KeepSecret>()) return &keep->secret;
  if (auto* set = action.as<Action::SetValue>()) return &set->value;
  if (auto* answer = action.as<Action::AnswerPrompt>(); answer && answer->password) return &*answer->password;
  return nullptr;
}

}  // namespace

std::vector<SecretRef> secretRefs(const Action& action) {
  std::vector<SecretRef> refs;
  const std::string* text = textOf(action);
  if (!text) return refs;
  for (auto& [range, ref] : SecretRef::all(*text)) refs.push_back(std::move(ref));
  return refs;
}

bool namesKept(const Action& action) {
  return !action.as<Action::AnswerPrompt>() && std::ranges::any_of(secretRefs(action), [](const SecretRef& ref) {
    return ref.kind != SecretRef::Kind::seen && ref.kind != SecretRef::Kind::given;
  });
}

}  // namespace PlimCore
