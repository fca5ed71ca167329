#include "PlimBrowserEngine/AgentBrowser.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "Base/Threads/Timer.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Session/Session.h"
#include "Desktop/TextReader/TextReader.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimHost/Actions/BrowserSink.h"
#include "PlimHost/Capture/AgentCapture.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Observer/BrowserObserver.h"
#include "PlimHost/Windows/KeyboardWatch.h"

using namespace plim_host;
using PlimCore::Action;
using PlimCore::MouseButton;
using PlimCore::Target;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

/// Notes what it is asked for.
class FakeBrowser : public PlimBrowserEngine::AgentBrowser {
 public:
  void click(const std::string& element, MouseButton button, int64_t count) override {
    note("click {} {} {}", element, Base::textOf(button), count);
    if (quits) throw PlimCore::BrowserQuit();
  }
  void hover(const std::string& element) override { note("hover {}", element); }
  void scroll(const std::string& element, double dx, double dy) override { note("scroll {} {} {}", element, dx, dy); }
  void drag(const std::string& from, const std::string& to) override { note("drag {} {}", from, to); }
  void setValue(const std::string& element, const std::string& value, const Place&) override {
    note("set {} {}", element, value);
  }
  void type(const std::string& text, const Place& tab) override { note("type {} {}", text, named(tab)); }
  void key(const PlimCore::KeyCombo& combo, const Place& tab) override { note("key {} {}", combo.key, named(tab)); }
  void open(const std::string& address, const Place& tab) override { note("open {} {}", address, named(tab)); }
  void attach(const std::vector<std::string>& paths, const std::optional<std::string>& element,
              const Place& tab) override {
    note("attach {} {} {}", paths.size(), element.value_or("-"), named(tab));
  }
  void close(const std::string& tab) override { note("close {}", tab); }
  bool focusLonePassword(const Place& tab) override { return note("password {}", named(tab)), true; }
  std::optional<std::string> reported(const PlimCore::Block& block, const std::string& tab) override {
    return note("{} {} {}", Base::textOf(block.kind), block.detail, tab), "over";
  }
  std::vector<PlimCore::BrowserTabInfo> list() override {
    return note("list"), std::vector<PlimCore::BrowserTabInfo>();
  }
  PlimCore::AXSnapshot read(const Place& tab) override { return note("read {}", named(tab)), PlimCore::AXSnapshot(); }
  void forget(const std::string& snapshot) override { note("forget {}", snapshot); }
  PlimBrowserEngine::ShotPainter::Covered screenshot(const Place& tab, const PlimCore::SecretFilter&) override {
    return note("shot {}", named(tab)), PlimBrowserEngine::ShotPainter::Covered{"png", 4, 3, 1};
  }
  std::optional<PlimCore::AXFocus> focus(const Place& tab) override {
    return note("focus {}", named(tab)), std::nullopt;
  }
  std::optional<PlimCore::FocusedInput> focusedInput(const Place& tab) override {
    return note("input {}", named(tab)), std::nullopt;
  }
  std::optional<PlimCore::SignInLook> signInLook(const Place& tab, int64_t frames) override {
    return note("look {} {}", named(tab), frames), std::nullopt;
  }
  std::optional<PlimCore::SignInPlace> place(const Action&, const Place& tab) override {
    return note("place {}", named(tab)), PlimCore::SignInPlace::app("here");
  }

  std::vector<std::string> asked() { return std::exchange(asked_, {}); }

  bool quits = false;  ///< while it clicks

 private:
  static std::string named(const Place& tab) { return tab.value_or("-"); }
  template <class... Parts>
  void note(fmt::format_string<Parts...> form, Parts&&... parts) {
    asked_.push_back(fmt::format(form, std::forward<Parts>(parts)...));
  }

  std::vector<std::string> asked_;
};

struct AgentBrowserTest : TestDesktop {
  std::string refusal(const Action& action) {
    try {
      sink.perform(action, "plim.browser");
    } catch (const PlimCore::AgentError& error) {
      return error.what();
    }
    return "";
  }

  FakeBrowser browser;
  std::unique_ptr<Desktop::Clipboard> clipboard = Desktop::makeClipboard();
  InputPoster poster{*input, policy, &owner};
  KeyboardWatch keyboard{{policy, *windows, *apps, *input, activity}};
  BrowserSink sink{{policy, filter, reader, poster, owner, *apps, *windows, *clipboard, keyboard}, browser};
  std::unique_ptr<Desktop::Capture> capture =
      Desktop::makeCapture(*windows, [](const Desktop::Window&) { return false; });
  Base::Timer timer{Base::monotonicClock()};
  std::unique_ptr<Desktop::TextReader> text = Desktop::makeTextReader(timer);
  std::unique_ptr<Desktop::Session> session = Desktop::makeSession(System::ownEnvironment()["HOME"], [](auto&) {});
  AgentCapture shots{{policy, filter, *capture, *text, *windows, *apps, [](auto&, auto) { return Covers(); }}};
  BrowserObserver observer{{reader, shots, *apps, *windows, *input, *capture, *text, *clipboard, *session, keyboard},
                           {browser, nullptr, filter}};
  const Target element{Target::Element{"b1.e2"}}, point{Target::Point{1, 2}};
};

