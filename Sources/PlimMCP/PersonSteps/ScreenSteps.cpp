#include <fmt/format.h>

#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/Browser/BrowserTools.h"
#include "PlimMCP/PersonSteps/Asking.h"
#include "PlimMCP/PersonSteps/PersonSteps.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {
namespace {

using PlimCore::AskChoice;
using PlimWords::Phrase;
using PlimWords::phrase;

constexpr int64_t done = 1;

Phrase asking(bool captcha, const Phrase& who, const std::string& at) {
  return captcha ? phrase("%@ %@에서 사람 확인(캡차)에 막혔어요. Mac 화면에서 풀어 주세요. 에이전트는 풀지 않아요.",
                          who, at)
                 : phrase("%@ %@에서 직접 해 주실 일을 넘겼어요. Mac 화면에서 해 주세요.", who, at);
}

}  // namespace

ToolResult handOverOnScreen(CoreRunner& runner, const Call& call) {
  if (!runner.desk) throw ToolFailure("failed", "this computer cannot ask the person");
  const std::string kind = ToolArguments::string("kind", call.arguments);
  const std::string app = ToolArguments::string("app", call.arguments);
  const std::string why = ToolArguments::optionalString("why", call.arguments).value_or("");
  const bool captcha = kind == Base::textOf(PlimCore::BlockKind::captcha);
  if (!captcha) checkStep(why);

  const std::string at = Asking::placeText(runner, app);
  const Phrase doneTitle = PlimCore::title({AskChoice::Kind::done, {}});
  PersonDesk::Question question;
  // Another step in the same place is another card.
  question.key = Asking::key(runner, call.caller, app, fmt::format("on screen {} {} {}", kind, at, why));
  question.text = asking(captcha, Asking::who(runner), at);
  question.buttons = {PlimCore::title({AskChoice::Kind::decline, {}}), doneTitle};
  question.note = phrase("Mac 앞에 없으면 폰에서 Mac 화면을 열어 해도 돼요. 다 하면 %@를 눌러 주세요.", doneTitle);
  question.said = AgentCardText::said(why, runner.filter, runner.policy.agentWhyChars);
  question.primary = done;

  const Asking::Refusals refusals = Asking::Refusals::handOver(runner.policy);
  if (Asking::pressed(runner.desk->ask(question).picked, refusals) != done) Asking::declined(refusals);
  return {.structured = {{"done", kind},
                         {"app", app},
                         {"at", at},
                         {"next", "the person says it is done on the computer's screen; observe the app and go on"}}};
}

ToolResult showTestCard(CoreRunner& runner, const Call& call) {
  if (!runner.desk) throw ToolFailure("failed", "this computer cannot ask the person");
  const std::string why = call.arguments.textAt("why").value_or("");
  PersonDesk::Pick pick;
  if (why == "choice") {
    pick.text = phrase("plim 시험 카드예요(고르기). 아무것도 안 해요. 하나를 골라 주세요.");
    pick.buttons = {phrase("첫째"), phrase("둘째"), phrase("셋째")};
  } else if (why == "face-id") {
    pick.text = phrase("plim 시험 카드예요(Face ID). 아무것도 안 해요. 폰에서 Face ID로 확인해 주세요.");
    pick.buttons = {phrase("거절"), phrase("확인")};
    pick.owner = {1};
  } else {
    throw ArgumentError("why is choice or face-id");
  }
  pick.key = Asking::key(runner, call.caller, "", "test-card " + why);
  const Picked picked = runner.desk->pick(pick);
  if (const auto button = picked.button()) return {.structured = {{"tapped", *button}, {"card", why}}};
  const bool open = std::holds_alternative<Picked::StillAsking>(picked.value);
  throw ToolFailure("not_answered",
                    std::string("the test card was not answered: ") + (open ? "stillAsking" : "unanswered"));
}

}  // namespace PlimMCP
