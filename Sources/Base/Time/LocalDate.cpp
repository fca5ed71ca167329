#include <unicode/datefmt.h>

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

}  // namespace

std::string localText(Date date) {
  return written(date, std::unique_ptr<Format>(Format::createDateTimeInstance(Format::kMedium, Format::kShort)));
}

std::string localDay(Date date) {
  return written(date, std::unique_ptr<Format>(Format::createDateInstance(Format::kShort)));
}

}  // namespace Base
