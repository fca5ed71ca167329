#include "PlimCore/Secrets/CoveredText.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/Hash.h"
#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

/// No character has this bit.
constexpr char32_t isValue = 0x8000'0000;

char32_t signOf(std::string_view value) {
  static const uint64_t salt = Base::randomNumber();
  return isValue | static_cast<char32_t>(Base::hash(value, salt) >> 33);
}

/// What can be read of it: blanks tell nothing, and programs add them by themselves.
std::u32string readable(std::u32string_view signs) {
  std::u32string all;
  std::ranges::copy_if(signs, std::back_inserter(all),
                       [](char32_t each) { return !(each & isValue) && !Base::isWhiteSpace(each); });
  return all;
}

/// Whether `shown`, between two parts of a text that stayed, is what was written there. Either part may end or begin as
/// the written text does.
bool isWritten(const std::u32string& shown, const std::u32string& before, const std::u32string& behind,
               const std::u32string& written) {
  for (size_t at = written.find(shown); at != written.npos; at = written.find(shown, at + 1)) {
    if (before.ends_with(written.substr(0, at)) && behind.starts_with(written.substr(at + shown.size()))) return true;
  }
  return false;
}

}  // namespace

CoveredText::CoveredText(std::string_view text, const std::vector<Base::Range>& hidden) : length_(text.size()) {
  size_t at = 0;
  for (const Base::Range& each : hidden) {
    signs_ += Base::codePoints(text.substr(at, each.from - at));
    signs_ += signOf(each.of(text));
    at = each.to;
  }
  signs_ += Base::codePoints(text.substr(at));
}

std::u32string CoveredText::values() const {
  std::u32string values;
  std::ranges::copy_if(signs_, std::back_inserter(values), [](char32_t each) { return (each & isValue) != 0; });
  return values;
}

std::u32string CoveredText::missingIn(const CoveredText& later) const {
  std::u32string missing = values() + gone_, there = later.values(), left;
  std::ranges::sort(missing);
  std::ranges::sort(there);
  std::ranges::set_difference(missing, there, std::back_inserter(left));
  return left;
}

bool CoveredText::isOpenedBy(const CoveredText& later, std::string_view written) const {
  if (missingIn(later).empty()) return false;
  const Common common = commonWith(later);
  const std::u32string_view now = later.signs_;
  const size_t end = now.size() - common.behind;
  const std::u32string shown = readable(now.substr(common.before, end - common.before));
  return !shown.empty() && !isWritten(shown, readable(now.substr(0, common.before)), readable(now.substr(end)),
                                      readable(Base::codePoints(written)));
}

bool CoveredText::goesOnIn(const CoveredText& later) const {
  constexpr size_t fewest = 6;  // less stands in any text
  std::u32string shorter = readable(signs_), longer = readable(later.signs_);
  if (shorter.size() > longer.size()) std::swap(shorter, longer);
  const auto plain = [](char32_t sign) { return sign >= U'A' && sign <= U'Z' ? sign + (U'a' - U'A') : sign; };
  size_t at = 0;
  for (char32_t each : longer) at += at < shorter.size() && plain(each) == plain(shorter[at]);
  return shorter.size() >= fewest && at == shorter.size();
}

bool CoveredText::isLeftOpenIn(const CoveredText& later, std::string_view written) const {
  return isOpenedBy(later, written) && (!isReplacedBy(later) || goesOnIn(later));
}

CoveredText::Common CoveredText::commonWith(const CoveredText& other) const {
  const std::u32string &a = signs_, &b = other.signs_;
  const auto before = static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
  const size_t most = std::min(a.size(), b.size()) - before;
  size_t behind = 0;
  while (behind < most && a[a.size() - 1 - behind] == b[b.size() - 1 - behind]) behind++;
  return {before, behind};
}

bool CoveredText::isReplacedBy(const CoveredText& later) const {
  const Common common = commonWith(later);
  if (!readable(signs_).empty()) return common.before + common.behind < signs_.size() / 2;
  // Of a value alone nothing can be compared but how long it is. What one chooses may go into it, as a sign does.
  constexpr size_t shortWord = 8;
  return common.before + common.behind == 0 &&
         std::max(length_, later.length_) - std::min(length_, later.length_) > shortWord;
}

void CoveredText::become(CoveredText later) {
  if (!isReplacedBy(later)) later.gone_ = missingIn(later);
  *this = std::move(later);
}

void WrittenText::add(std::string_view text) {
  constexpr size_t most = 1 << 18;
  all_ += text;
  if (all_.size() > most) all_.erase(0, all_.size() - most / 2);
}

std::vector<Base::Range> WrittenText::others(std::string_view text, std::vector<Base::Range> hidden) const {
  std::erase_if(hidden, [&](const Base::Range& each) { return all_.find(each.of(text)) != std::string::npos; });
  return hidden;
}

}  // namespace PlimCore
