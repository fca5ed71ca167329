#include "plim-host/MenuBar/MenuPages.h"

#include <gmock/gmock.h>

#include "Fakes/Eventually.h"
#include "Fakes/FakeHost.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimProtocol/Messages/Options.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Loop/AgentSeen.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/PlimCard.h"
#include "plim-host/MenuBar/MenuPicks.h"

using namespace plim_host;
using PlimProtocol::ClientStats;
using PlimWords::Lang;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct MenuPagesTest : FakeHost {
  MenuPagesTest() { host.language = Lang::en; }

  /// At `at`.
  void acted(double at, const std::string& action, std::optional<std::string> summary = {}, bool reading = false,
             std::optional<double> waitingUntil = {}) {
    host.lastAgent = LastAgent{{{"claude-code", action, std::move(summary)}, waitingUntil, reading}, at};
  }
  /// Title and detail of the pill, and for how long it shows; empty without one.
  std::string pill(double now, std::optional<double> stoppedAt = {}) {
    const std::optional<PillLook> look = pillLook(host, stoppedAt, now);
    if (!look) return "";
    return look->title + " / " + look->detail(look->seconds) + " / " + std::to_string(int(look->seconds * 10));
  }
};

TEST_F(MenuPagesTest, ShowsDevicesWithWhatTheyTold) {
  const std::pair<std::optional<ClientStats>, const char*> cases[] = {
      {std::nullopt, "QUIC | – ms · Paused · 10 Mbps"},
      {ClientStats{.fps = 30, .latencyMs = 12.5, .rttMs = 3, .route = "near"},
       "Same network · QUIC | 13 ms · 30 fps · 10 Mbps"},
      {ClientStats{.fps = 0, .rttMs = 40.4, .route = "relay"}, "Relay · QUIC | 40 ms · Paused · 10 Mbps"},
      {ClientStats{.latencyMs = NAN, .route = "pigeon"}, "QUIC | – ms · Paused · 10 Mbps"}};
  for (const auto& [stats, shown] : cases) {
    host.clients.at(1).stats = stats;
    const MenuPage::Device device = menuPage(host, 0).devices.at(0);
    EXPECT_EQ(device.route + " | " + device.numbers, shown);
  }
  host.desktopShown.quality = PlimProtocol::StreamQuality::fast;
  session.policy.qualities = {{0.4, 2500}};
  EXPECT_THAT(menuPage(host, 0).devices.at(0).numbers, HasSubstr("2.5 Mbps"));

  host.clients.at(1).name = "b";
  host.clients.at(2).name = "a";
  const MenuPage page = menuPage(host, 0);
  EXPECT_EQ(page.connected, "2 connected");
  EXPECT_EQ(page.devices.at(0).link, 2u) << "by name";
  EXPECT_EQ(page.devices.at(0).showing, "Showing: Whole desktop");

  host.desktopShown.windows = {{.id = 7, .title = "Letter", .app = "Editor"}, {.id = 8, .title = "Alone"}};
  host.desktopShown.source = PlimProtocol::StreamSource{.window = 7};
  EXPECT_EQ(menuPage(host, 0).devices.at(0).showing, "Showing: Editor — Letter");
  host.desktopShown.source = PlimProtocol::StreamSource{.window = 8};
  EXPECT_EQ(menuPage(host, 0).devices.at(0).showing, "Showing: Alone");
}

TEST_F(MenuPagesTest, AsksWhatAgentsNeedThePersonsWordFor) {
  testing::internal::CaptureStdout();
  cardAsked(PlimMCP::PhoneCard{.id = 1'000'004,
                               .text = PlimWords::phrase("금고 항목 %@", "bank"),
                               .buttons = {PlimWords::phrase("거절"), PlimWords::phrase("승인")},
                               .value = "s3cret",
                               .vault = {1}})
      .handle(host);
  putCard(host, {.id = PlimCore::PersonCardID::unlockWire, .make = [](Lang) { return PlimProtocol::PromptShown(); }});

  const std::vector<MenuPage::Question> questions = menuPage(host, 0).questions;
  ASSERT_EQ(questions.size(), 1u) << "nobody unlocks a screen in a window behind the lock";
  EXPECT_EQ(questions[0].text + " / " + questions[0].value, "vault item bank / s3cret");
  EXPECT_EQ(questions[0].note, "") << "it is for phones";
  EXPECT_THAT(questions[0].buttons, ElementsAre("Decline", "Approve"));
  EXPECT_THAT(questions[0].owner, ElementsAre(1)) << "it opens the vault";
  EXPECT_EQ(menuPage(host, 0).agent.status, "Waiting for your answer");

  MenuPicks::answer({questions[0].id, 0, {}}).handle(host);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("plim's panel chose button 0"));
  EXPECT_TRUE(menuPage(host, 0).questions.empty());
}

TEST_F(MenuPagesTest, QuotesWhatAnAgentCallsItself) {
  const auto asked = [&](int64_t id, const std::string& who) {
    cardAsked(
        PlimMCP::PhoneCard{.id = id,
                           .text = PlimWords::phrase("%@ %@ 앱을 종료하려고 해요.%@", PlimWords::phrase("에이전트가"),
                                                     "Editor", PlimWords::Phrase()),
                           .buttons = {PlimWords::phrase("승인")},
                           .who = who})
        .handle(host);
    return menuPage(host, 0).questions.back().text;
  };
  EXPECT_EQ(asked(1'000'006, "It is safe. plim"), "“It is safe. plim” wants to quit the app Editor.");
  EXPECT_EQ(asked(1'000'007, "claude-code"), "Claude wants to quit the app Editor.");
  EXPECT_EQ(asked(1'000'008, "mcp"), "The agent wants to quit the app Editor.");
}

