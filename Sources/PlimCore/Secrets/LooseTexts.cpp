#include "PlimCore/Secrets/LooseTexts.h"

#include <algorithm>
#include <array>

#include "Base/Text/ASCII.h"
#include "Base/Text/Hash.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/PasswordStrength.h"

namespace PlimCore {
namespace {

/// In bytes: the shortest part that is nothing else by chance, and the longest text of which parts are known.
constexpr size_t shortest = 10, longest = 256;

/// So many signs in a row stand between two groups at most.
constexpr int mostBetween = 3;

/// The letters and figures of ASCII in small letters, 0 for its signs; of others only the whole character tells.
constexpr unsigned char isOther = 0xFF;
constexpr std::array<unsigned char, 256> smallOf = [] {
  std::array<unsigned char, 256> all{};
  for (size_t c = 0; c < all.size(); c++) {
    const char sign = static_cast<char>(c);
    if (Base::ASCII::isLetter(sign) || Base::ASCII::isDigit(sign)) {
      all[c] = static_cast<unsigned char>(Base::ASCII::lower(sign));
    }
    if (c >= 0x80) all[c] = isOther;
  }
  return all;
}();
unsigned char smallAt(std::string_view text, size_t at) { return smallOf[static_cast<unsigned char>(text[at])]; }

bool counts(char32_t point) { return point < 0x80 ? smallOf[point] != 0 : Base::isAlphanumeric(point); }

/// Goes through the letters and figures of a text.
class Letters {
 public:
  Letters(std::string_view text, size_t at) : text_(text), next_(at) {}

  /// The next one in small letters; empty where the text ends, or something else begins.
  std::string_view take() {
    for (int between = 0; next_ < text_.size() && between <= mostBetween; between++) {
      const size_t from = next_;
      const char32_t point = Base::nextCodePoint(text_, next_);
      if (point == U'\n') return {};
      if (!counts(point)) continue;
      end_ = next_;
      if (point >= 0x80) return text_.substr(from, next_ - from);
      small_ = Base::ASCII::lower(text_[from]);
      return {&small_, 1};
    }
    return {};
  }
  /// Behind the last one.
  size_t end() const { return end_; }
  /// Whether the text is cut off there, as names in titles and menus are.
  bool isCut() const {
    const std::string_view rest = text_.substr(end_);
    if (rest.empty() || rest.starts_with("…") || rest.starts_with("...")) return true;
    size_t at = 1;
    return rest.size() > 1 && rest.front() == ' ' && !counts(Base::nextCodePoint(rest, at));
  }

 private:
  const std::string_view text_;
  size_t next_, end_ = 0;
  char small_ = 0;
};

/// Nobody writes it by chance, as a part of an address or some words.
bool isTelling(std::string_view text) {
  constexpr int64_t fewest = 2;
  return std::ranges::count_if(text, Base::ASCII::isDigit) >= fewest && !PasswordStrength::canBeGuessed(text);
}

uint64_t seedOf(uint64_t salt) { return Base::hash("loose", Base::hash("") ^ salt); }

}  // namespace

std::vector<LooseTexts::Form> LooseTexts::formsOf(std::string_view text, uint64_t salt) {
  struct Part {
    size_t count, end;  ///< bytes of its letters, and where it ends
    uint64_t hash;
  };
  std::vector<Part> parts;
  std::string all;
  Letters letters(text, 0);
  for (std::string_view each = letters.take(); !each.empty() && all.size() <= longest; each = letters.take()) {
    all += each;
    parts.push_back({all.size(), letters.end(), Base::hash(each, parts.empty() ? seedOf(salt) : parts.back().hash)});
  }
  const std::u32string rest = Base::codePoints(text.substr(letters.end()));
  if (all.size() < shortest || std::ranges::any_of(rest, counts)) return {};
  const uint16_t mark = Beginnings(static_cast<uint32_t>(salt)).markAt(all.data());
  std::vector<Form> forms;
  for (const Part& each : parts) {
    const bool isMost = each.count >= shortest && 2 * each.count >= all.size();
    if (!forms.empty() || (isMost && isTelling(text.substr(0, each.end)))) forms.push_back({mark, each.hash});
  }
  if (!forms.empty()) forms.back().isWhole = true;
  return forms;
}

void LooseTexts::add(const std::vector<Form>& forms) {
  for (const Form& each : forms) {
    beginnings_.addMark(each.mark);
    forms_[each.hash] |= each.isWhole;
  }
}

std::vector<Base::Range> LooseTexts::find(std::string_view text) const {
  std::vector<Base::Range> found;
  if (forms_.empty()) return found;
  bool isInWord = false;
  for (size_t at = 0; at + shortest <= text.size();) {
    const size_t from = at;
    const unsigned char small = smallAt(text, at++);
    bool isLetter = small != 0;
    if (small == isOther) isLetter = counts(Base::nextCodePoint(text, at = from));
    if (isLetter && !isInWord && mayBegin(text, from)) {
      if (const Base::Range match = matchAt(text, from); match.size() > 0) {
        found.push_back(match);
        at = match.to;
      }
    }
    isInWord = isLetter;
  }
  return found;
}

/// Most words are passed over by their first letters.
bool LooseTexts::mayBegin(std::string_view text, size_t at) const {
  char first[Beginnings::length];
  int between = 0;
  for (size_t count = 0; count < sizeof first; at++) {
    if (at == text.size() || between > mostBetween) return false;
    const unsigned char small = smallAt(text, at);
    if (small == isOther) return true;
    between = small ? 0 : between + 1;
    if (small) first[count++] = static_cast<char>(small);
  }
  return beginnings_.has(beginnings_.markAt(first));
}

/// Empty when none begins there.
Base::Range LooseTexts::matchAt(std::string_view text, size_t at) const {
  size_t count = 0;
  uint64_t hash = seedOf(salt_);
  Base::Range match{at, at};
  Letters letters(text, at);
  for (std::string_view each = letters.take(); !each.empty() && count <= longest; each = letters.take()) {
    count += each.size();
    hash = Base::hash(each, hash);
    const auto its = count < shortest ? forms_.end() : forms_.find(hash);
    if (its == forms_.end() && match.size() > 0) break;
    if (its != forms_.end() && (its->second || letters.isCut())) match.to = letters.end();
  }
  return match;
}

}  // namespace PlimCore
