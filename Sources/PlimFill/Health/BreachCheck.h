#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>

namespace PlimFill {

/// Who knows the digests of leaked passwords. It is told five characters of a digest, never more.
class BreachRange {
 public:
  virtual ~BreachRange() = default;
  /// How often each password leaked whose SHA-1 begins with the prefix, by the other 35 characters; all in capitals.
  /// Throws when it cannot answer; the message says why.
  virtual std::map<std::string, int64_t> suffixes(const std::string& prefix) = 0;
};

namespace BreachCheck {

/// How often each of the passwords leaked; those that never did are left out.
std::map<std::string, int64_t> counts(const std::set<std::string>& passwords, BreachRange& range);
/// A range as services write it: a suffix, a colon and a count to a line.
std::map<std::string, int64_t> suffixes(std::string_view text);

}  // namespace BreachCheck

}  // namespace PlimFill
