#include "PlimHost/Input/InputPoster.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "Fakes/FakeClock.h"
#include "PlimCore/Outline/MenuEntry.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Input/DeviceHands.h"
#include "PlimHost/Input/KeyCodes.h"

using namespace plim_host;
using PlimCore::Action;
using PlimCore::MouseButton;

namespace {

/// Writes down the events it is asked for.
struct Written : Desktop::Input {
  std::string events;
  std::vector<Desktop::HotKey> keys;
  std::optional<Desktop::Point> kept;  ///< where the display keeps the pointer

  bool allowed() override { return true; }
  bool move(Desktop::Point to) override { return write(fmt::format("move {},{}", to.x, to.y)); }
  bool button(Desktop::Point at, Desktop::Button button, bool down, int count) override {
    return write(fmt::format("{}{} {},{} x{}", down ? "down" : "up", int(button), at.x, at.y, count));
  }
  bool scroll(std::optional<Desktop::Point> at, double dx, double dy, Scroll) override {
    return write(fmt::format("scroll {},{} by {},{}", at->x, at->y, dx, dy));
  }
  bool key(uint16_t code, bool down, uint64_t modifiers) override {
    return write(fmt::format("{}{}+{:x}", down ? "press" : "let go", code, modifiers));
  }
  bool type(std::string_view text) override { return write(fmt::format("type {}", text)); }
  std::shared_ptr<const void> prepare(std::string_view) override { return {}; }
  std::optional<Desktop::Point> pointer() override { return kept; }
  std::vector<Desktop::HotKey> hotKeys() override { return keys; }

  bool write(const std::string& event) {
    events += (events.empty() ? "" : "; ") + event;
    return true;
  }
};

struct InputPosterTest : testing::Test {
  Written input;
  PlimCore::Policy policy;
  InputPoster poster{input, policy};

  std::string perform(const Action& action) {
    input.events.clear();
    try {
      poster.perform(action);
    } catch (const InputError& error) {
      return input.events + error.what();
    }
    return input.events;
  }
};

PlimCore::Target at(double x, double y) { return {PlimCore::Target::Point{x, y}}; }

/// Wherever the pointer is then, nobody chose that place.
TEST_F(InputPosterTest, WhatADeviceDragsGoesBackWhenItIsGone) {
  using Phase = PlimProtocol::PointerEvent::Phase;
  DeviceHands hands(input, policy, Base::monotonicClock());
  hands.setArea({0, 0, 100, 100});
  const auto leftAfter = [&](const std::vector<std::pair<Phase, float>>& events) {
    for (const auto& [phase, place] : events)
      hands.pointer({phase, PlimProtocol::PointerEvent::Button::left, place, 0});
    input.events.clear();
    hands.clientLeft();
    return input.events;
  };
  EXPECT_EQ(leftAfter({{Phase::firstDown, 0.25}}), "up0 0,0 x1");
  const std::string escape = std::to_string(KeyCodes::code("escape").value());
  EXPECT_EQ(leftAfter({{Phase::firstDown, 0.25}, {Phase::move, 0.5}}),
            "press" + escape + "+0; let go" + escape + "+0; up0 0,0 x1");
}

/// The display holds back a first click that programs could take for the second of a double one.
TEST_F(InputPosterTest, QuickTapsOfAFingerDoNotWait) {
  using Phase = PlimProtocol::PointerEvent::Phase;
  FakeClock clock;
  DeviceHands hands(input, policy, clock);
  hands.setArea({0, 0, 100, 100});
  const auto press = [&](Phase phase, float place, double later) {
    clock.advance(later);
    input.events.clear();
    hands.pointer({phase, PlimProtocol::PointerEvent::Button::left, place, 0});
    return input.events;
  };
  EXPECT_EQ(press(Phase::down, 0.25, 0), "down0 25,0 x1");
  EXPECT_EQ(press(Phase::down, 0.3125, 0.2), "down0 31.25,0 x2");
  EXPECT_EQ(press(Phase::firstDown, 0.3125, 0.2), "down0 31.25,0 x1");
  EXPECT_EQ(press(Phase::down, 0.25, 0.6), "down0 25,0 x1") << "what somebody else clicked there stays apart";
}

TEST_F(InputPosterTest, TheEdgeOfAPictureIsOnItsOwnMonitor) {
  DeviceHands hands(input, policy, Base::monotonicClock());
  hands.setDisplays({{0, 0, 100, 100}, {100, 0, 100, 100}});
  hands.setArea({0, 0, 100, 100});
  EXPECT_EQ(hands.placeOf(1, 1), (Desktop::Point{99, 99}));
}

}  // namespace

