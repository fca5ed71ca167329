#include "PlimHost/Launch/LaunchFile.h"

#include <gtest/gtest.h>

#include "plim-host/Start/CommandLine.h"

using namespace plim_host;
using PlimCore::LaunchSetting;
using PlimCore::LaunchSwitch;

namespace {

struct LaunchFileTest : testing::Test {
  ~LaunchFileTest() override { Base::removeFile(LaunchFile::path()); }

  static void put(std::string_view json) { Base::writeFile(LaunchFile::path(), json); }

  /// What a start prints, and the texts it uses.
  static std::string start(const std::vector<std::string>& arguments) {
    testing::internal::CaptureStdout();
    std::string used;
    for (const auto& [setting, value] : LaunchFile::resolveSettings(arguments)) used += value.text + " ";
    LaunchFile::resolveSwitches(arguments);
    std::fflush(stdout);
    return testing::internal::GetCapturedStdout() + used;
  }
};

}  // namespace

TEST_F(LaunchFileTest, UsesFlagsThenSavedValuesThenDefaults) {
  EXPECT_EQ(start({"--port", "4433"}), "4433 4434 0  ");
  put(R"({"mcpPort":"4500","menuBar":false,"port":"4436","future":true})");
  EXPECT_EQ(start({"--mcp-port", "a\"b"}),
            "launch: \"future\" in launch.json is left out: no setting takes it\n"
            "launch: port \"4436\" (launch.json)\n"
            "launch: mcpPort \"a\\\"b\" (--mcp-port)\n"
            "launch: menuBar off (launch.json)\n4436 a\"b 0  ");
  std::string said = start({"--map-port"});
  EXPECT_NE(said.find("launch: port \"4436\" in launch.json is left out: "), std::string::npos) << said;
  EXPECT_NE(
      said.find("; 4433 is used\nlaunch: mapPort on (--map-port)\nlaunch: menuBar off (launch.json)\n4433 4500 0"),
      std::string::npos)
      << said;
}

TEST_F(LaunchFileTest, SavesWhatCanBeUsedAndKeepsTheRest) {
  put(R"({"future":"x"})");
  LaunchFile::save(LaunchSetting::agentApps, " a.b , c.d ");
  LaunchFile::save(LaunchSwitch::mcpRelay, true);
  EXPECT_THROW(LaunchFile::save(LaunchSetting::port, "0"), OptionRefused);
  EXPECT_THROW(LaunchFile::save(LaunchSetting::mcpRemotePort, " 4434 "), OptionRefused);
  EXPECT_EQ(LaunchFile::texts(), (std::map<std::string, std::string>{{"agentApps", "a.b,c.d"}, {"future", "x"}}));
  EXPECT_EQ(LaunchFile::switches(), (std::map<std::string, bool>{{"mcpRelay", true}}));
}

TEST_F(LaunchFileTest, StartsWithoutAFileItCannotReadAndNeverWritesOverIt) {
  put(R"({"port":4500})");
  EXPECT_NE(start({}).find("; starting with the flags only"), std::string::npos);
  EXPECT_THROW(LaunchFile::save(LaunchSetting::port, "4600"), Base::JSONError);
  EXPECT_EQ(Base::readFile(LaunchFile::path()), R"({"port":4500})");
}

TEST_F(LaunchFileTest, StartsWithoutAPortThatIsNone) {
  put(R"({"port":"70000","mcpPort":"none"})");
  EXPECT_EQ(launchOf({}).port, 4433);
  EXPECT_EQ(launchOf({}).mcpPort, 4434);
}

TEST_F(LaunchFileTest, KeepsAgentsToTheAppsOfTheFlagWhileItCannotBeRead) {
  put(R"({"agentApps":"org.mail",)");
  EXPECT_EQ(launchOf({}).agentApps, std::set<std::string>());
  const Launch named = launchOf({"--agent-apps", "org.notes"});
  EXPECT_EQ(named.agentApps, std::set<std::string>{"org.notes"});
  EXPECT_NE(named.agentAppsNote.find("launch.json cannot be read"), std::string::npos);
  put(R"({"agentApps":["org.mail"]})");
  EXPECT_EQ(launchOf({}).agentApps, std::set<std::string>());
  put(R"({"agentApps":"org.mail"})");
  EXPECT_EQ(launchOf({}).agentApps, std::set<std::string>{"org.mail"});
  EXPECT_EQ(launchOf({}).agentAppsNote, "");
}
