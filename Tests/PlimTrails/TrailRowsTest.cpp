#include "PlimTrails/TrailRows.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimTrails/TrailLocator.h"
#include "PlimTrails/TrailWords.h"

using namespace PlimTrails;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const TrailPolicy rowPolicy = TrailPolicy::of(PlimCore::Policy::standard());

TrailNode part(std::string role, std::string label, std::string id = "", std::vector<TrailNode> inside = {}) {
  return {0, std::move(role), std::move(label), {}, id.empty() ? std::nullopt : std::optional(id), std::move(inside)};
}

/// Gives each element its place as its handle.
int64_t number(TrailNode& node, int64_t next = 1) {
  node.handle = next++;
  for (TrailNode& child : node.children) next = number(child, next);
  return next;
}

/// A list of people, each with a button; `icon`: that has no label, but an identifier that counts the rows.
TrailNode people(const std::vector<std::string>& names, bool icon = false) {
  TrailNode list = part("AXList", "People");
  for (size_t i = 0; i < names.size(); i++) {
    const std::string id = "remove-" + std::to_string(i);
    TrailNode button = icon ? part("AXButton", "", id) : part("AXButton", "Remove", id);
    list.children.push_back(part("AXRow", "", "row-" + std::to_string(i), {part("AXStaticText", names[i]), button}));
  }
  TrailNode root = part("AXWindow", "Team", "", {list});
  number(root);
  return root;
}

/// The button in that row, counted from 0, has this handle.
int64_t buttonOf(int64_t row) { return 5 + row * 3; }

struct Located {
  TrailLocator locator;
  TrailRowSeen row;
};
Located locate(const TrailNode& root, int64_t handle) {
  const TrailWalk walk(root);
  const auto row = TrailRows::around(walk, *walk.find(handle));
  EXPECT_TRUE(row);
  return {*TrailLocator::make(handle, root, rowPolicy, row), *row};
}

int64_t found(const TrailMatch& match) {
  const auto* one = std::get_if<TrailMatch::One>(&match.value);
  return one ? one->handle : 0;
}

TEST(TrailRows, AnElementIsFoundInItsRowWhereverThatIsByThen) {
  for (bool icon : {false, true}) {
    const Located ben = locate(people({"Ann 3 open", "Ben 1 open", "Cem 3 open"}, icon), buttonOf(1));
    EXPECT_THAT(ben.locator.row->words, ElementsAre("Ben"));
    EXPECT_TRUE(ben.locator.findable());
    auto in = [&](const std::vector<std::string>& names) {
      return found(ben.locator.find(people(names, icon), rowPolicy));
    };
    EXPECT_EQ(in({"Ben 2 open", "Cem"}), buttonOf(0));
    EXPECT_EQ(in({"Ann", "Cem", "Dan", "Ben"}), buttonOf(3));
    EXPECT_EQ(in({"Ann", "Cem"}), 0) << "nobody else is removed, though identifiers fit";
    EXPECT_EQ(in({"Ben Lee", "Ben Kim"}), 0);
    EXPECT_EQ(in({"Benno"}), 0);
  }
}

TEST(TrailRows, TheLastOfAPlainListIsFoundToo) {
  const TrailNode root = part("AXWindow", "Team", "", {part("AXRow", "Ann"), part("AXRow", "Ben")});
  EXPECT_THAT(TrailRows::find(TrailWalk(root), {"AXRow", {"Ben"}}), ElementsAre(2));
}

TEST(TrailRows, AreToldByTheWordsThatOnlyTheyHave) {
  struct Case {
    std::vector<std::string> names;
    std::vector<std::string> words;
    bool isTold;
  };
  const Case cases[] = {
      {{"Ann Lee", "Ann Kim", "Bo Lee"}, {"Ann", "Lee"}, true},
      {{"Invoice 2041", "Invoice 2042"}, {"2041"}, true},
      {{"Draft", "Draft"}, {"Draft"}, false},
      {{"Ann"}, {"Ann"}, true},
      {{"", ""}, {}, false},
  };
  for (const Case& each : cases) {
    const Located first = locate(people(each.names), buttonOf(0));
    EXPECT_EQ(first.row.isTold, each.isTold) << each.names[0];
    EXPECT_EQ(first.row.row.words, each.words);
  }
}

