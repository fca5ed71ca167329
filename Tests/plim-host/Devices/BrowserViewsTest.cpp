#include "plim-host/Devices/BrowserViews.h"

#include <gmock/gmock.h>

#include "Fakes/Eventually.h"
#include "Fakes/FakeHost.h"
#include "Fakes/SilentLink.h"
#include "PlimBrowserEngine/WatchedBrowser.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Devices/DeviceMessages.h"
#include "plim-host/Devices/DeviceNews.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/OwnWindows/BrowserWindows.h"

using namespace plim_host;
using PlimProtocol::MessageKind;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// The browser and the windows write down what is asked of them.
struct BrowserViewsTest : FakeHost, PlimBrowserEngine::WatchedBrowser, BrowserWindows {
  BrowserViewsTest() { host.browser.browser = this; }

  void watch(std::optional<Watcher> now) override {
    watcher = std::move(now);
    asked.push_back(watcher ? "on" : "off");
  }
  void hand(PlimProtocol::BrowserHand hand, std::string) override { asked.push_back("hand " + hand.tab); }
  void unseen(const std::string& tab) override { asked.push_back("unseen " + tab); }

  void watch(std::function<void()>) override { asked.push_back("window"); }
  void endWatch() override { asked.push_back("window closed"); }
  void play(const PlimProtocol::PointerShow::Tutorial&) override {}
  void turn(const PlimProtocol::TabTurn& turn, const PlimBrowserEngine::TurnAsked& why,
            std::function<void(PlimProtocol::BrowserHand)>) override {
    asked.push_back((why.isWindow ? "turn in window " : "turn ") + *turn.tab);
  }
  void endTurn() override { asked.push_back("turn over"); }
  void show(const PlimProtocol::BrowserView& view) override { asked.push_back("shown " + view.jpeg); }
  void point(const PlimProtocol::BrowserPointer&) override {}

  void said(uint64_t link, MessageKind kind, const std::string& payload) { clientSaid(host, link, kind, payload); }
  void picture(const std::string& jpeg) {
    watcher->view({"m1", "", jpeg});
    handled();
  }
  void handled() {
    while (auto event = events.takeNow()) event->handle(host);
  }
  std::vector<std::string> heard() { return std::exchange(sent, {}); }

  std::optional<Watcher> watcher;
  std::vector<std::string> asked;
};

const std::string start("\2m1\0\0", 5);

TEST_F(BrowserViewsTest, ShowsPicturesToThoseWhoWatch) {
  said(1, MessageKind::watchBrowser, R"({"on":true})");
  picture("a");
  EXPECT_THAT(heard(), ElementsAre("1 44 " + start + "a"));
  said(2, MessageKind::watchBrowser, R"({"on":true})");
  said(2, MessageKind::watchBrowser, R"({"on":true})");
  EXPECT_THAT(heard(), ElementsAre("2 44 " + start + "a")) << "the newest at once, and once";
  leave(host, 1, "gone");
  said(2, MessageKind::watchBrowser, "{}");
  EXPECT_THAT(asked, ElementsAre("on", "off"));
}

TEST_F(BrowserViewsTest, KeepsPicturesWhileATabIsThePersonsTurn) {
  browserTurned({.tab = "m1", .site = "a.example", .kind = "captcha"}).handle(host);
  EXPECT_THAT(heard(), ElementsAre(R"(1 53 {"kind":"captcha","site":"a.example","tab":"m1"})", testing::_));
  said(1, MessageKind::watchBrowser, R"({"on":true})");
  said(1, MessageKind::watchBrowser, R"({"on":false})");
  said(1, MessageKind::browserHand, R"({"tab":"m1","kind":"tap","x":0.5,"y":0.5})");
  browserTurned({}).handle(host);
  EXPECT_THAT(asked, ElementsAre("on", "hand m1", "off"));
  EXPECT_EQ(heard().back(), "2 53 {}");
}

/// As from a tunnel: another device has ended the turn that the phone answers, and the tab was handed over anew.
TEST_F(BrowserViewsTest, AnAnswerToTheTurnBeforeIsNoneToTheNextInItsTab) {
  const auto done = [&](uint64_t link) { said(link, MessageKind::browserHand, R"({"tab":"m1","kind":"done"})"); };
  host.clients.at(2).link = std::make_shared<SilentLink>();
  browserTurned({.tab = "m1"}).handle(host);
  done(1);
  EXPECT_EQ(asked.back(), "hand m1");
  browserTurned({}).handle(host);
  browserTurned({.tab = "m2"}).handle(host);
  browserTurned({}).handle(host);
  browserTurned({.tab = "m1"}).handle(host);
  asked.clear();
  done(1);
  EXPECT_THAT(asked, IsEmpty());
  said(1, MessageKind::watchBrowser, R"({"on":true})");
  picture("a");
  said(1, MessageKind::browserHand, R"({"tab":"m1","kind":"tap","x":0.5,"y":0.5})");
  EXPECT_THAT(asked, ElementsAre("hand m1")) << "the phone shows that tab";
  asked.clear();
  EXPECT_TRUE(eventually([&] {
    tick({}).handle(host);
    done(1);
    return !asked.empty();
  })) << "the phone that was there knows of the new turn soon";
  done(2);
  EXPECT_THAT(asked, ElementsAre("hand m1")) << "the other one cannot have heard of it";
}

TEST_F(BrowserViewsTest, TellsTheBrowserWhenNobodySeesTheTurn) {
  host.clients.clear();
  browserTurned({.tab = "m1"}).handle(host);
  EXPECT_EQ(asked.back(), "unseen m1");
}

TEST_F(BrowserViewsTest, OpensWindowsOfThisDesktop) {
  host.browser.windows = this;
  host.clients.clear();
  watchTab(true).handle(host);
  picture("a");
  browserTurned({.tab = "m1"}).handle(host);
  browserTurned({.tab = "m1", .focus = std::vector<double>{0, 0, 1, 1}}).handle(host);
  browserTurned({.tab = "w2"}, {.isWindow = true}).handle(host);
  watchTab(false).handle(host);
  picture("b");
  browserTurned({}).handle(host);
  EXPECT_THAT(asked, ElementsAre("on", "window", "shown a", "turn m1", "shown a", "turn in window w2", "shown a",
                                 "window closed", "shown b", "off", "turn over"));
}

}  // namespace
