#include <gmock/gmock.h>
#include <signal.h>
#include <xcb/xinput.h>

#include "Desktop/Input/Input.h"
#include "Desktop/PlainWindow.h"
#include "Fakes/PersonsDevices.h"

using namespace Desktop;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// A person's window, and one that came up over it while they rested.
struct KeyGuardTest : testing::Test {
  static constexpr uint8_t a = 38, s = 39, d = 40, shift = 50, alt = 64, tab = 23;
  static constexpr uint16_t ownA = 0;  // the same key in the system's table

  KeyGuardTest() {
    for (PlainWindow* each : {&home, &other}) takeKeys(*each);
    EXPECT_TRUE(eventually([&] { return hasKeyboard(other); })) << "it would still get that after the first was raised";
    bringUp(home);
    bringUp(other);
    input->keepOut(other.number(), home.number());
  }
  ~KeyGuardTest() override { input->keepOut(0, 0); }

  static void takeKeys(PlainWindow& window) {
    const uint32_t keys = XCB_EVENT_MASK_KEY_PRESS;
    xcb_change_window_attributes(window.x(), window.number(), XCB_CW_EVENT_MASK, &keys);
    window.x().synchronise();
  }
  void bringUp(const PlainWindow& window) {
    windows->raise(window.number());
    EXPECT_TRUE(eventually([&] { return hasKeyboard(window); }));
  }
  bool hasKeyboard(const PlainWindow& window) { return input->keyboard().window == window.number(); }

  /// The presses that came to it since the last call.
  static std::vector<int> keysOf(PlainWindow& window) {
    std::vector<int> keys;
    window.x().synchronise();
    while (const X11::Owned<xcb_generic_event_t> event{xcb_poll_for_event(window.x())}) {
      if ((event->response_type & 0x7F) == XCB_KEY_PRESS) keys.push_back(event->pad0);
    }
    return keys;
  }
  testing::AssertionResult hasKeys(PlainWindow& window, const std::vector<int>& expected) {
    std::vector<int> all;
    eventually([&] {
      std::ranges::copy(keysOf(window), std::back_inserter(all));
      return all.size() >= expected.size();
    });
    if (all == expected) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it got " << testing::PrintToString(all) << ", the others "
                                       << testing::PrintToString(keysOf(&window == &home ? other : home))
                                       << ", and the keyboard is in " << (hasKeyboard(window) ? "it" : "another");
  }

  /// All of it goes home, once it is known that they are there. What waits is let go after half a second, so a machine
  /// that is too slow for that gets another try.
  void typeWhileOtherComesUp(const std::function<void()>& before) {
    const Base::Clock& clock = Base::monotonicClock();
    double pressed = 0;
    do {
      before();
      bringUp(other);
      keysOf(other);
      keysOf(home);
      pressed = clock.now();
      person.type({a, s});
      input->keepOut(other.number(), home.number());
    } while (clock.now() > pressed + 0.4);
    EXPECT_TRUE(hasKeys(home, {a, s}));
    EXPECT_THAT(keysOf(other), IsEmpty());
  }

  std::unique_ptr<Windows> windows = makeWindows();
  std::unique_ptr<Input> input = makeInput();
  PersonsDevices person;
  PlainWindow home{{0, 0, 500, 300}, "letter"}, other{{100, 100, 500, 300}, "agent's"};
};

}  // namespace

TEST_F(KeyGuardTest, AllThatThePersonTypesGoesHome) {
  person.key(shift, true);
  EXPECT_TRUE(hasKeys(other, {shift})) << "it may begin a shortcut";
  person.type({a});
  person.key(shift, false);
  person.type({s, d, a});
  EXPECT_TRUE(hasKeys(home, {a, s, d, a}));
  EXPECT_THAT(keysOf(other), IsEmpty());
  EXPECT_TRUE(hasKeyboard(home));
}

TEST_F(KeyGuardTest, WhatThisProgramTypesGoesIn) {
  const Keyboard there = input->keyboard();
  EXPECT_EQ(input->typeAt(there, "as"), 2);
  EXPECT_TRUE(input->keyAt(there, ownA, 0) && input->key(ownA, false, 0));
  EXPECT_TRUE(hasKeys(other, {a, s, a}));
  person.type({d});
  EXPECT_TRUE(hasKeys(home, {d}));
  EXPECT_THAT(keysOf(other), IsEmpty());
}

TEST_F(KeyGuardTest, WhoGoesThereWritesThere) {
  person.key(alt, true);
  EXPECT_TRUE(hasKeys(other, {alt})) << "before that the key behind it waits, and its manager would miss what follows";
  person.type({tab});  // the window manager's
  EXPECT_TRUE(X11::managerHasCaughtUp(other.x(), std::chrono::seconds(10)));
  person.key(alt, false);
  EXPECT_TRUE(eventually([&] { return hasKeyboard(home); }));
  bringUp(other);
  keysOf(other);
  input->keepOut(other.number(), home.number());
  input->move(windows->window(other.number())->frame.center());
  person.click();
  person.type({a, s});
  EXPECT_TRUE(hasKeys(other, {a, s}));
  EXPECT_THAT(keysOf(home), IsEmpty());
}

