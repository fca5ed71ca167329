#include "PlimCore/Records/AgentWords.h"

#include <algorithm>
#include <array>
#include <map>

#include "Base/Text/Text.h"
#include "PlimCore/Actions/ActionSpec.h"

namespace PlimCore {
namespace {

using PlimWords::Lang;
using Words = std::map<std::string_view, std::string_view>;  // the Korean of each name

const Words reads = {
    {"observe", "화면 읽기"},      {"find", "찾기"},
    {"screenshot", "스크린샷"},    {"read_menu", "메뉴 읽기"},
    {"list_apps", "앱 목록"},      {"read_clipboard", "클립보드 읽기"},
    {"files", "파일 목록"},        {"secrets", "비밀 금고 이름"},
    {"vault_health", "금고 점검"}, {"shell_job", "명령 이어 읽기"},
};

const Words actions = {
    {"click", "클릭"},
    {"type", "입력"},
    {"key", "키"},
    {"scroll", "스크롤"},
    {"drag", "끌기"},
    {"shell", "명령 실행"},
    {"openApp", "앱 열기"},
    {"focusApp", "앱 전환"},
    {"quitApp", "앱 종료"},
    {"openUrl", "링크 열기"},
    {"menu", "메뉴"},
    {"window", "창"},
    {"setValue", "값 넣기"},
    {"setClipboard", "클립보드"},
    {"desktop", "데스크톱"},
    {"pullFile", "파일 보내기"},
    {"pushFile", "파일 받기"},
    {"attachFile", "파일 올리기"},
    {"keepSecret", "비밀 금고에 넣기"},
    {"makePassword", "새 암호 만들기"},
    {"groupSecrets", "금고 모음 정리"},
    {"forgetSecret", "금고에서 지우기"},
    {"takeSecrets", "금고 항목 맡기"},
    {"giveBackSecrets", "금고 항목 돌려주기"},
    {"setKeyNames", "열쇠의 이름 보기 바꾸기"},
    {"setPlain", "금고 값 비밀 아님 표시"},
    {"answerPrompt", "Mac 보안 창 답하기"},
    {"fileArrived", "받은 파일 도착"},
};

std::optional<std::string> said(const Words& words, std::string_view name, Lang lang) {
  auto found = words.find(name);
  if (found == words.end()) return std::nullopt;
  return PlimWords::say(PlimWords::phraseOf(found->second), lang);
}

PlimWords::Phrase wordFor(Risk risk) {
  switch (risk) {
    case Risk::needsConfirmation:
      return PlimWords::phrase("확인");
    case Risk::disabledByDefault:
      return PlimWords::phrase("위험");
    case Risk::normal:
      break;
  }
  return PlimWords::phrase("보통");
}

/// What plim calls such an agent; missing where only the client's own name is left.
std::optional<std::string> ownName(std::string_view client, Lang lang) {
  constexpr std::array<std::string_view, 6> generic = {"", "mcp", "client", "mcp-client", "local", "remote"};
  std::string plain = Base::lower(Base::trimmedBlanks(client));
  auto has = [&](std::string_view word) { return plain.find(word) != std::string::npos; };
  if (has("claude")) return "Claude";
  if (has("chatgpt") || has("openai")) return "ChatGPT";
  if (std::ranges::find(generic, plain) != generic.end()) return PlimWords::say(PlimWords::phrase("에이전트"), lang);
  return std::nullopt;
}

}  // namespace

std::optional<std::string> AgentWords::read(std::string_view name, Lang lang) { return said(reads, name, lang); }

std::string AgentWords::action(std::string_view name, Lang lang) {
  return said(actions, name, lang).value_or(std::string(name));
}

std::string AgentWords::name(std::string_view client, Lang lang) {
  return ownName(client, lang).value_or(std::string(client));
}

std::string AgentWords::asker(std::string_view client, Lang lang) {
  return ownName(client, lang).value_or("“" + std::string(client) + "”");
}

std::optional<std::string> AgentWords::risk(std::string_view name, Lang lang) {
  std::optional<ActionName> action = Base::fromText<ActionName>(name);
  if (!action) return std::nullopt;
  return PlimWords::say(wordFor(specFor(*action).risk), lang);
}

}  // namespace PlimCore
