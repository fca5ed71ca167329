#include "PlimHost/Settings/CommandLeave.h"

#include <gtest/gtest.h>

#include "Base/Files/OwnWrites.h"
#include "PlimCore/Files/PlimFolder.h"
#include "System/Processes/Child.h"

using namespace plim_host;

/// It may put back what was changed, and the command says that it was done.
TEST(CommandLeave, TellsOfAHostOfAnotherBuild) {
  Base::makeFolders(PlimCore::PlimFolder::path());
  const Base::Path file = PlimCore::PlimFolder::path() / "shell.json";
  const System::LocalLine host(
      PlimCore::PlimFolder::path() / "command-line", [](pid_t) { return true; },
      [](const System::LocalLine::Call&) { return "none"; }, [](const std::string&) {});
  testing::internal::CaptureStderr();
  EXPECT_FALSE(CommandLeave::take("one", false).refusal);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "nothing was changed yet";
  testing::internal::CaptureStderr();
  Base::writeFile(file, "off");
  EXPECT_NE(testing::internal::GetCapturedStderr().find("another build"), std::string::npos);
  Base::tellWrites({});
  Base::removeFile(file);
}

/// The process is both ends, so it hears of its own writes.
TEST(CommandLeave, AsksThePersonWhereAnAgentMayHaveRunACommand) {
  bool isAgents = false, agrees = false, restarts = false;
  std::string asked;
  Base::makeFolders(PlimCore::PlimFolder::path());
  const auto host = CommandLeave::give({[&](pid_t) { return isAgents; },
                                        [&](const std::string& command) {
                                          asked += command + ";";
                                          return agrees ? std::optional<std::string>("phone") : std::nullopt;
                                        },
                                        [&] { return restarts; },
                                        [](const std::string&, const std::string& bytes) { return bytes == "all"; },
                                        [](const std::string&) {}});
  EXPECT_FALSE(CommandLeave::take("one", true).refusal);
  isAgents = true;
  EXPECT_FALSE(CommandLeave::take("two", false).refusal) << "it takes something from agents";
  EXPECT_TRUE(CommandLeave::take("three", true).refusal);
  agrees = true;
  const CommandLeave::Leave leave = CommandLeave::take("four", true);
  EXPECT_FALSE(leave.refusal);
  EXPECT_EQ(leave.by, "phone");
  const std::string client =
      "use IO::Socket::UNIX; $s = IO::Socket::UNIX->new(shift); print $s qq(asks 4\\nfive); print <$s>";
  const System::Child other(
      {.program = "/usr/bin/perl", .arguments = {"-e", client, PlimCore::PlimFolder::path() / "command-line"}});
  EXPECT_EQ(other.wait({}), System::Exit{0});
  EXPECT_EQ(asked, "three;four;") << "what another program calls a command is shown to nobody";
  restarts = true;
  const System::Finished newer =
      System::run("/usr/bin/perl", {"-e", client, PlimCore::PlimFolder::path() / "command-line"});
  EXPECT_NE(newer.output.find("anew"), std::string::npos) << "a build that took this one's place";
  Base::tellWrites({});

  isAgents = false;
  const Base::Path shell = PlimCore::PlimFolder::path() / "shell.json";
  const auto say = [](const std::string& word, const std::string& bytes) {
    return System::LocalLine::call(PlimCore::PlimFolder::path() / "command-line", [](pid_t) { return true; },
                                   {word, bytes});
  };
  const auto writes = [&](const char* word, const std::string& bytes) {
    say(say(word, "") + "/shell.json", bytes);
    return Base::takeOwnWrite(shell, bytes);
  };
  EXPECT_TRUE(writes("runs", "off"));
  EXPECT_FALSE(writes("runs", "all")) << "which was not asked for";
  EXPECT_TRUE(writes("loosens", "all"));
  const std::string announcing =
      "use IO::Socket::UNIX; $/ = undef;"
      "sub ask { $s = IO::Socket::UNIX->new($ARGV[0]); print $s $_[0]; return scalar <$s> }"
      "ask(qq($ARGV[1] 0\\n)) =~ /\\n(\\S+)/; ask(qq($1/shell.json 3\\nall))";
  for (const char* word : {"runs", "loosens"}) {
    const System::Child program({.program = "/usr/bin/perl",
                                 .arguments = {"-e", announcing, PlimCore::PlimFolder::path() / "command-line", word}});
    EXPECT_EQ(program.wait({}), System::Exit{0});
    EXPECT_FALSE(Base::takeOwnWrite(shell, "all")) << word << ": another program's change is not the person's";
  }
}
