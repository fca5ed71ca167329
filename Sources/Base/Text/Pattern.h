#pragma once

#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace Base {

/// A stretch of a text, in bytes.
struct Range {
  size_t from = 0;
  size_t to = 0;

  size_t size() const { return to - from; }
  std::string_view of(std::string_view text) const { return text.substr(from, to - from); }
  bool operator==(const Range&) const = default;
};

/// A regular expression in ICU's syntax, compiled once. Any number of threads may search with one at a time each.
class Pattern {
 public:
  struct Match {
    Range whole;
    std::vector<std::optional<Range>> groups;  ///< from group 1 on; one that took no part is missing
  };

  /// The engine gave up on a text, as some expressions take for ever on some: nobody knows what matches there.
  struct GaveUp : std::runtime_error {
    using std::runtime_error::runtime_error;
  };

  /// Throws std::invalid_argument when the expression is wrong. `flags` may hold "i" (any case), "m" (^ and $ at
  /// lines), "s" (. takes line breaks).
  explicit Pattern(std::string_view expression, std::string_view flags = {});
  ~Pattern();
  Pattern(Pattern&&) noexcept;
  Pattern& operator=(Pattern&&) noexcept;

  // All searches throw GaveUp.
  std::optional<Match> first(std::string_view text, size_t from = 0) const;
  std::vector<Match> all(std::string_view text) const;
  bool isIn(std::string_view text) const { return first(text).has_value(); }

 private:
  struct Compiled;
  std::unique_ptr<Compiled> compiled_;
};

}  // namespace Base
