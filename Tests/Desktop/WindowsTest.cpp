#include "Desktop/Windows/Windows.h"

#include <unistd.h>
#include <xcb/shape.h>

#include "Desktop/Input/Input.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/Rerun.h"
#include "Desktop/Windows/Scale.h"
#include "Desktop/X11/Properties.h"

using namespace Desktop;

namespace {

struct WindowsTest : testing::Test {
  std::unique_ptr<Windows> windows = makeWindows();

  std::vector<uint32_t> numbers(bool onScreenOnly) {
    std::vector<uint32_t> all;
    for (const Window& each : windows->windows(onScreenOnly)) all.push_back(each.number);
    return all;
  }
  /// The manager tells of a new state some milliseconds before it has drawn the new frame.
  testing::AssertionResult comesTo(uint32_t number, const Rectangle& frame) {
    Rectangle last;
    if (eventually([&] { return (last = windows->window(number)->frame) == frame; }, std::chrono::seconds(5))) {
      return testing::AssertionSuccess();
    }
    return testing::AssertionFailure() << last.x << " " << last.y << " " << last.width << " " << last.height;
  }
};

}  // namespace

TEST_F(WindowsTest, ListsFromFrontToBack) {
  PlainWindow back({100, 100, 300, 200}, "뒤 창"), front({200, 150, 300, 200}, "front");
  PlainWindow menu({250, 200, 50, 80}, "menu", true);
  ASSERT_EQ(windows->raise(front.number()), Code::ok);
  EXPECT_EQ(numbers(true), (std::vector{menu.number(), front.number(), back.number()}));
  EXPECT_EQ(windows->active()->number, front.number());

  Window window = *windows->window(back.number());
  EXPECT_EQ(window.pid, getpid());
  EXPECT_EQ(window.owner, "Plain");
  EXPECT_EQ(window.title, "뒤 창");
  EXPECT_EQ(window.layer, 0);
  EXPECT_EQ(window.alpha, 1);
  EXPECT_GT(window.frame.height, 210) << "the frame includes the title bar";
  EXPECT_GT(windows->window(menu.number())->layer, 0);
  EXPECT_EQ(windows->window(menu.number())->frame, (Rectangle{250, 200, 50, 80}));
  EXPECT_EQ(windows->window(12345), std::nullopt);

  // What lets every click through covers nothing, such as the layer that a compositor draws on.
  xcb_shape_rectangles(menu.x(), XCB_SHAPE_SO_SET, XCB_SHAPE_SK_INPUT, 0, menu.number(), 0, 0, 0, nullptr);
  menu.x().synchronise();
  EXPECT_EQ(windows->windows(true).front().number, front.number());
  // A program may lie about its process; the server does not.
  back.setNumbers("_NET_WM_PID", XCB_ATOM_CARDINAL, {1});
  EXPECT_EQ(windows->window(back.number())->pid, getpid());
}

TEST_F(WindowsTest, ListsAWindowWhoseOrderNobodyTells) {
  PlainWindow plain({100, 100, 300, 200});
  X11::Connection& x = plain.x();
  const std::vector only = {plain.number()};
  ASSERT_TRUE(eventually([&] { return X11::Property(x, x.root(), "_NET_CLIENT_LIST").numbers() == only; }));
  xcb_delete_property(x, x.root(), x.atom("_NET_CLIENT_LIST_STACKING"));
  x.synchronise();
  EXPECT_EQ(numbers(true), only);
}

