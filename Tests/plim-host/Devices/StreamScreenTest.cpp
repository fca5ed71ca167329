#include "plim-host/Devices/StreamScreen.h"

#include <gmock/gmock.h>

#include "Base/Threads/Monitor.h"
#include "Desktop/PlainWindow.h"
#include "Fakes/HostProgram.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Stream/ScreenFile.h"
#include "PlimProtocol/Messages/Fill.h"
#include "PlimProtocol/Messages/Input.h"
#include "PlimProtocol/Messages/Menus.h"
#include "PlimProtocol/Messages/Options.h"

using namespace PlimProtocol;
namespace X11 = Desktop::X11;
using PlimCore::Action;
using testing::HasSubstr;

namespace {

/// A phone that works real programs through a real host.
struct StreamScreenTest : TestDesktop {
  explicit StreamScreenTest(bool menuBar = false) : host(menuBar) {}

  HostProgram host;
  Phone phone;

  /// Waits until the phone hears of windows that are so.
  template <class Wanted>
  WindowList list(Wanted wanted) {
    while (std::optional<WindowList> list = phone.nextJSON<WindowList>(MessageKind::windowList)) {
      if (wanted(*list)) return *list;
    }
    ADD_FAILURE() << "no such windows\n" << host.log();
    return {};
  }

  void point(PointerEvent::Phase phase, Desktop::Point at, const Desktop::Rectangle& area) {
    phone.send(MessageKind::pointer,
               PointerEvent{phase, PointerEvent::Button::left, static_cast<float>((at.x - area.x) / area.width),
                            static_cast<float>((at.y - area.y) / area.height)}
                   .encoded());
  }
  void tap(Desktop::Point at, const Desktop::Rectangle& area) {
    for (auto phase : {PointerEvent::Phase::move, PointerEvent::Phase::firstDown, PointerEvent::Phase::up}) {
      point(phase, at, area);
    }
  }
  void key(uint16_t usage, bool down) { phone.send(MessageKind::key, KeyEvent{usage, down}.encoded()); }
};

TEST_F(StreamScreenTest, ShowsTheDesktopAndAWindow) {
  TestApp app = TestApp::own("QtFields");
  const Desktop::Window window = app.window();
  host.meet(phone);
  EXPECT_TRUE(phone.nextFrame()->isKeyframe);
  EXPECT_THAT(phone.next(MessageKind::appList), testing::Optional(HasSubstr("org.xfce.mousepad")));
  EXPECT_TRUE(phone.next(MessageKind::appIcon));
  EXPECT_TRUE(phone.next(MessageKind::thumbnail));
  EXPECT_TRUE(phone.next(MessageKind::macPointer));
  const WindowList all = list([](const WindowList& list) { return list.active.has_value(); });
  EXPECT_EQ(all.active->display, all.displays->front().id);

  phone.sendJSON(MessageKind::selectSource, StreamSource{.window = window.number});
  list([&](const WindowList& list) { return list.active->window == window.number; });
  EXPECT_TRUE(eventually([&] { return phone.nextFrame()->isKeyframe; }));
  app.process().signal(SIGKILL);
  list([&](const WindowList& list) { return list.active->display == all.active->display; });

  phone.sendJSON(MessageKind::changeSettings, HostSettings{StreamQuality::fast});
  EXPECT_EQ(phone.nextJSON<HostSettings>(MessageKind::hostSettings)->kbps, policy.qualities[0].kbps);
}

TEST_F(StreamScreenTest, WorksPrograms) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  host.meet(phone);
  ASSERT_TRUE(phone.nextFrame());
  const Desktop::Rectangle area = windows->displays().front().frame;
  const std::string mail = id(app, "AXTextField", "mail address");
  tap(reader.properties(mail)->frame->center(), area);
  EXPECT_TRUE(eventually([&] { return reader.properties(mail)->focused; })) << host.log();
  phone.send(MessageKind::action, R"({"type":{"text":"Ab 한글"}})");
  EXPECT_TRUE(eventually([&] { return value(mail) == "Ab 한글"; })) << value(mail) << host.log();