/// What waits is let go after half a second, so a machine that is too slow for that gets another try.
TEST_F(KeyGuardTest, WhatComesUpWhileThePersonTypesGetsNoneOfItBeforeItIsKnownWhoseItIs) {
  const Base::Clock& clock = Base::monotonicClock();
  for (const bool isTheirs : {false, true}) {
    std::optional<PlainWindow> late;
    std::vector<int> early;
    double pressed = 0;
    do {
      late.reset();
      input->keepOut(0, 0);
      bringUp(home);
      person.type({a});
      EXPECT_TRUE(hasKeys(home, {a}));
      late.emplace(Rectangle{200, 200, 300, 200}, "late");
      takeKeys(*late);
      ASSERT_TRUE(eventually([&] { return hasKeyboard(*late) && person.areKeysWatched(late->number()); }));
      pressed = clock.now();
      person.type({s, d});
      early = keysOf(*late);
      isTheirs ? input->keepOut(0, 0) : input->keepOut(late->number(), home.number());
    } while (clock.now() > pressed + 0.4);
    EXPECT_THAT(early, IsEmpty());
    EXPECT_TRUE(hasKeys(isTheirs ? *late : home, {s, d}));
    EXPECT_THAT(keysOf(isTheirs ? home : *late), IsEmpty());
  }
}

/// A command opens a document once more that is open already: its program brings up the window that is there.
TEST_F(KeyGuardTest, WhatComesToTheFrontAgainGetsNoneEither) {
  typeWhileOtherComesUp([&] {
    bringUp(home);
    input->keepOut(0, home.number());
  });
}

/// As with the key before these.
TEST_F(KeyGuardTest, AfterTheirDialogClosedTheKeysWaitUntilItIsKnownWhereTheyAre) {
  typeWhileOtherComesUp([&] {
    uint32_t closed = 0;
    {
      const PlainWindow dialog({200, 200, 300, 200}, "dialog");
      closed = dialog.number();
      ASSERT_TRUE(eventually([&] { return windows->window(closed).has_value(); }));
      input->keepOut(other.number(), closed);
    }
    ASSERT_TRUE(eventually([&] { return !windows->window(closed); }));
  });
}

/// As GNOME's, which has them at the frame of every window.
TEST_F(KeyGuardTest, AllGoesHomeWhereTheManagerHoldsShortcuts) {
  input->keepOut(0, 0);
  const uint32_t frame = X11::outermost(home.x(), {other.number()}).front();
  const uint32_t presses = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS, withAlt = XCB_MOD_MASK_1;
  const auto refused = X11_ASK(home.x(), input_xi_passive_grab_device, XCB_CURRENT_TIME, frame, XCB_NONE, a,
                               XCB_INPUT_DEVICE_ALL_MASTER, 1, 1, XCB_INPUT_GRAB_TYPE_KEYCODE,
                               XCB_INPUT_GRAB_MODE_22_ASYNC, XCB_INPUT_GRAB_MODE_22_ASYNC, false, &presses, &withAlt);
  ASSERT_TRUE(refused && refused->num_modifiers == 0);
  input->keepOut(other.number(), home.number());
  person.type({a, s});
  EXPECT_TRUE(hasKeys(home, {a, s}));
  EXPECT_THAT(keysOf(other), IsEmpty());
}

TEST_F(KeyGuardTest, AllGoesHomeToAnotherDesktop) {
  X11::askManager(home.x(), home.number(), "_NET_WM_DESKTOP", {1, 2});
  ASSERT_TRUE(eventually([&] { return !windows->window(home.number())->onScreen; }));
  person.type({a, s, d});
  EXPECT_TRUE(hasKeys(home, {a, s, d}));
  // The other one shows on all desktops for a moment yet, and nobody has to switch for it.
  EXPECT_TRUE(eventually([&] { return windows->raise(other.number()) == Code::ok && windows->space() == 0; }));
}

/// Whatever becomes of the program that holds up the keys.
TEST_F(KeyGuardTest, NobodyIsLeftWithoutAKeyboard) {
  const pid_t stopped = PersonsDevices::keeper();
  ASSERT_GT(stopped, 0);
  kill(stopped, SIGSTOP);
  person.type({a});
  EXPECT_TRUE(eventually([&] { return PersonsDevices::keeper() > 0 && PersonsDevices::keeper() != stopped; }));
  input->keepOut(other.number(), home.number());  // the server may hold the keys for the stopped one until then
  person.type({s, d});
  EXPECT_TRUE(hasKeys(home, {s, d}));
}

TEST_F(KeyGuardTest, AllGoesHomeAlsoWhereThatProgramEndedBeforeThisOneTyped) {
  const pid_t ended = PersonsDevices::keeper();
  ASSERT_GT(ended, 0);
  kill(ended, SIGKILL);
  EXPECT_EQ(input->typeAt(input->keyboard(), "a"), 1);
  EXPECT_TRUE(hasKeys(other, {a}));
  person.type({s, d});
  EXPECT_TRUE(hasKeys(home, {s, d}));
}