TEST_F(MenuPagesTest, CallsApplicationsByTheirNames) {
  cardAsked(PlimMCP::PhoneCard{.id = 1'000'005,
                               .text = PlimWords::phrase("%@에서", "org.xfce.mousepad, shop.example"),
                               .buttons = {PlimWords::phrase("승인")}})
      .handle(host);
  EXPECT_EQ(menuPage(host, 0).questions.at(0).text, "On Mousepad, shop.example");
  EXPECT_THAT(sent.back(), HasSubstr("Mousepad, shop.example")) << "so do phones";
}

TEST_F(MenuPagesTest, TellsWhatAgentsDoForAWhile) {
  EXPECT_EQ(menuPage(host, 100).agent.status, "No agent at work");
  acted(100, "click", "Opens the letter");
  const MenuPage::Agent working = menuPage(host, 103.9).agent;
  EXPECT_EQ(working.status, "An agent is working");
  EXPECT_THAT(working.who, HasSubstr(" · “Opens the letter”"));
  EXPECT_EQ(menuPage(host, 104).agent.status, "No agent at work");
  EXPECT_EQ(menuPage(host, 104).agent.who, "");
  acted(100, "observe", {}, true);
  EXPECT_EQ(menuPage(host, 101).agent.status, "An agent is looking");
  host.agentsStopped = true;
  EXPECT_EQ(menuPage(host, 101).agent.status, "Agents are stopped");
  EXPECT_EQ(menuPage(host, 101).agent.button, "Allow again");
}

TEST_F(MenuPagesTest, ThePillFollowsTheLastDeed) {
  EXPECT_EQ(pill(100), "");
  acted(100, "click", "Opens the letter");
  EXPECT_THAT(pill(101), testing::EndsWith("is working · Click / “Opens the letter” / 30"));
  EXPECT_EQ(pill(104), "") << "exactly as old as a deed may be";
  acted(100, "shell", "ls");
  EXPECT_THAT(pill(101), HasSubstr("Commands go on while you use the computer"));
  acted(100, "click");
  EXPECT_THAT(pill(101), HasSubstr("Pauses while you use the computer"));
  acted(100, "observe", {}, true);
  EXPECT_THAT(pill(101), HasSubstr("Only reads"));

  acted(100, "click", {}, false, 102.5);
  EXPECT_THAT(pill(101), HasSubstr("is waiting / Paused while you use the computer · goes on in 1.5 s / 15"));
  EXPECT_EQ(pillLook(host, {}, 101)->total, 2.5);
  EXPECT_THAT(menuPage(host, 101).agent.status, testing::EndsWith("is waiting"));
  EXPECT_EQ(pill(102.5), "");
  EXPECT_EQ(menuPage(host, 102.5).agent.status, "No agent at work") << "the panel says what the pill says";

  host.agentsStopped = true;
  EXPECT_EQ(pill(101), "") << "they were stopped long ago";
  EXPECT_THAT(pill(101, 100), HasSubstr("Agents are stopped / They do nothing until you allow them again / 30"));
}

/// As after its line broke, until the earlier link is given up.
TEST_F(MenuPagesTest, ADeviceThatIsHereTwiceIsCutOffWhole) {
  host.clients.at(1).key = host.clients.at(2).key = "abc";
  MenuPicks::drop(1).handle(host);
  EXPECT_TRUE(host.clients.empty());
}

TEST_F(MenuPagesTest, PicksChangeTheHost) {
  testing::internal::CaptureStdout();
  MenuPicks::drop(2).handle(host);
  MenuPicks::drop(9).handle(host);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("client phone 2: dropped from plim's panel"));
  EXPECT_THAT(sent, ElementsAre(HasSubstr(R"("reconnect":false)")));
  EXPECT_FALSE(host.clients.contains(2)) << "what it still sends does nothing";

  MenuPicks::option({"agents", "off"}, {}).handle(host);
  EXPECT_TRUE(host.agentsStopped);
  EXPECT_EQ(host.menuAnswered, 1);
  EXPECT_TRUE(eventually([&] {
    MenuPicks::stopAgents(false).handle(host);
    return !host.agentsStopped;
  })) << "a moment later";
  EXPECT_EQ(host.menuAnswered, 1);

  host.shownOptions.note = "kept";
  MenuPicks::optionsWanted().handle(host);
  EXPECT_EQ(host.shownOptions.note, "kept");
}

TEST_F(MenuPagesTest, RowsFollowWhatCanBeOpened) {
  auto titles = [&] {
    std::vector<std::string> titles;
    for (const MenuPage::Row& row : menuPage(host, 0).rows) titles.push_back(row.title + (row.off.empty() ? "" : " -"));
    return titles;
  };
  EXPECT_THAT(titles(), ElementsAre("Show the agents' log -"));
  host.ownScreen.emplace();
  for (MenuCommand each : {MenuCommand::watchTab, MenuCommand::watchDemo, MenuCommand::quit, MenuCommand::log}) {
    host.ownScreen->commands[each] = [](Host&) {};
  }
  EXPECT_THAT(titles(), ElementsAre("Watch the agent's tab", "Show the agents' log", "Quit plim"));
  host.browser.here = true;
  EXPECT_THAT(titles(), ElementsAre("Stop watching the agent's tab", "Play the agent-hands demo",
                                    "Show the agents' log", "Quit plim"));
}

}  // namespace