  // Shift is down when the phone is gone.
  constexpr uint16_t shift = 225, a = 4;
  key(shift, true);
  for (bool down : {true, false}) key(a, down);
  EXPECT_TRUE(eventually([&] { return value(mail) == "Ab 한글A"; })) << value(mail);
  phone.leave();
  EXPECT_TRUE(phone.ended());
  host.logged("(0 left)");
  EXPECT_TRUE(eventually([&] {
    keys({"b"});
    return value(mail).ends_with("b");
  })) << value(mail);
}

/// Programs fetch what is pasted by themselves, while what was typed after it is there already.
TEST_F(StreamScreenTest, WhatIsTypedAfterAPasteStaysBehindIt) {
  TestApp app("mousepad");
  bringToFront(app);
  host.meet(phone);
  ASSERT_TRUE(phone.nextFrame());
  std::string all;
  for (int word = 0; word < 12; word++) {
    const std::string pasted = "p" + std::to_string(word) + " ", typed = "t" + std::to_string(word) + " ";
    const Action paste{Action::Key{{"v", {word % 2 ? "ctrl" : "cmd"}}}};  // phones have both keys
    for (const Action& each : {Action{Action::SetClipboard{pasted}}, paste, Action{Action::Type{typed}}}) {
      phone.sendJSON(MessageKind::action, each);
    }
    all += pasted + typed;
  }
  const std::string text = id(app, "AXTextArea", "");
  EXPECT_TRUE(eventually([&] { return value(text).size() >= all.size(); }));
  EXPECT_EQ(value(text), all) << host.log();
}

/// As in a tunnel: the end of the press never comes.
TEST_F(StreamScreenTest, AKeyRepeatsNoLongerThanItsPhoneIsHeard) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  host.meet(phone);
  ASSERT_TRUE(phone.nextFrame());
  const std::string mail = id(app, "AXTextField", "mail address");
  tap(reader.properties(mail)->frame->center(), windows->displays().front().frame);
  EXPECT_TRUE(eventually([&] { return reader.properties(mail)->focused; })) << host.log();
  const std::string text(300, 'x');
  phone.send(MessageKind::action, R"({"type":{"text":")" + text + R"("}})");
  EXPECT_TRUE(eventually([&] { return value(mail) == text; })) << value(mail);

  constexpr uint16_t backspace = 42;
  key(backspace, true);
  EXPECT_TRUE(eventually([&] { return value(mail) != text; }));
  phone.hold(true);
  std::string left;
  EXPECT_TRUE(eventually([&] {
    left = value(mail);
    Base::pause(Base::monotonicClock(), 1);  // longer than a key takes to begin to repeat
    return value(mail) == left;
  }));
  EXPECT_GT(left.size(), 200u);
}

TEST_F(StreamScreenTest, WhatAForgottenPhoneSentIsLeft) {
  TestApp terminal("xterm", {"-e", "stty -icanon -echo; exec cat > ~/typed"});
  const auto typed = [] { return Base::readFile(Base::homeFolder() / "typed").value_or(""); };
  const uint32_t window = terminal.window().number;
  EXPECT_TRUE(eventually([&] { return windows->active() && windows->active()->number == window; }));
  host.meet(phone);
  ASSERT_TRUE(phone.nextFrame());
  // In short texts, so that the terminal keeps up with what was typed.
  constexpr size_t texts = 3000;
  const std::string text(40, 'x');
  for (size_t i = 0; i < texts; i++) phone.send(MessageKind::action, R"({"type":{"text":")" + text + R"("}})");
  EXPECT_TRUE(eventually([&] { return !typed().empty(); })) << host.log();
  plim_host::PairingStore::forget(phone.key());
  EXPECT_TRUE(phone.ended());
  plim_host::PairingStore::dropForgotten(phone.key());  // other tests count them
  size_t left = 0;
  EXPECT_TRUE(eventually([&] {
    left = typed().size();
    Base::pause(Base::monotonicClock(), 0.5);
    return typed().size() == left;
  }));
  EXPECT_LT(left, texts * text.size());
}

