#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimDevice/Remote/KeyRow.h"
#include "PlimDevice/Remote/TouchRules.h"
#include "PlimWords/Phrase.h"

using namespace PlimCore;

namespace {

const Policy touchPolicy;

using Touched = TouchRules::Effects;
using Press = TouchRules::Press;
using Phase = TouchRules::Phase;
using Surface = TouchRules::Surface;
using Pointer = TouchRules::Pointer;
using Scroll = TouchRules::Scroll;
using StopCoast = TouchRules::StopCoast;
using Feel = TouchRules::Feel;
using Touch = TouchRules::Touch;
using ScrollPhase = TouchRules::ScrollPhase;
constexpr auto left = TouchRules::Button::left;
constexpr auto right = TouchRules::Button::right;

Touch at(double x, double y) { return {x, y, x * 400, y * 800}; }
Pointer pointer(Press press, double x, double y) { return {press, left, {float(x), float(y)}}; }

}  // namespace

TEST(TouchRules, TapsClickWhereTheyLandOrWhereThePointerIs) {
  TouchRules rules(touchPolicy);
  EXPECT_EQ(rules.tap(Surface::picture, at(0.3, 0.4), 1),
            (Touched{StopCoast{}, pointer(Press::down, 0.3, 0.4), pointer(Press::up, 0.3, 0.4)}));
  EXPECT_EQ(rules.tap(Surface::picture, at(1.2, 0.4), 2), Touched());
  EXPECT_TRUE(rules.quickPressMayBegin(2.3));
  EXPECT_EQ(rules.twoFingerTap(Surface::picture, at(0.5, 0.5)),
            (Touched{StopCoast{}, Pointer{Press::down, right, {0.5, 0.5}}, Pointer{Press::up, right, {0.5, 0.5}},
                     Feel::tap}));

  TouchRules trackpad(touchPolicy);
  EXPECT_EQ(trackpad.tap(Surface::pad, at(0.1, 0.1), 1), Touched()) << "nobody knows yet where the pointer is";
  trackpad.macPointer({0.5, 0.5});
  trackpad.setMode(TouchRules::Mode::trackpad);
  EXPECT_EQ(trackpad.tap(Surface::picture, at(0.1, 0.1), 1).at(1),
            (TouchRules::Effect(pointer(Press::down, 0.5, 0.5))));
  trackpad.pan(Phase::began, Surface::picture, 1, at(0.1, 0.1), {});
  EXPECT_EQ(trackpad.pan(Phase::moved, Surface::picture, 1, at(0.2, 0.1), {}),
            (Touched{pointer(Press::move, 0.65, 0.5)}));
  trackpad.pan(Phase::moved, Surface::picture, 1, at(0.9, 0.1), {});
  EXPECT_EQ(trackpad.pointer().at()->x, 1) << "no further than the displays";
}

TEST(TouchRules, OneFingerScrollsOrDrags) {
  TouchRules rules(touchPolicy);
  auto pan = [&](Phase phase, double y, std::optional<TouchRules::Velocity> velocity = {}) {
    return rules.pan(phase, Surface::picture, 1, at(0.5, y), velocity);
  };
  EXPECT_EQ(pan(Phase::began, 0.5), (Touched{StopCoast{}}));
  EXPECT_EQ(pan(Phase::moved, 0.25), (Touched{Scroll{{0.5, 0.25}, 0, -0.25, ScrollPhase::began}}));
  EXPECT_EQ(pan(Phase::moved, 0.5), (Touched{Scroll{{0.5, 0.5}, 0, 0.25, ScrollPhase::changed}}));
  Touched end = pan(Phase::ended, 0.5, TouchRules::Velocity{0, 0.5});
  ASSERT_EQ(end.size(), 2u);
  EXPECT_EQ(end[0], (TouchRules::Effect(Scroll{{0.5, 0.5}, 0, 0, ScrollPhase::ended})));
  EXPECT_EQ(std::get<TouchRules::Coast>(end[1]).momentum.dy(), 0.5);
  pan(Phase::began, 0.5);
  pan(Phase::moved, 0.25);
  EXPECT_EQ(pan(Phase::ended, 0.25, TouchRules::Velocity{0, 0.05}).size(), 1u) << "too slow to go on";

  EXPECT_EQ(rules.armGrab(true), (Touched{Feel::tap}));
  EXPECT_EQ(rules.armGrab(true), Touched());
  EXPECT_EQ(pan(Phase::began, 0.5), (Touched{StopCoast{}, pointer(Press::firstDown, 0.5, 0.5), Feel::held}));
  EXPECT_EQ(pan(Phase::moved, 1.5), (Touched{pointer(Press::move, 0.5, 1)}));
  EXPECT_EQ(pan(Phase::ended, 0.75), (Touched{pointer(Press::up, 0.5, 0.75)}));
  EXPECT_FALSE(rules.grabArmed());
}

