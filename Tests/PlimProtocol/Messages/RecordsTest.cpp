#include <gtest/gtest.h>

#include <limits>

#include "PlimProtocol/Messages/AgentNotices.h"
#include "PlimProtocol/Messages/Input.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimProtocol/Messages/Menus.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "PlimProtocol/Messages/Windows.h"

using namespace PlimProtocol;

namespace {

/// The record is written as this text, and read back from it.
template <class T>
void bothWays(const T& record, const std::string& text) {
  EXPECT_EQ(JSONWire::encode(record), text);
  EXPECT_EQ(JSONWire::decode<T>(text), record) << text;
}

TEST(DeviceRecords, AreTheseTexts) {
  bothWays(AgentActed{"mcp", "click", {}}, R"({"action":"click","client":"mcp"})");
  bothWays(AgentActed{"a/b", "openUrl", ""}, R"({"action":"openUrl","client":"a\/b","summary":""})");
  bothWays(AgentsStopped{true}, R"({"stopped":true})");
  bothWays(RemoteDoor{true, 2, false, "Ana"}, R"({"active":false,"client":"Ana","open":true,"signIns":2})");
  bothWays(Hello{}, "{}");
  bothWays(Hello{"plim", "7", 1, "phone", "ko", false},
           R"({"app":"plim","build":"7","cardsOnly":false,"device":"phone","language":"ko","protocol":1})");
  bothWays(Goodbye{Goodbye::unsupported, {}, false}, R"({"reason":"unsupported","reconnect":false})");
  bothWays(Goodbye{"moved", "plim stopped on the computer.", {}},
           R"({"message":"plim stopped on the computer.","reason":"moved"})");
  bothWays(ClientStats{60, 12.5, 8, 0, {}, {}}, R"({"fps":60,"latencyMs":12.5,"lost":0,"rttMs":8})");
  bothWays(HostSettings{StreamQuality::sharp, {}, {}}, R"({"quality":"sharp"})");
  bothWays(
      PromptShown{.id = -1'000'000,
                  .app = "plim",
                  .text = "?",
                  .buttons = {"거절", "승인"},
                  .life = 90,
                  .answers = {{{"no", 0}, {"yes", 1}}},
                  .primary = 1},
      R"({"answers":{"no":0,"yes":1},"app":"plim","buttons":["거절","승인"],"id":-1000000,"life":90,"primary":1,"text":"?"})");
  bothWays(PromptChoice{3, 1, "secret"}, R"({"button":1,"id":3,"text":"secret"})");
  bothWays(PromptGone{9'007'199'254'740'993}, R"({"id":9007199254740993})");
}

TEST(DeviceRecords, OfWindowsAndMenusAreTheseTexts) {
  bothWays(ClipboardText{"a\nb"}, R"({"text":"a\nb"})");
  bothWays(StreamSource{}, "{}");
  bothWays(LaunchApp{"org.gnome.gedit"}, R"({"bundleID":"org.gnome.gedit"})");
  bothWays(AppList{{{{"a", "A"}, {"b", {}}}}}, R"({"apps":[{"bundleID":"a","name":"A"},{"bundleID":"b"}]})");
  bothWays(WindowList{{{{.id = 4'294'967'295, .title = "t", .width = 640, .height = 480}}},
                      StreamSource{7, {}},
                      {{{.id = 1, .main = true, .x = -1920, .y = 0, .plim = false}}},
                      {}},
           R"({"active":{"window":7},"displays":[{"id":1,"main":true,"plim":false,"x":-1920,"y":0}],)"
           R"("windows":[{"height":480,"id":4294967295,"title":"t","width":640}]})");
  bothWays(MenuRequest{{"File", "Export"}}, R"({"path":["File","Export"]})");
  bothWays(MacMenu{{}, {"File"}, {{{"File", "Save"}, true, "cmd+s", false}}, {}},
           R"({"items":[{"enabled":true,"path":["File","Save"],"shortcut":"cmd+s","submenu":false}],"path":["File"]})");
  bothWays(KeepValue{.name = "bank",
                     .value = "v",
                     .login = KeepLogin{"me", {{KeepPlace::Site{"a.com", true}}, {KeepPlace::App{"a"}}}, {}},
                     .edit = true},
           R"({"edit":true,"login":{"account":"me","places":[{"site":{"address":"a.com","thisHostOnly":true}},)"
           R"({"app":{"bundleID":"a"}}]},"name":"bank","replace":false,"value":"v"})");
}

TEST(DeviceRecords, RefuseWhatTheyAreNot) {
  EXPECT_FALSE(JSONWire::decode<WindowList>(R"({"displays":[{"name":"x"}]})"));
  EXPECT_FALSE(JSONWire::decode<KeepLogin>(R"({"account":"a","places":[{}]})"));
  EXPECT_FALSE(JSONWire::decode<AgentsStopped>(R"({"stopped":1})"));
  EXPECT_FALSE(JSONWire::decode<AgentsStopped>("{}"));
  EXPECT_FALSE(JSONWire::decode<Hello>(R"({"cardsOnly":"true"})"));
  EXPECT_FALSE(JSONWire::decode<Hello>(""));
  EXPECT_FALSE(JSONWire::decode<HostSettings>(R"({"quality":"best"})"));
  EXPECT_EQ(JSONWire::decode<Hello>(R"({"app":null,"later":1})"), Hello{});
  EXPECT_FALSE(Hello{.protocol = 2}.spokenHere());
  EXPECT_TRUE(Hello{}.spokenHere());
  EXPECT_EQ(JSONWire::encode(ClientStats{.rttMs = std::numeric_limits<double>::infinity()}), "{}");
}

TEST(PromptCards, AgeAndHideWhatIsTyped) {
  EXPECT_EQ(PromptShown{.life = 120}.aged(30).life, 90);
  EXPECT_EQ(PromptShown{.life = 20}.aged(30).life, 0);
  EXPECT_EQ(PromptShown{}.aged(30).life, std::nullopt);
  EXPECT_EQ(PromptChoice({1, 0, "word"}).description(), "PromptChoice(id: 1, button: 0, text: hidden)");
}

}  // namespace