TEST_F(WindowsTest, ActsAndTellsWhetherTheWindowFollowed) {
  PlainWindow plain({100, 100, 300, 200}, "plain");
  uint32_t number = plain.number();
  auto now = [&] { return *windows->window(number); };

  EXPECT_EQ(windows->move(number, {60, 70}), Code::ok);
  EXPECT_EQ(windows->resize(number, {400, 300}), Code::ok);
  EXPECT_EQ(now().frame, (Rectangle{60, 70, 400, 300}));
  std::vector<uint32_t> least(18);
  least[0] = 1 << 4, least[5] = 250, least[6] = 150;
  plain.setNumbers("WM_NORMAL_HINTS", XCB_ATOM_WM_SIZE_HINTS, least);
  EXPECT_TRUE(eventually([&] {
    return windows->resize(number, {100, 100}) == Code::ok && now().frame.width >= 250;
  })) << "the manager learns of it a moment later";
  EXPECT_EQ(windows->resize(number, {400, 300}), Code::ok);
  EXPECT_EQ(windows->minimise(number, true), Code::ok);
  EXPECT_TRUE(now().minimised && !now().onScreen);
  EXPECT_EQ(numbers(true), std::vector<uint32_t>());
  EXPECT_EQ(windows->minimise(number, false), Code::ok);
  EXPECT_TRUE(now().onScreen);
  EXPECT_EQ(windows->fullScreen(number, true), Code::ok);
  EXPECT_TRUE(now().fullScreen);
  EXPECT_TRUE(comesTo(number, windows->displays()[0].frame));
  EXPECT_EQ(windows->fullScreen(number, false), Code::ok);
  EXPECT_EQ(windows->zoom(number), Code::ok);
  EXPECT_TRUE(comesTo(number, windows->displays()[0].visible));
  EXPECT_EQ(windows->zoom(number), Code::ok);
  EXPECT_TRUE(comesTo(number, {60, 70, 400, 300}));

  // At most 300 x 200 inside: the manager keeps to that, and forbids to fill the screen.
  std::vector<uint32_t> hints(18);
  hints[0] = 1 << 4 | 1 << 5, hints[5] = hints[7] = 300, hints[6] = hints[8] = 200;
  plain.setNumbers("WM_NORMAL_HINTS", XCB_ATOM_WM_SIZE_HINTS, hints);
  EXPECT_TRUE(eventually([&] { return windows->zoom(number) == Code::noAttribute; }));
  EXPECT_EQ(windows->resize(number, {500, 500}), Code::noAttribute);

  EXPECT_EQ(windows->close(number), Code::ok);
  EXPECT_EQ(windows->close(number), Code::gone);
  EXPECT_EQ(windows->move(number, {0, 0}), Code::gone);
}

TEST_F(WindowsTest, MovesAWindowThatFillsTheScreen) {
  PlainWindow plain({100, 100, 300, 200}, "plain");
  const uint32_t number = plain.number();
  for (const bool resizes : {false, true}) {
    ASSERT_EQ(windows->zoom(number), Code::ok);
    EXPECT_EQ(resizes ? windows->resize(number, {400, 300}) : windows->move(number, {60, 70}), Code::ok);
    const Rectangle now = windows->window(number)->frame;
    EXPECT_LT(now.width, 500) << "it has its own size again";
    EXPECT_EQ(now.x, 60);
  }
}

TEST_F(WindowsTest, KeepsAWindowInViewOverAFullScreenOneThatHasTheKeyboard) {
  PlainWindow question({100, 100, 300, 200}, "question"), film({100, 100, 300, 200}, "film");
  ASSERT_EQ(windows->raise(film.number()), Code::ok);
  ASSERT_EQ(windows->fullScreen(film.number(), true), Code::ok);
  EXPECT_EQ(windows->keepInView(question.number(), true), Code::ok);
  EXPECT_TRUE(eventually([&] { return numbers(true) == std::vector{question.number(), film.number()}; }));
  EXPECT_EQ(windows->active()->number, film.number());
  EXPECT_EQ(windows->keepInView(question.number(), false), Code::ok);
  EXPECT_EQ(windows->window(question.number())->belongsTo, 0u);
}

TEST_F(WindowsTest, BringsAWindowBackFromADialogThatItDoesNotWaitFor) {
  PlainWindow letter({100, 100, 300, 200}, "letter"), search({200, 150, 300, 200}, "search");
  search.setNumbers("WM_TRANSIENT_FOR", XCB_ATOM_WINDOW, {letter.number()});
  for (int i = 0; i < 10; i++) {
    ASSERT_EQ(windows->raise(search.number()), Code::ok);
    ASSERT_EQ(windows->raise(letter.number()), Code::ok);
    ASSERT_EQ(windows->active()->number, letter.number());
  }
}