TEST(TouchRules, FurtherFingersTakeOver) {
  TouchRules rules(touchPolicy);
  rules.fingers(1);
  rules.pan(Phase::began, Surface::picture, 1, at(0.5, 0.5), {});
  rules.pan(Phase::moved, Surface::picture, 1, at(0.5, 0.25), {});
  EXPECT_EQ(rules.fingers(2), Touched()) << "two go on scrolling";
  EXPECT_EQ(rules.fingers(3), (Touched{Scroll{{0.5, 0.25}, 0, 0, ScrollPhase::ended}}));
  EXPECT_EQ(rules.fingersAt(200, 100), Touched());
  EXPECT_EQ(rules.fingersAt(161, 100), Touched());
  EXPECT_EQ(rules.fingersAt(160, 100), (Touched{Action{Action::Desktop{DesktopAction::nextSpace}}}));
  EXPECT_EQ(rules.fingersAt(0, 100), Touched()) << "once for each touch";
  rules.fingers(0);

  // A swipe the other way closes what one has opened, unless something else came in between.
  using enum DesktopGestures::Gesture;
  DesktopGestures gestures;
  EXPECT_EQ(gestures.action(swipeUp), DesktopAction::missionControl);
  EXPECT_EQ(gestures.action(swipeDown), DesktopAction::missionControl);
  EXPECT_EQ(gestures.action(swipeDown), DesktopAction::appExpose);
  gestures.somethingElse();
  EXPECT_EQ(gestures.action(swipeUp), DesktopAction::missionControl);
}

TEST(TouchRules, HoldsOpenTheLoupeOrPressThePad) {
  TouchRules rules(touchPolicy);
  EXPECT_EQ(rules.hold(Phase::began, Surface::picture, at(0.5, 0.5), 0), (Touched{StopCoast{}}));
  EXPECT_EQ(rules.holdTick(0.4), Touched());
  rules.hold(Phase::moved, Surface::picture, at(0.5, 0.25), 0.4);
  EXPECT_EQ(rules.holdTick(0.8), Touched()) << "it moved";
  EXPECT_EQ(rules.holdTick(0.9), (Touched{Feel::held, pointer(Press::down, 0.5, 0.25)}));
  EXPECT_EQ(rules.hold(Phase::moved, Surface::picture, at(0.75, 0.25), 1), (Touched{pointer(Press::move, 0.75, 0.25)}));
  EXPECT_EQ(rules.loupe()->stage(), LoupePress::Stage::dragging);
  EXPECT_EQ(PlimWords::say(LoupePress::name(rules.loupe()->stage()), PlimWords::Lang::en), "Dragging");
  EXPECT_EQ(rules.fingers(2), (Touched{pointer(Press::up, 0.75, 0.25)}));
  EXPECT_EQ(rules.hold(Phase::ended, Surface::picture, at(0.75, 0.25), 2), Touched());
  rules.fingers(0);
  rules.hold(Phase::began, Surface::picture, at(0.25, 0.25), 3);
  EXPECT_EQ(rules.hold(Phase::ended, Surface::picture, at(0.25, 0.25), 3.1),
            (Touched{pointer(Press::down, 0.25, 0.25), pointer(Press::up, 0.25, 0.25)}));

  EXPECT_EQ(rules.hold(Phase::began, Surface::pad, at(0, 0), 4),
            (Touched{StopCoast{}, pointer(Press::firstDown, 0.25, 0.25), Feel::held}));
  EXPECT_EQ(rules.hold(Phase::ended, Surface::pad, at(0, 0), 5), (Touched{pointer(Press::up, 0.25, 0.25)}));
}

