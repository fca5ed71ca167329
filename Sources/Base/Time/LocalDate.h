#pragma once

#include <string>
#include <string_view>

#include "Base/Time/Date.h"

namespace Base {

/// Day, hour and minute in the person's time zone, written as their language does.
std::string localText(Date date);
/// The same in numbers and without the year: "3/7 09:05".
std::string localMinute(Date date);
/// The time of day alone: "09:05:30".
std::string localClock(Date date);
/// The day alone, as their language writes it.
std::string localDate(Date date);
/// The same in numbers.
std::string localDay(Date date);
/// Month and day as the named language writes them, without the year: "3월 7일", "Mar 7".
std::string monthAndDay(Date date, std::string_view language);

}  // namespace Base
