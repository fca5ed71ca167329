#pragma once

#include <string>

#include "Base/Time/Date.h"

namespace Base {

/// A moment as calendar and clock show it in a time zone: "Asia/Seoul", or the person's own when the name is empty.
struct CalendarTime {
  int year = 1970, month = 1, day = 1;
  int hour = 0, minute = 0;
  int64_t dayNumber = 0;  ///< counts the days
  Date startOfDay;

  static CalendarTime of(Date date, const std::string& zone = {});
};

}  // namespace Base