TEST(TouchRules, APressRightAfterATapDrags) {
  TouchRules rules(touchPolicy);
  rules.tap(Surface::picture, at(0.5, 0.5), 0);
  EXPECT_TRUE(rules.quickPressMayBegin(0.3));
  EXPECT_FALSE(rules.quickPressMayBegin(0.31));
  rules.quickPress(Phase::began, at(0.5, 0.5), 0.2);
  Touch moved{0.75, 0.5, 211, 400};
  EXPECT_EQ(rules.quickPress(Phase::moved, moved, 0.25), Touched()) << "another finger may still land";
  EXPECT_EQ(rules.quickPress(Phase::moved, moved, 0.3),
            (Touched{pointer(Press::firstDown, 0.5, 0.5), Feel::held, pointer(Press::move, 0.75, 0.5)}));
  EXPECT_EQ(rules.quickPress(Phase::ended, moved, 0.4), (Touched{pointer(Press::up, 0.75, 0.5)}));
  rules.quickPress(Phase::began, at(0.5, 0.5), 1);
  EXPECT_EQ(rules.quickPress(Phase::ended, at(0.6, 0.5), 1.1).at(1),
            (TouchRules::Effect(pointer(Press::down, 0.5, 0.5))));
}

TEST(Momentum, SlowsDown) {
  EXPECT_FALSE(Momentum::of(0.05, 0.05, touchPolicy));
  Momentum momentum = *Momentum::of(1, 0, touchPolicy);
  EXPECT_NEAR(momentum.step(1).first, 0.432, 0.001);
  EXPECT_NEAR(momentum.dx(), 0.135, 0.001);
  momentum.step(2);
  EXPECT_TRUE(momentum.isDone());
  EXPECT_EQ(momentum.step(1).first, 0);
}

TEST(PadReach, HoldsAllDisplays) {
  const std::vector<PadReach::Frame> displays = {{0, 0, 1440, 900}, {1440, 0, 1920, 1080}};
  PadReach reach = PadReach::displays(displays, displays[0]);
  EXPECT_NEAR(reach.maxX, 2.333, 0.001);
  EXPECT_NEAR(reach.maxY, 1.2, 0.001);
  EXPECT_EQ(PadReach::displays({}, displays[0]), PadReach());
  EXPECT_EQ(PadReach::onDisplay(1500, 1000, displays), std::pair(1500.0, 1000.0));
  EXPECT_EQ(PadReach::onDisplay(1000, 950, displays), std::pair(1000.0, 899.0));
}

TEST(KeyRow, ModifiersCountForTheNextKeys) {
  auto key = [](std::string name, std::set<std::string> modifiers) {
    return Action{Action::Key{{std::move(name), std::move(modifiers)}}};
  };
  ModifierKeys row;
  EXPECT_EQ(row.keys("x"), std::nullopt);
  row.toggle(ModifierKeys::Modifier::command);
  row.locked = true;
  EXPECT_EQ(row.keys("Ab "), (std::vector{key("a", {"cmd", "shift"}), key("b", {"cmd"}), key("space", {"cmd"})}));
  row.locked = false;
  EXPECT_EQ(row.press("up"), key("up", {"cmd"}));
  EXPECT_TRUE(row.on().empty());

  KeyFocus focus;
  focus.hardware(true);
  focus.line(true);
  EXPECT_EQ(focus.owner(), KeyFocus::Owner::line);
  focus.line(false);
  EXPECT_EQ(focus.owner(), KeyFocus::Owner::screen);
}

TEST(CompositionLine, HoldsBackASyllableThatIsStillPutTogether) {
  using Edits = CompositionLine::Edits;
  using Delete = CompositionLine::Delete;
  using Type = CompositionLine::Type;
  CompositionLine line;
  EXPECT_EQ(line.send("abc"), (Edits{Type{"abc"}}));
  EXPECT_EQ(line.send("abd"), (Edits{Delete{1}, Type{"d"}}));
  EXPECT_EQ(line.send("ab"), (Edits{Delete{1}}));
  EXPECT_EQ(line.flush("ab"), Edits());
  EXPECT_EQ(line.changed("가", std::nullopt), Edits());
  EXPECT_EQ(line.changed("가나", std::nullopt), (Edits{Type{"가"}}));
  EXPECT_EQ(line.changed("가나", 2), (Edits{Type{"나"}}));
  EXPECT_EQ(line.changed("가나다", 2), Edits());
  EXPECT_EQ(line.flush("가나다"), (Edits{Type{"다"}}));
  EXPECT_EQ(line.sent(), "");
}
