#include "PlimHost/Log/Log.h"

#include <fmt/format.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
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

/// Lines on their way to standard output, which may be a file on a disk that does not answer.
class LogWriter {
 public:
  void add(const std::string& line) {
    constexpr size_t most = 4 << 20;
    Base::Monitor::Hold hold(monitor_);
    if (lines_.size() + line.size() > most) {
      leftOut_++;
      return;
    }
    const bool isFirst = lines_.empty();
    lines_ += line;
    if (isFirst) hold.changed();
  }

  /// Waits until all lines are written, but not for ever.
  void finish() {
    constexpr double patience = 2;
    const Base::Clock& clock = Base::monotonicClock();
    Base::Monitor::Hold hold(monitor_);
    hold.wait(
        clock, clock.now() + patience, [&]() HOLDING(monitor_) { return lines_.empty() && !isWriting_; },
        std::stop_token());
  }

 private:
  void work() {
    Base::Monitor::Hold hold(monitor_);
    while (hold.wait([&]() HOLDING(monitor_) { return !lines_.empty(); })) {
      hold.away([] { return Base::pause(Base::monotonicClock(), together); });
      std::string lines = std::exchange(lines_, {});
      if (const size_t count = std::exchange(leftOut_, 0)) {
        lines += fmt::format("{} {} lines are left out: the log could not be written in time\n", timeOfDay(), count);
      }
      isWriting_ = true;
      hold.away([&] { write(stdout, lines); });
      isWriting_ = false;
      hold.changed();
    }
  }

  static constexpr double together = 0.005;  // many calls a second shall not wake this thread for each of their lines

  Base::Monitor monitor_;
  std::string lines_ GUARDED_BY(monitor_);
  size_t leftOut_ GUARDED_BY(monitor_) = 0;
  bool isWriting_ GUARDED_BY(monitor_) = false;
  const Base::Task task_{"log", [this] { work(); }};
};

/// Never taken down: the last threads still log, and its own may hang.
std::atomic<LogWriter*> writer;

}  // namespace

void logApart() { writer = new LogWriter; }

void finishLog() {
  if (LogWriter* const its = writer) its->finish();
}

void logLine(std::string_view text) {
  std::string line = PlimCore::LogText::oneLine(Base::repaired(text.substr(0, longest)));
  if (text.size() > longest) line += fmt::format("… ({} bytes)", text.size());
  line = timeOfDay() + " " + line + "\n";
  if (LogWriter* const its = writer) {
    its->add(line);
  } else {
    write(stdout, line);
  }
}

void fail(std::string_view message) {
  finishLog();
  write(stderr, timeOfDay() + " exit: " + std::string(message) + "\n");
  HostRunFile::ended({PlimCore::HostRunMark::Failed{std::string(message)}});
  std::_Exit(2);
}

}  // namespace plim_host
