#include "PlimMCP/PersonSteps/SignInTyping.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimMCP/Acting/ActionPath.h"
#include "PlimMCP/Approval/PersonDesk.h"
#include "PlimMCP/Calls/CallLog.h"
#include "PlimMCP/Calls/CallSubject.h"
#include "PlimMCP/PersonSteps/GivenValue.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Tools/ToolCatalog.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::SecretRef;

/// A login may be kept without one: then the page's field stays as it is.
bool hasAccount(const PlimCore::VaultItem& login) { return !Base::trimmed(login.kind.login()->account).empty(); }

/// The typing of one login, step by step.
class Typing {
 public:
  Typing(CoreRunner& runner, const Caller& caller, const PlimCore::VaultItem& login, const SignInForm& form)
      : runner_(runner),
        caller_(caller),
        form_(form),
        name_(login.name),
        hasAccount_(hasAccount(login)),
        account_(SecretRef{SecretRef::Kind::account, name_}.description()),
        password_(SecretRef{SecretRef::Kind::named, name_}.description()),
        code_(SecretRef{SecretRef::Kind::oneTime, name_}.description()) {}

  ToolResult all();
  ToolResult passwordAlone();

 private:
  void allow(std::vector<Action> actions) {
    actions.push_back({Action::Type{password_}});
    actions.push_back({Action::Type{code_}});
    runner_.desk->grant(actions, caller_.actor(runner_.door));
  }
  ToolResult step(const std::string& tool, JSON::Object arguments);
  ToolResult key(const char* key) { return step("key", {{"key", key}, {"observe", false}}); }
  ToolResult enterAccount();
  ToolResult stoppedAt(const std::string& tool, const ToolResult& result) const;
  ToolResult withoutPassword();
  ToolResult signedIn(const ToolResult& last, std::string next) const;
  int64_t hold() const { return static_cast<int64_t>(runner_.policy.agentApprovalHold); }

  CoreRunner& runner_;
  const Caller& caller_;
  const SignInForm& form_;
  const std::string name_;
  const bool hasAccount_;
  const std::string account_, password_, code_;
  JSON::Array putIn_;  ///< what went in so far
};

ToolResult Typing::step(const std::string& tool, JSON::Object arguments) {
  arguments["app"] = form_.app;
  ToolResult result = logged(runner_, caller_, "sign_in." + tool, {}, [&] {
    return act(runner_, {tool, arguments, caller_}, *ToolCatalog::action(tool));
  });
  const JSON* parts = result.isError ? nullptr : result.structured["put_in"];
  if (parts && parts->array()) putIn_.insert(putIn_.end(), parts->array()->begin(), parts->array()->end());
  return result;
}

ToolResult Typing::enterAccount() {
  if (!hasAccount_) {
    if (!form_.element) return {};
    return step("click", {{"target", JSON::Object{{"element", *form_.element}}}, {"observe", false}});
  }
  if (!form_.element) return step("type", {{"text", account_}, {"observe", false}});
  return step("set_value", {{"element", *form_.element}, {"value", account_}, {"replace", true}, {"observe", false}});
}

ToolResult Typing::stoppedAt(const std::string& tool, const ToolResult& result) const {
  JSON::Object answer = result.members();
  answer["message"] =
      fmt::format("sign_in stopped at {}{}: {}", tool, putIn_.empty() ? "" : " after the account went in",
                  result.structured.textAt("message").value_or("failed"));
  return {.structured = std::move(answer), .isError = true};
}

ToolResult Typing::signedIn(const ToolResult& last, std::string next) const {
  JSON::Object answer = last.members();
  answer["put_in"] = putIn_;
  answer["signed_in"] = name_;
  answer["at"] = form_.at.text();
  answer["next"] = std::move(next);
  return {.structured = std::move(answer)};
}

