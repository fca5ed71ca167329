#include "PlimHost/Shell/ShellRun.h"

#include <gtest/gtest.h>
#include <signal.h>

#include "Base/Text/Text.h"
#include "Desktop/Windows/Windows.h"
#include "Fakes/Eventually.h"
#include "Fakes/PlainFilter.h"
#include "Fakes/TestApp.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Shell/ShellFile.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

using namespace plim_host;
using PlimCore::ShellOutput;

namespace {

struct ShellRunTest : testing::Test {
  PlimCore::Policy policy;
  PlainFilter filter;

  std::shared_ptr<PlimCore::ShellJob> start(const std::string& command, PlimCore::Environment environment = {}) {
    return ShellRun::start(command, environment, policy, filter);
  }
  static ShellOutput end(PlimCore::ShellJob& job) {
    job.end(PlimCore::ShellEnd::agent);
    return job.output(30);
  }
  ShellOutput run(const std::string& command, PlimCore::Environment environment = {}) {
    return start(command, std::move(environment))->output(30);
  }
};

}  // namespace

TEST_F(ShellRunTest, GivesWhatACommandWroteAndHowItEnded) {
  EXPECT_EQ(run("echo out; echo err >&2; exit 3"),
            (ShellOutput{.exitCode = 3, .stdout_ = "out\n", .stderr_ = "err\n"}));
  EXPECT_EQ(run("echo \"$X 한글\" $PLIM_SHELL_COMMAND_FILE:t | cut -c1-21", {{"X", "값"}}).stdout_,
            "값 한글 plim-shell\n");
  auto job = start("echo 한글 $PLIM_SHELL_COMMAND_FILE");
  const std::string said = job->output(30).stdout_;
  EXPECT_FALSE(std::filesystem::exists(Base::trimmed(said.substr(said.find(' ') + 1))))
      << said << "although the job is kept";
  EXPECT_EQ(run("pwd").stdout_, Base::homeFolder().string() + "\n");
  EXPECT_EQ(run("yes | head -1").exitCode, 0) << "a pipe that breaks ends its writer";
  EXPECT_EQ(run(": " + std::string(200000, 'x') + "\necho long").stdout_, "long\n");
}

TEST_F(ShellRunTest, KeepsTheEndOfLongOutput) {
  policy.agentShellOutputChars = 100;
  EXPECT_FALSE(run("printf 'x%.0s' {1..100}").cut);
  ShellOutput output = run("printf '가%.0s' {1..5000}; echo end");
  EXPECT_TRUE(output.cut);
  EXPECT_EQ(Base::characters(output.stdout_), 100u);
  EXPECT_TRUE(output.stdout_.ends_with("가end\n"));
}

TEST_F(ShellRunTest, ShowsNoHalfOfAKey) {
  auto job = start("printf 'begun\\nkey-12345678'; sleep 1000");
  ASSERT_TRUE(eventually([&] { return !job->output(0).stdout_.empty(); }));
  EXPECT_EQ(job->output(0).stdout_, "begun\n");
  EXPECT_EQ(end(*job).stdout_, "begun\nkey-12345678") << "what has ended is whole";
}

TEST_F(ShellRunTest, EndsACommandWithAllThatItStarted) {
  policy.agentShellKillGrace = 0.2;
  auto job = start("trap '' TERM; sleep 1000 & echo $!; while true; do sleep 1; done");
  ASSERT_TRUE(eventually([&] { return !job->output(0).stdout_.empty(); }));
  ShellOutput running = job->output(0);
  EXPECT_TRUE(running.running);
  EXPECT_EQ(running.exitCode, -1);
  pid_t sleeper = std::stoi(running.stdout_);
  ShellOutput ended = end(*job);
  EXPECT_EQ(ended.endedBy, PlimCore::ShellEnd::agent);
  EXPECT_FALSE(ended.running || ended.timedOut);
  EXPECT_EQ(ended.exitCode, SIGKILL);
  EXPECT_TRUE(eventually([&] { return kill(sleeper, 0) < 0; }));
}

