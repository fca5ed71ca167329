#include "Desktop/Input/Input.h"

#include <xcb/xtest.h>

#include <atomic>
#include <set>

#include "Base/Threads/Within.h"
#include "Desktop/Input/OwnPresses.h"
#include "Desktop/Input/PersonInput.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/Windows/Windows.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"
#include "Fakes/PersonsDevices.h"

using namespace Desktop;

namespace {

/// What a program in the way of the events gets to see of them.
struct InputTest : testing::Test {
  std::unique_ptr<Input> input = makeInput();
  PlainWindow window{{0, 0, 600, 400}, "events", true};

  void SetUp() override {
    uint32_t events = XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION |
                      XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE;
    xcb_change_window_attributes(window.x(), window.number(), XCB_CW_EVENT_MASK, &events);
    takeKeyboard();
  }
  /// For good: the manager may still be about to give it to the window that had it before the last one closed.
  void takeKeyboard() {
    const auto isElsewhere = [&] {
      const auto now = X11_ASK(window.x(), get_input_focus);
      return !now || now->focus != window.number();
    };
    EXPECT_TRUE(eventually([&] {
      xcb_set_input_focus(window.x(), XCB_INPUT_FOCUS_POINTER_ROOT, window.number(), XCB_CURRENT_TIME);
      return !Base::within(0.1, 0.01, isElsewhere);
    }));
  }

  struct Event {
    std::string what;
    uint32_t time;
  };
  /// All since the last call. Moves as "move 1 2", buttons and keys as "+1", "-1" with their number.
  std::vector<Event> events() {
    std::vector<Event> found;
    window.x().synchronise();
    while (X11::Owned<xcb_generic_event_t> event{xcb_poll_for_event(window.x())}) {
      auto* one = reinterpret_cast<xcb_button_press_event_t*>(event.get());  // all four kinds begin alike
      switch (event->response_type & 0x7f) {
        case XCB_MOTION_NOTIFY:
          found.push_back({"move " + std::to_string(one->event_x) + " " + std::to_string(one->event_y), one->time});
          break;
        case XCB_BUTTON_PRESS:
        case XCB_KEY_PRESS:
          found.push_back({"+" + std::to_string(one->detail), one->time});
          break;
        case XCB_BUTTON_RELEASE:
        case XCB_KEY_RELEASE:
          found.push_back({"-" + std::to_string(one->detail), one->time});
          break;
      }
    }
    return found;
  }
  std::vector<std::string> whats() {
    std::vector<std::string> all;
    for (const Event& each : events()) all.push_back(each.what);
    return all;
  }
  void click(Point at, int count) {
    EXPECT_TRUE(input->button(at, Button::left, true, count) && input->button(at, Button::left, false, count));
  }
};

using Whats = std::vector<std::string>;

constexpr uint8_t keyOfA = 38;  // the server's

}  // namespace

/// The server would repeat it for ever.
TEST_F(InputTest, LetsGoOfWhatACrashedProcessHeld) {
  constexpr uint8_t backspace = 22;
  xcb_test_fake_input(window.x(), XCB_KEY_PRESS, backspace, XCB_CURRENT_TIME, XCB_NONE, 0, 0, 0);
  EXPECT_EQ(whats(), std::vector<std::string>{"+22"});
  PersonsDevices person;
  person.key(keyOfA, true);
  EXPECT_TRUE(input->move({1, 1}));
  const std::vector<std::string> all = whats();
  EXPECT_EQ(std::ranges::count(all, "-22"), 1);
  EXPECT_EQ(std::ranges::count(all, "-" + std::to_string(keyOfA)), 0) << "the person holds it";
  person.key(keyOfA, false);
}

TEST_F(InputTest, MovesAndPresses) {
  EXPECT_TRUE(input->allowed());
  EXPECT_TRUE(input->move({10.9, 20}));
  EXPECT_EQ(input->pointer(), (Point{10, 20}));
  EXPECT_TRUE(input->button({30, 40}, Button::right, true, 1));
  EXPECT_TRUE(input->move({35, 45}));
  EXPECT_TRUE(input->button({50, 60}, Button::right, false, 1));
  EXPECT_EQ(whats(), (Whats{"move 10 20", "move 30 40", "+3", "move 35 45", "move 50 60", "-3"}));
}

