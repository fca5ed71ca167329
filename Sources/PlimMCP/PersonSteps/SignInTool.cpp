#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimFill/SignIn/LoginMerge.h"
#include "PlimFill/SignIn/SignInRow.h"
#include "PlimMCP/Browser/BrowserTools.h"
#include "PlimMCP/PersonSteps/Asking.h"
#include "PlimMCP/PersonSteps/PasskeyLender.h"
#include "PlimMCP/PersonSteps/PersonSteps.h"
#include "PlimMCP/PersonSteps/SignInTyping.h"
#include "PlimMCP/PersonSteps/SignInWatching.h"
#include "PlimMCP/Tools/ToolArguments.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP {
namespace {

using PlimFill::KeptPasskey;
using PlimFill::SignInRow;
using PlimFill::VaultCandidate;
using PlimWords::phrase;

// The first buttons of both cards, after the one that declines.
constexpr int64_t byHand = 1, firstRow = 2;

/// The person signs in themselves.
ToolResult leaveToPerson(CoreRunner& runner, const Caller& caller, const SignInForm& form) {
  if (PlimCore::PlimBrowser::names(form.app)) {
    const std::string tool = "hand_over";
    const JSON::Object arguments = {{"app", form.app}, {"kind", "sign_in"}};
    return handOverTab(runner, {tool, arguments, caller});
  }
  return {.structured = {{"by_person", form.at.text()},
                         {"next", "the person signs in themselves; observe once they have"}}};
}

std::string notAnswered(const PlimCore::ToolPolicy& policy) {
  return fmt::format("the person did not answer in {} s; call sign_in again when they are there",
                     Asking::cardSeconds(policy));
}

// A login that is kept for another place.

PersonDesk::Pick addingCard(const CoreRunner& runner, const Caller& caller, const PlimCore::VaultItem& login,
                            const SignInForm& form) {
  const std::string at = form.at.text();
  return {.key = Asking::key(runner, caller, form.app, fmt::format("also {} {}", login.name, at)),
          .text = phrase("%@ %@에서 %@ 로그인을 쓰려고 해요. 이 사이트를 %@에 더하고 넣을까요?", Asking::who(runner),
                         at, login.name, login.name),
          .buttons = {phrase("거절"), phrase("직접 할게요"),
                      phrase("더하고 넣기 · %@",
                             login.kind.login()->account.empty() ? login.name : login.kind.login()->account)},
          .note = phrase("주소가 맞는지 꼭 확인해 주세요. 더하면 다음부터 이 사이트에서도 이 로그인이 나와요."),
          .vault = {firstRow},
          .auto_ = PlimCore::AutoAnswer{PlimCore::CardNeed::valueOut, firstRow}};
}

PlimCore::VaultItem loginToAdd(const CoreRunner& runner, const Caller& caller, const std::string& name) {
  for (const PlimCore::KeptSecret& each : Asking::items(runner)) {
    if (each.name() == name && each.item.kind.login() && mayUse(each, runner, caller)) return each.item;
  }
  throw ToolFailure("no_login", fmt::format("the vault keeps no login {} you may use; secrets lists them", name));
}

PlimCore::VaultPlace placeToAdd(const PlimCore::SignInPlace& at) {
  const PlimCore::WebOrigin* page = at.origin();
  if (!page) return PlimCore::VaultPlace::app(*at.bundleID());
  if (page->scheme == PlimCore::WebOrigin::Scheme::https) {
    return PlimCore::VaultPlace::site(*page, PlimCore::VaultSite::Match::site);
  }
  throw ToolFailure("not_https", at.text() + " is not served over https, so plim does not add it to a login");
}

/// The login as it goes with the place now.
VaultCandidate addPlace(CoreRunner& runner, const PlimCore::VaultPlace& place, const std::string& name,
                        const PlimCore::SignInPlace& at) {
  std::vector<PlimCore::KeptSecret> items;
  try {
    PlimFill::LoginMerge::add(*runner.vault, place, name);
    items = runner.vault->items();
  } catch (const std::exception& error) {
    throw ToolFailure("failed", fmt::format("{} could not be added to {}: {}", at.text(), name, error.what()));
  }
  for (const VaultCandidate& each : PlimFill::logins(at, items, PlimCore::PublicSuffixes::standard())) {
    if (each.kept.name() == name) return each;
  }
  throw ToolFailure("failed", fmt::format("{} was added to {}, but the login does not match it", at.text(), name));
}

/// Nobody is asked for a login that would go nowhere.
void checkField(CoreRunner& runner, const SignInForm& form) {
  if (form.takesLogin(runner)) return;
  runner.signIns.tried(form.app, form.at.text(), runner.clock.now());
  throw ToolFailure("no_field",
                    fmt::format("no field has the focus, so a login would go nowhere; click the account field, or pass "
                                "element from observe, then call sign_in again. Where the page asks for something "
                                "else, {}",
                                form.byHand()));
}

ToolResult signInAlso(CoreRunner& runner, const Caller& caller, const std::string& name, const SignInForm& form) {
  const bool passwordOnly = form.asksPassword(runner);
  checkField(runner, form);
  const PlimCore::VaultItem login = loginToAdd(runner, caller, name);
  const PlimCore::VaultPlace place = placeToAdd(form.at);
  const std::string at = form.at.text();
  const Asking::Refusals refusals = {
      fmt::format("the person has the card and has not answered yet; call sign_in again with the same arguments in a "
                  "little while (the card stays up {} s)",
                  Asking::cardSeconds(runner.policy)),
      notAnswered(runner.policy), fmt::format("the person did not want {} used on {}; do not ask again", name, at)};
  PersonDesk::Pick card = addingCard(runner, caller, login, form);
  if (std::ranges::find(login.places, place) == login.places.end()) card.adds = {firstRow, name, place};
  const int64_t button = Asking::pressed(runner.desk->pick(card), refusals);
  if (button == byHand) return leaveToPerson(runner, caller, form);
  if (button != firstRow) Asking::declined(refusals);

  const VaultCandidate added = addPlace(runner, place, name, form.at);
  ToolResult result = enterLogin(runner, caller, added, form, passwordOnly);
  JSON::Object answer = result.members();
  answer["added_site"] = at;
  result.structured = std::move(answer);
  return result;
}

// The logins and passkeys of the place.

struct Offer {
  std::vector<VaultCandidate> logins;
  std::vector<KeptPasskey> passkeys;
  bool passwordOnly = false;

