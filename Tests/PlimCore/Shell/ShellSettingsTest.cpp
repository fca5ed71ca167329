#include "PlimCore/Shell/ShellSettings.h"

#include <gtest/gtest.h>

#include "PlimCore/Shell/ShellJob.h"

namespace PlimCore {
namespace {

TEST(ShellAccess, ListsSingleCommandsByTheirWords) {
  struct Case {
    std::vector<std::string> list;
    const char* command;
    bool listed;
  };
  const Case cases[] = {
      {{"git status"}, "git status", true},
      {{"git status"}, " git \t status -s", true},
      {{"git status"}, "git stash", false},
      {{"git status"}, "git statusx", false},
      {{"git status"}, "git", false},
      {{"=git status"}, "git  status", true},
      {{"=git status"}, "git status -s", false},
      {{"", "  "}, "ls", false},
      {{"="}, "", true},
      {{"="}, "ls", false},
      {{"ls", "git"}, "git push", true},
      {{"git"}, "git push; rm x", false},
      {{"git"}, "git $HOME", false},
      {{"git"}, "git `x`", false},
      {{"git"}, "git a\r\nrm x", false},
      {{"git"}, "git <f", false},
  };
  for (const Case& each : cases) EXPECT_EQ(ShellAccess::listed(each.command, each.list), each.listed) << each.command;
}

TEST(ShellAccess, AdmitsByDoorAndMode) {
  const Admission allow{Admission::Allow{}};
  const Admission card{Admission::NeedsConfirmation{}};
  const Admission closed{Admission::Denied{"shell is off on this computer"}};
  const Admission unlisted{Admission::Denied{"not on the shell allow list (one command only; no ; & | $ ` ( ) < >)"}};
  using enum ShellMode;
  struct Case {
    ShellMode mode;
    const char* command;
    Admission admission;
  };
  const Case cases[] = {
      {off, "plim", closed},     {list, "plim status", allow},   {list, "plim status; rm x", unlisted},
      {list, "make all", allow}, {list, "ls", unlisted},         {ask, "ls", card},
      {ask, "make", allow},      {all, "a; b", allow},           {list, "ctest -R a", allow},
      {ask, "ctest -R a", card}, {list, "npm install", unlisted}};
  for (const Case& each : cases) {
    ShellSettings local{each.mode, off, {"make"}};
    ShellSettings remote{off, each.mode, {"make"}};
    EXPECT_EQ(ShellAccess::admit(each.command, AgentDoor::local, local), each.admission) << each.command;
    EXPECT_EQ(ShellAccess::admit(each.command, AgentDoor::remote, remote), each.admission) << each.command;
    EXPECT_EQ(ShellAccess::admit(each.command, AgentDoor::remote, local), closed);
  }
  EXPECT_EQ(ShellAccess::admit("ls", AgentDoor::local, ShellSettings::closed()), closed);
}

TEST(ShellSettings, NeedEveryFieldInTheirFile) {
  auto read = [](const char* text) { return Base::fromJSON<ShellSettings>(Base::JSON::parse(text)); };
  EXPECT_EQ(read(R"({"local":"ask","remote":"off","commands":["ls"]})"),
            (ShellSettings{ShellMode::ask, ShellMode::off, {"ls"}}));
  EXPECT_THROW(read(R"({"local":"ask","remote":"off"})"), Base::JSONError);
  EXPECT_THROW(read(R"({"local":"on","remote":"off","commands":[]})"), Base::JSONError);
}

TEST(EndedJob, GivesItsOutput) {
  ShellOutput output{.exitCode = 2, .stdout_ = "a", .stderr_ = "b"};
  EndedJob job(output);
  job.end(ShellEnd::agent);
  EXPECT_EQ(job.output(0), output);
}

}  // namespace
}  // namespace PlimCore
