#include "PlimCore/Actions/KeyMeaning.h"

#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "PlimCore/Actions/Action.h"

using namespace PlimCore;

namespace {

/// Of each kind that the table tells apart at least one, and some that it does not know.
constexpr std::string_view keys =
    "a b c d e k l q s t v w x y z 1 / return tab space delete forwarddelete escape left up home pageup insert f4 f5 "
    "f12 "
    "print";

/// The keys that have it with these modifiers.
std::string having(bool KeyMeaning::*part, const std::set<std::string>& with) {
  std::vector<std::string> all;
  for (const std::string_view key : Base::split(keys, ' ')) {
    if (meaningOf(KeyCombo{std::string(key), with}).*part) all.emplace_back(key);
  }
  return Base::joined(all, " ");
}

}  // namespace

TEST(KeyMeaning, IsTheSameForEverybodyWhoAsks) {
  struct Case {
    const char* name;
    bool KeyMeaning::*part;
    std::string_view alone, withControl, withOption;
  };
  constexpr std::string_view types = "a b c d e k l q s t v w x y z 1 / ";
  const std::string edits =
                        std::string(types) + "return tab space delete forwarddelete escape left up home pageup insert",
                    never = std::string(types) + "return tab space delete forwarddelete escape left up home pageup";
  for (const Case& c : std::initializer_list<Case>{
           {"moves", &KeyMeaning::moves, "left up home pageup", "left up home", ""},
           {"edits", &KeyMeaning::edits, edits, "a c v x y z delete forwarddelete left home", ""},
           {"deletes", &KeyMeaning::deletes, "delete forwarddelete", "d k delete forwarddelete",
            "delete forwarddelete"},
           {"copies", &KeyMeaning::copies, "", "c x insert", ""},
           {"pastes", &KeyMeaning::pastes, "insert", "v y insert", "insert"},
           {"pastesSelected", &KeyMeaning::pastesSelected, "insert", "insert", "insert"},
           {"neverPastes", &KeyMeaning::neverPastes, never, "a c q s t w tab left up home", ""},
           {"presses", &KeyMeaning::presses, "return space", "return space", "return space"},
           {"enters", &KeyMeaning::enters, "return", "return", "return"},
           {"cancels", &KeyMeaning::cancels, "escape", "", ""},
           {"leavesField", &KeyMeaning::leavesField, "tab", "tab", "tab"},
           {"leavesWindow", &KeyMeaning::leavesWindow, "", "", "tab escape f4"},
           {"leavesPage", &KeyMeaning::leavesPage, "", "l t w 1 tab pageup", "d 1 left home"},
           {"opensTools", &KeyMeaning::opensTools, "f12", "f12", "f12"},
       }) {
    EXPECT_EQ(having(c.part, {}), c.alone) << c.name;
    EXPECT_EQ(having(c.part, {"ctrl"}), c.withControl) << c.name;
    EXPECT_EQ(having(c.part, {"alt"}), c.withOption) << c.name;
  }
}

TEST(KeyMeaning, KnowsAKeyByEachOfItsNames) {
  struct Case {
    KeyCombo written, usual;
  };
  for (const Case& c : std::initializer_list<Case>{
           {{"Esc", {}}, {"escape", {}}},
           {{"KP_Enter", {"fn"}}, {"return", {}}},
           {{"V", {"Control", "⇧"}}, {"v", {"cmd", "shift"}}},
           {{"Page_Down", {"alt"}}, {"pagedown", {"option"}}},
           {{"BackSpace", {}}, {"delete", {}}},
       }) {
    EXPECT_EQ(c.written.usual(), c.usual);
    EXPECT_EQ(meaningOf(c.written), meaningOf(c.usual));
  }
}

/// What nobody has looked at could do all that agents must not.
TEST(KeyMeaning, SaysNothingOfWhatItDoesNotKnow) {
  EXPECT_EQ(meaningOf(KeyCombo{"b", {"ctrl"}}), KeyMeaning{.hasKey = true});
  EXPECT_EQ(meaningOf(KeyCombo{"v", {"super"}}), KeyMeaning{.hasKey = true});
  EXPECT_EQ(meaningOf(KeyCombo{"v", {"ctrl", "alt"}}), (KeyMeaning{.hasKey = true, .pastes = true}));
  EXPECT_TRUE(meaningOf(KeyCombo{"i", {"ctrl", "shift"}}).opensTools);
  EXPECT_EQ(meaningOf(Action{Action::Type{"v"}}), KeyMeaning());
}