TEST(TrailRows, WhatIsCalledAsItsRowNeedsNoMore) {
  TrailNode menu = part("AXWindow", "", "",
                        {part("AXList", "", "",
                              {part("AXRow", "", "", {part("AXLink", "Letters"), part("AXStaticText", "3 new")}),
                               part("AXRow", "", "", {part("AXLink", "Settings", "nav-2")})})});
  number(menu);
  const Located letters = locate(menu, 4);
  EXPECT_THAT(letters.locator.row->words, IsEmpty());
  menu.children[0].children[0].children.pop_back();
  EXPECT_EQ(found(letters.locator.find(menu, rowPolicy)), 4);

  const Located settings = locate(menu, 6);
  menu.children[0].children[1].children[0].label = "Sign out";
  EXPECT_EQ(found(settings.locator.find(menu, rowPolicy)), 0) << "its identifier is another entry's now";
}

TEST(TrailRows, ACellInACellOfTheSameNameIsTheSame) {
  auto files = [](const std::string& first, const std::string& second) {
    auto cell = [](const std::string& name) { return part("AXCell", name, "", {part("AXCell", name)}); };
    TrailNode root = part("AXWindow", "", "", {part("AXTable", "", "", {cell(first), cell(second)})});
    number(root);
    return root;
  };
  const Located ann = locate(files("ann.txt", "ben.txt"), 3);
  EXPECT_EQ(found(ann.locator.find(files("ben.txt", "ann.txt"), rowPolicy)), 5);
  const TrailLocator file = ann.locator.marked({{"file", "ann.txt"}}, ann.row);
  EXPECT_EQ(found(file.find(files("ben.txt", "ann.txt"), rowPolicy, {{"file", "ben.txt"}})), 4);
}

TEST(TrailRows, AParameterTellsTheRow) {
  const TrailNode now = people({"Cem", "Ben Lee", "Ann"}, true);
  const Located ann = locate(people({"Ann", "Ben Lee"}, true), buttonOf(0));
  const TrailLocator who = ann.locator.marked({{"who", "Ann"}}, ann.row);
  EXPECT_THAT(who.row->words, ElementsAre("{{param:who}}"));
  EXPECT_EQ(found(who.find(now, rowPolicy, {{"who", "Ben Lee"}})), buttonOf(1));
  EXPECT_EQ(found(who.find(now, rowPolicy, {{"who", "Dan"}})), 0);

  // One that others have too goes with the words that only this row has.
  const Located open = locate(people({"Ann open", "Ben open"}), buttonOf(0));
  EXPECT_THAT(open.locator.marked({{"state", "open"}}, open.row).row->words, ElementsAre("Ann"));
  const Located order = locate(people({"Order 10041 Ann", "Order 10042 Ben"}), buttonOf(0));
  EXPECT_THAT(order.locator.marked({{"order", "10041"}}, order.row).row->words, ElementsAre("{{param:order}}"));
}

TEST(TrailRows, ANameIsNoLongerOneThatBeginsLikeIt) {
  const Located ann = locate(people({"Ann Lee", "Ben"}), buttonOf(0));
  const TrailLocator who = ann.locator.marked({{"who", "Ann Lee"}}, ann.row);
  for (const TrailLocator& each : {ann.locator, who}) {
    auto in = [&](const std::vector<std::string>& names) {
      return found(each.find(people(names), rowPolicy, {{"who", "Ann Lee"}}));
    };
    EXPECT_EQ(in({"Ben", "Ann Lee Kim"}), 0) << "somebody else would be removed";
    EXPECT_EQ(in({"Ann Lee Kim", "Ann Lee"}), buttonOf(1));
  }
  EXPECT_EQ(found(who.find(people({"15 open", "Cem"}), rowPolicy, {{"who", "15"}})), 0);
}

TEST(TrailLocator, AParameterNamesTheElementAndWhatLiesAroundIt) {
  auto page = [](const std::string& name, const std::string& id) {
    TrailNode root = part("AXWindow", "", "",
                          {part("AXGroup", "Card of Ann", "c1", {part("AXButton", "Remove Ann", "r1")}),
                           part("AXGroup", "Card of " + name, id, {part("AXButton", "Remove " + name, "r2")})});
    number(root);
    return root;
  };
  const TrailLocator ann = *TrailLocator::make(3, page("Ben", "c2"), rowPolicy);
  const TrailLocator who = ann.marked({{"who", "Ann"}}, {});
  EXPECT_EQ(who.label, "Remove {{param:who}}");
  EXPECT_EQ(who.identifier, std::nullopt);
  EXPECT_EQ(found(who.find(page("Ben", "c2"), rowPolicy, {{"who", "Ben"}})), 5);
  EXPECT_EQ(ann.marked({{"who", "An"}}, {}), ann);
}

