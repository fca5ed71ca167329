#include "Base/Time/Date.h"

#include <fmt/format.h>

#include <chrono>
#include <cmath>

#include "Base/Text/Text.h"

namespace Base {

using namespace std::chrono;

Date Date::now() { return {duration<double>(system_clock::now().time_since_epoch()).count()}; }

std::string Date::iso8601(bool milliseconds) const {
  auto whole = sys_time<std::chrono::milliseconds>(std::chrono::milliseconds(
      milliseconds ? std::llround(since1970 * 1000) : static_cast<int64_t>(std::floor(since1970)) * 1000));
  auto day = floor<days>(whole);
  year_month_day date(day);
  hh_mm_ss time(whole - day);
  std::string out =
      fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()),
                  time.hours().count(), time.minutes().count(), time.seconds().count());
  if (milliseconds) out += fmt::format(".{:03}", time.subseconds().count());
  return out + "Z";
}

namespace {

bool hasShape(std::string_view text, std::string_view shape) {
  if (text.size() != shape.size()) return false;
  for (size_t i = 0; i < shape.size(); i++) {
    bool fits = shape[i] == '0' ? text[i] >= '0' && text[i] <= '9' : text[i] == shape[i];
    if (!fits) return false;
  }
  return true;
}

/// The seconds that a zone is ahead: "Z", "+09:00" or "-0330".
std::optional<int> offsetOf(std::string_view zone) {
  if (zone == "Z") return 0;
  const bool behind = zone.starts_with('-');
  if (!behind && !zone.starts_with('+')) return std::nullopt;
  zone.remove_prefix(1);
  if (!hasShape(zone, "00:00") && !hasShape(zone, "0000")) return std::nullopt;
  auto seconds =
      static_cast<int>(*wholeNumber(zone.substr(0, 2)) * 3600 + *wholeNumber(zone.substr(zone.size() - 2)) * 60);
  return behind ? -seconds : seconds;
}

}  // namespace

std::optional<Date> Date::fromISO8601(std::string_view text) {
  constexpr std::string_view shape = "0000-00-00T00:00:00";
  std::optional<int> offset = text.size() > shape.size() ? offsetOf(text.substr(shape.size())) : std::nullopt;
  if (!offset || !hasShape(text.substr(0, shape.size()), shape)) return std::nullopt;
  auto part = [&](size_t from, size_t length) { return static_cast<int>(*wholeNumber(text.substr(from, length))); };
  year_month_day date(year(part(0, 4)), month(static_cast<unsigned>(part(5, 2))),
                      day(static_cast<unsigned>(part(8, 2))));
  int hour = part(11, 2), minute = part(14, 2), second = part(17, 2);
  if (!date.ok() || hour > 23 || minute > 59 || second > 60) return std::nullopt;
  return Date{static_cast<double>(duration_cast<seconds>(sys_days(date).time_since_epoch()).count()) + hour * 3600 +
              minute * 60 + second - *offset};
}

}  // namespace Base
