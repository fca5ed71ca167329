#include "PlimMCP/Observe/Find.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "Fakes/FakeWindow.h"

using namespace PlimMCP;
using testing::HasSubstr;

namespace {

struct Find : testing::Test {
  Find() {
    fake.session.clock.hurries = true;
    fake.observer.snapshot = window("s1", "org.editor", {element(2, "AXButton", "Save")});
  }
  JSON find(std::string_view arguments) {
    ToolResult result = fake.call("find", arguments);
    EXPECT_FALSE(result.isError) << result.structured.encoded();
    return result.structured;
  }

  FakeRunner fake;
};

TEST_F(Find, GivesElementsToActOn) {
  PlimCore::AXNode field = withValue(element(3, "AXTextField", "Name"), "Ann");
  field.frame = PlimCore::AXNode::Rect{1, 2, 3, 4};
  fake.observer.snapshot.root.children.push_back(field);
  EXPECT_EQ(find(R"({"text":"ann"})")["matches"]->encoded(),
            R"([{"element":"s1.e3","enabled":null,"frame":{"height":4,"width":3,"x":1,"y":2},"label":"Name",)"
            R"("role":"AXTextField","value":"Ann"}])");
  EXPECT_TRUE(fake.runner().seen.has("s1"));
  EXPECT_TRUE(fake.observer.wishes.at(0).allWindows);
  EXPECT_EQ(fake.observer.wishes[0].search, "ann");
}

/// Elements of one name are told apart by what is around them.
TEST_F(Find, TellsWhatIsAroundAnElement) {
  fake.observer.snapshot.root.children = {
      element(
          2, "AXTable", "",
          {element(3, "AXRow", "Apple", {element(4, "AXButton", "Order")}),
           element(5, "AXRow", "",
                   {element(6, "AXCell", "Pear"), element(7, "AXButton", "Order"), element(8, "AXButton", "Order")})}),
      element(9, "AXGroup", "Shipping", {element(10, "AXTextField", "Street"), element(11, "AXTextField", "Mail")}),
      element(12, "AXGroup", "Billing", {element(13, "AXTextField", "Street")})};
  const auto told = [&](const char* text, const char* what) {
    std::vector<std::string> all;
    const JSON answer = find(std::string(R"({"exact":true,"text":")") + text + "\"}");
    for (const JSON& each : *answer["matches"]->array()) all.push_back(each[what] ? *each[what]->string() : "");
    return all;
  };
  EXPECT_THAT(told("Order", "row"), testing::ElementsAre("e3 AXRow \"Apple\"", HasSubstr("e5 AXRow \"Pear\""), ""));
  EXPECT_THAT(told("Street", "group"), testing::ElementsAre("Shipping", "Billing"));
  EXPECT_THAT(told("Mail", "group"), testing::ElementsAre("")) << "there is only one";
}

TEST_F(Find, WhatIsHiddenCannotBeFoundOut) {
  fake.session.filter.know("hunter2", "{{secret:1}}");
  fake.observer.snapshot.root.children = {withValue(element(2, "AXTextField", "Note"), "door: hunter2")};
  fake.observer.onPixels = [] { return TextRead{{0, 0, 1}, {{"door: hunter2", {1, 1, 5, 5}}}}; };
  EXPECT_THAT(find(R"({"text":"door"})")["matches"]->encoded(), HasSubstr("door: {{secret:1}}"));
  for (const char* guess : {"h", "hunter", "hunter2"}) {
    EXPECT_THAT(fake.say("find", std::string(R"({"text":")") + guess + "\"}"), HasSubstr("not_found")) << guess;
  }
}

TEST_F(Find, RefusesWhatSaysTooLittle) {
  EXPECT_EQ(fake.say("find", R"({"app":"org.editor"})"),
            "bad_arguments: find needs text, role or both; the call sent app");
  for (const char* wait : {"10.5", "-1", "\"2\""}) {
    EXPECT_EQ(fake.say("find", std::string(R"({"text":"a","wait":)") + wait + "}"),
              "bad_arguments: wait is 0 to 10.0 seconds");
  }
}

TEST_F(Find, WaitsForAnElement) {
  int reads = 0;
  fake.observer.onOutline = [&](const auto&) {
    reads++;
    PlimCore::AXSnapshot shown = window("s" + std::to_string(reads), "org.editor", {});
    if (reads == 3) shown.root.children.push_back(element(2, "AXButton", "Done"));
    return shown;
  };
  EXPECT_EQ(*find(R"({"text":"done","wait":1})")["snapshot"], JSON("s3"));
  EXPECT_EQ(fake.observer.forgotten, (std::vector<std::string>{"s1", "s2"}));
  EXPECT_FALSE(fake.runner().seen.has("s1"));
  reads = 3;
  EXPECT_EQ(
      fake.say("find", R"({"role":"AXButton","wait":1})"),
      "not_found: nothing in Editor's windows matches after 1.0 s (menus are not searched: read_menu lists them); "
      "observe shows what is there");
  EXPECT_EQ(reads, 8) << "4 looks after the first";
}

TEST_F(Find, ASlowWindowTakesNoMoreThanTheWait) {
  int reads = 0;
  fake.observer.onOutline = [&](const auto&) {
    reads++;
    fake.session.clock.advance(3);
    return window("s1", "org.editor", {});
  };
  fake.say("find", R"({"role":"AXButton","wait":10})");
  EXPECT_LE(reads, 4);
}

TEST_F(Find, WaitsUntilNothingMatches) {
  EXPECT_EQ(fake.say("find", R"({"text":"save","gone":true})"), "still_there: it still matches in Editor");
  JSON answer = find(R"({"text":"open","gone":true})");
  EXPECT_EQ(answer["matches"]->encoded(), "[]");
  EXPECT_EQ(*answer["more"], JSON(false));
}

TEST_F(Find, NeverSaysThatSomethingIsNotThereOfWhatItHasNotSeen) {
  fake.observer.snapshot.answered = false;
  EXPECT_EQ(fake.say("find", R"({"role":"AXLink"})"),
            "uncertain: nothing that was read of Editor's windows matches, but Editor was busy and did not tell all of "
            "it; look again");
  EXPECT_THAT(fake.say("find", R"({"text":"open","gone":true,"wait":1})"), HasSubstr("uncertain: "));
  fake.observer.snapshot.answered = true;
  fake.observer.snapshot.truncated = true;
  EXPECT_THAT(fake.say("find", R"({"role":"AXLink"})"), HasSubstr("find with text looks through all of it"));
  fake.observer.snapshot.searched = true;
  EXPECT_THAT(fake.say("find", R"({"text":"open"})"), HasSubstr("not_found: "));
  EXPECT_EQ(find(R"({"text":"open","gone":true})")["matches"]->encoded(), "[]");
}

TEST_F(Find, TellsTheWindowAndWhetherItWaitsForADialog) {
  PlimCore::AXSnapshot& both = fake.observer.snapshot;
  both.root = element(0, "AXApplication", "Editor",
                      {element(1, "AXWindow", "Attach", {element(2, "AXButton", "Open")}),
                       element(3, "AXWindow", "Letter", {element(4, "AXButton", "Open mail")})});
  both.waiting = {{3, "Attach"}};
  const JSON answer = find(R"({"text":"open"})");
  const JSON::Array& matches = *answer["matches"]->array();
  EXPECT_EQ(*matches.at(0)["window"], JSON("Attach"));
  EXPECT_FALSE(matches.at(0)["waits_for"]);
  EXPECT_EQ(*matches.at(1)["window"], JSON("Letter"));
  EXPECT_EQ(*matches.at(1)["waits_for"], JSON("Attach"));
}

TEST_F(Find, AHeadingBringsItsSection) {
  fake.observer.snapshot.root.children = {
      element(2, "AXHeading", "Rates"), withValue(element(3, "AXStaticText", ""), std::string(2000, 'a')),
      element(4, "AXHeading", "Other rates"), withValue(element(5, "AXStaticText", ""), "elsewhere")};
  JSON answer = find(R"({"text":"rates"})");
  EXPECT_EQ(*answer["section_of"], JSON("s1.e2"));
  EXPECT_THAT(*answer["section"]->string(), HasSubstr("Rates"));
  EXPECT_EQ(answer["matches"]->array()->size(), 2);
}

TEST_F(Find, ReadsThePictureWhereTheOutlineHasNothing) {
  fake.observer.onPixels = [] {
    return TextRead{{100, 50, 1}, {{"Total 12", {10, 4, 5, 10}}, {"Total 13", {10, 24, 5, 10}}}};
  };
  JSON answer = find(R"({"text":"total"})");
  std::string shot = *answer["screenshot_id"]->string();
  EXPECT_EQ(answer["matches"]->array()->at(0).encoded(),
            R"({"target":{"screenshot_id":")" + shot + R"(","x":13,"y":9},"text":"Total 12"})");
  EXPECT_EQ(fake.runner().screenshots.display(13, 9, shot), std::pair(113.0, 59.0));
  EXPECT_EQ(fake.calls.at(0).steps.at(0).how, "2 found");

  const double start = fake.session.clock.now();
  find(R"({"text":"total","wait":10})");
  EXPECT_LT(fake.session.clock.now() - start, 2) << "also while it waits";

  fake.observer.onPixels = []() -> std::optional<TextRead> { throw std::runtime_error("no picture"); };
  EXPECT_THAT(fake.say("find", R"({"text":"total"})"),
              HasSubstr("matches (reading its front window's pixels failed: no picture) (menus"));
  fake.observer.onPixels = [] { return TextRead{}; };
  EXPECT_THAT(fake.say("find", R"({"text":"total"})"), HasSubstr("matches, nor its front window's pixels (menus"));
  fake.observer.snapshot.bundleID = "plim.browser/m1";
  EXPECT_THAT(fake.say("find", R"({"text":"total"})"), HasSubstr("matches (menus"));
}

}  // namespace
