#include "PlimHost/Input/SeeThroughInput.h"

#include <csignal>
#include <thread>

#include "Desktop/PlainWindow.h"
#include "Fakes/TestDesktop.h"

namespace plim_host {
namespace {

struct SeeThroughInputTest : TestDesktop {};

TEST_F(SeeThroughInputTest, PressesWhatThePictureShows) {
  TestApp below("mousepad"), above("zenity", {"--info", "--text=Above"});
  const uint32_t hidden = above.window().number;
  windows->move(below.window().number, {260, 60});
  bringToFront(above);
  const Desktop::Point middle = windows->window(hidden)->frame.center();
  ASSERT_TRUE(below.window().frame.contains(middle));

  Base::Timer timer(Base::monotonicClock());
  SeeThroughInput through(Desktop::makeInput(), *windows, timer,
                          [&](const auto& each) { return each.number == hidden; });
  for (const bool down : {true, false}) EXPECT_TRUE(through.button(middle, Desktop::Button::left, down, 1));
  EXPECT_TRUE(windows->window(hidden)) << "who paints what agents see has to know that it is there";
  EXPECT_TRUE(eventually([&] { return windows->active() && windows->active()->pid == below.pid(); }));

  // A press of the person's own counts there as ever.
  EXPECT_TRUE(eventually([&] {
    windows->raise(hidden);
    clickAt(middle);
    return windows->active().value_or(Desktop::Window()).pid == above.pid();
  }));
}

/// One that takes note of what is pressed in it.
struct PressedWindow : PlainWindow {
  PressedWindow(Desktop::Rectangle frame, const char* title) : PlainWindow(frame, title) {
    // The manager chose a place of its own.
    const std::unique_ptr<Desktop::Windows> windows = Desktop::makeWindows();
    EXPECT_TRUE(eventually([&] { return windows->move(number(), {frame.x, frame.y}) == Desktop::Code::ok; }));
    const uint32_t presses = XCB_EVENT_MASK_BUTTON_PRESS;
    xcb_change_window_attributes(x(), number(), XCB_CW_EVENT_MASK, &presses);
    x().synchronise();
  }
  /// How often that was until now, and in the moment in which the window manager gives on what it held back.
  int presses() {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(150);
    while (const auto event = x().waitForEvent(end)) count_ += (event->response_type & 0x7F) == XCB_BUTTON_PRESS;
    return count_;
  }

 private:
  int count_ = 0;
};

/// A window manager holds a press back while it brings the window below to the front.
TEST_F(SeeThroughInputTest, QuickTapsPassWindowsThatStayOnTop) {
  PressedWindow below({200, 200, 400, 300}, "below"), hidden({250, 250, 200, 150}, "hidden");
  PlainWindow other({700, 100, 200, 150}, "other");
  ASSERT_EQ(windows->keepInView(hidden.number(), true), Desktop::Code::ok);
  const Desktop::Point middle = windows->window(hidden.number())->frame.center();
  ASSERT_TRUE(windows->window(below.number())->frame.contains(middle));
  Base::Timer timer(Base::monotonicClock());
  SeeThroughInput through(Desktop::makeInput(), *windows, timer,
                          [&](const auto& each) { return each.number == hidden.number(); });
  const pid_t manager = windowManager();
  ASSERT_GT(manager, 0);
  constexpr int taps = 4;
  for (int tap = 1; tap <= taps; tap++) {
    ASSERT_TRUE(eventually([&] { return windows->raise(other.number()) == Desktop::Code::ok; }));
    kill(manager, SIGSTOP);  // it is busy for a moment
    for (const bool down : {true, false}) through.button(middle, Desktop::Button::left, down, 1);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    kill(manager, SIGCONT);
    EXPECT_EQ(below.presses(), tap);
  }
  through.scroll(middle, 0, 1, Desktop::Input::Scroll::whole);
  EXPECT_EQ(below.presses(), taps + 1);
  EXPECT_EQ(hidden.presses(), 0);
}

}  // namespace
}  // namespace plim_host
