#include "PlimHost/Log/Log.h"

#include <cstdio>
#include <cstdlib>

#include "Base/Time/Date.h"
#include "PlimCore/Shared/LogText.h"

namespace plim_host {
namespace {

/// "09:38:47.123" in UTC.
std::string timeOfDay() {
  std::string now = Base::Date::now().iso8601(true);
  return now.substr(11, 12);
}

void write(std::FILE* file, const std::string& line) {
  std::fwrite(line.data(), 1, line.size(), file);
  std::fflush(file);
}

}  // namespace

void logLine(std::string_view text) { write(stdout, timeOfDay() + " " + PlimCore::LogText::oneLine(text) + "\n"); }

void fail(std::string_view message) {
  write(stderr, timeOfDay() + " exit: " + std::string(message) + "\n");
  std::_Exit(2);
}

}  // namespace plim_host
