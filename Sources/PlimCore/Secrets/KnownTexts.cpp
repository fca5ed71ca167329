#include "PlimCore/Secrets/KnownTexts.h"

#include <algorithm>
#include <cstring>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/Readings.h"

namespace PlimCore {
namespace {

/// Below it a text may well be a part of something else by chance, so it has to stand alone.
constexpr size_t surelyMeant = 8;

/// FNV-1a of 64 bits, begun with the salt.
uint64_t hashOf(std::string_view text, uint64_t salt) {
  uint64_t hash = 0xcbf29ce484222325 ^ salt;
  for (unsigned char c : text) hash = (hash ^ c) * 0x100000001b3;
  return hash;
}

/// Letters and digits that a reader of pictures takes for each other become one of them.
char looksLike(char c) {
  if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
  switch (c) {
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

bool isSpace(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

// What stands beside a text.

constexpr char32_t nothing = 0;

char32_t before(std::string_view text, size_t at) {
  if (at == 0) return nothing;
  size_t start = at - 1;
  while (start > 0 && (static_cast<unsigned char>(text[start]) & 0xC0) == 0x80) start--;
  return Base::nextCodePoint(text, start);
}

char32_t after(std::string_view text, size_t at) { return at == text.size() ? nothing : Base::nextCodePoint(text, at); }

bool isPlainLetter(char32_t c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

/// The two characters around a place belong to one word: two letters or digits of the Latin alphabet, or two of others.
/// A Korean ending does not make a longer word of a password.
bool isInWord(std::string_view text, size_t at) {
  if (at == 0 || at == text.size()) return false;
  if (static_cast<unsigned char>(text[at - 1]) < 0x80 || static_cast<unsigned char>(text[at]) < 0x80) {
    return isPlainLetter(static_cast<unsigned char>(text[at - 1])) &&
           isPlainLetter(static_cast<unsigned char>(text[at]));
  }
  return Base::isAlphanumeric(before(text, at)) && Base::isAlphanumeric(after(text, at));
}

bool isQuote(char32_t c) { return c == U'"' || c == U'\'' || c == U'`'; }

/// May enclose a value in a text.
bool isWrap(char32_t c) {
  if (c >= 0x80) return !Base::isAlphanumeric(c) && !Base::isWhiteSpace(c);
  return c != nothing && std::string_view("\"'`,.;:()[]{}<>").find(static_cast<char>(c)) != std::string_view::npos;
}

bool standsAlone(std::string_view text, size_t from, size_t to) {
  if (isQuote(before(text, from)) && before(text, from) == after(text, to)) return true;
  const bool isNumber =
      std::all_of(text.begin() + static_cast<std::ptrdiff_t>(from), text.begin() + static_cast<std::ptrdiff_t>(to),
                  [](char c) { return c >= '0' && c <= '9'; });
  auto isEnd = [&](char32_t c) { return c == nothing || Base::isWhiteSpace(c) || (c >= 0x80 && !isNumber); };
  char32_t left = before(text, from);
  bool isLabelled = left == U'=' || (left == U':' && from >= 2 && Base::isLetter(before(text, from - 1)));
  while (isWrap(before(text, from))) from -= before(text, from) < 0x80 ? 1 : Base::utf8(before(text, from)).size();
  while (isWrap(after(text, to))) Base::nextCodePoint(text, to);
  return (isLabelled || isEnd(before(text, from))) && (isEnd(after(text, to)) || after(text, to) == U'&');
}

}  // namespace

KnownTexts::Entry KnownTexts::entry(std::string_view text, uint64_t salt) {
  if (text.size() < shortest) return {};
  const std::string looks = looksOf(text);
  const Beginnings beginnings(static_cast<uint32_t>(salt));
  return {hashOf(text, salt), hashOf(looks, salt), static_cast<uint32_t>(text.size()), beginnings.markAt(text.data()),
          beginnings.markAt(looks.data())};
}

KnownTexts::KnownTexts(const std::vector<Entry>& entries, uint64_t salt)
    : salt_(salt), exact_{Beginnings(static_cast<uint32_t>(salt)), {}}, looks_(exact_) {
  for (const Entry& each : entries) {
    if (each.count == 0) continue;
    longest_ = std::max<size_t>(longest_, each.count);
    exact_.add({each.mark, each.count, each.hash});
    looks_.add({each.looksMark, each.count, each.looks});
  }
  exact_.close();
  looks_.close();
}

void KnownTexts::Table::add(const Slot& slot) {
  beginnings.addMark(slot.mark);
  slots.push_back(slot);
}

void KnownTexts::Table::close() {
  std::ranges::sort(slots);
  auto repeats = std::ranges::unique(slots);
  slots.erase(repeats.begin(), repeats.end());
}

bool KnownTexts::holds(std::string_view text) const {
  if (isEmpty() || text.size() < shortest) return false;
  const Entry entry = KnownTexts::entry(text, salt_);
  return std::ranges::binary_search(exact_.slots, Slot{entry.mark, entry.count, entry.hash});
}

size_t KnownTexts::matching(const Table& table, std::string_view text, std::string_view form, size_t at) const {
  const uint16_t mark = table.beginnings.markAt(form.data() + at);
  if (isInWord(text, at)) return 0;
  size_t longest = 0;
  for (auto slot = std::ranges::lower_bound(table.slots, mark, {}, &Slot::mark);
       slot != table.slots.end() && slot->mark == mark; ++slot) {
    const size_t to = at + slot->count;
    if (to > text.size() || slot->count <= longest || isInWord(text, to)) continue;
    if (hashOf(form.substr(at, slot->count), salt_) != slot->hash) continue;
    if (slot->count >= surelyMeant || standsAlone(text, at, to)) longest = slot->count;
  }
  return longest;
}

std::vector<KnownTexts::Found> KnownTexts::find(std::string_view text) const {
  std::vector<Found> found;
  if (isEmpty()) return found;
  for (size_t at = exact_.beginnings.next(text, 0); at < text.size(); at = exact_.beginnings.next(text, at)) {
    if (const size_t length = matching(exact_, text, text, at)) {
      found.push_back({{at, at + length}, {}});
      at += length;
      continue;
    }
    if (auto one = broken(text, at)) found.push_back(std::move(*one));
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
    const size_t length = matching(looks_, line, looks, at);
    if (length > 0) found.push_back({{at, at + length}, {}});
    at += std::max<size_t>(length, 1);
  }
  return found;
}

std::optional<KnownTexts::Found> KnownTexts::broken(std::string_view text, size_t at) const {
  const size_t lineBreak = std::min(text.substr(at, longest_).find_first_of(" \t\n"), longest_);
  if (at + lineBreak >= text.size() || text[at + lineBreak] != '\n' || isInWord(text, at)) return std::nullopt;
  // The words that follow each other over line breaks, as far as the longest known text goes.
  std::string whole;
  std::vector<size_t> places;
  for (size_t from = at, to = at + lineBreak; from < to && whole.size() <= longest_;) {
    for (const size_t end = Readings::lineEnd(text, to); from < end; from++)
      whole += text[from], places.push_back(from);
    if (to == text.size() || text[to] != '\n') break;
    from = Readings::lineBegin(text, to + 1);
    to = std::min(text.find_first_of(" \t\n", from), text.size());
  }
  if (whole.size() < shortest) return std::nullopt;
  const size_t length = matching(exact_, whole, whole, 0);
  // Two short words would make a third by chance.
  if (length < surelyMeant + 2 || places[length - 1] < at + lineBreak) return std::nullopt;
  return Found{{at, places[length - 1] + 1}, whole.substr(0, length)};
}

void KnownTexts::findAtLineEnds(std::string_view text, std::vector<Found>& into) const {
  for (size_t at = text.find('\n'); at != std::string_view::npos; at = text.find('\n', at + 1)) {
    if (at < shortest || isSpace(text[at - 1])) continue;
    const size_t end = Readings::lineEnd(text, at), next = Readings::lineBegin(text, at + 1);
    if (next + shortest > text.size() || text[next] == '\n') continue;
    char around[2 * shortest];
    std::copy_n(text.data() + end - shortest + 1, shortest - 1, around + 1);
    std::copy_n(text.data() + next, shortest, around + shortest);
    for (size_t tail = 1; tail < shortest && !isSpace(around[shortest - tail]); tail++) {
      if (!exact_.beginnings.has(exact_.beginnings.markAt(around + shortest - tail))) continue;
      if (auto one = broken(text, end - tail)) into.push_back(std::move(*one));
    }
  }
}

}  // namespace PlimCore
