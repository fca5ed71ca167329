#include <unicode/datefmt.h>

#include <memory>

#include "Base/Time/LocalDate.h"

namespace Base {

std::string localText(Date date) {
  std::unique_ptr<icu::DateFormat> format(
      icu::DateFormat::createDateTimeInstance(icu::DateFormat::kMedium, icu::DateFormat::kShort));
  if (!format) return date.iso8601();
  icu::UnicodeString text;
  std::string out;
  format->format(date.since1970 * 1000, text).toUTF8String(out);
  return out;
}

}  // namespace Base
