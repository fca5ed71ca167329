#include "Desktop/Capture/Capture.h"

#include <gmock/gmock.h>
#include <xcb/xtest.h>
#include <cstring>

#include "Base/Threads/Monitor.h"
#include "Desktop/Encoder/Planes.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/X11/Properties.h"
#include "Desktop/X11/Resource.h"

using namespace Desktop;
using testing::HasSubstr;

namespace {

constexpr uint32_t red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF;

/// A pixel as 0xAARRGGBB.
uint32_t pixel(const Picture& picture, double x, double y) {
  uint32_t value;
  std::memcpy(&value, picture.pixels() + int(y) * picture.stride() + int(x) * 4, 4);
  return value;
}

/// How many pixels of a picture have the colour.
size_t count(const Picture& picture, uint32_t colour) {
  size_t found = 0;
  for (int y = 0; y < picture.height(); y++) {
    for (int x = 0; x < picture.width(); x++) found += pixel(picture, x, y) == colour;
  }
  return found;
}

/// A window filled with one colour, which the server paints again wherever it was covered.
struct ColouredWindow : PlainWindow {
  ColouredWindow(uint32_t colour, Rectangle frame, std::string title = "", bool unmanaged = false)
      : PlainWindow(frame, std::move(title), unmanaged) {
    // The manager chose a place of its own.
    const std::unique_ptr<Windows> windows = makeWindows();
    EXPECT_TRUE(unmanaged || eventually([&] { return windows->move(number(), {frame.x, frame.y}) == Code::ok; }));
    paint(colour);
  }
  void paint(uint32_t colour) {
    const uint32_t pixel = colour & 0xFFFFFF;
    xcb_change_window_attributes(x(), number(), XCB_CW_BACK_PIXEL, &pixel);
    xcb_clear_area(x(), false, number(), 0, 0, 0, 0);
    x().synchronise();
  }
};

struct CaptureTest : testing::Test {
  std::unique_ptr<Windows> windows = makeWindows();
  std::unique_ptr<Capture> capture =
      makeCapture(*windows, [](const Window& window) { return window.title == "private"; });
  const Display screen = windows->displays().front();

  Picture shown(const Window& window) { return capture->still({{Subject::Kind::window, window.number}}); }
  Picture shown(const PlainWindow& window) { return shown(*windows->window(window.number())); }
  Picture display(std::optional<Rectangle> area = std::nullopt) {
    return capture->still({{Subject::Kind::display, screen.id}, area});
  }
  void front(const PlainWindow& window) {
    ASSERT_TRUE(eventually([&] { return windows->raise(window.number()) == Code::ok; }));
  }
};

/// Gathers what a stream gives.
struct Watcher {
  Capture::Movie movie(Subject subject, int width, int height, int fps = 60) {
    return {.subject = subject,
            .width = width,
            .height = height,
            .fps = fps,
            .onFrame =
                [this](std::shared_ptr<const Planes> frame) {
                  Base::Monitor::Hold hold(monitor);
                  last = std::move(frame);
                  frames++;
                },
            .onEnd =
                [this](const std::string& why) {
                  Base::Monitor::Hold hold(monitor);
                  end = why;
                }};
  }
  int count() {
    Base::Monitor::Hold hold(monitor);
    return frames;
  }
  /// Whether the middle of the last picture has this brightness.
  bool middleIs(int brightness) {
    Base::Monitor::Hold hold(monitor);
    return last && std::abs(last->y()[last->height / 2 * last->width + last->width / 2] - brightness) < 3;
  }

  Base::Monitor monitor;
  std::shared_ptr<const Planes> last;
  std::string end;
  int frames = 0;
};

constexpr int redBrightness = 63, blueBrightness = 32, greenBrightness = 173;

}  // namespace

TEST_F(CaptureTest, ShowsACoveredWindowWhole) {
  ASSERT_TRUE(capture->allowed());
  ColouredWindow below(red, {300, 100, 320, 240});
  ColouredWindow above(blue, {250, 80, 500, 400});
  front(above);
  EXPECT_EQ(count(shown(below), red), 320u * 240);
  EXPECT_EQ(count(display(), red), 0u);
  EXPECT_EQ(shown(below).width(), windows->window(below.number())->frame.width);
}

