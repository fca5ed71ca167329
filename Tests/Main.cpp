#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <string>

// Runs the tests of a room. Only failures are printed, so the test under way is named when the program crashes or its
// time is over.

namespace {

std::string underWay = "before the first test\n";
const pid_t own = getpid();  // a child that a test forked is no test

void tell(int signal) {
  if (getpid() == own && write(STDERR_FILENO, underWay.data(), underWay.size()) < 0) _exit(1);
  ::signal(signal, SIG_DFL);
  raise(signal);
}

struct Naming : testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo& test) override {
    underWay = fmt::format("[  FAILED  ] {}.{}: ended in its midst\n", test.test_suite_name(), test.name());
  }
  void OnTestProgramEnd(const testing::UnitTest&) override { underWay = "after the last test\n"; }
};

}  // namespace

int main(int count, char** words) {
  testing::InitGoogleMock(&count, words);
  testing::UnitTest::GetInstance()->listeners().Append(new Naming);
  for (int each : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTERM}) {
    struct sigaction its {};
    sigaction(each, nullptr, &its);
    if (its.sa_handler == SIG_DFL) ::signal(each, tell);  // a sanitizer has one of its own, which tells more
  }
  return RUN_ALL_TESTS();
}
