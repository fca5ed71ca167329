#include "PlimCore/Actions/Action.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "Base/Text/Text.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Actions/ActionSpec.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

using Base::ByKind;
using Base::OneOf;

namespace {

/// The kind of each case, in the order of the variant.
constexpr std::array<ActionName, std::variant_size_v<decltype(Action::value)>> kinds = {
    ActionName::click,        ActionName::type,
    ActionName::key,          ActionName::scroll,
    ActionName::drag,         ActionName::hover,
    ActionName::openApp,      ActionName::openUrl,
    ActionName::focusApp,     ActionName::quitApp,
    ActionName::menu,         ActionName::setClipboard,
    ActionName::shell,        ActionName::desktop,
    ActionName::window,       ActionName::setValue,
    ActionName::pullFile,     ActionName::pushFile,
    ActionName::attachFile,   ActionName::keepSecret,
    ActionName::keepSecret,   ActionName::makePassword,
    ActionName::groupSecrets, ActionName::forgetSecret,
    ActionName::takeSecrets,  ActionName::giveBackSecrets,
    ActionName::setKeyNames,  ActionName::setPlain,
    ActionName::answerPrompt};

bool usable(const Target& target) {
  return !target.point() || (std::isfinite(target.point()->x) && std::isfinite(target.point()->y));
}

}  // namespace

ActionName Action::name() const { return kinds[value.index()]; }

std::vector<const Target*> Action::targets() const {
  using Targets = std::vector<const Target*>;
  return std::visit(
      ByKind{[](const OneOf<Click, Scroll, Hover> auto& it) { return Targets{&it.at}; },
             [](const Drag& it) {
               return Targets{&it.from, &it.to};
             },
             [](const OneOf<Type, Key, Menu, Desktop, SetValue, AttachFile, AnswerPrompt> auto&) { return Targets(); },
             [](const OneOf<OpenApp, OpenURL, FocusApp, QuitApp, Window> auto&) { return Targets(); },
             [](const OneOf<SetClipboard, Shell, PullFile, PushFile, SetKeyNames> auto&) { return Targets(); },
             [](const VaultAction auto&) { return Targets(); }},
      value);
}

Action::Names Action::elementIDs() const {
  if (auto* set = as<SetValue>()) return {set->element};
  if (auto* attach = as<AttachFile>()) return attach->element ? Names{*attach->element} : Names();
  Names ids;
  for (const Target* target : targets()) {
    if (target->element()) ids.push_back(target->element()->id);
  }
  return ids;
}

bool Action::aimsAtPoint() const {
  return std::ranges::any_of(targets(), [](const Target* target) { return target->point() != nullptr; });
}

std::optional<std::string> Action::unusable(const CorePolicy& policy) const {
  for (const Target* target : targets()) {
    if (!usable(*target)) return "x and y are finite numbers";
  }
  if (auto* click = as<Click>(); click && (click->count < 1 || click->count > policy.actionClickMost)) {
    return fmt::format("count is 1 to {}", policy.actionClickMost);
  }
  if (auto* scroll = as<Scroll>()) {
    auto fits = [&](double distance) { return std::abs(distance) <= policy.actionScrollMost; };  // false for NaN
    if (!fits(scroll->dx) || !fits(scroll->dy)) {
      return fmt::format("dx and dy are numbers within {} pixels", static_cast<int64_t>(policy.actionScrollMost));
    }
  }
  if (auto* made = as<MakePassword>()) {
    auto [least, most] = policy.vaultMadeLengths;
    if (made->length < least || made->length > most) return fmt::format("length is {} to {}", least, most);
  }
  return std::nullopt;
}

bool Action::endsWork() const {
  if (auto* key = as<Key>()) return EndingInput::ends(key->combo);
  auto* menu = as<Menu>();
  return menu && !menu->path.empty() && EndingInput::ends(menu->path.back());
}

bool Action::closesWindow() const {
  if (auto* key = as<Key>()) return EndingInput::closes(key->combo);
  if (auto* window = as<Window>()) return std::holds_alternative<WindowCommand::Close>(window->command.value);
  auto* menu = as<Menu>();
  return menu && !menu->path.empty() && EndingInput::closes(menu->path.back());
}

bool Action::needsThePerson() const { return specFor(name()).standing == ActionStanding::person; }

bool Action::quiet() const {
  if (auto* click = as<Click>()) return click->at.element() && click->button == MouseButton::left && click->count == 1;
  if (auto* type = as<Type>()) return type->text.find_first_of("\t\b") == std::string::npos;
  if (auto* key = as<Key>()) return quietKey(key->combo).has_value();
  if (auto* set = as<SetValue>()) return set->element != "focused";
  return as<Menu>() != nullptr;
}

bool Action::quiet(const std::optional<std::string>& inApp) const { return quiet() && (inApp || !goesToFrontmost()); }

bool Action::goesToFrontmost() const { return as<Type>() || as<Key>() || as<Menu>() || aimsAtPoint(); }

std::optional<std::string> namedApp(const Action& action) {
  using App = std::optional<std::string>;
  return std::visit(
      ByKind{[](const OneOf<Action::OpenApp, Action::FocusApp, Action::QuitApp> auto& it) { return App(it.bundleID); },
             [](const Action::OpenURL& it) { return it.bundleID; }, [](const InputAction auto&) { return App(); },
             [](const OneOf<Action::Window, Action::SetValue, Action::AttachFile, Action::AnswerPrompt> auto&) {
               return App();
             },
             [](const OneOf<Action::SetClipboard, Action::Shell, Action::PullFile, Action::PushFile> auto&) {
               return App();
             },
             [](const Action::SetKeyNames&) { return App(); }, [](const VaultAction auto&) { return App(); }},
      action.value);
}

std::span<const ActionName> mayGoToFrontmost() {
  static constexpr std::array names = {ActionName::click, ActionName::type,  ActionName::key, ActionName::scroll,
                                       ActionName::drag,  ActionName::hover, ActionName::menu};
  return names;
}

std::string withLineFeeds(std::string_view text) {
  return Base::replaced(Base::replaced(text, "\r\n", "\n"), "\r", "\n");
}

std::vector<TypedRun> typedRuns(std::string_view text) {
  std::vector<TypedRun> runs;
  const std::string all = withLineFeeds(text);
  for (std::string_view rest = all; !rest.empty();) {
    const size_t plain = std::min(rest.find_first_of("\n\t\b"), rest.size());
    runs.push_back({std::string(rest.substr(0, std::max<size_t>(plain, 1))), plain == 0});
    rest.remove_prefix(runs.back().text.size());
  }
  return runs;
}

std::vector<std::string> pieces(std::string_view text, int64_t length) {
  std::vector<std::string> out;
  size_t count = static_cast<size_t>(std::max<int64_t>(length, 1));
  while (!text.empty()) {
    std::string_view piece = Base::first(text, count);
    out.emplace_back(piece);
    text.remove_prefix(piece.size());
  }
  return out;
}

}  // namespace PlimCore
