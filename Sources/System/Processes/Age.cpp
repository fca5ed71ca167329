#include "System/Processes/Age.h"

#include <signal.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"

namespace System {

namespace {

std::string statOf(pid_t pid) {
  try {
    return Base::readFile("/proc/" + std::to_string(pid) + "/stat").value_or("");
  } catch (const Base::FileError&) {
    return "";  // it has just ended
  }
}

}  // namespace

double ageOf(pid_t pid) {
  const std::string stat = statOf(pid);
  // Its name, in brackets, may hold anything; the moment of its start is the 20th value behind that.
  const size_t name = stat.rfind(") ");
  if (name == stat.npos) return 0;
  const auto values = Base::split(std::string_view(stat).substr(name + 2), ' ');
  if (values.size() < 20) return 0;
  const int64_t ticks = Base::wholeNumber(values[19]).value_or(0);
  return Base::bootClock().now() - static_cast<double>(ticks) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

bool hasEnded(pid_t pid) { return kill(pid, 0) != 0 && errno == ESRCH; }

}  // namespace System