TEST_F(ShellRunTest, EndsWhatAnAgentLeftBehindWhenItIsCutOff) {
  policy.agentShellKillGrace = 0.2;
  const PlimCore::ShellSettings on = {.local = PlimCore::ShellMode::list, .remote = PlimCore::ShellMode::list};
  std::atomic<bool> holds = true;
  PlimCore::Actor agent = PlimCore::Actor::agent(PlimCore::AgentDoor::local, "x", "key 1");
  auto sleeper = [&] { return pid_t(std::stoi(run("sleep 1000 > /dev/null 2>&1 & echo $!").stdout_)); };
  const pid_t others = sleeper();
  std::get<PlimCore::Actor::Agent>(agent.value).standing.holds = [&] { return holds.load(); };
  pid_t its = 0;
  {
    auto bound = PlimCore::Actor::current.with(agent);
    its = sleeper();  // its command has ended
  }
  ShellRun::endLapsed(on);
  EXPECT_EQ(kill(its, 0), 0);
  holds = false;
  ShellRun::endLapsed(on);
  EXPECT_TRUE(eventually([&] { return kill(its, 0) < 0; }));
  EXPECT_EQ(kill(others, 0), 0);
  auto job = start("sleep 1000");
  ShellRun::endCommands();
  EXPECT_EQ(job->output(30).endedBy, PlimCore::ShellEnd::person);
  EXPECT_TRUE(eventually([&] { return kill(others, 0) < 0; }));
  EXPECT_EQ(run("echo new").stdout_, "new\n");
}

TEST_F(ShellRunTest, EndsTheCommandsOfADoorThatHasNoShellAnyMore) {
  using enum PlimCore::AgentDoor;
  const auto runFor = [&](PlimCore::AgentDoor door) {
    const auto bound = PlimCore::Actor::current.with(PlimCore::Actor::agent(door));
    return start("sleep 1000");
  };
  const auto here = runFor(local), elsewhere = runFor(remote);
  ShellRun::endLapsed({.local = PlimCore::ShellMode::off, .remote = PlimCore::ShellMode::ask});
  EXPECT_EQ(here->output(30).endedBy, PlimCore::ShellEnd::person);
  EXPECT_TRUE(elsewhere->isRunning());
  end(*elsewhere);
}

TEST_F(ShellRunTest, RunsNoNewStartFilesWithWhatThePersonAgreedTo) {
  const Base::Path file = Base::homeFolder() / ".zshenv";
  Base::writeFile(file, "echo started\nplim() { echo mine }\n");
  ShellFile::change([](PlimCore::ShellSettings& settings) {
    settings = {.local = PlimCore::ShellMode::ask, .remote = PlimCore::ShellMode::all, .commands = {"echo"}};
  });
  const auto runFor = [&](PlimCore::AgentDoor door, const std::string& command) {
    const auto bound = PlimCore::Actor::current.with(PlimCore::Actor::agent(door));
    return run(command).stdout_;
  };
  using enum PlimCore::AgentDoor;
  EXPECT_EQ(runFor(local, "echo listed"), "listed\n");
  EXPECT_EQ(runFor(local, "zsh -c 'echo inner'"), "inner\n");
  EXPECT_EQ(runFor(local, "printf asked"), "asked");
  EXPECT_EQ(runFor(remote, "echo any"), "started\nany\n") << "the person lets it run everything";
  EXPECT_FALSE(runFor(remote, "plim help").starts_with("started"));
  Base::removeFile(file);
  ShellFile::change([](PlimCore::ShellSettings& settings) { settings = {}; });
}

/// Else what it changes in plim's files would pass for the person's doing.
TEST_F(ShellRunTest, KnowsOfACommandFromItsStartUntilAllOfItHasEnded) {
  ASSERT_TRUE(eventually([] { return !ShellRun::hasRun(0); }));
  const auto job = start("sleep 1000 > /dev/null 2>&1 & echo $!");
  EXPECT_TRUE(ShellRun::hasRun(0));
  const pid_t left = std::stoi(job->output(30).stdout_);
  EXPECT_TRUE(eventually([] { return !ShellRun::isUnderWay(); }));
  EXPECT_TRUE(ShellRun::hasRun(0));
  kill(left, SIGTERM);
  EXPECT_TRUE(eventually([] { return !ShellRun::hasRun(0); }));
  EXPECT_TRUE(ShellRun::hasRun(60)) << "what changed a minute ago may be its doing";
}