TEST_F(CaptureTest, CutsOutTheAreaAskedFor) {
  ColouredWindow window(red, {300, 100, 320, 240});
  front(window);
  const Rectangle frame = windows->window(window.number())->frame;
  Picture part =
      capture->still({{Subject::Kind::window, window.number()}, Rectangle{frame.x + 50, frame.y + 60, 40, 30}});
  EXPECT_EQ(part.width(), 40);
  EXPECT_EQ(count(part, red), 40u * 30);
  EXPECT_EQ(count(display(Rectangle{frame.x + 50, frame.y + 60, 40, 30}), red), 40u * 30);
  // Half of it lies beyond the display.
  EXPECT_EQ(display(Rectangle{screen.frame.x - 50, screen.frame.y, 100, 20}).width(), 50);
  EXPECT_THROW(display(Rectangle{screen.frame.right(), 0, 100, 20}), CaptureError);
}

TEST_F(CaptureTest, ShowsAMinimisedWindowAsItWasLastSeen) {
  ASSERT_TRUE(capture->allowed());
  ColouredWindow window(red, {300, 100, 320, 240});
  ASSERT_TRUE(eventually([&] { return windows->resize(window.number(), {400, 300}) == Code::ok; }));
  window.paint(green);
  // It can only be kept once it was seen, for which a window that goes at once gives no time.
  Picture last;
  for (int shown = 1; shown < 5000 && last.width() != 400; shown *= 2) {
    front(window);
    std::this_thread::sleep_for(std::chrono::milliseconds(shown));
    ASSERT_TRUE(eventually([&] { return windows->minimise(window.number(), true) == Code::ok; }));
    try {
      last = this->shown(window);
    } catch (const CaptureError&) {
    }
  }
  EXPECT_EQ(last.width(), 400);
  EXPECT_GT(count(last, green), 390u * 270);
}

TEST_F(CaptureTest, LeavesOutPrivateWindowsAndShowsWhatLiesBeneath) {
  ColouredWindow below(red, {300, 100, 320, 240});
  ColouredWindow above(blue, {350, 150, 500, 400}, "private");
  front(above);
  const Rectangle frame = windows->window(below.number())->frame;
  Picture picture = display();
  EXPECT_EQ(count(picture, blue), 0u);
  EXPECT_EQ(count(picture, red), 320u * 240);
  EXPECT_EQ(pixel(picture, frame.center().x - screen.frame.x, frame.center().y - screen.frame.y), red);
}

// The server begins their pictures with what the screen shows there.
TEST_F(CaptureTest, ShowsOfNewWindowsOnlyWhatTheyHaveDrawn) {
  ASSERT_TRUE(capture->allowed());
  ColouredWindow secret(blue, {300, 150, 400, 300}, "private");
  front(secret);
  for (const bool unmanaged : {true, false}) {
    PlainWindow late({250, 100, 600, 400}, "late", unmanaged);
    EXPECT_EQ(count(shown(late), blue), 0u);
    const uint32_t smaller[] = {500, 350};
    xcb_configure_window(late.x(), late.number(), XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, smaller);
    late.x().synchronise();
    EXPECT_TRUE(eventually([&] { return windows->window(late.number())->frame.width < 550; }));
    EXPECT_EQ(count(shown(late), blue), 0u);
    late.paint(red & 0xFFFFFF);
    EXPECT_EQ(count(shown(late), red), 500u * 350);
  }
}

// The margin around a frame in which the pointer takes hold of it shows nothing.
TEST_F(CaptureTest, ShowsOfFramesBeneathAPrivateWindowWhatTheScreenShows) {
  ColouredWindow below(red, {300, 100, 320, 240}), above(blue, {250, 60, 500, 400}, "private");
  front(above);
  const Rectangle frame = windows->window(below.number())->frame;
  const double x = frame.center().x - screen.frame.x, y = frame.y - screen.frame.y + 3;
  const uint32_t title = pixel(display(), x, y);
  below.setNumbers("_NET_FRAME_EXTENTS", XCB_ATOM_CARDINAL, {0, 0, 0, 0});
  const Picture picture = display();
  EXPECT_NE(pixel(picture, x, y), title);
  EXPECT_EQ(count(picture, red), 320u * 240);
}

