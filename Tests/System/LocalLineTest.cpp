#include "System/Local/LocalLine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Within.h"
#include "Fakes/Eventually.h"
#include "System/Net/Listener.h"
#include "System/Net/Stream.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

namespace System {
namespace {

using Call = LocalLine::Call;

bool all(pid_t) { return true; }
bool none(pid_t) { return false; }
const LocalLine::Log silent = [](const std::string&) {};

TEST(LocalLine, AnswersPrograms) {
  const std::string much(3'000'000, 'x');
  const LocalLine line(
      "line", [](pid_t caller) { return caller == getpid(); },
      [](const Call& call) { return call.method + ":" + call.bytes; }, silent);
  EXPECT_EQ(LocalLine::call("line", all, {"echo", much + "\n"}), "echo:" + much + "\n");
  EXPECT_EQ(LocalLine::call("line", all, {"nothing", ""}), "nothing:");
}

TEST(LocalLine, TurnsStrangersAway) {
  EXPECT_THROW(LocalLine::call("nobody", all, {"a", ""}), NetError);
  int answered = 0;
  const auto answer = [&](const Call&) { return std::to_string(++answered); };
  {
    std::atomic<int> told = 0;
    const LocalLine closed("line", none, answer, [&](const std::string&) { told++; });
    EXPECT_FALSE(Base::within(0.5, 0.01, [&] { return told > 0; })) << "nobody has called";
    EXPECT_THROW(LocalLine::call("line", all, {"a", ""}), NetError);
    EXPECT_TRUE(eventually([&] { return told > 0; }));
  }
  const LocalLine open("line", all, answer, silent);  // in the place of the one before
  EXPECT_THROW(LocalLine::call("line", none, {"a", ""}), NetError);
  EXPECT_EQ(answered, 0);
  EXPECT_EQ(LocalLine::call("line", all, {"a", ""}), "1");
}

TEST(LocalLine, StopsTheAnswerWhenTheCallerIsGone) {
  Base::Answer<bool> begun, stopped;
  const LocalLine line(
      "line", all,
      [&](const Call&) {
        begun.settle(true);
        Base::Answer<bool>().wait();
        stopped.settle(true);
        return "";
      },
      silent);
  Base::Task caller("caller", [] { EXPECT_THROW(LocalLine::call("line", all, {"a", ""}), NetStopped); });
  begun.wait();
  caller.stop();
  EXPECT_TRUE(stopped.wait(Base::monotonicClock(), Base::monotonicClock().now() + 20));
}

TEST(LocalLine, OutlivesTheFolderItIsIn) {
  const Base::Path folder = Base::homeFolder() / "restored", saved = Base::homeFolder() / "saved";
  const std::string place = folder / "line";
  Base::makeFolders(folder);
  const LocalLine line(
      place, all, [](const Call& call) { return call.bytes; }, silent);
  const auto answers = [&] {
    try {
      return LocalLine::call(place, all, {"a", "here"}) == "here";
    } catch (const NetError&) {
      return false;
    }
  };
  for (int backups = 0; backups < 2; backups++) {  // each brings a socket at which nobody listens
    std::filesystem::remove_all(saved);
    std::filesystem::rename(folder, saved);
    Base::makeFolders(folder);
    Listener{saved / "silent"};
    std::filesystem::rename(saved / "silent", place);
    EXPECT_TRUE(eventually(answers));
  }
}

TEST(Programs, AreKnownByTheirFile) {
  EXPECT_TRUE(runs(getpid(), programOf(getpid())));
  EXPECT_FALSE(runs(getpid(), "/bin/sh"));
  EXPECT_FALSE(runs(getpid(), "/nowhere"));
  EXPECT_EQ(companion("plim-shell").filename(), "plim-shell");
  EXPECT_TRUE(runsCopyOf(getpid(), "/proc/self/exe"));

  const Base::Path copy = Base::homeFolder() / "sleep";
  std::filesystem::copy_file("/usr/bin/sleep", copy);
  const Child sleeper({.program = copy, .arguments = {"60"}});
  EXPECT_FALSE(runs(sleeper.pid(), "/usr/bin/sleep"));
  EXPECT_TRUE(runsCopyOf(sleeper.pid(), "/usr/bin/sleep"));
  EXPECT_FALSE(runsCopyOf(sleeper.pid(), "/bin/sh"));
}

}  // namespace
}  // namespace System
