#include "System/Processes/Child.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "Base/Text/Text.h"
#include "Fakes/Eventually.h"
#include "System/Processes/Under.h"

using namespace System;
using testing::HasSubstr;

namespace {

Finished shell(const std::string& text, const RunOptions& options = {}) {
  return run("/bin/sh", {"-c", text}, options);
}

/// The child's output goes to the text until the test ends.
struct Watched {
  Watched(const std::string& text, std::map<int, int> descriptors = {}) {
    Pipe pipe = Pipe::make();
    descriptors[1] = pipe.writing.get();
    child.emplace(Launch{"/bin/sh", {"-c", text}, {}, {}, descriptors});
    std::vector<std::pair<Base::Descriptor, ChildOutput::Sink>> pipes;
    pipes.emplace_back(std::move(pipe.reading), [this](std::string_view bytes) { output += bytes; });
    reader.emplace(std::move(pipes));
  }
  bool says(std::string_view text) {
    return eventually([&] {
      reader->drain(Limit::in(0.01));
      return output.find(text) != output.npos;
    });
  }
  std::string output;
  std::optional<Child> child;
  std::optional<ChildOutput> reader;
};

/// The number that a shell wrote behind "ready ".
pid_t told(const std::string& output) {
  return static_cast<pid_t>(Base::wholeNumber(Base::trimmed(output.substr(output.find(' ') + 1))).value());
}

/// Whether the process has ended, also when nobody has asked for its status yet.
bool ended(pid_t pid) {
  Base::Descriptor handle(static_cast<int>(syscall(SYS_pidfd_open, pid, 0)));
  pollfd watched{handle.get(), POLLIN, 0};
  return !handle || poll(&watched, 1, 20000) == 1;
}

/// This program may run in a terminal as well.
TEST(Child, IsKnownByWhoStartedIt) {
  Watched shell("sleep 60 & echo ready $!; wait");
  ASSERT_TRUE(shell.says("\n"));
  const pid_t own = shell.child->pid(), theirs = told(shell.output);
  EXPECT_TRUE(isUnder({own}, theirs));
  EXPECT_FALSE(isUnder({getppid()}, theirs));
  EXPECT_FALSE(isUnder({getppid()}, getpid()));
  kill(theirs, SIGKILL);
}

TEST(Child, GivesStatusOutputAndErrors) {
  Finished result = shell("echo out; echo err >&2; exit 3");
  EXPECT_EQ(result.exit, (Exit{3, false}));
  EXPECT_EQ(result.output, "out\n");
  EXPECT_EQ(result.errors, "err\n");
  EXPECT_EQ(shell("kill -9 $$").exit, (Exit{SIGKILL, true}));
  EXPECT_THAT([] { run("/no/such/program", {}); },
              testing::ThrowsMessage<ProcessError>(
                  "The program /no/such/program cannot be started: No such file or directory."));
}

TEST(Child, GetsNoArgumentThatTheSystemWouldCut) {
  EXPECT_THROW(run("/bin/echo", {std::string("a\0b", 3)}), ProcessError);
  EXPECT_THROW(run("/bin/echo", {}, {.environment = Environment{{"A", std::string("a\0b", 3)}}}), ProcessError);
}

TEST(Child, GetsWhatTheLaunchNamesAndNothingElse) {
  RunOptions options{.environment = Environment{{"A", "1=2"}, {"B", ""}}, .folder = "/usr"};
  EXPECT_EQ(run("/usr/bin/env", {}, options).output, "A=1=2\nB=\n");
  EXPECT_EQ(run("/bin/pwd", {"-P"}, options).output, "/usr\n");
  EXPECT_EQ(run("/usr/bin/printf", {"%s|", "a b", "", "\"$HOME\""}).output, "a b||\"$HOME\"|");
}

TEST(Child, StartsWithDefaultSignals) {
  sigset_t blocked, before;
  sigemptyset(&blocked);
  sigaddset(&blocked, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &blocked, &before);
  auto handler = signal(SIGPIPE, SIG_IGN);
  std::string status = run("/bin/grep", {"-E", "Sig(Blk|Ign)", "/proc/self/status"}).output;
  signal(SIGPIPE, handler);
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  // The C library itself keeps signals 32 and 33 from new programs.
  EXPECT_THAT(status, testing::MatchesRegex("SigBlk:\t0+\nSigIgn:\t0+[018]+0000000\n"));
}

TEST(Child, GetsItsDescriptorsUnderTheirNumbers) {
  Pipe first = Pipe::make(), second = Pipe::make();
  Base::Descriptor leaked(dup(first.reading.get()));  // open for every program that is started carelessly
  // Crosswise, so that each of ours has the number that another is to get.
  int low = std::min(first.writing.get(), second.writing.get()),
      high = std::max(first.writing.get(), second.writing.get());
  const std::string numbered = "/proc/$$/fd/";  // the shell's own >& knows one digit
  std::string text = "echo to-low >" + numbered + std::to_string(low) + "; echo to-high >" + numbered +
                     std::to_string(high) + "; set -- /proc/$$/fd/*; echo $#";
  Watched watched(text, {{low, high}, {high, low}});
  watched.child->wait();
  char buffer[32];
  auto read = [&](Pipe& pipe) { return std::string(buffer, ::read(pipe.reading.get(), buffer, sizeof buffer)); };
  EXPECT_EQ(read(first.writing.get() == low ? first : second), "to-high\n");
  EXPECT_EQ(read(first.writing.get() == low ? second : first), "to-low\n");
  EXPECT_TRUE(watched.says("6\n")) << watched.output;  // one of them is the folder that the shell reads
}

TEST(Child, InputAndOutputOfAnySizeDoNotBlockEachOther) {
  std::string much(3'000'000, 'x');
  EXPECT_EQ(run("/bin/cat", {}, {.input = much}).output, much);
  EXPECT_EQ(run("/bin/cat", {}, {.input = much, .most = 1000}).output.size(), 1000u);
}

TEST(Child, ABackgroundProgramHoldsNobodyUp) {
  double before = Base::monotonicClock().now();
  Finished result = shell("sleep 30 & echo $!; yes & echo $!");
  EXPECT_LT(Base::monotonicClock().now() - before, 10);
  EXPECT_TRUE(result.exit.good());
  std::vector<std::string_view> words = Base::words(result.output);
  ASSERT_GE(words.size(), 2u);
  EXPECT_EQ(kill(static_cast<pid_t>(Base::wholeNumber(words[0]).value()), SIGKILL), 0) << "it was ended too";
}

TEST(Child, EndingItEndsItsGroup) {
  Watched deaf("trap '' TERM; sleep 1000 & echo ready $!; while :; do wait; done");
  ASSERT_TRUE(deaf.says("\n"));
  EXPECT_EQ(deaf.child->end(0.1), (Exit{SIGKILL, true}));
  EXPECT_TRUE(ended(told(deaf.output)));
  EXPECT_EQ(deaf.child->end(0.1), (Exit{SIGKILL, true})) << "a second time";
}

TEST(Child, AMemberOfTheGroupMayFinishWhatItDoes) {
  Watched watched(
      "sh -c 'trap \"sleep 0.2; echo tidied; exit\" TERM; echo ready; while :; do sleep 0.01; done' & "
      "wait");
  ASSERT_TRUE(watched.says("ready"));
  EXPECT_EQ(watched.child->end(20), (Exit{SIGTERM, true}));
  EXPECT_TRUE(watched.says("tidied"));
}

TEST(Child, DiesWithItsObjectUnlessLetGo) {
  pid_t kept, left;
  {
    Child first({"/bin/sleep", {"1000"}}), second({"/bin/sleep", {"1000"}});
    kept = first.pid();
    left = second.pid();
    second.letGo();
  }
  EXPECT_TRUE(ended(kept));
  EXPECT_EQ(kill(left, SIGKILL), 0);
}

TEST(Child, ARunEndsAtItsTimeAndWhenItsCallIsStopped) {
  Finished late = shell("echo begun; exec sleep 1000", {.seconds = 0.2});
  EXPECT_TRUE(late.tookTooLong);
  EXPECT_EQ(late.output, "begun\n");
  EXPECT_EQ(late.exit, (Exit{SIGTERM, true}));

  std::stop_source source;
  auto scope = Base::stoppingWith(source.get_token());
  Base::Task stopper("stopper", [&] { source.request_stop(); });
  EXPECT_TRUE(shell("sleep 1000").stopped);
}

}  // namespace
