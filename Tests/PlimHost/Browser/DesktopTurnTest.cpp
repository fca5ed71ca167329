#include <gmock/gmock.h>

#include "Base/Threads/Timer.h"
#include "Desktop/TextReader/TextReader.h"
#include "Fakes/TestDesktop.h"
#include "Fakes/WebServer.h"
#include "PlimBrowserEngine/Pipe/Chrome.h"
#include "PlimBrowserEngine/Whole/PrivateBrowser.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimHost/Browser/DesktopChrome.h"

using namespace plim_host;
using PlimBrowserEngine::PrivateBrowser;
using PlimCore::AskChoice;
using Kind = AskChoice::Kind;

namespace {

/// An agent reports a step that only the person can take, and they choose to take it on the screen.
struct DesktopTurnTest : TestDesktop {
  std::optional<AskChoice> answer(const std::vector<AskChoice>& choices,
                                  const std::optional<PlimCore::CardSight>& sight) {
    if (std::ranges::count(choices, AskChoice{Kind::show, {}})) return AskChoice{Kind::show, {}};
    const auto* window = sight ? std::get_if<PlimCore::CardSight::Window>(&sight->value) : nullptr;
    EXPECT_TRUE(window) << "the card shows the window";
    EXPECT_TRUE(eventually([&] { return signedIn.load(); }));
    EXPECT_THROW(browser.read("m1"), PlimCore::BrowserBlocked);
    if (!quits) return AskChoice{Kind::done, {}};
    for (const auto& each : apps->running()) {
      if (each.pid && chrome.isChrome(*each.pid)) apps->askToQuit(each);
    }
    Base::pause(Base::monotonicClock(), 60);  // until the card is taken back
    return std::nullopt;
  }

  bool quits = false;
  std::atomic<bool> signedIn = false;
  WebServer server{[this](const WebServer::Request& request) -> WebServer::Answer {
    if (request.path == "/signed") signedIn = true;
    return {.body =
                "<script>if (!navigator.webdriver) { document.cookie = 'who=ann'; fetch('/signed') }"
                "document.title = document.cookie</script>",
            .headers = {{"Content-Type", "text/html"}}};
  }};
  Base::Timer timer{Base::monotonicClock()};
  std::unique_ptr<Desktop::TextReader> text = Desktop::makeTextReader(timer);
  DesktopChrome chrome{*apps, *windows, policy};
  ReadingPainter painter{*text};
  PrivateBrowser browser{
      {.host = chrome,
       .painter = painter,
       .filter = filter,
       .policy = policy,
       .folder = Base::homeFolder() / testing::UnitTest::GetInstance()->current_test_info()->name(),
       .person = {.way = [](const auto& block) { return PlimCore::BlockRule::way(block, {}, false); },
                  .getsCards = [] { return true; },
                  .ask = [this](const auto&, const auto& choices, const auto& sight,
                                double) { return answer(choices, sight); },
                  .askTyped = {},
                  .turn = [](const auto&, const auto&) {},
                  .holdKey = [](const std::string&) { return std::nullopt; },
                  .typedPassword = [](const auto&, const auto&) {}},
       .log = [](const std::string&) {},
       .readFile = [](const std::string&) { return ""; },
       .quiet = [](std::string_view) { return ""; },
       .keepPasskey = [](const auto&, const auto&) { return false; },
       .pointed = [](const auto&) {},
       .told = [](const auto&, const auto&, const auto&) {}}};
};

TEST_F(DesktopTurnTest, WhatThePersonDoesOnTheScreenHoldsForTheAgent) {
  browser.open(server.address() + "/", "m1");
  browser.open(server.address() + "/other", "m2");
  EXPECT_EQ(browser.reported({.kind = PlimCore::BlockKind::action}, "m1"), server.address() + "/");
  EXPECT_EQ(browser.focus("m1")->window, "who=ann");
  EXPECT_EQ(browser.list().size(), 2U);
}

TEST_F(DesktopTurnTest, EndsWhenThePersonQuitsTheBrowser) {
  quits = true;
  browser.open(server.address() + "/", "m1");
  try {
    browser.reported({.kind = PlimCore::BlockKind::action}, "m1");
    ADD_FAILURE() << "it was not done";
  } catch (const PlimCore::BrowserBlocked& blocked) {
    EXPECT_EQ(blocked.end.word(), "closed");
  }
  browser.read("m1");
}

/// The host was killed while the person worked in the window: what they typed there stays.
TEST_F(DesktopTurnTest, LeavesAWindowOfThePersonAlone) {
  const Base::Path profile =
      Base::homeFolder() / testing::UnitTest::GetInstance()->current_test_info()->name() / "browser";
  Base::makeFolders(profile, 0700);
  std::vector<std::string> arguments = PlimBrowserEngine::plainArguments(profile, chrome);
  arguments.push_back(server.address() + "/");
  TestApp left("chromium", arguments);
  const pid_t pid = left.window().pid;
  ASSERT_TRUE(eventually([&] { return PlimBrowserEngine::ownerOf(profile) == pid; }));
  EXPECT_THAT(failure([&] { browser.open(server.address() + "/", "m1"); }),
              testing::StartsWith("the person still has a page"));
  EXPECT_TRUE(left.process().running());
  apps->askToQuit({.pid = pid});
  left.process().wait();
  browser.open(server.address() + "/", "m1");
}

}  // namespace
