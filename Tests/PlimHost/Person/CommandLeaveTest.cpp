#include "PlimHost/Person/CommandLeave.h"

#include <gtest/gtest.h>

#include "Base/Files/OwnWrites.h"
#include "PlimCore/Files/PlimFolder.h"
#include "System/Processes/Child.h"

using namespace plim_host;

/// The process is both ends, so it hears of its own writes.
TEST(CommandLeave, AsksThePersonWhereAnAgentMayHaveRunACommand) {
  bool isAgents = false, agrees = false;
  std::string asked;
  Base::makeFolders(PlimCore::PlimFolder::path());
  const auto host = CommandLeave::give({[&](pid_t) { return isAgents; },
                                        [&](const std::string& command) {
                                          asked += command + ";";
                                          return agrees;
                                        },
                                        [](const std::string&) {}});
  EXPECT_FALSE(CommandLeave::refusal("one", true));
  isAgents = true;
  EXPECT_FALSE(CommandLeave::refusal("two", false)) << "it takes something from agents";
  EXPECT_TRUE(CommandLeave::refusal("three", true));
  agrees = true;
  EXPECT_FALSE(CommandLeave::refusal("four", true));
  const std::string client =
      "use IO::Socket::UNIX; $s = IO::Socket::UNIX->new(shift); print $s qq(asks 4\\nfive); print <$s>";
  const System::Child other(
      {.program = "/usr/bin/perl", .arguments = {"-e", client, PlimCore::PlimFolder::path() / "command-line"}});
  EXPECT_EQ(other.wait({}), System::Exit{0});
  EXPECT_EQ(asked, "three;four;") << "what another program calls a command is shown to nobody";
  Base::tellWrites({});
}