TEST_F(WindowsTest, TellsWhoGetsTheKeyboardOfAClosedWindow) {
  PlainWindow back({100, 100, 300, 200}, "back");
  for (int i = 0; i < 10; i++) {
    auto front = std::make_unique<PlainWindow>(Rectangle{200, 150, 300, 200}, "front");
    ASSERT_EQ(windows->raise(front->number()), Code::ok);
    ASSERT_EQ(windows->active()->number, front->number());
    xcb_destroy_window(front->x(), front->number());
    front->x().synchronise();
    std::optional<Window> next;
    while ((next = windows->active()) && next->number != back.number()) continue;
    EXPECT_TRUE(next);
  }
}

TEST_F(WindowsTest, RaisesFromAnotherDesktop) {
  PlainWindow there({100, 100, 300, 200}, "there"), here({100, 100, 300, 200}, "here");
  xcb_client_message_event_t event = {.response_type = XCB_CLIENT_MESSAGE,
                                      .format = 32,
                                      .window = there.number(),
                                      .type = there.x().atom("_NET_WM_DESKTOP"),
                                      .data = {.data32 = {1, 2}}};
  xcb_send_event(there.x(), false, there.x().root(), XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                 reinterpret_cast<char*>(&event));
  there.x().synchronise();
  ASSERT_TRUE(eventually([&] { return !windows->window(there.number())->onScreen; }));
  EXPECT_FALSE(windows->window(there.number())->minimised);
  EXPECT_EQ(windows->raise(there.number()), Code::ok);
  EXPECT_TRUE(windows->window(there.number())->onScreen);
  EXPECT_FALSE(windows->window(here.number())->onScreen);
  EXPECT_EQ(windows->raise(here.number()), Code::ok);
}

TEST_F(WindowsTest, KnowsWhatPanelsLeaveOfADisplay) {
  PlainWindow panel({0, 0, 1280, 30}, "panel");
  panel.setNumbers("_NET_WM_STRUT_PARTIAL", XCB_ATOM_CARDINAL, {0, 0, 30, 0, 0, 0, 0, 0, 0, 1279, 0, 0});
  std::vector<Display> displays = windows->displays();
  ASSERT_EQ(displays.size(), 1u);
  EXPECT_EQ(displays[0].name, "main");
  EXPECT_TRUE(displays[0].main && !displays[0].own);
  EXPECT_EQ(displays[0].frame, (Rectangle{0, 0, 1280, 800}));
  EXPECT_EQ(displays[0].visible, (Rectangle{0, 30, 1280, 770}));
}

// On a real X server nobody can click on a monitor without an output.
TEST_F(WindowsTest, OffersNoDisplayWhereThePointerDoesNotGet) {
  const std::vector<Display> before = windows->displays();
  const auto input = makeInput();
  EXPECT_TRUE(input->move({100, 100}));
  try {
    const uint32_t id = windows->makeDisplay("trial", 640, 480);
    const std::vector<Display> now = windows->displays();
    const Point middle = std::ranges::find(now, id, &Display::id)->frame.center();
    EXPECT_EQ(input->pointer(), (Point{100, 100}));
    EXPECT_TRUE(input->move(middle));
    EXPECT_EQ(input->pointer(), middle);
    windows->removeDisplay(id);
  } catch (const DisplayRefused& refused) {
    EXPECT_TRUE(std::string(refused.what()).find("keeps the pointer on real monitors") != std::string::npos);
  }
  EXPECT_EQ(windows->displays(), before);
}

TEST_F(WindowsTest, MakesADisplayOfItsOwn) {
  EXPECT_EQ(windows->cannotMakeDisplay(1440, 900), std::vector<std::string>());
  EXPECT_EQ(windows->cannotMakeDisplay(1441, 900), std::vector<std::string>{"room for a second monitor"});
  EXPECT_THROW(windows->makeDisplay("large", 1441, 900), DisplayRefused);
  uint32_t id = windows->makeDisplay("plim", 1440, 900);
  EXPECT_EQ(windows->makeDisplay("plim", 1440, 900), id);
  std::vector<Display> displays = windows->displays();
  ASSERT_EQ(displays.size(), 2u);
  EXPECT_EQ(
      displays[1],
      (Display{.id = id, .name = "plim", .frame = {1280, 0, 1440, 900}, .visible = {1280, 0, 1440, 900}, .own = true}));

  PlainWindow small({100, 100, 300, 200}), large({100, 100, 300, 200});
  ASSERT_EQ(windows->move(small.number(), {2300, 20}), Code::ok);
  ASSERT_EQ(windows->move(large.number(), {1400, 50}), Code::ok);
  ASSERT_EQ(windows->zoom(large.number()), Code::ok);
  EXPECT_TRUE(comesTo(large.number(), displays[1].frame));
  windows->removeDisplay(id);
  EXPECT_EQ(windows->displays().size(), 1u);
  Rectangle home = windows->displays()[0].frame;
  EXPECT_TRUE(comesTo(large.number(), home));
  Rectangle frame = windows->window(small.number())->frame;
  EXPECT_EQ(frame, (Rectangle{home.right() - frame.width, 20, frame.width, frame.height}));
}