/// The picture shows the window alone, whatever lies over it on the desktop.
TEST_F(StreamScreenTest, WhatIsDoneInAWindowGoesThere) {
  TestApp app = TestApp::own("QtFields");
  host.meet(phone);
  const Desktop::Window shown = app.window();
  phone.sendJSON(MessageKind::selectSource, StreamSource{.window = shown.number});
  list([&](const WindowList& list) { return list.active->window == shown.number; });
  const std::string mail = id(app, "AXTextField", "mail address");
  const Desktop::Point place = reader.properties(mail)->frame->center();

  TestApp over("xterm", {"-geometry", "200x60+0+0"});
  const uint32_t its = over.window().number;
  const auto isOver = [&] { return windows->active() && windows->active()->number == its; };
  ASSERT_TRUE(eventually(isOver));
  ASSERT_TRUE(over.window().frame.contains(place));
  tap(place, app.window().frame);
  EXPECT_TRUE(eventually([&] { return reader.properties(mail)->focused; })) << host.log();

  ASSERT_EQ(windows->raise(its), Desktop::Code::ok);
  ASSERT_TRUE(eventually(isOver));
  phone.send(MessageKind::action, R"({"type":{"text":"secret"}})");
  EXPECT_TRUE(eventually([&] { return value(mail) == "secret"; })) << value(mail) << host.log();

  ASSERT_EQ(windows->minimise(shown.number, true), Desktop::Code::ok);
  for (bool down : {true, false}) key(4, down);
  EXPECT_TRUE(eventually([&] { return value(mail) == "secreta"; })) << value(mail) << host.log();
}

/// A phone types in a tunnel while another one chooses another window.
TEST_F(StreamScreenTest, WhatWasMeantForThePictureBeforeIsLeft) {
  TestApp app = TestApp::own("QtFields");
  TestApp other("xterm", {"-e", "stty -icanon -echo; exec cat > ~/typed"});
  const auto typed = [] { return Base::readFile(Base::homeFolder() / "typed").value_or(""); };
  const uint32_t first = app.window().number, second = other.window().number;
  Phone tablet;
  host.meet(phone);
  host.meet(tablet, "Tablet");
  phone.sendJSON(MessageKind::selectSource, StreamSource{.window = first});
  list([&](const WindowList& list) { return list.active->window == first; });

  phone.hold(true);
  phone.send(MessageKind::action, R"({"type":{"text":"secret"}})");
  tablet.sendJSON(MessageKind::selectSource, StreamSource{.window = second});
  host.logged("streaming window " + std::to_string(second));
  Base::pause(Base::monotonicClock(), 2);  // longer than a device that is there needs to hear of it
  tablet.send(MessageKind::action, R"({"type":{"text":"a"}})");
  phone.hold(false);
  host.logged("input left out: Phone did not know");
  EXPECT_TRUE(eventually([&] {
    phone.send(MessageKind::action, R"({"type":{"text":"b"}})");
    return typed().ends_with("b");
  })) << host.log();
  EXPECT_THAT(typed(), testing::MatchesRegex("ab+"));
}

/// As a password for a terminal that has ended meanwhile: the next window is another program's.
TEST_F(StreamScreenTest, WhatWasMeantForAWindowThatClosedIsLeft) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  const std::string mail = id(app, "AXTextField", "mail address");
  accessibility->setFocused(reader.live(mail).element);
  TestApp terminal("xterm");
  const uint32_t shown = terminal.window().number;
  host.meet(phone);
  phone.sendJSON(MessageKind::selectSource, StreamSource{.window = shown});
  list([&](const WindowList& list) { return list.active->window == shown; });

  phone.hold(true);
  phone.send(MessageKind::action, R"({"type":{"text":"secret"}})");
  terminal.process().signal(SIGKILL);
  host.logged("window " + std::to_string(shown) + " is gone");
  Base::pause(Base::monotonicClock(), 2);  // longer than a device that is there needs to hear of it
  phone.hold(false);
  host.logged("input left out: Phone did not know");
  EXPECT_TRUE(eventually([&] {
    phone.send(MessageKind::action, R"({"type":{"text":"b"}})");
    return value(mail).ends_with("b");
  })) << host.log();
  EXPECT_THAT(value(mail), testing::MatchesRegex("b+"));
}