TEST_F(InputPosterTest, TurnsActionsIntoEvents) {
  policy.dragSteps = 2;
  struct Case {
    Action action;
    std::string_view events;
  };
  for (const Case& c : std::initializer_list<Case>{
           {{Action::Click{at(1, 2), MouseButton::left, 2}}, "down0 1,2 x1; up0 1,2 x1; down0 1,2 x2; up0 1,2 x2"},
           {{Action::Click{at(1, 2), MouseButton::right, 0}}, "down1 1,2 x1; up1 1,2 x1"},
           {{Action::Scroll{at(1, 2), 0, 120}}, "scroll 1,2 by 0,120"},
           {{Action::Drag{at(0, 0), at(10, 20)}}, "down0 0,0 x1; move 5,10; move 10,20; up0 10,20 x1"},
           {{Action::Type{"a\nb"}}, "type a\nb"},
           {{Action::Key{{"S", {"cmd", "Shift"}}}}, "press1+120000; let go1+120000"},
           {{Action::Key{{"1", {}}}}, "type 1"},
           {{Action::Key{{"7", {"shift"}}}}, "type &"},
           {{Action::Key{{"1", {"cmd"}}}}, "press18+100000; let go18+100000"},
           {{Action::Key{{"S", {"Hyper"}}}}, "unknown modifier \"Hyper\"; there are ctrl, shift, option and fn"},
           {{Action::Hover{{PlimCore::Target::Element{"s1.e2"}}}}, "element s1.e2 needs the accessibility reader"},
           {{Action::QuitApp{"x"}}, "quitApp is not an input action"},
       }) {
    EXPECT_EQ(perform(c.action), c.events);
  }
  EXPECT_THAT(perform({Action::Key{{"ß", {}}}}), testing::HasSubstr("unknown key \"ß\"; a key is a letter"));
}

TEST_F(InputPosterTest, DropsNothingWhereThePointerDoesNotGet) {
  policy.dragSteps = 1;
  input.kept = Desktop::Point{99, 5};
  const std::string why = " does not get to 500, 5: no monitor shows that place. Nothing was pressed there";
  EXPECT_EQ(perform({Action::Drag{at(99, 5), at(500, 5)}}), "down0 99,5 x1; move 500,5; up0 99,5 x1the pointer" + why);
  EXPECT_EQ(perform({Action::Hover{at(500, 5)}}), "move 500,5the pointer" + why);
}

/// What a menu says of a shortcut can be pressed.
TEST(KeyCodesTest, KnowsWhatToolkitsCallKeys) {
  for (const char* key : {"Delete", "BackSpace", "Page_Up", "PgDown", "Return", "KP_Enter", "Escape", "Esc", "space",
                          "Insert", "Tab", "Home", "Left", "F5", "comma", "bracketleft"}) {
    PlimCore::KeyCombo combo{PlimCore::MenuEntry::shortcutText(key, 8), {}};
    EXPECT_TRUE(KeyCodes::code(combo.spelled().key)) << key;
  }
}

TEST_F(InputPosterTest, UsesTheShortcutThatIsOn) {
  Action overview{Action::Desktop{PlimCore::DesktopAction::missionControl}};
  EXPECT_EQ(perform(overview), "press160+800000; let go160+0");
  input.keys = {{108, false, 160, 0x800000}, {32, true, 126, 0x840001}};
  EXPECT_EQ(perform(overview), "press126+840000; let go126+0");
  input.keys = {{108, false, 160, 0}, {32, true, 65535, 0}};
  EXPECT_EQ(perform(overview), "this desktop has no such view: missionControl");
}

TEST(KeyCodesTest, KnowsKeysByTheirUSBNumbers) {
  int known = 0;
  for (uint16_t usage = 0; usage < 300; usage++) known += KeyCodes::codeOfUsage(usage).has_value();
  EXPECT_EQ(known, 109);
  for (auto [usage, code] : std::initializer_list<std::pair<uint16_t, int>>{{4, 0},
                                                                            {29, 6},
                                                                            {39, 29},
                                                                            {49, 42},
                                                                            {56, 44},
                                                                            {69, 111},
                                                                            {82, 126},
                                                                            {99, 65},
                                                                            {100, 10},
                                                                            {103, 81},
                                                                            {111, 90},
                                                                            {231, 54}}) {
    EXPECT_EQ(KeyCodes::codeOfUsage(usage), code) << usage;
  }
  for (uint16_t none : {0, 50, 57, 70, 101, 223, 232}) EXPECT_FALSE(KeyCodes::codeOfUsage(none)) << none;
}
