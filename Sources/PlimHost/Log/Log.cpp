#include "PlimHost/Log/Log.h"

#include <fmt/format.h>

#include <cstdio>
#include <cstdlib>

#include "Base/Text/Text.h"
#include "Base/Time/Date.h"
#include "PlimCore/Shared/LogText.h"
#include "PlimHost/Log/HostRunFile.h"

namespace plim_host {
namespace {

/// "09:38:47.123" in UTC.
std::string timeOfDay() {
  std::string now = Base::Date::now().iso8601(true);
  return now.substr(11, 12);
}

/// Bytes of one line: whatever an agent sends shall not fill the disk.
constexpr size_t longest = 20000;

void write(std::FILE* file, const std::string& line) {
  std::fwrite(line.data(), 1, line.size(), file);
  std::fflush(file);
}

}  // namespace

void logLine(std::string_view text) {
  std::string line = PlimCore::LogText::oneLine(Base::repaired(text.substr(0, longest)));
  if (text.size() > longest) line += fmt::format("… ({} bytes)", text.size());
  write(stdout, timeOfDay() + " " + line + "\n");
}

void fail(std::string_view message) {
  write(stderr, timeOfDay() + " exit: " + std::string(message) + "\n");
  HostRunFile::ended({PlimCore::HostRunMark::Failed{std::string(message)}});
  std::_Exit(2);
}

}  // namespace plim_host
