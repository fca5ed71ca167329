#include "Base/Time/Calendar.h"

#include <unicode/gregocal.h>

#include <chrono>
#include <memory>

namespace Base {

CalendarTime CalendarTime::of(Date date, const std::string& zone) {
  UErrorCode status = U_ZERO_ERROR;
  icu::TimeZone* const named =
      zone.empty() ? icu::TimeZone::createDefault() : icu::TimeZone::createTimeZone(icu::UnicodeString::fromUTF8(zone));
  icu::GregorianCalendar calendar(named, icu::Locale::getRoot(), status);  // which owns the zone
  calendar.setTime(date.since1970 * 1000, status);
  const auto field = [&](UCalendarDateFields which) { return calendar.get(which, status); };
  CalendarTime found{.year = field(UCAL_EXTENDED_YEAR),
                     .month = field(UCAL_MONTH) + 1,
                     .day = field(UCAL_DATE),
                     .hour = field(UCAL_HOUR_OF_DAY),
                     .minute = field(UCAL_MINUTE),
                     .startOfDay = date};
  const std::chrono::year_month_day day(std::chrono::year(found.year),
                                        std::chrono::month(static_cast<unsigned>(found.month)),
                                        std::chrono::day(static_cast<unsigned>(found.day)));
  found.dayNumber = std::chrono::sys_days(day).time_since_epoch().count();
  for (auto part : {UCAL_HOUR_OF_DAY, UCAL_MINUTE, UCAL_SECOND, UCAL_MILLISECOND}) calendar.set(part, 0);
  found.startOfDay.since1970 = calendar.getTime(status) / 1000;
  return found;
}

}  // namespace Base
