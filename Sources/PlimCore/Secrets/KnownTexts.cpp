#include "PlimCore/Secrets/KnownTexts.h"

#include <algorithm>
#include <cstring>

#include "Base/Text/Text.h"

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

/// Of the four bytes there.
uint16_t markOf(const char* text, uint32_t salt) {
  uint32_t four;
  std::memcpy(&four, text, sizeof four);
  return static_cast<uint16_t>(((four ^ salt) * 0x9E3779B1u) >> 16);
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

// What stands beside a text.

constexpr char32_t nothing = 0;

char32_t before(std::string_view text, size_t at) {
  if (at == 0) return nothing;
  size_t start = at - 1;
  while (start > 0 && (static_cast<unsigned char>(text[start]) & 0xC0) == 0x80) start--;
  return Base::nextCodePoint(text, start);
}

char32_t after(std::string_view text, size_t at) { return at == text.size() ? nothing : Base::nextCodePoint(text, at); }

/// The two belong to one word: two letters or digits of the Latin alphabet, or two of others. A Korean ending does not
/// make a longer word of a password.
bool isOneWord(char32_t a, char32_t b) {
  return a != nothing && b != nothing && (a < 0x80) == (b < 0x80) && Base::isAlphanumeric(a) && Base::isAlphanumeric(b);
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
  const auto salt32 = static_cast<uint32_t>(salt);
  return {hashOf(text, salt), hashOf(looks, salt), static_cast<uint32_t>(text.size()), markOf(text.data(), salt32),
          markOf(looks.data(), salt32)};
}

KnownTexts::KnownTexts(std::vector<Entry> entries, uint64_t salt) : salt_(salt) {
  for (const Entry& each : entries) {
    if (each.count == 0) continue;
    exact_.add({each.mark, each.count, each.hash});
    looks_.add({each.looksMark, each.count, each.looks});
  }
  exact_.close();
  looks_.close();
}

void KnownTexts::Table::add(const Slot& slot) {
  marks[slot.mark / 64] |= uint64_t{1} << slot.mark % 64;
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

std::vector<Base::Range> KnownTexts::rangesRead(std::string_view text) const {
  return isEmpty() ? std::vector<Base::Range>() : ranges(looks_, text, looksOf(text));
}

size_t KnownTexts::matching(const Table& table, std::string_view text, std::string_view form, size_t at,
                            uint16_t mark) const {
  if (isOneWord(before(text, at), after(text, at))) return 0;
  size_t longest = 0;
  for (auto slot = std::ranges::lower_bound(table.slots, mark, {}, &Slot::mark);
       slot != table.slots.end() && slot->mark == mark; ++slot) {
    const size_t to = at + slot->count;
    if (to > text.size() || slot->count <= longest || isOneWord(before(text, to), after(text, to))) continue;
    if (hashOf(form.substr(at, slot->count), salt_) != slot->hash) continue;
    if (slot->count >= surelyMeant || standsAlone(text, at, to)) longest = slot->count;
  }
  return longest;
}

std::vector<Base::Range> KnownTexts::ranges(const Table& table, std::string_view text, std::string_view form) const {
  std::vector<Base::Range> found;
  if (isEmpty()) return found;
  const auto salt = static_cast<uint32_t>(salt_);
  for (size_t at = 0; at + shortest <= form.size(); at++) {
    const uint16_t mark = markOf(form.data() + at, salt);
    if ((table.marks[mark / 64] >> mark % 64 & 1) == 0) continue;
    if (size_t length = matching(table, text, form, at, mark)) {
      found.push_back({at, at + length});
      at += length - 1;
    }
  }
  return found;
}

}  // namespace PlimCore
