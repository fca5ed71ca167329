#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Text is UTF-8. A character is what a person sees as one (a grapheme cluster); nothing here depends on the locale.
/// Malformed bytes never fail: each reads as U+FFFD.
namespace Base {

// Characters.

size_t characters(std::string_view text);
/// The first or last `count` characters; the whole text when it has no more.
std::string_view first(std::string_view text, size_t count);
std::string_view last(std::string_view text, size_t count);
/// Where each character begins, in bytes, with the length of the text behind the last.
std::vector<size_t> characterStarts(std::string_view text);
/// The text when it has at most `count` characters, else its first `count - 1` and "…".
std::string shortened(std::string_view text, size_t count);

// Code points.

std::u32string codePoints(std::string_view text);
std::string utf8(std::u32string_view text);
std::string utf8(char32_t point);
/// Reads the code point at `at` and moves `at` behind it.
char32_t nextCodePoint(std::string_view text, size_t& at);
/// The length in UTF-16 units, in which desktop interfaces count.
size_t utf16Length(std::string_view text);

bool isValidUTF8(std::string_view bytes);
/// The bytes as text, malformed ones as U+FFFD.
std::string repaired(std::string_view bytes);

// Comparing.

std::string nfc(std::string_view text);
std::string nfd(std::string_view text);
/// Canonically equal: a precomposed syllable and its decomposed form are the same text.
bool same(std::string_view a, std::string_view b);
std::string lower(std::string_view text);
std::string upper(std::string_view text);
/// For comparing without regard to case.
std::string folded(std::string_view text);
bool sameIgnoringCase(std::string_view a, std::string_view b);
/// Whether `text` holds `query`, without regard to case.
bool containsIgnoringCase(std::string_view text, std::string_view query);
/// Whether `text` holds `query`, without regard to case and accents.
bool containsLoosely(std::string_view text, std::string_view query);
/// Ordering for lists a person reads: case folded, runs of digits by their value.
bool byName(std::string_view a, std::string_view b);

// Classes of code points.

bool isWhiteSpace(char32_t point);  ///< Unicode White_Space, line breaks included
bool isNewline(char32_t point);     ///< U+000A to U+000D, U+0085, U+2028, U+2029
bool isControl(char32_t point);     ///< general category Cc
bool isLetter(char32_t point);
bool isAlphanumeric(char32_t point);  ///< letters, marks and numbers of any script
bool isDigit(char32_t point);         ///< a decimal digit of any script
bool isNumber(char32_t point);        ///< whatever has a value as a number: "7", "½", "三"

// Cutting.

/// Without the white space at both ends: spaces of every kind and tabs alone, or line breaks too.
std::string_view trimmedBlanks(std::string_view text);
std::string_view trimmed(std::string_view text);
/// The pieces between the separators; empty ones are dropped unless `keepEmpty`.
std::vector<std::string_view> split(std::string_view text, char separator, bool keepEmpty = false);
/// The pieces between line breaks of any kind (CR LF is one), empty ones included.
std::vector<std::string_view> lines(std::string_view text);
/// The pieces between white space of any kind, without empty ones.
std::vector<std::string_view> words(std::string_view text);
std::string joined(const std::vector<std::string>& parts, std::string_view separator);
std::string joined(const std::vector<std::string_view>& parts, std::string_view separator);
std::string replaced(std::string_view text, std::string_view what, std::string_view with);

// Numbers.

/// A whole decimal number with an optional sign, and nothing else; nothing when it does not fit.
std::optional<int64_t> wholeNumber(std::string_view text);
/// A decimal number as JSON or C writes it, and nothing else.
std::optional<double> decimalNumber(std::string_view text);
/// The shortest text that reads back as the same number; whole numbers have no point.
std::string text(double number);
/// Half away from zero.
int64_t rounded(double number);

}  // namespace Base