TEST_F(StreamScreenTest, MenusAndValuesAreForTheShownWindow) {
  TestApp app = TestApp::own("QtFields");
  host.meet(phone);
  const uint32_t shown = app.window().number;
  phone.sendJSON(MessageKind::selectSource, StreamSource{.window = shown});
  list([&](const WindowList& list) { return list.active->window == shown; });
  TestApp over("mousepad", {"--disable-server"});
  const uint32_t its = over.window().number;
  ASSERT_TRUE(eventually([&] { return windows->active() && windows->active()->number == its; }));

  const std::vector<std::string> path = {"File", "More", "Rename"};
  phone.sendJSON(MessageKind::fetchMenu, MenuRequest{{path[0], path[1]}});
  const std::optional<MacMenu> menu = phone.nextJSON<MacMenu>(MessageKind::macMenu);
  ASSERT_TRUE(menu && !menu->items.empty()) << menu->problem.value_or("");
  EXPECT_EQ(menu->items[0].path, path);
  phone.send(MessageKind::action, R"({"menu":{"path":["File","More","Rename"]}})");
  EXPECT_TRUE(eventually([&] { return windows->window(shown)->title == "Renamed"; })) << host.log();

  for (const MessageKind each : {MessageKind::askFill, MessageKind::fillValue}) {
    ASSERT_EQ(windows->raise(its), Desktop::Code::ok);
    phone.sendJSON(each, FillValue{.name = "none"});
    const std::optional<FillTarget> field = phone.nextJSON<FillTarget>(MessageKind::fillTarget);
    ASSERT_TRUE(field);
    EXPECT_EQ(field->app, apps->ofPid(app.pid())->name);
  }
}

/// Nothing brings the shown window in front of these.
TEST_F(StreamScreenTest, APressForAWindowPressesNothingAboveIt) {
  TestApp app = TestApp::own("QtFields");
  host.meet(phone);
  phone.sendJSON(MessageKind::selectSource, StreamSource{.window = app.window().number});
  list([&](const WindowList& list) { return list.active->window == app.window().number; });
  const std::string mail = id(app, "AXTextField", "mail address");
  const Desktop::Point place = reader.properties(mail)->frame->center();
  const Desktop::Rectangle over{place.x - 50, place.y - 50, 100, 100};
  const auto taps = [&](const PlainWindow& window) {
    const std::shared_ptr<Desktop::X11::Connection> x = Desktop::X11::Connection::open();
    const uint32_t presses = XCB_EVENT_MASK_BUTTON_PRESS;
    xcb_change_window_attributes(*x, window.number(), XCB_CW_EVENT_MASK, &presses);
    x->synchronise();
    tap(place, app.window().frame);
    host.logged("input left out");
    return x->waitForEvent(std::chrono::steady_clock::now() + std::chrono::milliseconds(300));
  };
  {
    const PlainWindow notice(over, "notice", true);
    EXPECT_FALSE(taps(notice));
  }
  const PlainWindow film(over, "film");
  ASSERT_EQ(windows->keepInView(film.number(), true), Desktop::Code::ok);
  EXPECT_FALSE(taps(film));
}