/// It may be over before anybody watches it.
TEST_F(ShellRunTest, GivesWhatAQuickCommandWroteAlsoWhereSomethingRunsOn) {
  for (int i = 0; i < 40; i++) ASSERT_EQ(run("sleep 3 > /dev/null 2>&1 & echo said").stdout_, "said\n") << i;
}

/// A warning that nobody reads would end an application with the person's work in it.
TEST_F(ShellRunTest, WhatRunsOnMayWrite) {
  const Base::Path done = Base::homeFolder() / "done";
  EXPECT_EQ(run("(sleep 0.5; echo late && echo late >&2 && touch " + done.string() + ") &").exitCode, 0);
  EXPECT_TRUE(eventually([&] { return std::filesystem::exists(done); }));
}

/// An application may hold unsaved work.
TEST_F(ShellRunTest, LeavesThePersonWhatWasOpenedForThem) {
  policy.agentShellKillGrace = 0.2;
  const Base::Path note = Base::homeFolder() / "shopping.txt";
  Base::writeFile(note, "milk\n");
  auto windows = Desktop::makeWindows();
  auto shown = [&](std::string_view title) {
    for (const Desktop::Window& each : windows->windows(true)) {
      if (each.title.value_or("").find(title) != std::string::npos) return each.pid;
    }
    return 0;
  };
  TestApp::forgetUnsaved();
  const std::string gio = System::companion("plim-shell").replace_filename("openers/gio");  // first on a host's path
  run(gio + " launch /usr/share/applications/org.xfce.mousepad.desktop " + note.string());
  const auto loop = start("exec xterm -T Loop");
  EXPECT_TRUE(eventually([&] { return shown("shopping.txt") && shown("Loop"); }, std::chrono::seconds(30)));
  ShellRun::endCommands();
  EXPECT_TRUE(eventually([&] { return !shown("Loop"); }));
  EXPECT_FALSE(loop->output(30).running);  // it uses the filter until then
  EXPECT_TRUE(eventually([] { return !ShellRun::hasRun(0); }));
  const pid_t editor = shown("shopping.txt");
  ASSERT_TRUE(editor);
  kill(editor, SIGTERM);
  EXPECT_TRUE(eventually([&] { return kill(editor, 0) != 0; })) << "the next one would ask it for its document";
}

/// A program runs once for all: the person's own document may lie in it by then.
TEST_F(ShellRunTest, EndsNoApplicationThatShowsAWindow) {
  policy.agentShellKillGrace = 0.2;
  auto windows = Desktop::makeWindows();
  const auto shown = [&](std::string_view title) {
    for (const Desktop::Window& each : windows->windows(true)) {
      if (each.title.value_or("").find(title) != std::string::npos) return each.pid;
    }
    return 0;
  };
  TestApp::forgetUnsaved();
  const struct {
    const char* command;
    bool stays;
  } cases[] = {{"mousepad --disable-server TITLE.txt", true},
               {"mousepad --disable-server TITLE.txt & sleep 1000", true},
               {"(setsid mousepad --disable-server TITLE.txt &) ; sleep 1000", true},
               {"xterm -T TITLE", false},
               {"xterm -T TITLE -e sh -c 'trap : TERM HUP; while :; do sleep 1; done'", false}};
  int number = 0;
  for (const auto& each : cases) {
    const std::string title = "kept-" + std::to_string(++number);
    Base::writeFile(Base::homeFolder() / (title + ".txt"), "text");
    const auto job = start(Base::replaced(each.command, "TITLE", title));
    ASSERT_TRUE(eventually([&] { return shown(title) != 0; }, std::chrono::seconds(30))) << each.command;
    const ShellOutput ended = end(*job);
    EXPECT_FALSE(ended.running) << each.command;
    EXPECT_EQ(ended.endedBy, PlimCore::ShellEnd::agent) << each.command;
    ShellRun::endCommands();
    EXPECT_TRUE(eventually([] { return !ShellRun::hasRun(0); })) << each.command;
    const pid_t program = shown(title);
    EXPECT_EQ(program != 0, each.stays) << each.command;
    if (program) kill(program, SIGKILL);
  }
}