  std::vector<SignInRow> rows() const { return SignInRow::rows(logins, passkeys); }
  bool holds(const std::string& name) const {
    return std::ranges::any_of(logins, [&](const VaultCandidate& each) { return each.kept.name() == name; });
  }
};

Offer offerFor(const CoreRunner& runner, const Caller& caller, const SignInForm& form) {
  const std::vector<PlimCore::KeptSecret> items = Asking::items(runner);
  const auto first = [most = static_cast<size_t>(runner.policy.vaultSignInChoices)](auto list) {
    if (list.size() > most) list.erase(list.begin() + static_cast<ptrdiff_t>(most), list.end());
    return list;
  };
  return {first(Asking::logins(runner, caller, form.at, items)),
          first(lendablePasskeys(runner, caller, form.at, form.app, items))};
}

PlimWords::Phrase title(const Offer& offer, const PlimWords::Phrase& who, const std::string& at) {
  if (offer.passwordOnly) return phrase("%@ %@의 비밀번호를 다시 넣으려고 해요. 넣을 로그인을 골라 주세요.", who, at);
  if (!offer.passkeys.empty()) return phrase("%@ %@에 로그인하려고 해요. 쓸 계정을 골라 주세요.", who, at);
  return phrase("%@ %@에 로그인하려고 해요. 넣을 로그인을 골라 주세요.", who, at);
}

PersonDesk::Pick cardFor(const CoreRunner& runner, const Caller& caller, const Offer& offer, const SignInForm& form) {
  const std::string at = form.at.text();
  JSON::Array names;
  for (const VaultCandidate& each : offer.logins) names.push_back(each.kept.name());
  for (const KeptPasskey& each : offer.passkeys) names.push_back(each.name());
  PersonDesk::Pick pick;
  pick.key = Asking::key(runner, caller, form.app, fmt::format("sign in {} {}", at, JSON(std::move(names)).encoded()));
  pick.text = title(offer, Asking::who(runner), at);
  pick.buttons = {phrase("거절"), phrase("직접 할게요")};
  const std::vector<SignInRow> rows = offer.rows();
  for (const SignInRow& row : rows) {
    const auto button = static_cast<int64_t>(pick.buttons.size());
    pick.vault.push_back(button);
    if (row.passkey) pick.owner.push_back(button);
    pick.buttons.push_back(row.button());
  }
  pick.note = offer.passkeys.empty()
                  ? phrase("아이디와 암호는 에이전트에게 보이지 않아요. 로그인 버튼은 에이전트가 눌러요.")
                  : phrase(
                        "비밀번호와 패스키 중 페이지가 묻는 것으로 로그인해요. 에이전트에게는 보이지 않고, 로그인 "
                        "버튼은 에이전트가 눌러요.");
  if (rows.size() == 1) pick.auto_ = PlimCore::AutoAnswer{PlimCore::CardNeed::yes, firstRow};
  return pick;
}

/// Tells the agent of the passkey that lies in the tab beside the login.
ToolResult withPasskey(const ToolResult& result, const std::string& name) {
  JSON::Object answer = result.members();
  answer["passkey"] = name;
  const char* key = result.isError ? "message" : "next";
  const std::string before = answer.textAt(key).value_or("");
  answer[key] = fmt::format(
      "{}{}the passkey of {} is in this tab too: if the page asks for a passkey or security key "
      "instead of (or after) the password, press its passkey button and the browser signs with it",
      before, before.empty() ? "" : ". ", name);
  return {.structured = std::move(answer), .isError = result.isError};
}

ToolResult enter(CoreRunner& runner, const Caller& caller, const SignInRow& row, const SignInForm& form,
                 bool passwordOnly) {
  if (!row.passkey) return enterLogin(runner, caller, *row.login, form, passwordOnly);
  const ToolResult lent = lendPasskey(runner, caller, *row.passkey, form.at, form.app);
  if (!row.login) return lent;
  const ToolResult entered = enterLogin(runner, caller, *row.login, form, passwordOnly);
  return lent.isError ? entered : withPasskey(entered, row.passkey->name());
}

ToolResult letPick(CoreRunner& runner, const Caller& caller, const Offer& offer, const SignInForm& form) {
  const Asking::Refusals refusals = {
      fmt::format("the person has the card and has not picked yet; call sign_in again with the same arguments in a "
                  "little while to take their pick (the card stays up {} s)",
                  Asking::cardSeconds(runner.policy)),
      notAnswered(runner.policy), "the person did not want this sign-in"};
  const Picked picked = runner.desk->pick(cardFor(runner, caller, offer, form));
  const int64_t button = Asking::pressed(picked, refusals);
  if (button == byHand) return leaveToPerson(runner, caller, form);
  const std::vector<SignInRow> rows = offer.rows();
  const auto row = static_cast<size_t>(button - firstRow);
  if (row >= rows.size()) throw ToolFailure("not_approved", "the card's answer was not one of its logins");
  return enter(runner, caller, rows[row], form, offer.passwordOnly);
}

SignInForm formOf(CoreRunner& runner, const Caller& caller, const std::string& app,
                  const std::optional<std::string>& element) {
  using PlimCore::Action;
  const Action entering = element ? Action{Action::SetValue{*element, ""}} : Action{Action::Type{""}};
  return {Asking::placeOf(runner, caller, entering, app,
                          "plim could not tell which site or app this field is on; focus the account field on its "
                          "sign-in page, or pass element from observe"),
          app, element};
}

}  // namespace