TEST_F(AgentBrowserTest, TakesTheActionsThatAreMeantForIt) {
  const std::string tab = "plim.browser/m3";
  sink.perform({Action::Click{element, MouseButton::right, 2}});
  sink.perform({Action::Type{"a"}}, tab);
  sink.perform({Action::Key{{"tab", {}}}}, "plim.browser");
  sink.perform({Action::Scroll{element, 0, 5}}, tab);
  sink.perform({Action::Drag{element, {Target::Element{"b1.e3"}}}});
  sink.perform({Action::Hover{element}});
  sink.perform({Action::SetValue{"b1.e2", "x"}});
  sink.perform({Action::OpenURL{"https://example.com", tab}});
  EXPECT_THAT(browser.asked(),
              ElementsAre("click b1.e2 right 2", "type a m3", "key tab -", "scroll b1.e2 0 5", "drag b1.e2 b1.e3",
                          "hover b1.e2", "set b1.e2 x", "open https://example.com m3"));
  EXPECT_EQ(refusal({Action::Click{point, MouseButton::left, 1}}), "the plim browser cannot click");
  EXPECT_EQ(refusal({Action::Drag{element, point}}), "the plim browser cannot drag");
  EXPECT_EQ(refusal({Action::Menu{{"File"}}}), "the plim browser cannot menu");

  const Base::Path link = Base::homeFolder() / "link";
  Base::makeFolders(Base::homeFolder() / ".ssh");
  std::filesystem::create_symlink(Base::homeFolder() / ".ssh", link);
  EXPECT_EQ(refusal({Action::OpenURL{"file://" + link.string() + "/id", "plim.browser"}}),
            "~/.ssh is never reached by agents");
  EXPECT_THAT(browser.asked(), IsEmpty());

  const Base::Path inbox = Base::homeFolder() / "plim" / "inbox";
  Base::makeFolders(inbox / "folder");
  Base::writeFile(inbox / "a.txt", "a");
  sink.perform({Action::AttachFile{{"~/plim/inbox/a.txt"}, "b1.e2"}}, tab);
  EXPECT_THAT(refusal({Action::AttachFile{{"~/plim/inbox/a.txt", "~/plim/inbox/folder"}, {}}}),
              HasSubstr("is not a file"));
  EXPECT_THAT(browser.asked(), ElementsAre("attach 1 b1.e2 m3"));

  EXPECT_EQ(sink.place({Action::Type{"a"}}, tab), PlimCore::SignInPlace::app("here"));
  EXPECT_THAT(browser.asked(), ElementsAre("place m3"));
}

TEST_F(AgentBrowserTest, TellsThatAFormMayBeSentWhenItQuitsOverIt) {
  browser.quits = true;
  EXPECT_THAT(refusal({Action::Click{element, MouseButton::left, 1}}), HasSubstr("may have been done"));
}

TEST_F(AgentBrowserTest, IsReadLikeAnApplication) {
  const std::string tab = "plim.browser/m3";
  observer.outline({.app = tab});
  observer.settledFocus("plim.browser", {});
  observer.focusedInput(tab);
  observer.forget("b7");
  observer.forget("s7");
  observer.signInLook(tab);
  EXPECT_TRUE(observer.focusLonePassword(tab));
  EXPECT_FALSE(observer.focusLonePassword("org.xfce.mousepad"));
  EXPECT_THAT(browser.asked(), ElementsAre("read m3", "focus -", "input m3", "forget b7", "look m3 8", "password m3"));

  EXPECT_EQ(observer.browserShot(tab), (PlimMCP::Capture{"png", 4, 3, {0, 0, 1}, 1}));
  observer.browserTabs("org.xfce.mousepad");
  observer.browserTabs(tab);
  EXPECT_EQ(observer.browserHandOver(PlimCore::BlockKind::captcha, tab, "cars"), "over");
  EXPECT_THAT(browser.asked(), ElementsAre("shot m3", "list", "close m3", "list", "captcha cars m3"));
  EXPECT_THROW(observer.browserHandOver(PlimCore::BlockKind::captcha, "m3", ""), PlimCore::BrowserUnavailable);
}

}  // namespace
