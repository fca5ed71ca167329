#include "PlimCore/Actions/Action.h"

#include <gtest/gtest.h>

#include <cmath>

#include "PlimCore/Actions/ActionSpec.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;

namespace {

Target at(double x, double y) { return {Target::Point{x, y}}; }
Target element(std::string id) { return {Target::Element{std::move(id)}}; }
Action key(std::string key, std::set<std::string> modifiers = {}) {
  return {Action::Key{{std::move(key), std::move(modifiers)}}};
}

std::string readBack(std::string_view json) {
  try {
    return Base::toJSON(Base::fromJSON<Action>(Base::JSON::parse(json))).encoded();
  } catch (const Base::JSONError& error) {
    return error.what();
  }
}

}  // namespace

TEST(Action, HasOneJSONForm) {
  struct Case {
    std::string_view in, out;
  };
  for (const Case& c : std::initializer_list<Case>{
           {R"({"click":{"at":{"point":{"x":120,"y":48}},"button":"left","count":1},"more":{}})",
            R"({"click":{"at":{"point":{"x":120,"y":48}},"button":"left","count":1}})"},
           {R"({"window":{"id":7,"command":{"close":{"stray":1}}}})", R"({"window":{"command":{"close":{}},"id":7}})"},
           {R"({"openURL":{"url":"u","bundleID":null}})", R"({"openURL":{"url":"u"}})"},
           {R"({"key":{"combo":{"key":"a","modifiers":["shift","cmd","cmd"]}}})",
            R"({"key":{"combo":{"key":"a","modifiers":["cmd","shift"]}}})"},
           {R"({"groupSecrets":{"groups":{"b":["x"],"a":[]},"leaving":{}}})",
            R"({"groupSecrets":{"groups":{"a":[],"b":["x"]},"leaving":{}}})"},
           {"{}", "Invalid number of keys found, expected one."},
           {R"({"click":{},"type":{}})", "Invalid number of keys found, expected one."},
           {R"({"click":{"at":{"element":{"id":"s1.e1"}},"button":"left"}})", "click: \"count\" is missing"},
           {R"({"window":{"id":4294967296,"command":{"close":{}}}})", "window: id: the number 4294967296 does not fit"},
       }) {
    EXPECT_EQ(readBack(c.in), c.out.starts_with("{") ? Base::JSON::parse(c.out).encoded() : c.out);
  }
}

TEST(Action, SaysWhyItsArgumentsCannotBeUsed) {
  const Policy& policy = Policy::standard();
  auto click = [](Target target, int64_t count) {
    return Action{Action::Click{std::move(target), MouseButton::left, count}};
  };
  auto scroll = [](double dx, double dy) { return Action{Action::Scroll{element("s1.e1"), dx, dy}}; };
  auto password = [](int64_t length) { return Action{Action::MakePassword{.name = "a", .length = length}}; };
  struct Case {
    Action action;
    std::optional<std::string> why;
  };
  for (const Case& c : std::initializer_list<Case>{
           {click(element("x"), 3), std::nullopt},
           {click(element("x"), 4), "count is 1 to 3"},
           {click(element("x"), 0), "count is 1 to 3"},
           {click(at(std::nan(""), 1), 9), "x and y are finite numbers"},
           {scroll(0, 100000), std::nullopt},
           {scroll(0, 100000.5), "dx and dy are numbers within 100000 pixels"},
           {scroll(std::nan(""), 0), "dx and dy are numbers within 100000 pixels"},
           {{Action::Drag{element("x"), at(0, INFINITY)}}, "x and y are finite numbers"},
           {password(8), std::nullopt},
           {password(65), "length is 8 to 64"},
       }) {
    EXPECT_EQ(c.action.unusable(policy), c.why);
  }
}

TEST(Action, KnowsWhatEndsWork) {
  auto menu = [](std::string title) { return Action{Action::Menu{{"File", std::move(title)}}}; };
  for (const Action& ending :
       {key("Q", {"command"}), key("q", {"ctrl"}), key("q", {"cmd", "⇧"}), key("esc", {"⌘", "⌥"}), menu("Quit Mail"),
        menu("  Restart… "), menu("메일 종료"), menu("시스템 종료…"), key("q", {"cmd", "fn"}),
        key("delete", {"ctrl", "alt"}), menu("Exit"), menu("끝내기"), menu("다시 시작…")}) {
    EXPECT_TRUE(ending.endsWork()) << Base::toJSON(ending).encoded();
    EXPECT_EQ(riskOf(ending), Risk::needsConfirmation);
  }
  for (const Action& harmless : {key("q"), key("escape", {"cmd"}), key("w", {"cmd"}), menu("Close Window"),
                                 menu("Exit Full Screen"), Action{Action::Menu{}}}) {
    EXPECT_FALSE(harmless.endsWork()) << Base::toJSON(harmless).encoded();
    EXPECT_EQ(riskOf(harmless), Risk::normal);
  }
}

