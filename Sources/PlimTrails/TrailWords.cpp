#include "PlimTrails/TrailWords.h"

#include <algorithm>
#include <vector>

#include "Base/Text/Text.h"
#include "Base/Text/WordBounds.h"

namespace PlimTrails {
namespace {

/// What stands between letters in a file's name, an address or a double name makes one word of them.
bool isJoined(std::string_view text, size_t at) {
  constexpr std::string_view joins = ".-_@";
  if (Base::isInWord(text, at)) return true;
  auto isJoin = [&](size_t sign) {
    return sign > 0 && sign + 1 < text.size() && joins.find(text[sign]) != joins.npos &&
           Base::isAlphanumeric(Base::before(text, sign)) && Base::isAlphanumeric(Base::after(text, sign + 1));
  };
  return isJoin(at) || (at > 0 && isJoin(at - 1));
}

/// Whether the word ends there but for a Korean ending, as in "민수를".
bool isEndingAlone(std::string_view text, size_t at) {
  constexpr std::string_view endings[] = {"은", "는", "이",   "가",   "을",   "를",   "의",   "에",
                                          "께", "와", "과",   "도",   "님",   "씨",   "로",   "으로",
                                          "만", "랑", "이랑", "에게", "한테", "님의", "님을", "에서"};
  size_t end = at;
  while (Base::isAlphanumeric(Base::after(text, end))) Base::nextCodePoint(text, end);
  return std::ranges::find(endings, text.substr(at, end - at)) != std::end(endings);
}

bool standsAt(std::string_view text, size_t at, std::string_view phrase) {
  if (phrase.empty() || !text.substr(at).starts_with(phrase) || isJoined(text, at)) return false;
  const size_t end = at + phrase.size();
  return !isJoined(text, end) || isEndingAlone(text, end);
}

/// Whether breaks or the text's ends are around that part of it.
bool isAlone(std::string_view text, size_t at, size_t size) {
  constexpr std::string_view breaks = "\t\r\n";
  auto isBreak = [&](size_t sign) { return breaks.find(text[sign]) != breaks.npos; };
  return (at == 0 || isBreak(at - 1)) && (at + size == text.size() || isBreak(at + size));
}

}  // namespace

bool TrailWords::holds(std::string_view text, std::string_view phrase) {
  for (size_t at = text.find(phrase); at != text.npos; at = text.find(phrase, at + 1)) {
    if (standsAt(text, at, phrase)) return true;
  }
  return false;
}

bool TrailWords::isCount(std::string_view text) {
  constexpr size_t naming = 3;  // digits
  return text.size() < naming && Base::wholeNumber(text);
}

std::string TrailWords::marked(std::string_view text, const TrailParameters& params) {
  std::vector<const TrailParameters::value_type*> longest;
  for (const auto& each : params) longest.push_back(&each);
  std::ranges::stable_sort(longest, std::ranges::greater(), [](const auto* each) { return each->second.size(); });

  std::string made;
  for (size_t at = 0; at < text.size();) {
    const size_t end = text.substr(at).starts_with("{{") ? text.find("}}", at) : text.npos;
    if (end != text.npos) {  // a mark or a reference already
      made += text.substr(at, end + 2 - at);
      at = end + 2;
      continue;
    }
    auto found = std::ranges::find_if(longest, [&](const auto* each) {
      return standsAt(text, at, each->second) && (!isCount(each->second) || isAlone(text, at, each->second.size()));
    });
    if (found == longest.end()) {
      made += text[at++];
    } else {
      made += TrailParams::mark((*found)->first);
      at += (*found)->second.size();
    }
  }
  return made;
}

}  // namespace PlimTrails
