#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/SignIn/SecondStep.h"
#include "PlimFill/SignIn/SignInRow.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/PersonSteps/Asking.h"
#include "PlimMCP/PersonSteps/GivenValue.h"
#include "PlimMCP/PersonSteps/PasskeyLender.h"
#include "PlimMCP/PersonSteps/PersonSteps.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {
namespace {

using PlimCore::CodeVia;
using PlimCore::SecondStep;
using PlimCore::SignInPlace;
using PlimWords::Phrase;
using PlimWords::phrase;

struct Step {
  GivenField field;
  std::optional<std::string> why, via, shown;
};

Step stepOf(const JSON::Object& arguments) {
  Step step{{ToolArguments::string("app", arguments), ToolArguments::field(arguments)}, {}, {}, {}};
  step.why = ToolArguments::optionalString("why", arguments);
  step.via = ToolArguments::optionalString("via", arguments);
  step.shown = ToolArguments::optionalString("shown", arguments);
  return step;
}

/// The agent's words as the card shows them.
std::optional<std::string> said(const Step& step, const CoreRunner& runner) {
  return step.why ? AgentCardText::said(*step.why, runner.filter, runner.policy.agentSummaryChars) : std::nullopt;
}

// A code.

std::optional<CodeVia> viaOf(const Step& step) {
  if (!step.via) return std::nullopt;
  if (auto via = Base::fromText<CodeVia>(*step.via)) return via;
  std::vector<std::string_view> words;
  for (const auto& [each, text] : textsOf(CodeVia())) words.push_back(text);
  throw ArgumentError("via is one of " + Base::joined(words, ", "));
}

/// Nobody is asked for a code that the vault can make, unless the login was refused: the person signs in another way.
void checkSeeds(const CoreRunner& runner, const Caller& caller, const SignInPlace& at) {
  if (!runner.vault) return;
  std::vector<PlimCore::KeptSecret> items;
  try {
    items = runner.vault->items();
  } catch (const std::exception&) {
    return;
  }
  for (const auto& each : Asking::logins(runner, caller, at, items)) {
    if (!each.kept.item.hasOneTime || each.kept.item.refused) continue;
    const PlimCore::SecretRef code{PlimCore::SecretRef::Kind::oneTime, each.kept.name()};
    throw ToolFailure("use_totp",
                      fmt::format("the vault keeps the 2FA secret of {} for {}: type {} into the code field instead",
                                  each.kept.name(), at.text(), code.description()));
  }
}

Phrase askingForCode(const std::optional<CodeVia>& via, const Phrase& who, const std::string& at) {
  if (!via) return phrase("%@ %@에 로그인하는 중이에요. 받은 코드를 넣어 주세요.", who, at);
  switch (*via) {
    case CodeVia::app:
      return phrase("%@ %@에 로그인하는 중이에요. 인증 앱에 뜬 코드를 넣어 주세요.", who, at);
    case CodeVia::sms:
      return phrase("%@ %@에 로그인하는 중이에요. 문자로 온 코드를 넣어 주세요.", who, at);
    case CodeVia::email:
      return phrase("%@ %@에 로그인하는 중이에요. 메일로 온 코드를 넣어 주세요.", who, at);
    case CodeVia::device:
      break;
  }
  return phrase("%@ %@에 로그인하는 중이에요. 다른 기기에서 허용을 누른 뒤, 그 기기에 뜬 코드를 넣어 주세요.", who, at);
}

/// The card with what its buttons stand for.
struct CodeCard {
  PersonDesk::Question question;
  std::optional<int64_t> byHand = {}, again = {};
};

CodeCard codeCard(const CoreRunner& runner, const Caller& caller, const Step& step, const std::string& at) {
  const std::optional<CodeVia> via = viaOf(step);
  CodeCard card;
  std::vector<Phrase>& buttons = card.question.buttons;
  buttons.push_back(phrase("거절"));
  if (!PlimCore::PlimBrowser::names(step.field.app)) {
    card.byHand = buttons.size();
    buttons.push_back(phrase("직접 할게요"));
  }
  if (via != CodeVia::app) {
    card.again = buttons.size();
    buttons.push_back(phrase("코드 다시 받기"));
  }
  card.question.primary = buttons.size();
  buttons.push_back(phrase("넣기"));
  card.question.key = Asking::key(runner, caller, step.field.app, "code " + at);
  card.question.text = askingForCode(via, Asking::who(runner), at);
  card.question.note = phrase("코드는 이 Mac이 칸에 넣고, 에이전트에게는 보내지 않아요.");
  card.question.said = said(step, runner);
  card.question.field = PlimCore::CardField::code();
  return card;
}

ToolResult enterCode(CoreRunner& runner, const Caller& caller, const Step& step,
                     const std::optional<std::string>& typed, const SignInPlace& at) {
  const auto code = typed ? PlimCore::codeOf(*typed, runner.policy) : std::nullopt;
  if (!code) {
    throw ToolFailure("bad_code", fmt::format("what the person gave is not a code ({} to {} letters or digits), so "
                                              "nothing went in; hand_over with kind code again",
                                              runner.policy.givenCodeMinChars, runner.policy.givenCodeMaxChars));
  }
  const ToolResult entered = enterGiven(runner, caller, "hand_over.code", step.field, *code, at);
  if (entered.isError) return entered;
  JSON::Object answer = entered.members();
  answer["entered"] = "code";
  answer["at"] = at.text();
  answer["next"] = "the person's code is in; press the page's button that sends it, then observe";
  return {.structured = std::move(answer)};
}

ToolResult giveCode(CoreRunner& runner, const Caller& caller, Step step) {
  viaOf(step);
  const SignInPlace at =
      Asking::placeOf(runner, caller, step.field.entering(""), step.field.app,
                      "plim could not tell which site or app the code field is on; focus it, or pass element from "
                      "observe");
  checkSeeds(runner, caller, at);
  step.field.check(runner, "the code");
  holderOf(runner, "code");
  step.field.noteFocus(runner);

  const CodeCard card = codeCard(runner, caller, step, at.text());
  const PersonDesk::Answer answer = runner.desk->ask(card.question);
  const Asking::Refusals refusals = Asking::Refusals::handOver(runner.policy);
  const int64_t button = Asking::pressed(answer.picked, refusals);
  if (button == card.byHand) return enteredByHand(at.text());
  if (button == card.again) {
    return {.structured = {{"resend", true},
                           {"at", at.text()},
                           {"next",
                            "the person wants a new code: press the page's link or button that sends one again "
                            "(Resend), put the focus back in the code field, then hand_over with kind code "
                            "again"}}};
  }
  if (button != card.question.primary) Asking::declined(refusals);
  return enterCode(runner, caller, step, answer.text, at);
}

// An approval on another device.

std::optional<std::string> shownOf(const Step& step, const PlimCore::ToolPolicy& policy) {
  if (!step.shown) return std::nullopt;
  if (auto digits = PlimCore::shownDigits(*step.shown, policy)) return digits;
  throw ArgumentError(
      fmt::format("shown takes the number the page shows to match, digits only, at most {}", policy.shownDigitsMax));
}

ToolResult waitForApproval(CoreRunner& runner, const Caller& caller, const Step& step) {
  const std::optional<std::string> shown = shownOf(step, runner.policy);
  const std::string at = Asking::placeText(runner, step.field.app);
  const Phrase who = Asking::who(runner);
  PersonDesk::Question question;
  question.key = Asking::key(runner, caller, step.field.app, fmt::format("approve {} {}", at, shown.value_or("")));
  question.text =
      shown
          ? phrase("%@ %@에 로그인하는 중이에요. 다른 기기에 온 요청에서 이 번호를 고르고 허용을 눌러 주세요.", who, at)
          : phrase("%@ %@에 로그인하는 중이에요. 다른 기기에 온 요청에서 허용을 눌러 주세요.", who, at);
  question.buttons = {phrase("거절"), phrase("허용 눌렀어요")};
  question.note = phrase("허용은 그 기기에서 직접 눌러 주세요. plim도 에이전트도 대신 누르지 않아요.");
  question.said = said(step, runner);
  question.shown = shown;
  question.primary = 1;

  const Asking::Refusals refusals = Asking::Refusals::handOver(runner.policy);
  if (Asking::pressed(runner.desk->ask(question).picked, refusals) != 1) Asking::declined(refusals);
  return {.structured = {{"approved", true},
                         {"at", at},
                         {"next", "the person approved on their device; observe the page and go on"}}};
}

// A passkey.

using Passkeys = std::vector<PlimFill::KeptPasskey>;

Passkeys passkeysFor(const CoreRunner& runner, const Caller& caller, const SignInPlace& at, const std::string& app) {
  Passkeys passkeys = lendablePasskeys(runner, caller, at, app, Asking::items(runner));
  if (passkeys.empty()) {
    throw ToolFailure("no_passkey", fmt::format("the vault keeps no passkey for {} that you may use; hand_over with "
                                                "kind sign_in, so the person finishes signing in themselves",
                                                at.text()));
  }
  const auto most = static_cast<size_t>(runner.policy.vaultSignInChoices);
  if (passkeys.size() > most) passkeys.erase(passkeys.begin() + static_cast<ptrdiff_t>(most), passkeys.end());
  return passkeys;
}

PersonDesk::Pick passkeyCard(const CoreRunner& runner, const Caller& caller, const Passkeys& passkeys,
                             const std::string& app, const std::string& at) {
  PersonDesk::Pick pick;
  pick.buttons = {phrase("거절")};
  JSON::Array names;
  for (const PlimFill::KeptPasskey& each : passkeys) {
    names.push_back(each.name());
    pick.vault.push_back(static_cast<int64_t>(pick.buttons.size()));
    pick.buttons.push_back(PlimFill::SignInRow{{}, each}.button());
  }
  pick.owner = pick.vault;
  pick.key = Asking::key(runner, caller, app, fmt::format("passkey {} {}", at, JSON(std::move(names)).encoded()));
  pick.text = phrase("%@ %@에 로그인하는 중이에요. 다음 단계에 쓸 패스키를 골라 주세요.", Asking::who(runner), at);
  pick.note = phrase("고르면 이 폰의 Face ID를 물어요. 패스키는 에이전트에게 보이지 않아요.");
  return pick;
}

ToolResult letPickPasskey(CoreRunner& runner, const Caller& caller, const Step& step) {
  const std::string& app = step.field.app;
  if (!PlimCore::PlimBrowser::names(app)) {
    throw ToolFailure("not_in_browser",
                      fmt::format("plim lends passkeys to its own browser tabs only; in {} the computer's "
                                  "passkey sheet asks the person: ask them, then observe",
                                  app));
  }
  if (!runner.vault || !runner.passkeys) throw ToolFailure("failed", "this computer cannot lend passkeys");
  const auto at = runner.core.place({PlimCore::Action::Type{""}}, app);
  if (!at) {
    throw ToolFailure("no_place", "plim could not tell which site the tab is on; observe it and call again");
  }
  const Passkeys passkeys = passkeysFor(runner, caller, *at, app);
  PersonDesk::Pick pick = passkeyCard(runner, caller, passkeys, app, at->text());
  pick.said = said(step, runner);
  const auto button =
      static_cast<size_t>(Asking::pressed(runner.desk->pick(pick), Asking::Refusals::handOver(runner.policy)));
  if (button > passkeys.size()) throw ToolFailure("not_approved", "the card's answer was not one of its passkeys");
  return lendPasskey(runner, caller, passkeys[button - 1], *at, app);
}

}  // namespace

ToolResult handOverSecondStep(CoreRunner& runner, const Call& call) {
  if (!runner.desk) throw ToolFailure("failed", "this computer cannot ask the person");
  const Step step = stepOf(call.arguments);
  switch (*Base::fromText<SecondStep>(ToolArguments::string("kind", call.arguments))) {
    case SecondStep::code:
      return giveCode(runner, call.caller, step);
    case SecondStep::approve:
      return waitForApproval(runner, call.caller, step);
    case SecondStep::passkey:
      break;
  }
  return letPickPasskey(runner, call.caller, step);
}

}  // namespace PlimMCP
