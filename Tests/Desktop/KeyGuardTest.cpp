#include <gmock/gmock.h>
#include <signal.h>

#include <fstream>

#include "Desktop/Input/Input.h"
#include "Desktop/PlainWindow.h"
#include "Fakes/PersonsDevices.h"
#include "System/Processes/Programs.h"

using namespace Desktop;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// A person's window, and one that came up over it while they rested.
struct KeyGuardTest : testing::Test {
  static constexpr uint8_t a = 38, s = 39, d = 40, shift = 50, alt = 64, tab = 23;
  static constexpr uint16_t ownA = 0;  // the same key in the system's table

  KeyGuardTest() {
    for (PlainWindow* each : {&home, &other}) {
      const uint32_t keys = XCB_EVENT_MASK_KEY_PRESS;
      xcb_change_window_attributes(each->x(), each->number(), XCB_CW_EVENT_MASK, &keys);
      each->x().synchronise();
    }
    bringUp(home);
    bringUp(other);
    input->keepOut(other.number(), home.number());
  }
  ~KeyGuardTest() override { input->keepOut(0, 0); }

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
  bool hasKeys(PlainWindow& window, const std::vector<int>& expected) {
    std::vector<int> all;
    return eventually(
               [&] {
                 std::ranges::copy(keysOf(window), std::back_inserter(all));
                 return all.size() >= expected.size();
               },
               std::chrono::seconds(5)) &&
           all == expected;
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

TEST_F(KeyGuardTest, AllGoesHomeToAnotherDesktop) {
  X11::askManager(home.x(), home.number(), "_NET_WM_DESKTOP", {1, 2});
  ASSERT_TRUE(eventually([&] { return !windows->window(home.number())->onScreen; }));
  person.type({a, s, d});
  EXPECT_TRUE(hasKeys(home, {a, s, d}));
  windows->raise(other.number());
}

/// Whatever becomes of the program that holds up the keys.
TEST_F(KeyGuardTest, NobodyIsLeftWithoutAKeyboard) {
  std::ifstream children("/proc/self/task/" + std::to_string(getpid()) + "/children");
  pid_t keeper = 0;
  for (pid_t each = 0; children >> each;) {
    if (System::programOf(each).filename() == "plim-keys") keeper = each;
  }
  ASSERT_GT(keeper, 0);
  kill(keeper, SIGSTOP);
  person.type({a});
  input->keepOut(0, 0);
  person.type({s, d});
  EXPECT_TRUE(hasKeys(other, {s, d}));
}
