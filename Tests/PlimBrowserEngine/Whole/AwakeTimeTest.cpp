#include <signal.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include "Fakes/BrowserBench.h"

using BrowserBench::PrivateBrowserTest;

namespace {

std::atomic<time_t> ahead = 0;  // how many seconds the calendar has jumped

}  // namespace

/// In the place of the system's, for this program alone.
extern "C" int clock_gettime(clockid_t id, timespec* time) noexcept {
  const auto status = static_cast<int>(syscall(SYS_clock_gettime, id, time));
  if (status == 0 && id == CLOCK_REALTIME) time->tv_sec += ahead;
  return status;
}

namespace {

TEST_F(PrivateBrowserTest, StaysWhenTheCalendarJumps) {
  browser.reset();
  policy.browserIdleLook = 0.01;
  browser = start();
  show("<input aria-label=Name>");
  browser->setValue(find("Name"), "Ann", {});
  ahead = 7200;
  Base::pause(Base::monotonicClock(), 0.3);
  EXPECT_EQ(browser->list().size(), 1U) << "an agent works in it";
  ahead = 0;
}

TEST_F(PrivateBrowserTest, TellsOfAProgramThatEndsAtItsStart) {
  browser.reset();
  host.program = "/bin/false";
  signal(SIGPIPE, SIG_IGN);  // as the host does
  browser = start();
  EXPECT_THAT([&] { browser->open(server.address() + "/m1", "m1"); },
              testing::ThrowsMessage<PlimCore::BrowserUnavailable>(
                  "the plim browser did not start: it ended at once, with status 1"));
}

}  // namespace
