#include "PlimVault/Book/WordCode.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <unordered_map>

#include "Base/Text/Text.h"

namespace PlimVault {

using PlimWords::phrase;

namespace {

constexpr size_t wordBits = 11, enough = 4;  // letters that tell a word from all others

/// The place of the word that was typed whole, or by its beginning.
std::optional<size_t> place(std::string_view typed) {
  static const auto places = [] {
    std::unordered_map<std::string_view, size_t> all;
    for (std::string_view word : RecoveryWords::all()) all.emplace(word.substr(0, enough), all.size());
    return all;
  }();
  const auto found = places.find(typed.substr(0, enough));
  if (found == places.end() || !RecoveryWords::all()[found->second].starts_with(typed)) return std::nullopt;
  return found->second;
}

/// Takes bits in, highest first, and gives them back in groups of another size.
class Bits {
 public:
  void put(size_t value, size_t count) {
    held_ = held_ << count | value;
    count_ += count;
  }
  std::optional<size_t> take(size_t count) {
    if (count_ < count) return std::nullopt;
    count_ -= count;
    return held_ >> count_ & ((size_t{1} << count) - 1);
  }

 private:
  size_t held_ = 0, count_ = 0;
};

}  // namespace

WordCodeError WordCodeError::wordCount(size_t got, size_t want) {
  return {Kind::wordCount, phrase("%@단어여야 해요 (%@단어를 받았어요)", want, got)};
}

WordCodeError WordCodeError::unknownWord(size_t position) {
  return {Kind::unknownWord, phrase("%@번째 단어가 단어 목록에 없어요", position)};
}

WordCodeError WordCodeError::seedBytes(size_t got, size_t want) {
  return {Kind::seedBytes, phrase("복구 코드의 바탕이 %@바이트여야 해요 (%@바이트를 받았어요)", want, got)};
}

WordCodeError WordCodeError::check() {
  return {Kind::check, phrase("단어는 모두 맞는 단어지만 순서나 단어 하나가 틀렸어요")};
}

unsigned char WordCode::check(std::string_view bytes) {
  unsigned sum = 0;
  for (const char byte : bytes) {
    sum ^= static_cast<unsigned char>(byte);
    for (int bit = 0; bit < 8; bit++) sum = (sum << 1 ^ (sum & 0x80 ? 0x07 : 0)) & 0xFF;
  }
  return static_cast<unsigned char>(sum);
}

std::vector<std::string> WordCode::words(std::string_view seed) {
  std::vector<std::string> words;
  Bits bits;
  for (const char byte : std::string(seed) + static_cast<char>(check(seed))) {
    bits.put(static_cast<unsigned char>(byte), 8);
    if (const auto place = bits.take(wordBits)) words.emplace_back(RecoveryWords::all()[*place]);
  }
  return words;
}

std::string WordCode::seed(std::string_view typed, size_t bytes) {
  const std::string lower = Base::replaced(Base::lower(typed), ",", " ");
  const std::vector<std::string_view> words = Base::words(lower);
  if (words.size() != wordCount(bytes)) throw WordCodeError::wordCount(words.size(), wordCount(bytes));
  std::string seed;
  Bits bits;
  for (size_t i = 0; i < words.size(); i++) {
    const std::optional<size_t> found = place(words[i]);
    if (!found) throw WordCodeError::unknownWord(i + 1);
    bits.put(*found, wordBits);
    while (const auto byte = bits.take(8)) seed += static_cast<char>(*byte);
  }
  if (seed.empty()) throw WordCodeError::check();
  const auto sum = static_cast<unsigned char>(seed.back());
  seed.pop_back();
  if (sum != check(seed)) throw WordCodeError::check();
  return seed;
}

bool WordCode::matches(std::string_view typed, std::string_view word) {
  const std::string lower = Base::lower(Base::trimmedBlanks(typed));
  return lower == word || (lower.size() >= enough && word.starts_with(lower));
}

}  // namespace PlimVault
