#include "PlimCore/Outline/TypedLines.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

using Text = std::u32string;
using View = std::u32string_view;

bool isBlank(char32_t sign) { return sign == U' ' || sign == U'\t'; }

/// One sign for each that a reader takes for the same.
Text comparable(std::string_view text) {
  Text signs;
  for (char32_t each : Base::codePoints(Base::nfc(Base::replaced(text, "\r\n", "\n")))) {
    constexpr View doubles = U"\u201C\u201D\u201E\u201F", singles = U"\u2018\u2019\u201A\u201B",
                   unseen = U"\uFEFF\u200B";
    if (unseen.find(each) != View::npos) continue;
    const bool isDouble = doubles.find(each) != View::npos, isSingle = singles.find(each) != View::npos;
    signs += isDouble ? U'"' : isSingle ? U'\'' : each == U'\u00A0' ? U' ' : Base::isNewline(each) ? U'\n' : each;
  }
  return signs;
}

Text withoutEndBlanks(View text) {
  Text left;
  const auto trim = [&] {
    while (!left.empty() && isBlank(left.back())) left.pop_back();
  };
  for (char32_t each : text) {
    if (each == U'\n') trim();
    left += each;
  }
  trim();
  return left;
}

size_t commonStart(View a, View b) { return static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin()); }

size_t commonEnd(View a, View b) {
  return static_cast<size_t>(std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin());
}

/// Whether `after` is `before` with the text at one place of it, or in place of a part.
bool isPutInto(View before, View after, View text) {
  if (after.size() < text.size() || after.size() - text.size() > before.size()) return false;
  const size_t rest = after.size() - text.size(), behind = commonEnd(before, after);
  for (size_t at = rest - std::min(rest, behind); at <= std::min(rest, commonStart(before, after)); at++) {
    if (after.substr(at, text.size()) == text) return text.empty() || before != after;
  }
  return false;
}

std::string lineAround(View text, size_t at) {
  const size_t begin = at == 0 ? 0 : text.rfind(U'\n', at - 1) + 1;  // behind npos comes 0
  return Base::utf8(text.substr(begin, text.find(U'\n', at) - begin));
}

}  // namespace

std::optional<OtherLine> otherLine(std::string_view before, std::string_view after, std::string_view typed) {
  const Text was = comparable(before), now = comparable(after), text = comparable(typed);
  const Text bareWas = withoutEndBlanks(was), bareNow = withoutEndBlanks(now), bareText = withoutEndBlanks(text);
  if (isPutInto(was, now, text) || isPutInto(bareWas, bareNow, bareText)) return std::nullopt;
  // Browsers tell of one more line at the end of a field.
  const View shorter = View(bareNow).substr(0, bareNow.size() - bareNow.ends_with(U'\n'));
  if (isPutInto(bareWas, shorter, bareText)) return std::nullopt;
  // It began where most of it stands, not behind what differs.
  const size_t last = commonStart(was, bareNow);
  size_t begin = last, same = commonStart(View(bareNow).substr(last), bareText);
  for (size_t at = last - std::min(last, bareText.size()); at < last; at++) {
    const size_t its = commonStart(View(bareNow).substr(at), bareText);
    if (its > same) begin = at, same = its;
  }
  const auto lines = static_cast<size_t>(std::count(bareText.begin(), bareText.begin() + std::ptrdiff_t(same), U'\n'));
  return OtherLine{lines + 1, lineAround(bareText, same), lineAround(bareNow, begin + same)};
}

bool holdsLines(std::string_view text, std::string_view typed) {
  return withoutEndBlanks(comparable(text)).find(withoutEndBlanks(comparable(typed))) != Text::npos;
}

}  // namespace PlimCore