// A real X server keeps the pointer on its monitors, where a press would hit something else.
TEST_F(InputTest, PressesNothingWhereThePointerDoesNotGet) {
  const Point beyond{2000, 300};
  EXPECT_TRUE(input->move(beyond));
  const bool comes = input->pointer() == beyond;
  EXPECT_EQ(input->button(beyond, Button::left, true, 1), comes);
  EXPECT_EQ(input->scroll(beyond, 0, 0, Input::Scroll::whole), comes) << "a turn would switch desktops there";
  EXPECT_TRUE(input->button({20, 20}, Button::left, false, 1));
  EXPECT_EQ(std::ranges::count(whats(), "+1"), 0);
}

TEST_F(InputTest, KeepsSingleClicksApart) {
  click({100, 100}, 1);
  click({100, 100}, 2);
  click({103, 100}, 1);
  click({300, 100}, 1);
  std::vector<uint32_t> presses;
  for (const Event& each : events()) {
    if (each.what == "+1") presses.push_back(each.time);
  }
  ASSERT_EQ(presses.size(), 4u);
  EXPECT_LT(presses[1] - presses[0], 250u) << "a double click";
  EXPECT_GE(presses[2] - presses[1], 445u) << "two clicks at one place";
  EXPECT_LT(presses[3] - presses[2], 250u) << "clicks at different places";
}

// Chromium takes presses of the same time for one, and selects a word in place of the paragraph.
TEST_F(InputTest, PressesOfOneClickDifferInTime) {
  for (int i = 0; i < 10; i++) {
    for (int count = 1; count <= 3; count++) click({100.0 + 20 * i, 100}, count);
    std::set<uint32_t> times;
    for (const Event& each : events()) {
      if (each.what == "+1") times.insert(each.time);
    }
    EXPECT_EQ(times.size(), 3u);
  }
}

TEST_F(InputTest, TurnsTheWheelByWholeSteps) {
  EXPECT_TRUE(input->move({50, 50}));
  whats();
  EXPECT_TRUE(input->scroll(Point{50, 60}, 0, 250, Input::Scroll::whole));
  EXPECT_EQ(whats(), (Whats{"move 50 60", "+5", "-5", "+5", "-5"}));
  EXPECT_TRUE(input->scroll(std::nullopt, -3, 0, Input::Scroll::whole));
  EXPECT_EQ(whats(), (Whats{"+6", "-6"}));
  for (int i = 0; i < 5; i++) EXPECT_TRUE(input->scroll(std::nullopt, 50, -50, Input::Scroll::part));
  EXPECT_EQ(whats(), (Whats{"+4", "-4", "+7", "-7", "+4", "-4", "+7", "-7"}));
}

TEST_F(InputTest, HoldsModifiersForAKeyAlone) {
  constexpr uint16_t keyA = 0, leftShift = 56, leftCommand = 55, leftControl = 59;
  uint64_t both = Modifier::shift | Modifier::command;
  EXPECT_TRUE(input->key(keyA, true, both) && input->key(keyA, false, 0));
  EXPECT_EQ(whats(), (Whats{"+37", "+50", "+38", "-38", "-50", "-37"}));
  EXPECT_TRUE(input->key(leftShift, true, Modifier::shift) && input->key(keyA, true, Modifier::shift));
  EXPECT_TRUE(input->key(keyA, false, Modifier::shift) && input->key(leftShift, false, 0));
  EXPECT_EQ(whats(), (Whats{"+50", "+38", "-38", "-50"}));
  // One key here.
  EXPECT_TRUE(input->key(leftCommand, true, 0) && input->key(leftControl, true, 0));
  EXPECT_TRUE(input->key(leftCommand, false, 0));
  EXPECT_EQ(whats(), (Whats{"+37"}));
  EXPECT_TRUE(input->key(leftControl, false, 0));
  EXPECT_EQ(whats(), (Whats{"-37"}));
  EXPECT_TRUE(input->key(200, true, 0));
  EXPECT_EQ(whats(), Whats());
}