TEST(Action, KnowsWhatClosesAWindow) {
  auto menu = [](std::string title) { return Action{Action::Menu{{"File", std::move(title)}}}; };
  const Action closing[] = {key("F4", {"alt"}),
                            key("w", {"cmd"}),
                            key("W", {"ctrl", "shift"}),
                            menu("Close"),
                            menu("Close Tab"),
                            menu("창 닫기"),
                            {Action::Window{7, {WindowCommand::Close{}}}}};
  for (const Action& each : closing) EXPECT_TRUE(each.closesWindow()) << Base::toJSON(each).encoded();
  const Action others[] = {key("f4"), key("w"), menu("Close Document"), {Action::Window{7, {WindowCommand::Zoom{}}}}};
  for (const Action& each : others) EXPECT_FALSE(each.closesWindow()) << Base::toJSON(each).encoded();
}

TEST(Action, IsQuietWhenAccessibilityAloneCanDoIt) {
  std::string app = "org.app";
  struct Case {
    Action action;
    bool quiet, withoutApp;
  };
  for (const Case& c : std::initializer_list<Case>{
           {{Action::Click{element("s1.e1"), MouseButton::left, 1}}, true, true},
           {{Action::Click{element("s1.e1"), MouseButton::left, 2}}, false, false},
           {{Action::Click{at(1, 1), MouseButton::left, 1}}, false, false},
           {{Action::Type{"line\n"}}, true, false},
           {{Action::Type{"a\tb"}}, false, false},
           {key("Return"), true, false},
           {key("return", {"shift"}), false, false},
           {key("A", {"command"}), true, false},
           {{Action::SetValue{"focused", "x"}}, false, false},
           {{Action::SetValue{"s1.e1", "x"}}, true, true},
           {{Action::Menu{{"File"}}}, true, false},
       }) {
    EXPECT_EQ(c.action.quiet(app), c.quiet) << Base::toJSON(c.action).encoded();
    EXPECT_EQ(c.action.quiet(std::nullopt), c.withoutApp) << Base::toJSON(c.action).encoded();
  }
}

TEST(ActionSpecs, StandInTheOrderOfTheKinds) {
  ASSERT_EQ(actionSpecs().size(), 28u);
  int risks[3] = {}, person = 0;
  for (size_t i = 0; i < 28; i++) {
    EXPECT_EQ(actionSpecs()[i].name, static_cast<ActionName>(i));
    risks[static_cast<int>(actionSpecs()[i].risk)]++;
    person += actionSpecs()[i].standing == ActionStanding::person;
  }
  EXPECT_EQ(risks[0], 15);
  EXPECT_EQ(risks[1], 12);
  EXPECT_EQ(person, 6);
  EXPECT_EQ((Action{Action::KeepFile{}}).name(), ActionName::keepSecret);
}

TEST(KeyCombo, IsSpelledAsTheKeyboardNeedsIt) {
  EXPECT_EQ((KeyCombo{"plus", {}}).spelled(), (KeyCombo{"=", {"shift"}}));
  EXPECT_EQ((KeyCombo{"?", {"cmd"}}).spelled(), (KeyCombo{"/", {"cmd", "shift"}}));
  EXPECT_EQ((KeyCombo{"equals", {}}).spelled(), (KeyCombo{"=", {}}));
  EXPECT_EQ((KeyCombo{"A", {}}).spelled(), (KeyCombo{"A", {}}));
  for (const char* name : {"Page_Up", "page-up", "PgUp", "pageup"}) EXPECT_EQ(keyName(name), "pageup") << name;
  EXPECT_EQ(keyName("-"), "-");
}

TEST(Typing, CutsAtKeysAndByCharacters) {
  EXPECT_EQ(typedRuns("a\n\nb"), (std::vector<TypedRun>{{"a", false}, {"\n", true}, {"\n", true}, {"b", false}}));
  EXPECT_EQ(typedRuns("a\r\nb\r"), (std::vector<TypedRun>{{"a", false}, {"\n", true}, {"b", false}, {"\n", true}}));
  EXPECT_EQ(pieces("가나다라마바사", 3), (std::vector<std::string>{"가나다", "라마바", "사"}));
  EXPECT_EQ(pieces("ab", -1), (std::vector<std::string>{"a", "b"}));
}
