#include "PlimHost/Browser/DesktopChrome.h"

#include "Base/Threads/Timer.h"
#include "Desktop/Picture.h"
#include "Desktop/TextReader/TextReader.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Browser/BrowserErrors.h"

using namespace plim_host;

namespace {
using DesktopChromeTest = TestDesktop;
}

TEST_F(DesktopChromeTest, KnowsTheBrowserAndItsWindow) {
  DesktopChrome chrome(*apps, *windows, policy);
  auto program = chrome.executable(policy);
  EXPECT_TRUE(std::filesystem::exists(program.path));
  EXPECT_TRUE(program.version);
  EXPECT_EQ(chrome.screen(), (PlimCore::ScreenShape{.width = 1280, .height = 800}));

  TestApp browser = TestApp::chromium("about:blank"), other = TestApp::own("QtFields");
  const uint32_t shown = browser.window().number;  // once it is there
  EXPECT_EQ(chrome.window(browser.pid()), shown);
  EXPECT_TRUE(chrome.isChrome(browser.pid()));
  EXPECT_FALSE(chrome.isChrome(other.pid()));
  chrome.bringToFront(browser.pid());
  EXPECT_TRUE(eventually([&] { return apps->front().value_or(Desktop::App()).pid == browser.pid(); }));
  EXPECT_TRUE(chrome.askToQuit(browser.pid()));
  browser.process().wait(System::Limit::in(20));
  EXPECT_FALSE(chrome.askToQuit(browser.pid()));

  policy.browserApps = {"org.none", "org.other"};
  EXPECT_EQ(failure([&] { chrome.executable(policy); }),
            "no Chrome installed; install Google Chrome (or Chrome for Testing: org.none, org.other)");
}

TEST_F(DesktopChromeTest, CoversWhatTheBrowserKnowsToBeSecret) {
  Base::Timer timer(Base::monotonicClock());
  auto text = Desktop::makeTextReader(timer);
  ReadingPainter painter(*text);
  Desktop::Picture picture(200, 100);
  picture.fill({0, 0, 200, 100}, {255, 255, 255});
  const std::string png = *picture.png();
  auto none = painter.covered(
      png, [](int, int) { return std::vector<PlimCore::AXNode::Rect>(); }, {}, policy, filter);
  EXPECT_EQ(none.png, png);
  auto one = painter.covered(
      png,
      [](int width, int) {
        return std::vector<PlimCore::AXNode::Rect>{{width / 2.0, 10, 50, 20}};
      },
      {}, policy, filter);
  EXPECT_EQ(one.hidden, 1);
  Desktop::Picture covered = *Desktop::Picture::decoded(one.png);
  EXPECT_EQ(covered.pixels()[15 * covered.stride() + 4 * 120], 0);
  EXPECT_EQ(covered.pixels()[15 * covered.stride() + 4 * 90], 255);
}
