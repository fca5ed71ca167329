#include "Base/Text/Text.h"

#include <simdjson.h>
#include <unicode/brkiter.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utext.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <memory>
#include <stdexcept>

namespace Base {
namespace {

icu::UnicodeString utf16(std::string_view text) {
  return icu::UnicodeString::fromUTF8(icu::StringPiece(text.data(), static_cast<int32_t>(text.size())));
}

std::string utf8(const icu::UnicodeString& text) {
  std::string out;
  text.toUTF8String(out);
  return out;
}

/// ASCII without a carriage return: every byte is a character, and every form and fold is trivial.
bool isPlain(std::string_view text) {
  return std::ranges::all_of(text, [](unsigned char c) { return c < 0x80 && c != '\r'; });
}

void check(UErrorCode status) {
  if (U_FAILURE(status)) throw std::runtime_error(std::string("The text library failed: ") + u_errorName(status));
}

/// Walks the character borders of one text. Making an iterator is slow, so each thread keeps one.
class Borders {
 public:
  explicit Borders(std::string_view text) {
    UErrorCode status = U_ZERO_ERROR;
    thread_local std::unique_ptr<icu::BreakIterator> kept(
        icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
    check(status);
    iterator_ = kept.get();
    text_ = utext_openUTF8(nullptr, text.data(), static_cast<int64_t>(text.size()), &status);
    iterator_->setText(text_, status);
    check(status);
  }
  ~Borders() { utext_close(text_); }
  Borders(const Borders&) = delete;
  Borders& operator=(const Borders&) = delete;

  icu::BreakIterator& operator*() { return *iterator_; }

 private:
  icu::BreakIterator* iterator_;
  UText* text_;
};

const icu::Normalizer2& normalizer(bool composed) {
  UErrorCode status = U_ZERO_ERROR;
  const icu::Normalizer2* found =
      composed ? icu::Normalizer2::getNFCInstance(status) : icu::Normalizer2::getNFDInstance(status);
  check(status);
  return *found;
}

icu::UnicodeString normalized(const icu::UnicodeString& text, bool composed) {
  UErrorCode status = U_ZERO_ERROR;
  icu::UnicodeString out = normalizer(composed).normalize(text, status);
  check(status);
  return out;
}

/// Decomposed, without accents, folded and composed again: without the last step a search for one Korean syllable finds
/// others that begin like it.
icu::UnicodeString loose(std::string_view text) {
  icu::UnicodeString apart = normalized(utf16(text), false), out;
  for (int32_t i = 0; i < apart.length(); i = apart.moveIndex32(i, 1)) {
    UChar32 point = apart.char32At(i);
    if (u_charType(point) != U_NON_SPACING_MARK) out.append(point);
  }
  return normalized(out.foldCase(), true);
}

template <class IsEdge>
std::string_view trimmedBy(std::string_view text, IsEdge isEdge) {
  size_t from = 0;
  while (from < text.size()) {
    size_t next = from;
    if (!isEdge(nextCodePoint(text, next))) break;
    from = next;
  }
  size_t to = text.size();
  while (to > from) {
    size_t start = to - 1;
    while (start > from && (static_cast<unsigned char>(text[start]) & 0xC0) == 0x80) start--;
    size_t at = start;
    if (!isEdge(nextCodePoint(text, at))) break;
    to = start;
  }
  return text.substr(from, to - from);
}

}  // namespace

size_t characters(std::string_view text) {
  if (isPlain(text)) return text.size();
  Borders borders(text);
  size_t count = 0;
  while ((*borders).next() != icu::BreakIterator::DONE) count++;
  return count;
}

std::string_view first(std::string_view text, size_t count) {
  if (count >= text.size()) return text;
  if (isPlain(text.substr(0, count + 1))) return text.substr(0, count);
  Borders borders(text);
  int32_t end = 0;
  for (size_t i = 0; i < count; i++) {
    end = (*borders).next();
    if (end == icu::BreakIterator::DONE) return text;
  }
  return text.substr(0, static_cast<size_t>(end));
}

std::string_view last(std::string_view text, size_t count) {
  if (count >= text.size()) return text;
  if (isPlain(text)) return text.substr(text.size() - count);
  Borders borders(text);
  int32_t start = (*borders).last();
  for (size_t i = 0; i < count; i++) {
    start = (*borders).previous();
    if (start == icu::BreakIterator::DONE) return text;
  }
  return text.substr(static_cast<size_t>(start));
}

std::vector<size_t> characterStarts(std::string_view text) {
  std::vector<size_t> starts{0};
  if (text.empty()) return starts;
  Borders borders(text);
  for (int32_t at = (*borders).next(); at != icu::BreakIterator::DONE; at = (*borders).next()) {
    starts.push_back(static_cast<size_t>(at));
  }
  return starts;
}

std::string shortened(std::string_view text, size_t count) {
  if (first(text, count).size() == text.size()) return std::string(text);
  return std::string(first(text, count - 1)) + "…";
}

char32_t nextCodePoint(std::string_view text, size_t& at) {
  UChar32 point;
  U8_NEXT_OR_FFFD(text.data(), at, text.size(), point);
  return static_cast<char32_t>(point);
}

std::u32string codePoints(std::string_view text) {
  std::u32string out;
  out.reserve(text.size());
  for (size_t at = 0; at < text.size();) out.push_back(nextCodePoint(text, at));
  return out;
}

std::string utf8(char32_t point) {
  char bytes[U8_MAX_LENGTH];
  int32_t length = 0;
  if (point > 0x10FFFF || (point >= 0xD800 && point <= 0xDFFF)) point = 0xFFFD;
  U8_APPEND_UNSAFE(bytes, length, point);
  return std::string(bytes, static_cast<size_t>(length));
}

std::string utf8(std::u32string_view text) {
  std::string out;
  out.reserve(text.size());
  for (char32_t point : text) out += utf8(point);
  return out;
}

size_t utf16Length(std::string_view text) {
  size_t length = 0;
  for (size_t at = 0; at < text.size();) length += nextCodePoint(text, at) > 0xFFFF ? 2 : 1;
  return length;
}

bool isValidUTF8(std::string_view bytes) { return simdjson::validate_utf8(bytes.data(), bytes.size()); }

std::string repaired(std::string_view bytes) {
  return isValidUTF8(bytes) ? std::string(bytes) : utf8(codePoints(bytes));
}

std::string nfc(std::string_view text) {
  return isPlain(text) ? std::string(text) : utf8(normalized(utf16(text), true));
}

std::string nfd(std::string_view text) {
  return isPlain(text) ? std::string(text) : utf8(normalized(utf16(text), false));
}

bool same(std::string_view a, std::string_view b) {
  if (a == b) return true;
  if (isPlain(a) && isPlain(b)) return false;
  return normalized(utf16(a), false) == normalized(utf16(b), false);
}

std::string lower(std::string_view text) {
  if (!isPlain(text)) return utf8(utf16(text).toLower(icu::Locale::getRoot()));
  std::string result(text);
  for (char& each : result) each = static_cast<char>(each >= 'A' && each <= 'Z' ? each + ('a' - 'A') : each);
  return result;
}

std::string upper(std::string_view text) { return utf8(utf16(text).toUpper(icu::Locale::getRoot())); }

std::string folded(std::string_view text) { return isPlain(text) ? lower(text) : utf8(utf16(text).foldCase()); }

bool sameIgnoringCase(std::string_view a, std::string_view b) {
  return normalized(utf16(a).foldCase(), false) == normalized(utf16(b).foldCase(), false);
}

bool containsIgnoringCase(std::string_view text, std::string_view query) {
  if (!isPlain(text) || !isPlain(query)) {
    return normalized(utf16(text).foldCase(), true).indexOf(normalized(utf16(query).foldCase(), true)) >= 0;
  }
  auto low = [](char letter) { return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + 32) : letter; };
  return query.empty() || !std::ranges::search(text, query, {}, low, low).empty();
}

bool containsLoosely(std::string_view text, std::string_view query) {
  if (isPlain(text) && isPlain(query)) return containsIgnoringCase(text, query);
  return loose(text).indexOf(loose(query)) >= 0;
}

bool byName(std::string_view a, std::string_view b) {
  std::u32string left = codePoints(folded(a)), right = codePoints(folded(b));
  auto digitsFrom = [](const std::u32string& text, size_t& at) {
    while (at < text.size() && text[at] == U'0') at++;
    size_t start = at;
    while (at < text.size() && text[at] >= U'0' && text[at] <= U'9') at++;
    return std::u32string_view(text).substr(start, at - start);
  };
  auto isASCIIDigit = [](char32_t c) { return c >= U'0' && c <= U'9'; };
  size_t i = 0, j = 0;
  while (i < left.size() && j < right.size()) {
    if (isASCIIDigit(left[i]) && isASCIIDigit(right[j])) {
      std::u32string_view x = digitsFrom(left, i), y = digitsFrom(right, j);
      if (x.size() != y.size()) return x.size() < y.size();
      if (x != y) return x < y;
    } else if (left[i] != right[j]) {
      return left[i] < right[j];
    } else {
      i++, j++;
    }
  }
  return left.size() - i < right.size() - j;
}

bool isWhiteSpace(char32_t point) { return u_isUWhiteSpace(static_cast<UChar32>(point)); }

bool isNewline(char32_t point) {
  return (point >= 0x0A && point <= 0x0D) || point == 0x85 || point == 0x2028 || point == 0x2029;
}

bool isControl(char32_t point) { return point < 0x20 || (point >= 0x7F && point <= 0x9F); }

bool isLetter(char32_t point) { return u_isalpha(static_cast<UChar32>(point)); }

bool isAlphanumeric(char32_t point) {
  return (U_MASK(u_charType(static_cast<UChar32>(point))) & (U_GC_L_MASK | U_GC_M_MASK | U_GC_N_MASK)) != 0;
}

bool isDigit(char32_t point) { return u_isdigit(static_cast<UChar32>(point)); }
bool isNumber(char32_t point) { return u_getNumericValue(static_cast<UChar32>(point)) != U_NO_NUMERIC_VALUE; }

std::string_view trimmedBlanks(std::string_view text) {
  return trimmedBy(text, [](char32_t point) { return isWhiteSpace(point) && !isNewline(point); });
}

std::string_view trimmed(std::string_view text) { return trimmedBy(text, isWhiteSpace); }

std::vector<std::string_view> split(std::string_view text, char separator, bool keepEmpty) {
  std::vector<std::string_view> pieces;
  for (size_t from = 0; from <= text.size();) {
    size_t to = std::min(text.find(separator, from), text.size());
    if (to > from || keepEmpty) pieces.push_back(text.substr(from, to - from));
    from = to + 1;
  }
  return pieces;
}

std::vector<std::string_view> lines(std::string_view text) {
  std::vector<std::string_view> pieces;
  size_t from = 0;
  for (size_t at = 0; at < text.size();) {
    size_t start = at;
    char32_t point = nextCodePoint(text, at);
    if (!isNewline(point)) continue;
    pieces.push_back(text.substr(from, start - from));
    if (point == U'\r' && at < text.size() && text[at] == '\n') at++;
    from = at;
  }
  pieces.push_back(text.substr(from));
  return pieces;
}

std::vector<std::string_view> words(std::string_view text) {
  std::vector<std::string_view> pieces;
  size_t from = 0;
  for (size_t at = 0; at < text.size();) {
    size_t start = at;
    if (!isWhiteSpace(nextCodePoint(text, at))) continue;
    if (start > from) pieces.push_back(text.substr(from, start - from));
    from = at;
  }
  if (from < text.size()) pieces.push_back(text.substr(from));
  return pieces;
}

namespace {
template <class Parts>
std::string join(const Parts& parts, std::string_view separator) {
  std::string out;
  bool isFirst = true;
  for (const auto& part : parts) {
    if (!isFirst) out += separator;
    out += part;
    isFirst = false;
  }
  return out;
}
}  // namespace

std::string joined(const std::vector<std::string>& parts, std::string_view separator) { return join(parts, separator); }

std::string joined(const std::vector<std::string_view>& parts, std::string_view separator) {
  return join(parts, separator);
}

std::string replaced(std::string_view text, std::string_view what, std::string_view with) {
  std::string out;
  size_t from = 0;
  for (size_t at = what.empty() ? std::string_view::npos : text.find(what); at != std::string_view::npos;
       at = text.find(what, from)) {
    out += text.substr(from, at - from);
    out += with;
    from = at + what.size();
  }
  return out += text.substr(from);
}

std::optional<int64_t> wholeNumber(std::string_view text) {
  if (text.starts_with('+')) {
    text.remove_prefix(1);
    if (text.starts_with('-')) return std::nullopt;
  }
  int64_t number = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (text.empty() || error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

std::optional<double> decimalNumber(std::string_view text) {
  double number = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (text.empty() || error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) {
    return std::nullopt;
  }
  return number;
}

std::string text(double number) {
  char digits[32];
  if (number == 0) number = 0;  // no "-0"
  auto end = std::abs(number) < 1e15 && number == std::trunc(number)
                 ? std::to_chars(digits, digits + sizeof digits, static_cast<int64_t>(number)).ptr
                 : std::to_chars(digits, digits + sizeof digits, number).ptr;
  return std::string(digits, end);
}

int64_t rounded(double number) { return std::llround(number); }

}  // namespace Base