/// The page asks for the password on its next step, or elsewhere.
ToolResult Typing::withoutPassword() {
  key("shift+tab");
  if (!hasAccount_) {
    return ToolResult::failure(
        "no_password_field",
        fmt::format("{} is kept without an account and Tab did not land on a password field, so nothing went in. When "
                    "the page asks for the account first, hand_over with kind input and what account asks the person "
                    "for it; with the password field focused call sign_in again",
                    name_));
  }
  return ToolResult::failure(
      "no_password_field",
      fmt::format("the account of {} went in, but Tab did not land on a password field, so the password did not; the "
                  "focus is back on the account field. When the page asks for the password on its next step, press its "
                  "continue button (or Return), then with the password field focused type {} (no new card for {} s); "
                  "otherwise click the password field and call sign_in again",
                  name_, password_, hold()));
}

ToolResult Typing::all() {
  comeBack(runner_, caller_, "sign_in", form_.app);
  allow(!hasAccount_    ? std::vector<Action>()
        : form_.element ? std::vector{Action{Action::SetValue{*form_.element, account_}}}
                        : std::vector{Action{Action::Type{account_}}});
  const ToolResult account = enterAccount();
  if (account.isError) return stoppedAt(!hasAccount_ ? "click" : form_.element ? "set_value" : "type", account);
  const ToolResult tab = key("tab");
  if (tab.isError) return stoppedAt("key", tab);
  if (!runner_.observer || runner_.observer->passwordFocused(form_.app) != true) return withoutPassword();
  const ToolResult password = step("type", {{"text", password_}});
  if (password.isError) return stoppedAt("type", password);
  if (!hasAccount_) {
    return signedIn(password, fmt::format("the password is in, and the account field is as it was: {} is kept without "
                                          "an account. Where that field is empty, hand_over with kind input and what "
                                          "account asks the person for it; then press the page's sign-in button",
                                          name_));
  }
  return signedIn(
      password, fmt::format("the account and password are in; press the page's sign-in button, then observe. If the "
                            "site asks for a 2FA code, type {} into its field (no new card for {} s); when the person "
                            "kept no 2FA secret for {}, hand_over with kind code or approve (or passkey, when the "
                            "site asks for a passkey or security key next)",
                            code_, hold(), name_));
}

ToolResult Typing::passwordAlone() {
  comeBack(runner_, caller_, "sign_in", form_.app);
  allow({});
  const ToolResult password = step("type", {{"text", password_}});
  if (password.isError) return stoppedAt("type", password);
  return signedIn(password, "the password is in; press the page's button, then observe");
}

}  // namespace

bool SignInForm::takesLogin(const CoreRunner& runner) const {
  return element || !runner.observer || runner.observer->fieldFocused(app) != PlimCore::FieldFocus::other;
}

const char* SignInForm::byHand() const {
  return PlimCore::PlimBrowser::names(app) ? "hand_over with kind sign_in" : "ask the person to sign in";
}

bool SignInForm::asksPassword(const CoreRunner& runner) const {
  if (element || !runner.observer) return false;
  return runner.observer->focusLonePassword(app) || runner.observer->passwordFocused(app) == true;
}

ToolResult enterLogin(CoreRunner& runner, const Caller& caller, const PlimFill::VaultCandidate& login,
                      const SignInForm& form, bool passwordOnly) {
  if (passwordOnly && runner.observer && hasAccount(login.kept.item)) {
    using enum PlimCore::AccountShown;
    const auto shown = runner.observer->accountShown(form.app, login.kept.item.kind.login()->account);
    if (shown == fixed) {
      runner.signIns.tried(form.app, form.at.text(), runner.clock.now());
      return ToolResult::failure(
          "other_account", fmt::format("the page asks for the password of another account than that of {}, so nothing "
                                       "went in; change the account on the page, then call sign_in again. Where it is "
                                       "to stay, {}",
                                       login.kept.name(), form.byHand()));
    }
    passwordOnly = shown == fits;
  }
  Typing typing(runner, caller, login.kept.item, form);
  ToolResult result = passwordOnly ? typing.passwordAlone() : typing.all();
  const auto reason = PlimCore::VaultMatch::reason(login.kept.item, form.at, PlimCore::PublicSuffixes::standard());
  if (!reason || !result.structured.object()) return result;
  JSON::Object answer = result.members();
  answer["matched"] = fmt::format("{} goes with {} by {}", login.kept.name(), form.at.text(), *reason);
  result.structured = std::move(answer);
  return result;
}

}  // namespace PlimMCP
