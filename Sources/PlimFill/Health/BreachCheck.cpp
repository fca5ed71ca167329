#include "PlimFill/Health/BreachCheck.h"

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "System/Crypto/Digest.h"

namespace PlimFill::BreachCheck {
namespace {

constexpr size_t prefixSize = 5;

}  // namespace

std::map<std::string, int64_t> counts(const std::set<std::string>& passwords, BreachRange& range) {
  std::map<std::string, std::map<std::string, std::string>> asked;  // passwords by prefix and suffix
  for (const std::string& each : passwords) {
    const std::string digest = Base::upper(Base::hex(System::digest(System::Hash::sha1, each)));
    asked[digest.substr(0, prefixSize)][digest.substr(prefixSize)] = each;
  }
  std::map<std::string, int64_t> counts;
  for (const auto& [prefix, bySuffix] : asked) {
    const std::map<std::string, int64_t> known = range.suffixes(prefix);
    for (const auto& [suffix, password] : bySuffix) {
      if (const auto found = known.find(suffix); found != known.end() && found->second > 0) {
        counts[password] = found->second;
      }
    }
  }
  return counts;
}

std::map<std::string, int64_t> suffixes(std::string_view text) {
  std::map<std::string, int64_t> suffixes;
  for (const std::string_view line : Base::lines(text)) {
    const std::vector<std::string_view> parts = Base::split(line, ':');
    if (parts.size() != 2) continue;
    const auto count = Base::wholeNumber(Base::trimmedBlanks(parts[1]));
    if (count.value_or(0) > 0) suffixes[Base::upper(parts[0])] = *count;
  }
  return suffixes;
}

}  // namespace PlimFill::BreachCheck