/// A lock takes all keys, whatever window is active.
TEST_F(StreamScreenTest, WhatIsMeantForAWindowIsNoPasswordForALock) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  const std::string mail = id(app, "AXTextField", "mail address");
  accessibility->setFocused(reader.live(mail).element);
  host.meet(phone);
  phone.sendJSON(MessageKind::selectSource, StreamSource{.window = app.window().number});
  list([&](const WindowList& list) { return list.active->window == app.window().number; });
  const auto hold = [](PlainWindow& cover) {
    EXPECT_TRUE(eventually([&] {
      const auto answer = X11_ASK(cover.x(), grab_keyboard, false, cover.number(), XCB_CURRENT_TIME,
                                  XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
      return answer && answer->status == XCB_GRAB_STATUS_SUCCESS;
    }));
  };
  const auto pressed = [](PlainWindow& cover) -> std::optional<uint8_t> {
    const auto until = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (const auto event = cover.x().waitForEvent(until)) {
      if ((event->response_type & 0x7f) == XCB_KEY_PRESS) {
        return reinterpret_cast<const xcb_key_press_event_t&>(*event).detail;
      }
    }
    return std::nullopt;
  };
  const Desktop::Rectangle all = windows->displays().front().frame;
  constexpr uint8_t shift = 50;
  // One that only hides the screen goes with any key.
  auto saver = std::make_unique<PlainWindow>(all, "", true);
  hold(*saver);
  const auto type = [&](const std::string& text) {
    phone.send(MessageKind::action, R"({"type":{"text":")" + text + R"("}})");
  };
  type("b");
  EXPECT_EQ(pressed(*saver), shift);
  saver = nullptr;
  EXPECT_TRUE(eventually([&] {
    type("b");
    return value(mail).starts_with("b");
  })) << host.log();
  type("!");
  EXPECT_TRUE(eventually([&] { return value(mail).ends_with("!"); })) << "all of them have come";

  PlainWindow lock(all, "", true);
  hold(lock);
  type("secret");
  for (bool down : {true, false}) key(4, down);
  EXPECT_EQ(pressed(lock), shift);
  const std::string left = "the screen is locked\n";
  EXPECT_TRUE(eventually([&] {
    const std::string log = host.log();
    return log.find(left) != log.rfind(left);
  })) << host.log();
  while (const X11::Owned<xcb_generic_event_t> event{xcb_poll_for_event(lock.x())}) {
    EXPECT_NE(event->response_type & 0x7f, XCB_KEY_PRESS);
  }
}

struct AgentScreenTest : StreamScreenTest {
  AgentScreenTest() : StreamScreenTest(true) {}
};

TEST_F(AgentScreenTest, OnlyDevicesShowIt) {
  host.meet(phone);
  const auto isOwn = [](const DisplayInfo& each) { return each.plim == true; };
  const WindowList before = list([](const WindowList& list) { return list.plimScreen && list.active; });
  EXPECT_TRUE(std::ranges::none_of(*before.displays, isOwn));

  phone.sendJSON(MessageKind::changeOption, ChangeOption{HostOption::plimScreenID, "on"});
  const WindowList with = list([&](const WindowList& list) {
    const auto own = std::ranges::find_if(*list.displays, isOwn);
    return own != list.displays->end() && list.active->display == own->id;
  });
  EXPECT_EQ(with.displays->size(), before.displays->size() + 1);
  phone.sendJSON(MessageKind::changeOption, ChangeOption{HostOption::plimScreenID, "off"});
  list([&](const WindowList& list) { return list.displays == before.displays && list.active == before.active; });
}

TEST(ScreenFile, TakesOneSettingAlone) {
  const Base::Path file = PlimCore::PlimFolder::path() / "screen.json";
  Base::writeFile(file, R"({"plimScreen":true})");
  EXPECT_EQ(plim_host::ScreenFile::load(), (plim_host::ScreenFile::Settings{.asked = true}));
  Base::removeFile(file);
}

TEST_F(StreamScreenTest, ShowsEachChangeAndNothingElse) {
  PlainWindow board({200, 200, 400, 300}, "Board");
  host.meet(phone);
  ASSERT_TRUE(phone.nextFrame());
  auto rests = [&] {
    constexpr int most = 100;  // that one change can bring, with all that other programs show at first
    int frames = 0;
    while (frames < most && phone.nextFrame(2)) frames++;
    return frames < most;
  };
  ASSERT_TRUE(rests());
  for (const uint32_t colour : {0xff8800, 0x0044cc, 0x00cc44}) {
    board.paint(colour);
    ASSERT_TRUE(phone.nextFrame());
    EXPECT_TRUE(rests());
  }
}

}  // namespace