/// Some servers, as those of remote desktops, number the keys beside the letters in another way.
TEST_F(InputTest, FindsKeysByWhatTheySay) {
  constexpr uint16_t end = 119;
  auto press = [&] {
    takeKeyboard();
    EXPECT_TRUE(input->key(end, true, 0) && input->key(end, false, 0));
    return whats();
  };
  // Servers begin with one or the other.
  ASSERT_EQ(system("setxkbmap -query | sed 's/^\\([a-z]*\\): */-\\1 /' > $HOME/keyboard"), 0);
  ASSERT_EQ(system("setxkbmap -rules evdev -model pc105 -layout us"), 0);
  EXPECT_EQ(press(), (Whats{"+115", "-115"}));
  ASSERT_EQ(system("setxkbmap -rules base -model pc104 -layout us"), 0);
  EXPECT_EQ(press(), (Whats{"+103", "-103"}));
  EXPECT_EQ(system("setxkbmap $(cat $HOME/keyboard)"), 0);
}

TEST_F(InputTest, WorksTheShortcutsOfTheDesktop) {
  std::map<int, HotKey> keys;
  for (const HotKey& each : input->hotKeys()) keys[each.id] = each;
  EXPECT_EQ(keys.size(), 10u);
  EXPECT_FALSE(keys[108].enabled);
  auto press = [&](int id) {
    EXPECT_TRUE(keys[id].enabled);
    EXPECT_TRUE(input->key(keys[id].keyCode, true, 0) && input->key(keys[id].keyCode, false, 0));
  };
  auto comesTo = [&](const char* property, uint32_t value) {
    return eventually([&] { return X11::Property(window.x(), window.x().root(), property).number() == value; });
  };
  press(81);
  EXPECT_TRUE(comesTo("_NET_CURRENT_DESKTOP", 1));
  press(79);
  EXPECT_TRUE(comesTo("_NET_CURRENT_DESKTOP", 0));
  press(36);
  EXPECT_TRUE(comesTo("_NET_SHOWING_DESKTOP", 1));
  press(36);
  EXPECT_TRUE(comesTo("_NET_SHOWING_DESKTOP", 0));
}

/// So does GNOME when another window comes up.
TEST_F(InputTest, BringsBackWhatAManagerLeftMinimized) {
  PlainWindow one({100, 100, 200, 100}, "one"), two({150, 150, 200, 100}, "two");
  const auto windows = makeWindows();
  std::map<int, HotKey> keys;
  for (const HotKey& each : input->hotKeys()) keys[each.id] = each;
  auto press = [&] { EXPECT_TRUE(input->key(keys[36].keyCode, true, 0) && input->key(keys[36].keyCode, false, 0)); };
  auto showing = [&] { return X11::Property(one.x(), one.x().root(), "_NET_SHOWING_DESKTOP").number().value_or(0); };
  press();
  EXPECT_TRUE(eventually([&] { return showing() == 1; }));
  X11::askManager(one.x(), one.x().root(), "_NET_SHOWING_DESKTOP", {0, XCB_CURRENT_TIME});
  EXPECT_TRUE(eventually([&] { return showing() == 0; }));
  for (PlainWindow* each : {&one, &two}) EXPECT_EQ(windows->minimise(each->number(), true), Code::ok);
  press();
  for (PlainWindow* each : {&one, &two}) {
    EXPECT_TRUE(eventually([&] { return windows->window(each->number())->onScreen; }));
  }
  EXPECT_EQ(showing(), 0);
}

namespace {

struct PersonInputTest : InputTest {
  using Kind = PersonInput::Kind;

  PersonsDevices person;
  std::atomic<int> presses = 0, throughPrograms = 0, moves = 0, holds = 0;
  std::unique_ptr<PersonInput> watch = watchPerson([&](const PersonInput::Touch& touch) {
    if (touch.kind == Kind::moved) {
      moves++;
    } else if (touch.kind == Kind::holds) {
      holds++;
    } else {
      EXPECT_TRUE(touch.writes && !touch.confirms);
      (touch.throughProgram ? throughPrograms : presses)++;
    }
  });
};

}  // namespace

