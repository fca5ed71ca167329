#include <fmt/format.h>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/PersonSteps/Asking.h"
#include "PlimMCP/PersonSteps/PersonSteps.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {
namespace {

using PlimCore::Reveal;
using PlimCore::SecretRef;
using PlimCore::SecretWhy;
using PlimCore::TextSource;
using PlimWords::Phrase;
using PlimWords::phrase;

constexpr int64_t once = 1, forGood = 2;

SecretRef refOf(const JSON::Object& arguments) {
  const std::string text = ToolArguments::string("secret", arguments);
  if (SecretRef::isOneRef(text)) {
    const SecretRef ref = SecretRef::all(text).front().second;
    if (ref.kind == SecretRef::Kind::seen) return ref;
  }
  throw ArgumentError("secret is one {{secret:ID}} as a result showed it");
}

/// What the filter lets the person be asked.
Reveal::Ask askable(const CoreRunner& runner, const SecretRef& ref) {
  const std::string name = ref.description();
  const std::string use = fmt::format("use {} as it is: type, set_value and shell put the value in", name);
  const Reveal found = runner.filter.reveal(ref);
  return std::visit(
      Base::ByKind{[](const Reveal::Ask& ask) { return ask; },
                   [&](const Reveal::Refused& refused) -> Reveal::Ask {
                     throw ToolFailure(
                         "not_revealable",
                         fmt::format("{} was hidden as {}, which is a secret whatever the card would say; {}", name,
                                     Base::textOf(refused.why), use));
                   },
                   [&](const Reveal::Off&) -> Reveal::Ask {
                     throw ToolFailure("reveal_off", "the person does not take requests to see hidden values; " + use);
                   },
                   [&](const Reveal::Unknown&) -> Reveal::Ask {
                     throw ToolFailure("unknown_secret",
                                       name + " is not held: it was never shown, or is too old. Read the place again");
                   }},
      found.value);
}

Phrase placeOf(const std::optional<TextSource>& source) {
  if (!source) return phrase("어디서 읽었는지 몰라요");
  std::vector<std::string> parts;
  for (const auto& each : {source->place.site ? source->place.site : source->place.app, source->place.title}) {
    if (each && !each->empty()) parts.push_back(*each);
  }
  const std::string where = Base::joined(parts, " · ");
  const std::string role = source->role.value_or("요소");
  switch (source->kind) {
    case TextSource::Kind::result:
      return where.empty() ? phrase("도구 결과") : phrase("%@", where);
    case TextSource::Kind::summary:
      return phrase("에이전트 설명");
    case TextSource::Kind::screenText:
      return phrase("스크린샷 글자");
    case TextSource::Kind::element:
      break;
  }
  return where.empty() ? phrase("화면의 %@", role) : phrase("%@의 %@", where, role);
}

Phrase because(const std::optional<SecretWhy>& why) {
  if (why == SecretWhy::key) return phrase("키 모양에 근거가 둘 이상");
  if (why == SecretWhy::likely) return phrase("키 모양에 근거 하나 (이름일 수도 있어요)");
  if (why == SecretWhy::yourRule) return phrase("내가 정한 규칙");
  return phrase("모양");
}

PersonDesk::Pick cardFor(const CoreRunner& runner, const Reveal::Ask& ask) {
  return {.key = {},
          .text = phrase("%@ 가린 값을 보여 달라고 해요.\n읽은 곳: %@\n가린 까닭: %@", Asking::who(runner),
                         placeOf(ask.source), because(ask.why)),
          .buttons = {phrase("거절"), phrase("이번만 보여 주기"), phrase("앞으로 안 가리기")},
          .note = phrase("보여 주면 이 값이 에이전트에게 그대로 가요. 비밀이면 거절해 주세요. 거절해도 에이전트는 "
                         "참조로 넣을 수 있어요."),
          .value = ask.value,
          .auto_ = PlimCore::AutoAnswer{PlimCore::CardNeed::valueOut, once},
          .shows = forGood};
}

Asking::Refusals refusals(const std::string& ref, const PlimCore::ToolPolicy& policy) {
  const int64_t seconds = Asking::cardSeconds(policy);
  return {fmt::format("the person has the card and has not answered yet; call reveal again with the same secret in a "
                      "little while (the card stays up {} s)",
                      seconds),
          fmt::format("the person did not answer in {} s; use {} as it is", seconds, ref),
          fmt::format("the person kept it hidden; use {} as it is: type, set_value and shell put the value in", ref)};
}

/// Stops hiding the value. What is told to the agent about it.
JSON::Object showForGood(CoreRunner& runner, const SecretRef& ref) {
  try {
    runner.filter.showForGood(ref);
    return {{"shown", "for_good"}, {"note", "the person said it is no secret: it is not hidden from now on"}};
  } catch (const std::exception& error) {
    return {{"shown", "once"},
            {"note", fmt::format("shown this once; the person's 'never hide' could not be kept ({}), so it is hidden "
                                 "elsewhere still",
                                 error.what())}};
  }
}

}  // namespace

ToolResult reveal(CoreRunner& runner, const Call& call) {
  const SecretRef ref = refOf(call.arguments);
  const std::string name = ref.description();
  const std::string reason = ToolArguments::string("reason", call.arguments);
  if (!runner.desk) throw ToolFailure("failed", "this door has no one to ask");
  const auto said = AgentCardText::said(reason, runner.filter, runner.policy.agentWhyChars);
  if (!said) throw ArgumentError("reason says why you need the value, in one line");
  const Reveal::Ask ask = askable(runner, ref);

  PersonDesk::Pick card = cardFor(runner, ask);
  card.key = Asking::key(runner, call.caller, "", "reveal " + name);
  card.said = said;
  const Asking::Refusals no = refusals(name, runner.policy);
  const int64_t button = Asking::pressed(runner.desk->pick(card), no);
  if (button != once && button != forGood) Asking::declined(no);
  JSON::Object answer = {{"shown", "once"}, {"note", "shown this once: it reads as " + name + " elsewhere still"}};
  if (button == forGood) answer = showForGood(runner, ref);
  answer["secret"] = name;
  return {.structured = std::move(answer), .revealed = ask.value};
}

}  // namespace PlimMCP
