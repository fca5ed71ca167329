#include "PlimCore/Secrets/KnownTexts.h"

#include <algorithm>
#include <cstring>

#include "Base/Text/ASCII.h"
#include "Base/Text/Hash.h"
#include "Base/Text/Text.h"
#include "Base/Text/WordBounds.h"
#include "PlimCore/Secrets/Readings.h"
#include "PlimCore/Secrets/Runs.h"

namespace PlimCore {

using namespace std::string_view_literals;

namespace {

using Base::after;
using Base::before;
using Base::isInWord;
using Base::startBefore;

/// Below it a text may well be a part of something else by chance, so it has to stand alone.
constexpr size_t surelyMeant = 8;

/// Longer ones have line breaks of their own.
constexpr size_t longestBroken = 256;

/// Whether a text is too special to stand inside of a longer word by chance: long, and neither a number nor a word, or
/// several with signs between them.
bool isSpecial(std::string_view text) {
  constexpr size_t shortest = 12;
  const std::u32string points = Base::codePoints(text);
  const auto isInWords = [](char32_t each) { return Base::isLetter(each) || U"-_.' "sv.find(each) != U""sv.npos; };
  return points.size() >= shortest && std::ranges::any_of(points, Base::isLetter) &&
         !std::ranges::all_of(points, isInWords);
}

size_t middle(size_t count) { return (count - KnownTexts::shortest) / 2; }

uint64_t hashOf(std::string_view text, uint64_t salt) { return Base::hash(text, Base::hash("") ^ salt); }

/// Letters and digits that a reader of pictures takes for each other become one of them.
char looksLike(char c) {
  switch (c = Base::ASCII::lower(c)) {
    case 'o':
      return '0';
    case '1':
    case 'i':
    case '|':
    case '!':
      return 'l';
    case '5':
    case '$':
      return 's';
    case '8':
      return 'b';
    case '2':
      return 'z';
    default:
      return c;
  }
}

std::string looksOf(std::string_view text) {
  std::string looks(text);
  std::ranges::transform(looks, looks.begin(), looksLike);
  return looks;
}

bool isQuote(char32_t c) { return c == U'"' || c == U'\'' || c == U'`'; }

/// May enclose a value in a text.
bool isWrap(char32_t c) {
  if (c >= 0x80) return !Base::isAlphanumeric(c) && !Base::isWhiteSpace(c);
  return c != 0 && std::string_view("\"'`,.;:()[]{}<>").find(static_cast<char>(c)) != std::string_view::npos;
}

bool standsAlone(std::string_view text, size_t from, size_t to) {
  if (isQuote(before(text, from)) && before(text, from) == after(text, to)) return true;
  const bool isNumber =
      std::all_of(text.begin() + static_cast<std::ptrdiff_t>(from), text.begin() + static_cast<std::ptrdiff_t>(to),
                  [](char c) { return c >= '0' && c <= '9'; });
  auto isEnd = [&](char32_t c) { return c == 0 || Base::isWhiteSpace(c) || (c >= 0x80 && !isNumber); };
  char32_t left = before(text, from);
  bool isLabelled = left == U'=' || (left == U':' && from >= 2 && Base::isLetter(before(text, from - 1)));
  while (isWrap(before(text, from))) from = startBefore(text, from);
  while (isWrap(after(text, to))) Base::nextCodePoint(text, to);
  return (isLabelled || isEnd(before(text, from))) && (isEnd(after(text, to)) || after(text, to) == U'&');
}

}  // namespace

KnownTexts::Entry KnownTexts::entry(std::string_view text, uint64_t salt) {
  if (text.size() < shortest) return {};
  const Beginnings beginnings(static_cast<uint32_t>(salt));
  const bool anywhere = isSpecial(text);
  auto formOf = [&](std::string_view form) {
    return Form{beginnings.markAt(form.data()), beginnings.markAt(form.data() + middle(form.size())),
                static_cast<uint32_t>(form.size()), hashOf(form, salt), anywhere};
  };
  return {formOf(text), formOf(looksOf(text))};
}

std::vector<std::string> KnownTexts::parts(const std::string& value) {
  constexpr size_t ownLine = 32;
  std::vector<std::string> parts = {value};
  const std::vector<std::string_view> lines = Base::lines(value);
  if (lines.size() == 1) return parts;
  parts.emplace_back(Base::trimmed(value));
  for (std::string_view line : lines) {
    const std::vector<std::string_view> words = Base::words(line);
    if (words.size() == 1 && words.front().size() >= ownLine) parts.emplace_back(words.front());
  }
  return parts;
}

KnownTexts::Entry KnownTexts::piece(std::string_view text, uint64_t salt, bool isPart) {
  Entry entry = KnownTexts::entry(text, salt);
  for (Form* each : {&entry.exact, &entry.looks}) {
    each->anywhere = true;
    each->isPart = isPart;
  }
  return entry;
}

KnownTexts::KnownTexts(const std::vector<Entry>& entries, uint64_t salt, const std::vector<LooseTexts::Form>& loose)
    : salt_(salt), exact_{Beginnings(static_cast<uint32_t>(salt)), {}}, looks_(exact_), loose_(salt) {
  loose_.add(loose);
  auto add = [](Table& table, const Form& form) {
    table.beginnings.addMark(form.mark);
    table.forms.push_back(form);
  };
  for (const Entry& each : entries) {
    if (each.exact.count == 0) continue;
    longest_ = std::max(longest_, std::min<size_t>(each.exact.count, longestBroken));
    add(exact_, each.exact);
    add(looks_, each.looks);
  }
  std::ranges::sort(exact_.forms);
  std::ranges::sort(looks_.forms);
}

bool KnownTexts::holds(std::string_view text) const {
  return !isEmpty() && text.size() >= shortest && std::ranges::binary_search(exact_.forms, entry(text, salt_).exact);
}

KnownTexts::Match KnownTexts::matching(const Table& table, std::string_view text, std::string_view form,
                                       size_t at) const {
  const uint16_t mark = table.beginnings.markAt(form.data() + at);
  const bool beginsInWord = isInWord(text, at);
  Match longest;
  for (auto known = std::ranges::lower_bound(table.forms, mark, {}, &Form::mark);
       known != table.forms.end() && known->mark == mark; ++known) {
    const size_t to = at + known->count;
    if (to > text.size() || known->count <= longest.length) continue;
    if (!known->anywhere && (beginsInWord || isInWord(text, to))) continue;
    if (table.beginnings.markAt(form.data() + at + middle(known->count)) != known->middle) continue;
    if (hashOf(form.substr(at, known->count), salt_) != known->hash) continue;
    if (known->anywhere || known->count >= surelyMeant || standsAlone(text, at, to)) {
      longest = {known->count, known->isPart};
    }
  }
  return longest;
}

Base::Range KnownTexts::rangeOf(std::string_view text, size_t at, const Match& match) {
  Base::Range range{at, at + match.length};
  if (!match.isPart) return range;
  while (range.from > 0 && isInRun(text[range.from - 1])) range.from--;
  while (range.to < text.size() && isInRun(text[range.to])) range.to++;
  return range;
}

std::vector<KnownTexts::Found> KnownTexts::find(std::string_view text) const {
  std::vector<Found> found;
  if (isEmpty()) return found;
  for (size_t at = exact_.beginnings.next(text, 0); at < text.size(); at = exact_.beginnings.next(text, at)) {
    if (const Match match = matching(exact_, text, text, at); match.length > 0) {
      found.push_back({rangeOf(text, at, match), {}});
      at = found.back().range.to;
      continue;
    }
    if (auto one = broken(text, at, exact_.beginnings.markAt(text.data() + at))) found.push_back(std::move(*one));
    at++;
  }
  findAtLineEnds(text, found);
  return found;
}

std::vector<KnownTexts::Found> KnownTexts::findRead(std::string_view line) const {
  std::vector<Found> found;
  if (isEmpty()) return found;
  const std::string looks = looksOf(line);
  for (size_t at = looks_.beginnings.next(looks, 0); at < looks.size(); at = looks_.beginnings.next(looks, at)) {
    const Match match = matching(looks_, line, looks, at);
    if (match.length > 0) found.push_back({rangeOf(line, at, match), {}});
    at = match.length > 0 ? found.back().range.to : at + 1;
  }
  return found;
}

std::optional<KnownTexts::Found> KnownTexts::broken(std::string_view text, size_t at, uint16_t mark) const {
  auto known = std::ranges::lower_bound(exact_.forms, mark, {}, &Form::mark);
  while (known != exact_.forms.end() && known->mark == mark && known->count > longestBroken) ++known;
  if (known == exact_.forms.end() || known->mark != mark) return std::nullopt;
  const size_t lineBreak = std::min(text.substr(at, longest_).find_first_of(" \t\n"), longest_);
  if (at + lineBreak >= text.size() || text[at + lineBreak] != '\n' || isInWord(text, at)) return std::nullopt;
  // The words that follow each other over line breaks, as far as the longest known text goes.
  std::string whole;
  std::vector<size_t> places;
  size_t length = 0;
  for (size_t from = at, to = at + lineBreak; from < to && whole.size() <= longest_;) {
    for (const size_t end = Readings::lineEnd(text, to); from < end; from++)
      whole += text[from], places.push_back(from);
    // It may end with any of the lines, and the next one be another word.
    if (whole.size() >= shortest) length = std::max(length, matching(exact_, whole, whole, 0).length);
    if (to == text.size() || text[to] != '\n') break;
    from = Readings::lineBegin(text, to + 1);
    to = std::min(text.find_first_of(" \t\n", from), text.size());
  }
  // Two short words would make a third by chance.
  if (length < surelyMeant + 2 || places[length - 1] < at + lineBreak) return std::nullopt;
  return Found{{at, places[length - 1] + 1}, whole.substr(0, length)};
}

void KnownTexts::findAtLineEnds(std::string_view text, std::vector<Found>& into) const {
  for (size_t at = text.find('\n'); at != std::string_view::npos; at = text.find('\n', at + 1)) {
    const size_t end = Readings::lineEnd(text, at);
    if (end < shortest || Base::ASCII::isSpace(text[end - 1])) continue;
    const size_t next = Readings::lineBegin(text, at + 1);
    if (next + shortest > text.size() || text[next] == '\n') continue;
    char around[2 * shortest];
    std::copy_n(text.data() + end - shortest + 1, shortest - 1, around + 1);
    std::copy_n(text.data() + next, shortest, around + shortest);
    for (size_t tail = 1; tail < shortest && !Base::ASCII::isSpace(around[shortest - tail]); tail++) {
      const uint16_t mark = exact_.beginnings.markAt(around + shortest - tail);
      if (!exact_.beginnings.has(mark)) continue;
      if (auto one = broken(text, end - tail, mark)) into.push_back(std::move(*one));
    }
  }
}

}  // namespace PlimCore
