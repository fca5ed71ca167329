#pragma once

#include <compare>
#include <optional>
#include <string>
#include <string_view>

namespace Base {

/// A moment of the wall clock.
struct Date {
  double since1970 = 0;  ///< seconds

  static Date now();
  static Date since2001(double seconds) { return {seconds + epoch2001}; }
  double since2001() const { return since1970 - epoch2001; }

  /// "2024-05-01T09:30:00Z"; with `milliseconds` "2024-05-01T09:30:00.125Z".
  std::string iso8601(bool milliseconds = false) const;
  /// Reads the form without a fraction only; an offset such as "+09:00" may stand for the "Z".
  static std::optional<Date> fromISO8601(std::string_view text);

  auto operator<=>(const Date&) const = default;

  static constexpr double epoch2001 = 978307200;
};

}  // namespace Base