TEST(TrailWords, ReplaceWholeWordsAlone) {
  const TrailParameters params = {{"who", "Ann"}, {"full", "Ann Lee"}, {"person", "민수"}};
  const std::pair<const char*, const char*> cases[] = {
      {"Dear Ann,", "Dear {{param:who}},"},
      {"Dear Ann Lee", "Dear {{param:full}}"},
      {"Ann's Annual ann.pdf Ann.pdf Ann-Marie", "{{param:who}}'s Annual ann.pdf Ann.pdf Ann-Marie"},
      {"/home/Ann/x", "/home/{{param:who}}/x"},
      {"Ann을 삭제", "{{param:who}}을 삭제"},
      {"민수를 삭제, 민수진", "{{param:person}}를 삭제, 민수진"},
      {"{{vault:Ann}}", "{{vault:Ann}}"},
  };
  for (const auto& [text, marked] : cases) EXPECT_EQ(TrailWords::marked(text, params), marked);
  EXPECT_EQ(TrailWords::marked("Room 2\t2\t12\n", {{"nights", "2"}}), "Room 2\t{{param:nights}}\t12\n")
      << "a count stands in other texts by chance";
}

TEST(TrailRows, ANamelessBoxIsToldByTheHeadingOfItsColumn) {
  const auto bills = [](const std::vector<std::string>& columns) {
    TrailNode table = part("AXTable", "", "", {part("AXRow", "", "", {part("AXCell", "Name")})});
    for (const std::string& each : columns) table.children[0].children.push_back(part("AXCell", each));
    for (const char* name : {"Ann", "Ben"}) {
      table.children.push_back(part("AXRow", "", "", {part("AXCell", name)}));
      for (size_t i = 0; i < columns.size(); i++) {
        table.children.back().children.push_back(part("AXCell", "", "", {part("AXCheckBox", "")}));
      }
    }
    TrailNode root = part("AXWindow", "", "", {table});
    number(root);
    return root;
  };
  constexpr int64_t sentOfAnn = 12;
  const TrailLocator sent = locate(bills({"Paid", "Sent"}), sentOfAnn).locator;
  EXPECT_EQ(found(sent.find(bills({"Paid", "Sent"}), rowPolicy)), sentOfAnn);
  EXPECT_EQ(found(sent.find(bills({"Sent", "Paid"}), rowPolicy)), 0);
  EXPECT_EQ(found(sent.find(bills({"Sent", "Written off"}), rowPolicy)), 0);
}

TEST(TrailRows, ACellOfASheetIsToldByItsRowAndColumn) {
  using Rows = std::vector<std::vector<std::string>>;
  const auto sheet = [](const Rows& rows) {
    TrailNode table = part("AXTable", "Sheet 1");
    for (size_t row = 0; row < rows.size(); row++) {
      for (size_t column = 0; column < rows[row].size(); column++) {
        const std::string place = std::string(1, static_cast<char>('A' + column)) + std::to_string(row + 1);
        table.children.push_back(part("AXCell", place));
        table.children.back().value = rows[row][column];
      }
    }
    TrailNode root = part("AXWindow", "", "", {table});
    number(root);
    return root;
  };
  const Rows prices = {{"Goods", "Price"}, {"Tea", "10"}, {"Milk", "20"}};
  constexpr int64_t b3 = 8;
  const TrailLocator milk = locate(sheet(prices), b3).locator;
  const auto in = [&](const Rows& rows) { return found(milk.find(sheet(rows), rowPolicy)); };
  EXPECT_EQ(in(prices), b3);
  EXPECT_EQ(in({{"Goods", "Price"}, {"Tea", "10"}, {"Milk", "35"}}), b3);
  EXPECT_EQ(in({{"Goods", "Price"}, {"Coffee", "5"}, {"Tea", "10"}, {"Milk", "20"}}), 0) << "it would be Tea's price";
  EXPECT_EQ(in({{"Goods", "Stock", "Price"}, {"Tea", "1", "10"}, {"Milk", "2", "20"}}), 0);
  EXPECT_EQ(found(locate(sheet({{"1", "2"}, {"3", "4"}}), 6).locator.find(sheet({{"5", "6"}, {"7", "8"}}), rowPolicy)),
            6)
      << "numbers tell no row";
}

TEST(TrailRows, ADayIsToldByItsMonth) {
  const auto month = [](const std::string& name) {
    TrailNode root = part("AXWindow", "", "",
                          {part("AXHeading", name), part("AXTable", "", "",
                                                         {part("AXRow", "", "",
                                                               {part("AXCell", "", "", {part("AXButton", "14")}),
                                                                part("AXCell", "", "", {part("AXButton", "15")})})})});
    number(root);
    return root;
  };
  constexpr int64_t fifteenth = 8;
  const TrailLocator day = locate(month("January 2027"), fifteenth).locator;
  EXPECT_EQ(found(day.find(month("January 2027"), rowPolicy)), fifteenth);
  EXPECT_EQ(found(day.find(month("February 2027"), rowPolicy)), 0);
}

}  // namespace