TEST_F(PersonInputTest, TellsThePersonsKeysFromThoseOfPrograms) {
  auto another = [&] {
    for (uint8_t event : {XCB_KEY_PRESS, XCB_KEY_RELEASE}) {
      xcb_test_fake_input(window.x(), event, keyOfA, 0, XCB_NONE, 0, 0, 0);
    }
    window.x().synchronise();
  };
  int sent = 0;
  EXPECT_TRUE(eventually([&] {
    person.type({keyOfA});
    sent++;
    return presses > 0;
  }));
  // Some of the person's may still be under way, but none of ours is told.
  click({50, 50}, 1);
  constexpr uint16_t keyA = 0;
  for (int i = 0; i <= sent; i++) EXPECT_TRUE(input->key(keyA, true, 0) && input->key(keyA, false, 0));
  int before = presses;
  person.type({keyOfA});
  sent++;
  EXPECT_TRUE(eventually([&] { return presses > before; }));
  EXPECT_LE(presses, sent);
  EXPECT_EQ(throughPrograms, 0);
  // As the person over a remote desktop, or on a keyboard on the screen. What was sent before the watch began may still
  // be awaited.
  EXPECT_TRUE(eventually([&] {
    another();
    return throughPrograms > 0;
  }));
}

/// Others may bring up another window.
TEST_F(PersonInputTest, ShortcutsThatWorkInATextWrite) {
  constexpr uint8_t control = 37, alt = 64, c = 54, f = 41, left = 113;
  std::atomic<int> told = 0;
  std::atomic<bool> writes = false;
  watch = watchPerson([&](const PersonInput::Touch& touch) {
    if (touch.kind != Kind::key) return;
    writes = touch.writes;
    told++;
  });
  EXPECT_TRUE(eventually([&] {
    person.type({c});
    return told > 0;
  }));
  person.key(control, true);
  person.type({f});
  EXPECT_TRUE(eventually([&] { return !writes; })) << "all before it has been told";
  person.key(control, false);
  const std::tuple<uint8_t, uint8_t, bool> cases[] = {
      {control, c, true}, {control, left, true}, {control, f, false}, {alt, c, false}, {alt, left, false}};
  for (const auto& [modifier, key, expected] : cases) {
    const int before = told;
    person.key(modifier, true);
    person.type({key});
    EXPECT_TRUE(eventually([&] { return told > before; }));
    EXPECT_EQ(writes, expected) << int(modifier) << " " << int(key);
    person.key(modifier, false);
  }
  watch.reset();
}

/// A key that is held sends no more presses, and what is dragged none either.
TEST_F(PersonInputTest, TellsWhatThePersonHoldsAndMoves) {
  EXPECT_TRUE(eventually([&] {
    person.type({keyOfA});
    return presses > 0;
  }));
  constexpr uint16_t keyA = 0;
  int before = holds + 1;  // the first look may have met the person's key, and still be under way
  input->key(keyA, true, 0);
  input->move({300, 300});
  input->move({100, 100});
  for (int i = 0; i < 20; i++) person.moveMouse(i % 2 ? 1 : -1);
  Base::pause(Base::monotonicClock(), 1.7);
  EXPECT_LE(holds, before) << "an agent's";
  EXPECT_EQ(moves, 0) << "an agent's, and a mouse that trembles";
  input->key(keyA, false, 0);

  person.key(keyOfA, true);
  EXPECT_TRUE(eventually([&] { return holds >= 2; }));
  person.key(keyOfA, false);
  {
    const auto theirs = OwnPresses::forPerson.with(true);
    input->key(keyA, true, 0);
  }
  before = holds + 1;
  EXPECT_TRUE(eventually([&] { return holds > before; })) << "on a phone";
  input->key(keyA, false, 0);
  EXPECT_TRUE(eventually([&] {
    person.moveMouse(3);
    return moves > 0;
  }));
}
