#include "PlimHost/Person/CommandLeave.h"

#include <gtest/gtest.h>

#include "Base/Files/OwnWrites.h"
#include "PlimCore/Files/PlimFolder.h"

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
  EXPECT_EQ(asked, "three;four;");
  Base::tellWrites({});
}