TEST_F(WindowsTest, GrowsTheScreenForADisplayAndGivesTheRoomBack) {
  auto x = X11::Connection::open();
  auto width = [&] { return X11_ASK(*x, get_geometry, x->root())->width; };
  ASSERT_EQ(system("xrandr --output screen --off 2> /dev/null; xrandr --fb 1280x800"), 0);
  EXPECT_EQ(width(), 1280);
  uint32_t id = windows->makeDisplay("plim", 1440, 900);
  EXPECT_EQ(width(), 2720);
  EXPECT_EQ(windows->displays().size(), 2u);
  windows->removeDisplay(id);
  EXPECT_EQ(width(), 1280);
  EXPECT_EQ(system("xrandr --fb 2720x900 && xrandr --output screen --auto"), 0);
}

TEST_F(WindowsTest, RemovesTheDisplayOfAProcessThatCrashed) {
  EXPECT_EQ(rerun("WindowsTest.DISABLED_LeavesADisplayBehind"), killed);
  auto x = X11::shared();
  ASSERT_TRUE(eventually([&] { return !X11_ASK(*x, get_selection_owner, x->atom("_PLIM_DISPLAYS"))->owner; }));
  EXPECT_EQ(windows->displays().size(), 1u);
}

TEST_F(WindowsTest, DISABLED_LeavesADisplayBehind) {
  windows->makeDisplay("plim", 1440, 900);
  if (windows->displays().size() == 2) raise(SIGKILL);
}

/// Xfce tells only programs of GTK how large it is; other desktops also tell the dots per inch, by which Qt goes.
TEST_F(WindowsTest, KnowsTheScaleThatQtDoesNotHearOf) {
  EXPECT_EQ(scaleBeyondQt(), 1);
  PlainWindow settings({100, 100, 50, 50}, "settings");
  X11::Connection& x = settings.x();
  std::string told(
      "\0\0\0\0"
      "\1\0\0\0"
      "\3\0\0\0",
      12);  // little-endian, first version, three settings
  told += std::string(
      "\1\0"
      "\3\0"
      "A/B\0"
      "\0\0\0\0"
      "\5\0\0\0"
      "text!\0\0\0",
      24);
  told += std::string(
      "\2\0"
      "\4\0"
      "Grey"
      "\0\0\0\0"
      "\1\1\1\1\1\1\1\1",
      20);
  told += std::string(
      "\0\0"
      "\x17\0"
      "Gdk/WindowScalingFactor\0"
      "\0\0\0\0"
      "\2\0\0\0",
      36);
  auto tell = [&](xcb_window_t window, std::string_view name, const std::string& text) {
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, x.atom(name), XCB_ATOM_STRING, 8, text.size(), text.data());
    x.synchronise();
  };
  tell(settings.number(), "_XSETTINGS_SETTINGS", told);
  xcb_set_selection_owner(x, settings.number(), x.atom("_XSETTINGS_S0"), XCB_CURRENT_TIME);
  x.synchronise();
  EXPECT_EQ(scaleBeyondQt(), 2);
  tell(x.root(), "RESOURCE_MANAGER", "Xcursor.size:\t24\nXft.dpi:\t192\n");
  EXPECT_EQ(scaleBeyondQt(), 1);
  xcb_delete_property(x, x.root(), x.atom("RESOURCE_MANAGER"));
  x.synchronise();
}
