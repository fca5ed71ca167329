#include "PlimCore/Admission/ActionCheck.h"

#include <gtest/gtest.h>

using namespace PlimCore;

namespace {

const Action aClick{Action::Click{{Target::Element{"s1.e1"}}, MouseButton::left, 1}};
Action press(std::string key, std::set<std::string> modifiers = {}) {
  return {Action::Key{{std::move(key), std::move(modifiers)}}};
}

/// The note that nothing changed.
std::string note(std::string_view target, std::string_view end) {
  std::string text = "nothing the check reads changed (the focus, the window's controls, the app's windows";
  text.append(target);
  text.append("); if this should have changed something, it may not have taken: look before repeating it");
  text.append(end);
  return text;
}

TEST(ActionCheck, SpeaksOnlyWhenNothingChanged) {
  Glance before{.focus = {.app = "Mail", .windows = 1}, .window = 7};
  EXPECT_EQ(ActionCheck::unchanged(aClick, before, before), note("", ""));
  EXPECT_EQ(ActionCheck::unchanged(press("a"), before, before), std::nullopt);
  EXPECT_EQ(ActionCheck::unchanged(press("return", {"cmd"}), before, before), std::nullopt);
  EXPECT_EQ(ActionCheck::unchanged(press("Escape"), before, before),
            note("", ". If a menu or pop-up was open, it may still be: status or a screenshot shows it"));

  before.target = AXNode{.role = "AXButton", .label = "Send", .frame = AXNode::Rect{1, 1, 9, 9}};
  EXPECT_EQ(ActionCheck::unchanged(aClick, before, before), note(", the target", ""));
  Glance after = before;
  after.focus.notes = {"more"};
  after.target->handle = 3;
  after.target->actions = {"AXPress"};
  EXPECT_TRUE(ActionCheck::unchanged(aClick, before, after));
  after.target->frame->x = 2;
  EXPECT_FALSE(ActionCheck::unchanged(aClick, before, after));
  after = before;
  after.focus.element = AXNode{};
  EXPECT_FALSE(ActionCheck::unchanged(aClick, before, after));
}

TEST(ActionCheck, KnowsWhatIsOnAlreadyAndPopUps) {
  Glance glance{.focus = {.app = "Mail"}, .target = AXNode{.role = "AXRadioButton", .label = "Daily", .value = "1"}};
  EXPECT_EQ(
      ActionCheck::unchanged(aClick, glance, glance),
      "the target (Daily) was already selected before the click, so it is in the state the click asks for; nothing "
      "else changed");
  glance.target = AXNode{.role = "AXMenuItem"};
  EXPECT_TRUE(
      ActionCheck::unchanged(aClick, glance, glance)
          ->ends_with(". A native pop-up menu ignores clicks on its items: open it, then choose with key down or "
                      "up and return"));
}

}  // namespace
