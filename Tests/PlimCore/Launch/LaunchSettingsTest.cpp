#include "PlimCore/Launch/LaunchSettings.h"
#include "PlimCore/Settings/Policy.h"

#include <gtest/gtest.h>

namespace PlimCore {
namespace {

using PlimWords::Lang;

TEST(LaunchSwitch, FlagWinsOverSavedOverDefault) {
  using enum LaunchSwitch;
  EXPECT_EQ(resolve(menuBar, {"plim-host", "--no-menu-bar"}, {{"menuBar", true}}), (ResolvedSwitch{false, true}));
  EXPECT_EQ(resolve(menuBar, {}, {{"menuBar", false}}), (ResolvedSwitch{false, false}));
  EXPECT_EQ(resolve(menuBar, {}, {}), (ResolvedSwitch{true, false}));
  EXPECT_EQ(resolve(mapPort, {"--map-port"}, {{"mapPort", false}}), (ResolvedSwitch{true, true}));
  EXPECT_EQ(resolve(mapPort, {"--map-port=1"}, {}), (ResolvedSwitch{false, false}));
}

TEST(LaunchSetting, FlagWinsOverSavedOverDefault) {
  using enum LaunchSetting;
  const std::vector<std::string> arguments = {"--port", "--mcp-port", "5000", "--port", "1", "--agent-apps"};
  EXPECT_EQ(resolve(port, arguments, {}), (ResolvedSetting{"--mcp-port", true}));
  EXPECT_EQ(resolve(mcpPort, arguments, {}), (ResolvedSetting{"5000", true}));
  EXPECT_EQ(resolve(agentApps, arguments, {{"agentApps", "a"}}), (ResolvedSetting{"", true}));
  EXPECT_EQ(resolve(mcpRemotePort, arguments, {{"mcpRemotePort", "4440"}}), (ResolvedSetting{"4440", false}));
  EXPECT_EQ(resolve(mcpRemotePort, arguments, {}), (ResolvedSetting{"0", false}));
}

TEST(LaunchSetting, IsCleaned) {
  EXPECT_EQ(cleaned(" \n4433\t "), "4433");
  EXPECT_EQ(cleaned("  com.apple.Safari , ,\tcom.google.Chrome,, "), "com.apple.Safari,com.google.Chrome");
}

TEST(LaunchSetting, ComplainsInThePersonsLanguage) {
  using enum LaunchSetting;
  struct Case {
    LaunchSetting which;
    const char* text;
    bool fine;
  };
  const Case cases[] = {{port, " 4433 ", true},
                        {port, "+4433", true},
                        {port, "0", false},
                        {port, "65536", false},
                        {port, "", false},
                        {port, "44x", false},
                        {mcpPort, "0", true},
                        {mcpPort, "", false},
                        {mcpRemotePort, "-1", false},
                        {agentApps, "", true},
                        {agentApps, "a.b, c.d", true},
                        {agentApps, "a.b, c d", false}};
  for (const Case& each : cases) {
    EXPECT_EQ(!problem(each.which, each.text, Lang::en), each.fine) << Base::textOf(each.which) << " " << each.text;
  }
  EXPECT_EQ(problem(port, "0", Lang::en), "A port is a number from 1 to 65535");
  EXPECT_EQ(problem(mcpPort, "x", Lang::ko), "포트는 0(꺼짐)부터 65535까지의 숫자예요");
  EXPECT_EQ(problem(agentApps, "a b", Lang::en)->substr(0, 24), "Write apps as ids split ");
}

TEST(LaunchSetting, FindsPortClashes) {
  using enum LaunchSetting;
  const Policy& policy = Policy::standard();
  struct Case {
    uint16_t port, mcp, remote;
    std::vector<LaunchSetting> settings;
    const char* why;
  };
  const Case cases[] = {
      {4436, 0, 0, {port}, "The QUIC port 4436 is the one the path layer uses inside"},
      {4433, 0, 0, {}, ""},
      {4433, 4440, 4440, {mcpPort, mcpRemotePort}, "The MCP door and the remote door both use port 4440"},
      {4433, 4445, 0, {mcpPort}, "The MCP door's port 4445 is the one the plim.example door uses"},
      {4433, 4434, 4445, {}, ""},
  };
  for (const Case& each : cases) {
    std::optional<PortClash> clash = portClash(each.port, each.mcp, each.remote, policy);
    EXPECT_EQ(clash ? clash->settings : std::vector<LaunchSetting>(), each.settings);
    EXPECT_EQ(clash ? say(clash->why, Lang::en) : "", each.why);
  }
}

}  // namespace
}  // namespace PlimCore
