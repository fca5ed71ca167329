#include "PlimMCP/Acting/PasswordCheck.h"

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/SignIn/PasswordPut.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimMCP/Acting/ActionPath.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Runner/Targets.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::KeptSecret;
namespace PasswordPut = PlimCore::PasswordPut;

/// None when the vault cannot be read.
std::vector<KeptSecret> itemsOf(PlimCore::SecretStore* vault) {
  try {
    return vault ? vault->items() : std::vector<KeptSecret>();
  } catch (const std::exception&) {
    return {};
  }
}

/// Selects what the field holds, so that the password replaces it.
void selectAll(CoreRunner& runner, const Caller& caller, const std::string& app) {
  const std::string tool = "key";
  const JSON::Object arguments = {{"key", "cmd+a"}, {"app", app}, {"observe", false}};
  ToolResult pressed;
  try {
    pressed = act(runner, {tool, arguments, caller}, PlimCore::ActionName::key);
  } catch (const std::exception& error) {
    pressed = failure(error);
  }
  if (!pressed.isError) return;
  throw ToolFailure(pressed.structured.textAt("code").value_or("failed"),
                    "the field's text could not be selected first, so nothing was typed: " +
                        pressed.structured.textAt("message").value_or("failed"));
}

/// A value that comes alone replaces what a field of one line holds. Texts of many lines, such as a terminal's, go on.
void makeReady(CoreRunner& runner, const Caller& caller, const std::string& app) {
  const auto focus = runner.observer ? runner.observer->focusedInput(app) : std::nullopt;
  if (focus && focus->kind == PlimCore::FieldFocus::other && PlimCore::PlimBrowser::names(app)) {
    // Nobody is asked about a value that would go nowhere.
    throw ToolFailure(
        "no_field",
        "no field of the page has the focus, so the value would go nowhere; click the field and type again. "
        "Nothing was sent");
  }
  if (!focus || focus->kind == PlimCore::FieldFocus::other || !focus->held) return;
  if (*focus->held != 0) selectAll(runner, caller, app);
}

/// An element as it is now; missing when nobody can tell.
std::optional<PlimCore::AXNode> elementNow(const CoreRunner& runner, const std::string& element,
                                           const std::optional<std::string>& app) {
  if (!runner.observer) return std::nullopt;
  if (auto node = runner.observer->inPage(element, app)) return node;
  if (PlimCore::PlimBrowser::names(app) || element == PlimCore::ElementID::focused) return std::nullopt;
  runner.observer->tryField(element, app);
  const std::optional<PlimCore::Glance> glance = runner.observer->quickGlance(element);
  return glance ? glance->target : std::nullopt;
}

/// A password goes into no element that is known to show what it holds.
void checkElement(CoreRunner& runner, const Action& action, const std::optional<std::string>& app) {
  const auto& set = *action.as<Action::SetValue>();
  if (!runner.observer) return;
  if (PasswordPut::login(set.value, itemsOf(runner.vault)) && showsItsText(runner, set.element, app)) {
    throw ToolFailure(
        "no_password_field",
        "that element shows what it holds, so a password does not go in; name the password field. Nothing "
        "was changed");
  }
}

const std::string* textOf(const Action& action) {
  if (auto* it = action.as<Action::Type>()) return &it->text;
  if (auto* it = action.as<Action::SetClipboard>()) return &it->text;
  if (auto* it = action.as<Action::SetValue>()) return &it->value;
  return nullptr;
}

}  // namespace

bool showsItsText(const CoreRunner& runner, const std::string& element, const std::optional<std::string>& app) {
  const std::optional<PlimCore::AXNode> node = elementNow(runner, element, app);
  if (!node) return false;
  // What is hidden from agents alone shows to everybody else.
  const bool isHidden = node->state.find(PlimCore::AXNode::hiddenState) != std::string::npos;
  return isHidden || PlimCore::fieldFocusOf(node->role, std::nullopt) != PlimCore::FieldFocus::password;
}

std::optional<PasswordFill> checkPassword(CoreRunner& runner, const Caller& caller, const Action& action,
                                          const std::optional<std::string>& app) {
  const auto* typed = action.as<Action::Type>();
  const auto* set = action.as<Action::SetValue>();
  if (set && PlimCore::SecretRef::any(set->value)) checkElement(runner, action, app);
  if (!typed || !app || !PlimCore::SecretRef::any(typed->text)) return std::nullopt;
  const std::optional<std::string> name = PasswordPut::login(typed->text, itemsOf(runner.vault));
  if (!name) {
    if (PasswordPut::standsAlone(typed->text)) makeReady(runner, caller, *app);
    return std::nullopt;
  }

  PasswordFill fill{*name, {}};
  if (runner.observer) fill.focus = runner.observer->focusedInput(*app);
  const auto kind = fill.focus ? std::optional(fill.focus->kind) : std::nullopt;
  const PasswordPut::Step step = PasswordPut::step(typed->text, kind, PlimCore::PlimBrowser::names(*app));
  if (auto* refused = std::get_if<PasswordPut::Refuse>(&step)) throw ToolFailure("no_password_field", refused->message);
  if (std::holds_alternative<PasswordPut::Replace>(step) && fill.focus->held != 0) selectAll(runner, caller, *app);
  return fill;
}

ToolResult notingParts(const CoreRunner& runner, const Action& done, const std::optional<PasswordFill>& fill,
                       ToolResult result) {
  const std::string* text = textOf(done);
  if (result.isError || !result.structured.object() || !text || !PlimCore::SecretRef::any(*text)) return result;
  JSON::Array parts;
  for (const PlimCore::VaultPart& each : PlimCore::VaultPart::all(*text, itemsOf(runner.vault))) {
    parts.push_back({{"name", each.name}, {"part", Base::textOf(each.part)}});
  }
  JSON::Object answer = result.members();
  answer["put_in"] = std::move(parts);
  if (fill) {
    answer["field"] = fill->focus ? Base::textOf(fill->focus->kind) : "unknown";
    if (fill->focus && fill->focus->held) answer["held_before"] = *fill->focus->held;
  }
  result.structured = std::move(answer);
  return result;
}

}  // namespace PlimMCP
