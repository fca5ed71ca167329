#include <fmt/format.h>
#include <unicode/datefmt.h>

#include <ctime>
#include <memory>

#include "Base/Time/LocalDate.h"

namespace Base {

namespace {

std::string written(Date date, std::unique_ptr<icu::DateFormat> format) {
  if (!format) return date.iso8601();
  icu::UnicodeString text;
  std::string out;
  format->format(date.since1970 * 1000, text).toUTF8String(out);
  return out;
}

using Format = icu::DateFormat;

std::tm localTime(Date date) {
  const auto seconds = static_cast<time_t>(date.since1970);
  std::tm local = {};
  localtime_r(&seconds, &local);
  return local;
}

}  // namespace

std::string localText(Date date) {
  return written(date, std::unique_ptr<Format>(Format::createDateTimeInstance(Format::kMedium, Format::kShort)));
}

std::string localMinute(Date date) {
  const std::tm local = localTime(date);
  return fmt::format("{}/{} {:02}:{:02}", local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min);
}

std::string localDate(Date date) {
  return written(date, std::unique_ptr<Format>(Format::createDateInstance(Format::kMedium)));
}

std::string localClock(Date date) {
  const std::tm local = localTime(date);
  return fmt::format("{:02}:{:02}:{:02}", local.tm_hour, local.tm_min, local.tm_sec);
}

std::string localDay(Date date) {
  return written(date, std::unique_ptr<Format>(Format::createDateInstance(Format::kShort)));
}

std::string monthAndDay(Date date, std::string_view language) {
  UErrorCode status = U_ZERO_ERROR;
  const icu::Locale locale(std::string(language).c_str());
  return written(date, std::unique_ptr<Format>(Format::createInstanceForSkeleton("MMMd", locale, status)));
}

}  // namespace Base