TEST_F(CaptureTest, GivesABackgroundThatNobodyTellsTheColourBesideIt) {
  ColouredWindow above(blue, {300, 200, 200, 100}, "private", true);
  X11::Connection& x = above.x();
  const uint32_t colour = green & 0xFFFFFF;
  const X11::Resource<xcb_free_gc> brush(x);
  xcb_create_gc(x, brush, x.root(), XCB_GC_FOREGROUND, &colour);
  const xcb_rectangle_t all = {0, 0, x.screen().width_in_pixels, x.screen().height_in_pixels};
  xcb_poly_fill_rectangle(x, x.root(), brush, 1, &all);
  x.synchronise();
  const Picture picture = display();
  xcb_clear_area(x, false, x.root(), 0, 0, 0, 0);
  x.synchronise();
  EXPECT_EQ(count(picture, green), size_t(screen.frame.width) * size_t(screen.frame.height));
}

TEST_F(CaptureTest, KeepsAPanelThatIsNoWindowBesideAPrivateWindow) {
  ColouredWindow above(blue, {300, 30, 200, 100}, "private", true);
  X11::Connection& x = above.x();
  const uint32_t colour = red & 0xFFFFFF, height = 24;
  const X11::Resource<xcb_free_gc> brush(x);
  xcb_create_gc(x, brush, x.root(), XCB_GC_FOREGROUND, &colour);
  const xcb_rectangle_t panel = {0, 0, x.screen().width_in_pixels, height};
  xcb_poly_fill_rectangle(x, x.root(), brush, 1, &panel);
  const uint32_t area[] = {0, height, x.screen().width_in_pixels, x.screen().height_in_pixels - height};
  const xcb_atom_t areas = x.atom("_GTK_WORKAREAS_D0");
  xcb_change_property(x, XCB_PROP_MODE_REPLACE, x.root(), areas, XCB_ATOM_CARDINAL, 32, 4, area);
  x.synchronise();
  const Picture picture = display();
  xcb_delete_property(x, x.root(), areas);
  xcb_clear_area(x, false, x.root(), 0, 0, 0, height);
  x.synchronise();
  EXPECT_EQ(count(picture, red), height * size_t(screen.frame.width));
  EXPECT_EQ(count(picture, blue), 0u);
}

// A window's own picture has leftovers of others where the compositor draws the title bar on the screen alone.
TEST_F(CaptureTest, TakesTitleBarsFromTheScreenWhereTheCompositorDrawsThem) {
  ColouredWindow below(red, {300, 100, 320, 240});
  ColouredWindow above(blue, {460, 50, 400, 300}, "private");
  front(above);
  X11::Connection& x = below.x();
  const xcb_window_t manager = *X11::Property(x, x.root(), "_NET_SUPPORTING_WM_CHECK").number();
  const std::string name = *X11::Property(x, manager, "_NET_WM_NAME").bytes();
  auto callManager = [&](std::string_view text) {
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, manager, x.atom("_NET_WM_NAME"), x.atom("UTF8_STRING"), 8,
                        text.size(), text.data());
    x.synchronise();
  };
  const auto compositor = X11_ASK(x, get_selection_owner, x.atom("_NET_WM_CM_S0"));
  if (!compositor->owner) xcb_set_selection_owner(x, below.number(), x.atom("_NET_WM_CM_S0"), XCB_CURRENT_TIME);
  callManager("KWin");
  const Picture window = shown(below), all = display();
  callManager(name);

  const Rectangle frame = windows->window(below.number())->frame;
  const double across = 460 - frame.x + 20, down = 8;  // its shadow begins further left
  EXPECT_EQ(pixel(window, across, down), red) << "the part that another window covers is plain";
  EXPECT_EQ(pixel(all, frame.x + across, frame.y + down), red);
  EXPECT_NE(pixel(window, 20, down), red);
  EXPECT_EQ(pixel(window, 20, down), pixel(all, frame.x + 20, frame.y + down));
}

