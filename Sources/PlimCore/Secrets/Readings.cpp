#include "PlimCore/Secrets/Readings.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/Runs.h"
#include "PlimCore/Secrets/SecretWords.h"
#include "PlimCore/Secrets/ServiceKeys.h"

namespace PlimCore {

Base::Range Reading::original(Base::Range range) const {
  if (range.size() == 0) return {};
  auto isCopy = [&](const Piece& piece) {
    const size_t next = &piece == &pieces_.back() ? text_.size() : (&piece + 1)->at;
    return next - piece.at == piece.original.size();
  };
  const Piece &first = pieceAt(range.from), &last = pieceAt(range.to - 1);
  return {isCopy(first) ? first.original.from + range.from - first.at : first.original.from,
          isCopy(last) ? last.original.from + range.to - last.at : last.original.to};
}

const Reading::Piece& Reading::pieceAt(size_t at) const {
  return *std::prev(std::ranges::upper_bound(pieces_, at, {}, &Piece::at));
}

void Reading::copy(std::string_view original, Base::Range range) {
  if (range.size() > 0) put(range.of(original), range);
}

void Reading::put(std::string_view meaning, Base::Range range) {
  pieces_.push_back({text_.size(), range});
  text_ += meaning;
  lastEnd_ = range.to;
}

namespace Readings {
namespace {

using namespace Base::ASCII;

constexpr auto none = std::string_view::npos;

/// A line that was broken because it was full has about so many characters at least.
constexpr size_t fullLine = 60;

std::optional<uint32_t> fromHex(std::string_view digits) {
  uint32_t number = 0;
  auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
  if (error != std::errc() || end != digits.data() + digits.size()) return std::nullopt;
  return number;
}

/// \u0041, or two of them for a character beyond the first 65,536.
std::optional<std::pair<std::string, size_t>> escapedPoint(std::string_view text) {
  auto unit = [&](size_t at) { return text.size() >= at + 6 ? fromHex(text.substr(at + 2, 4)) : std::nullopt; };
  const std::optional<uint32_t> first = unit(0);
  if (!first) return std::nullopt;
  if (*first < 0xD800 || *first > 0xDBFF || !text.substr(6).starts_with("\\u")) {
    return std::pair(Base::utf8(static_cast<char32_t>(*first)), 6);
  }
  const uint32_t second = unit(6).value_or(0);
  return std::pair(Base::utf8(static_cast<char32_t>(0x10000 + ((*first - 0xD800) << 10) + (second & 0x3FF))), 12);
}

/// What an escape stands for, with its length; nothing when it is none.
std::optional<std::pair<std::string, size_t>> escape(std::string_view text) {
  if (text.size() < 2) return std::nullopt;
  switch (text[1]) {
    case '"':
    case '\'':
    case '\\':
    case '/':
      return std::pair(std::string(1, text[1]), 2);
    case 'n':
      return std::pair(std::string("\n"), 2);
    case 't':
      return std::pair(std::string("\t"), 2);
    case 'u':
      return escapedPoint(text);
    default:
      return std::nullopt;
  }
}

/// A word that may be a part of a key: letters and figures, and no name, number or setting.
bool isPartOfKey(std::string_view word, double mostWords) {
  while (word.ends_with('=')) word.remove_suffix(1);
  const bool hasDigit = std::ranges::any_of(word, isDigit);
  const bool hasLetter = std::ranges::any_of(word, isLetter);
  return hasDigit && hasLetter && word.find('=') == none && SecretWords::wordShare(word) < mostWords;
}

size_t runEnd(std::string_view text, size_t at) {
  while (at < text.size() && inRun[static_cast<unsigned char>(text[at])]) at++;
  return at;
}

}  // namespace

Reading unescaped(std::string_view text) {
  Reading reading;
  for (size_t at = text.find('\\'); at != none;) {
    const size_t line = at == 0 ? 0 : text.rfind('\n', at) + 1;
    const size_t end = std::min(text.find('\n', at), text.size());
    size_t from = line;
    for (; at < end; at = std::min(text.find('\\', at), end)) {
      auto meaning = escape(text.substr(at, end - at));
      if (!meaning) {
        at++;
        continue;
      }
      reading.copy(text, {from, at});
      reading.put(meaning->first, {at, at + meaning->second});
      from = at += meaning->second;
    }
    if (from > line) {
      reading.copy(text, {from, end});
      reading.endPart();
    }
    at = text.find('\\', end);
  }
  return reading;
}

Reading decoded(std::string_view text) {
  Reading reading;
  for (size_t at = text.find('%'); at != none;) {
    size_t from = at;
    while (from > 0 && !isSpace(text[from - 1]) && at - from < 512) from--;
    const size_t word = from;
    for (; at < text.size() && !isSpace(text[at]); at++) {
      std::optional<uint32_t> byte =
          text[at] == '%' && at + 3 <= text.size() ? fromHex(text.substr(at + 1, 2)) : std::nullopt;
      if (!byte) continue;
      reading.copy(text, {from, at});
      reading.put(std::string(1, static_cast<char>(*byte)), {at, at + 3});
      from = at + 3;
      at += 2;
    }
    if (from > word) {
      reading.copy(text, {from, at});
      reading.endPart();
    }
    at = text.find('%', at);
  }
  return reading;
}

Reading unpacked(std::string_view text) {
  constexpr size_t shortest = 12;
  Reading reading;
  eachRun(text, shortest, [&](Base::Range run) {
    size_t end = run.to;
    while (end > run.from && text[end - 1] == '=') end--;
    if (const size_t set = text.substr(0, end).rfind('='); set != none && set >= run.from) run.from = set + 1;
    const std::optional<std::string> inside = Base::fromBase64(run.of(text));
    const auto isText = [](char c) { return static_cast<unsigned char>(c) >= ' ' || isSpace(c); };
    if (!inside || !std::ranges::all_of(*inside, isText) || !Base::isValidUTF8(*inside)) return;
    reading.put(*inside, run);
    reading.endPart();
  });
  return reading;
}

size_t lineEnd(std::string_view text, size_t lineBreak) {
  size_t to = lineBreak;
  while (to > 0 && text[to - 1] == '\r') to--;
  return to > 0 && (text[to - 1] == '=' || text[to - 1] == '\\') ? to - 1 : to;
}

size_t lineBegin(std::string_view text, size_t at) {
  while (at < text.size() && (isBlank(text[at]) || text[at] == '>' || text[at] == '|')) at++;
  return at;
}

Reading joined(std::string_view text, Join join) {
  Reading reading;
  size_t line = 0, taken = 0;  // what of the text is in the reading
  for (size_t at = text.find('\n'); at != none; line = at + 1, at = text.find('\n', line)) {
    if (at - line < fullLine) continue;
    const size_t end = lineEnd(text, at), next = lineBegin(text, at + 1);
    size_t from = end, to = next;
    while (from > line && inRun[static_cast<unsigned char>(text[from - 1])] && text[from - 1] != '=') from--;
    const std::string_view last = text.substr(from, end - from);
    if (end == 0 || isSpace(text[end - 1]) || next == text.size() || isSpace(text[next])) continue;
    if (join == Join::keys && !(isPartOfKey(last, 0.7) || ServiceKeys::begins(last))) continue;
    if (join == Join::keys && !isPartOfKey(text.substr(next, runEnd(text, next) - next), 0.4)) continue;
    while (from > line && !isSpace(text[from - 1])) from--;
    while (to < text.size() && !isSpace(text[to])) to++;
    if (taken <= from) {
      if (taken > 0) reading.endPart();
      reading.copy(text, {from, end});
    }
    reading.copy(text, {next, to == text.size() || text[to] != '\n' ? to : std::max(next, lineEnd(text, to))});
    taken = to;
  }
  return reading;
}

}  // namespace Readings
}  // namespace PlimCore
