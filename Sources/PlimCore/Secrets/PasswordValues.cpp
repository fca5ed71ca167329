#include "PlimCore/Secrets/PasswordValues.h"

#include <algorithm>
#include <string>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore::PasswordValues {
namespace {

using namespace Base::ASCII;

constexpr auto none = std::string_view::npos;

bool isOther(char c) { return static_cast<unsigned char>(c) >= 128; }  // a part of a letter beyond the Latin alphabet

bool holdsAny(std::string_view text, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](std::string_view word) { return text.find(word) != none; });
}

/// A word that stands for the password in an explanation, or says something about it.
bool isWordForOne(std::string_view value) {
  static constexpr std::string_view words[] = {
      "null",     "none",    "nil",      "true",     "false",    "undefined", "string",  "text",     "optional",
      "required", "hidden",  "redacted", "masked",   "changeme", "change_me", "example", "yourpass", "empty",
      "prompt",   "bearer",  "basic",    "reset",    "forgot",   "invalid",   "missing", "expired",  "wrong",
      "pass",     "foo",     "bar",      "disabled", "enabled",  "object",    "number",  "boolean",  "default",
      "unknown",  "current", "readonly", "change",   "show",     "hide",      "edit"};
  const std::string folded = lower(value);
  if (std::ranges::none_of(value, isDigit) && SecretWords::nameSecret(folded)) return true;  // "your-password"
  if (std::ranges::any_of(words, [&](std::string_view word) { return folded == word; })) return true;
  if (holdsAny(folded, {"xxxxxx", "......", "******"})) return true;
  return std::ranges::all_of(value, [&](char c) { return c == value.front() || c == '.'; });  // "aaaa"
}

/// The name of a variable, a form to fill in, or a path: $NAME, <password>, %s, {{ name }}, [...], /run/secrets/name.
bool isPlaceholder(std::string_view value) {
  if (std::string_view("$<%{[(/").find(value.front()) == none) return false;
  const bool isRandom = SecretWords::randomShare(value) >= 0.6 && std::ranges::any_of(value, isDigit);
  return value.size() < 10 || !isRandom;
}

/// A name or a call in a program: `config.password2`, `getpass()`.
bool isExpression(std::string_view value) {
  if (value.find_first_of("([{") != none) return true;
  const size_t point = value.find('.');
  return point != none && point + 1 < value.size() && isLetter(value[0]) && isLetter(value[point + 1]) &&
         std::ranges::all_of(value, [](char c) { return isLetter(c) || isDigit(c) || c == '_' || c == '.'; });
}

bool isDateOrNumber(std::string_view value) {
  return std::ranges::all_of(value, [](char c) { return isDigit(c) || std::string_view("-:.,/TZ+").find(c) != none; });
}

/// Korean words without a blank that say nothing about passwords.
bool mayBeKorean(std::string_view value, Stands stands) {
  // A few syllables make a word of their own.
  if (Base::characters(value) < (stands == Stands::inText ? 5 : 4)) return false;
  if (stands == Stands::inText && std::ranges::any_of(value, isLetter)) return false;
  return !holdsAny(value,
                   {"입력", "변경", "확인", "설정", "사용", "이상", "이하", "필요", "없음", "있음", "없습", "있습",
                    "자리", "문자", "만료", "초기", "찾기", "잊으", "보기", "표시", "숨기", "오류", "틀렸", "틀린",
                    "일치", "다시", "새로", "현재", "기존", "필수", "선택", "완료", "전송", "안내", "규칙", "관리",
                    "저장", "보호", "세요", "니다", "해요", "예요", "이에", "어요", "아요", "암호", "비밀", "번호"});
}

}  // namespace

bool standsForOne(std::string_view value) { return value.empty() || isPlaceholder(value) || isWordForOne(value); }

bool mayBePassword(std::string_view value, Stands stands) {
  if (value.size() < 4 || value.size() > 128 || standsForOne(value)) return false;
  if (std::ranges::any_of(value, isOther)) return mayBeKorean(value, stands);
  const bool hasLetter = std::ranges::any_of(value, isLetter), hasDigit = std::ranges::any_of(value, isDigit);
  if (!hasLetter && !hasDigit) return false;
  if (stands == Stands::asArgument) return true;
  const bool hasSign = value.find_first_of("!@#$%^&*+=?~") != none;
  return value.size() >= 6 && hasLetter && (hasDigit || hasSign) && !isDateOrNumber(value) && !isExpression(value);
}

bool mayBeKey(std::string_view value, Stands stands) {
  constexpr size_t fewest = 12, most = 512;
  if (value.size() < fewest || value.size() > most || isDateOrNumber(value) || standsForOne(value)) return false;
  if (!std::ranges::all_of(value, [](char c) { return c > ' ' && c < 127; })) return false;
  if (value.size() >= 20 && SecretWords::randomShare(value) >= 0.6 && std::ranges::any_of(value, isLetter)) return true;
  return SecretWords::wordShare(value) < 0.7 && std::ranges::count_if(value, isDigit) >= 2 && value.find('/') == none &&
         (stands == Stands::asArgument || !isExpression(value));
}

}  // namespace PlimCore::PasswordValues