ToolResult signIn(CoreRunner& runner, const Call& call) {
  if (std::optional<ToolResult> no = browserReadRefused(runner, call.arguments)) return *no;
  if (!runner.vault || !runner.desk) throw ToolFailure("failed", "this computer has no vault");
  const std::string app = ToolArguments::string("app", call.arguments);
  const std::optional<std::string> element = ToolArguments::field(call.arguments);
  const std::optional<std::string> also = ToolArguments::optionalString("also", call.arguments);
  if (call.arguments.isTrue("refused")) return reportRefused(runner, call.caller, app);

  const SignInForm form = formOf(runner, call.caller, app, element);
  Offer offer = offerFor(runner, call.caller, form);
  if (also && !offer.holds(*also)) return signInAlso(runner, call.caller, *also, form);
  if (offer.logins.empty() && offer.passkeys.empty()) {
    throw ToolFailure(
        "no_login",
        fmt::format("the vault keeps no login for {}; hand_over with kind input asks the person for each value (what "
                    "account, then password with account set to the {{{{vault:name}}}} the first kept) and can keep "
                    "them, or {}",
                    form.at.text(), form.byHand()));
  }
  offer.passwordOnly = !offer.logins.empty() && form.asksPassword(runner);
  if (!offer.logins.empty() && !form.takesLogin(runner) && !offer.passkeys.empty()) offer.logins.clear();
  if (!offer.logins.empty()) checkField(runner, form);
  return letPick(runner, call.caller, offer, form);
}

}  // namespace PlimMCP