/// The editor would add them to that window, in front of the person's text.
TEST_F(ShellRunTest, OpensNothingInTheWindowInWhichThePersonWrites) {
  auto windows = Desktop::makeWindows();
  const auto showing = [&](const std::string& document) {
    std::optional<Desktop::Window> found;
    for (const Desktop::Window& each : windows->windows(true)) {
      if (each.title.value_or("").find(document) != std::string::npos) found = each;
    }
    return found;
  };
  const Base::Path home = Base::homeFolder();
  for (const char* each : {"letter.txt", "first.txt", "second.txt"}) Base::writeFile(home / each, "text");
  TestApp editor("mousepad", {home / "letter.txt"});
  ASSERT_TRUE(eventually([&] { return showing("letter.txt").has_value(); }));
  const std::string opener = System::companion("plim-shell").replace_filename("openers/gio");
  const std::pair<std::string, std::string> commands[] = {
      {"first.txt", "mousepad "},
      {"second.txt", opener + " launch /usr/share/applications/org.xfce.mousepad.desktop "}};
  for (const auto& [document, command] : commands) {
    run(command + document);
    EXPECT_TRUE(eventually([&] { return showing(document).has_value(); })) << command;
    EXPECT_TRUE(showing("letter.txt")) << command;
    EXPECT_EQ(showing(document).value_or(Desktop::Window()).pid, editor.pid()) << command;
  }
}

TEST_F(ShellRunTest, LetsAnEditorTellItsVersion) {
  const ShellOutput output = run("timeout 20 featherpad --version");
  EXPECT_EQ(output.exitCode, 0) << "it shows a file of that name";
  EXPECT_NE(output.stdout_.find("FeatherPad"), std::string::npos) << output.stdout_;
}

TEST_F(ShellRunTest, StopsWhatTakesTooLong) {
  policy.agentShellTimeout = 0.3;
  ShellOutput output = run("echo begun; sleep 1000");
  EXPECT_TRUE(output.timedOut);
  EXPECT_EQ(output.stdout_, "begun\n");
}

TEST(ShellFileTest, AllowsTheVeryCommandAndNoOther) {
  ShellFile::change([](PlimCore::ShellSettings& settings) { settings = {.local = PlimCore::ShellMode::list}; });
  ShellFile::allow("rm   'a  b'");
  ShellFile::allow("rm 'a  b'");
  auto settings = ShellFile::load();
  EXPECT_EQ(settings.commands, std::vector<std::string>{"=rm 'a  b'"});
  auto admits = [&](std::string_view command) {
    return PlimCore::ShellAccess::admit(command, PlimCore::AgentDoor::local, settings).allows();
  };
  EXPECT_TRUE(admits(" rm \t'a  b'"));
  EXPECT_FALSE(admits("rm 'a b'"));
  EXPECT_FALSE(admits("rm 'a  b' c"));
}

TEST(ShellFileTest, TurnsTheShellOffWhileItCannotBeRead) {
  Base::writeFile(ShellFile::file().path(), "{}");
  EXPECT_EQ(ShellFile::load(), PlimCore::ShellSettings::closed());
  EXPECT_EQ(ShellFile::command({"local", "all"}), 2);
  EXPECT_EQ(Base::readFile(ShellFile::file().path()), "{}");
  ShellFile::file().remove();
  EXPECT_EQ(ShellFile::command({"local", "ask"}), 0);
  EXPECT_EQ(ShellFile::load().local, PlimCore::ShellMode::ask);
  EXPECT_EQ(ShellFile::command({"locally", "ask"}), 2);
}