TEST_F(CaptureTest, TellsOfThePointerApartFromThePicture) {
  ColouredWindow window(red, {300, 100, 320, 240});
  front(window);
  const Point place = windows->window(window.number())->frame.center();
  xcb_test_fake_input(window.x(), XCB_MOTION_NOTIFY, 0, XCB_CURRENT_TIME, window.x().root(), place.x, place.y, 0);
  window.x().synchronise();
  EXPECT_EQ(count(display(Rectangle{place.x - 20, place.y - 20, 40, 40}), red), 1600u);
  std::optional<Cursor> cursor = capture->cursor();
  ASSERT_TRUE(cursor);
  EXPECT_FALSE(cursor->picture.empty());
  EXPECT_LT(cursor->hotSpot.x, cursor->picture.width());
  EXPECT_EQ(cursor->place.x, std::trunc(place.x));
  EXPECT_EQ(cursor->place.y, std::trunc(place.y));
}

TEST_F(CaptureTest, SaysWhatIsNotThere) {
  EXPECT_THAT(
      [&] {
        capture->still({{Subject::Kind::window, 12345}});
      },
      testing::ThrowsMessage<CaptureError>(HasSubstr("12345")));
  EXPECT_THAT(
      [&] {
        capture->still({{Subject::Kind::display, 99999}});
      },
      testing::ThrowsMessage<CaptureError>(HasSubstr("99999")));
  EXPECT_THROW(capture->stream({.subject = {Subject::Kind::window, 12345}, .width = 64, .height = 64}), CaptureError);
}

TEST_F(CaptureTest, StreamsAWindowWheneverItChanges) {
  ColouredWindow window(red, {300, 100, 320, 240});
  ColouredWindow above(blue, {250, 80, 500, 400});
  front(above);
  Watcher watcher;
  auto stream = capture->stream(watcher.movie({Subject::Kind::window, window.number()}, 160, 120));
  EXPECT_TRUE(eventually([&] { return watcher.middleIs(redBrightness); }));
  window.paint(green);
  EXPECT_TRUE(eventually([&] { return watcher.middleIs(greenBrightness); }));
  stream->resize(80, 60);
  EXPECT_TRUE(eventually([&] {
    Base::Monitor::Hold hold(watcher.monitor);
    return watcher.last->width == 80;
  }));
  stream.reset();
  const int before = watcher.count();
  window.paint(red);
  EXPECT_EQ(count(shown(window), red), 320u * 240);
  EXPECT_EQ(watcher.count(), before);
  EXPECT_EQ(watcher.end, "");
}

TEST_F(CaptureTest, EndsTheStreamOfAWindowThatCloses) {
  Watcher watcher;
  auto window = std::make_unique<ColouredWindow>(red, Rectangle{300, 100, 320, 240});
  auto stream = capture->stream(watcher.movie({Subject::Kind::window, window->number()}, 160, 120));
  EXPECT_TRUE(eventually([&] { return watcher.count() > 0; }));
  window.reset();
  EXPECT_TRUE(eventually([&] {
    Base::Monitor::Hold hold(watcher.monitor);
    return watcher.end != "";
  }));
}

TEST_F(CaptureTest, StreamsADisplayAtMostSoOftenAndRestsWithIt) {
  ColouredWindow window(red, {300, 100, 320, 240}), hidden(blue, {320, 120, 200, 100}, "private");
  front(window);
  front(hidden);
  Watcher watcher;
  const double start = Base::monotonicClock().now();
  auto stream = capture->stream(watcher.movie({Subject::Kind::display, screen.id}, 640, 400, 20));
  bool isRed = false;
  int shown = 0;
  EXPECT_TRUE(eventually([&] {
    window.paint(std::exchange(isRed, !isRed) ? red : green);
    return (shown = watcher.count()) > 10;
  }));
  EXPECT_LT(shown, (Base::monotonicClock().now() - start) * 20 + 2);
  // What changes beside the display is nothing new on it, though a stream of that window shows it as often.
  ColouredWindow beside(green, {screen.frame.right() + 100, 100, 100, 100}, "", true);
  Watcher other;
  const auto besides = capture->stream(other.movie({Subject::Kind::window, beside.number()}, 100, 100, 20));
  // The last changes on it take a while to show where a compositor draws them.
  int last = watcher.count(), since = other.count();
  EXPECT_TRUE(eventually([&] {
    beside.paint(std::exchange(isRed, !isRed) ? red : green);
    if (std::exchange(last, watcher.count()) != last) since = other.count();
    return other.count() > since + 10;
  })) << "pictures of the display for what changes beside it";
}
