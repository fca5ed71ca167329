#include "PlimMCP/Acting/PasswordCheck.h"

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/SignIn/PasswordPut.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimMCP/Acting/ActionPath.h"
#include "PlimMCP/Runner/Observer.h"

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
                    "the password field's text could not be selected first, so the password was not typed: " +
                        pressed.structured.textAt("message").value_or("failed"));
}

const std::string* textOf(const Action& action) {
  if (auto* it = action.as<Action::Type>()) return &it->text;
  if (auto* it = action.as<Action::SetClipboard>()) return &it->text;
  if (auto* it = action.as<Action::SetValue>()) return &it->value;
  return nullptr;
}

}  // namespace

std::optional<PasswordFill> checkPassword(CoreRunner& runner, const Caller& caller, const Action& action,
                                          const std::optional<std::string>& app) {
  const auto* typed = action.as<Action::Type>();
  if (!typed || !app || !PlimCore::SecretRef::any(typed->text)) return std::nullopt;
  const std::optional<std::string> name = PasswordPut::login(typed->text, itemsOf(runner.vault));
  if (!name) return std::nullopt;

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
