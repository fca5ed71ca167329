#include "PlimCore/Secrets/ActionSecrets.h"

#include <algorithm>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "PlimCore/Actions/ActionKinds.h"

namespace PlimCore {

using Base::ByKind;
using Base::OneOf;

std::string* secretText(Action& action) {
  using Text = std::string*;
  return std::visit(
      ByKind{
          [](OneOf<Action::Type, Action::SetClipboard> auto& it) { return &it.text; },
          [](Action::Shell& it) { return &it.command; }, [](Action::KeepSecret& it) { return &it.secret; },
          [](Action::SetValue& it) { return &it.value; },
          [](Action::AnswerPrompt& it) { return it.password ? &*it.password : Text(); },
          [](OneOf<Action::Click, Action::Key, Action::Scroll, Action::Drag, Action::Hover, Action::Menu,
                   Action::Desktop, Action::Window> auto&) { return Text(); },
          [](OneOf<Action::OpenApp, Action::FocusApp, Action::QuitApp, Action::OpenURL> auto&) { return Text(); },
          [](OneOf<Action::PullFile, Action::PushFile, Action::AttachFile, Action::KeepFile> auto&) { return Text(); },
          [](OneOf<Action::MakePassword, Action::GroupSecrets, Action::ForgetSecret, Action::TakeSecrets,
                   Action::GiveBackSecrets, Action::SetKeyNames, Action::SetPlain> auto&) { return Text(); }},
      action.value);
}

std::vector<SecretRef> secretRefs(const Action& action) {
  std::vector<SecretRef> refs;
  const std::string* text = secretText(const_cast<Action&>(action));
  if (!text) return refs;
  for (auto& [range, ref] : SecretRef::all(*text)) refs.push_back(std::move(ref));
  return refs;
}

bool hasPlace(const Action& action) { return action.as<Action::Type>() || action.as<Action::SetValue>(); }

bool pressesSomething(const Action& action) {
  return action.as<Action::Key>() || action.as<Action::Menu>() || action.as<Action::Click>() ||
         action.as<Action::Drag>();
}

bool mayPaste(const Action& action, const KeyMeaning& meaning) {
  return pressesSomething(action) && !meaning.neverPastes;
}

bool mayCarry(const Action& action, const KeyMeaning& meaning) { return pressesSomething(action) && !meaning.edits; }

std::string writtenText(const Action& action) {
  if (const auto* type = action.as<Action::Type>()) return type->text.find('\b') == std::string::npos ? type->text : "";
  if (const auto* set = action.as<Action::SetValue>()) return set->value;
  const auto* key = action.as<Action::Key>();
  const bool isSign = key && key->combo.modifiers.empty() && Base::characters(key->combo.key) == 1;
  return isSign ? key->combo.key : "";
}

bool namesKept(const Action& action) { return !action.as<Action::AnswerPrompt>() && carriesSecret(action); }

}  // namespace PlimCore
