#include "PlimCore/Settings/Policy.h"
#include "PlimTrails/TrailLocator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace PlimTrails;

namespace {

TrailPolicy policy = TrailPolicy::of(PlimCore::Policy::standard());

TrailNode node(int64_t handle, std::string role, std::string label, std::vector<TrailNode> children = {}) {
  return {handle, std::move(role), std::move(label), {}, {}, std::move(children)};
}

const TrailMatch none{TrailMatch::None{}};
TrailMatch one(int64_t handle) { return {TrailMatch::One{handle}}; }
TrailMatch many(int64_t count) { return {TrailMatch::Many{count}}; }

/// Two sheets with a button called OK each, and cells without names in one.
TrailNode window(int cells = 5) {
  TrailNode list = node(20, "AXGroup", "", {});
  for (int i = 0; i < cells; i++) list.children.push_back(node(21 + i, "AXCell", ""));
  return node(1, "AXWindow", "Report",
              {node(2, "AXSheet", "Export", {node(3, "AXGroup", "", {node(4, "AXButton", "OK")}), list}),
               node(10, "AXSheet", "Print", {node(11, "AXButton", "OK")})});
}

TEST(TrailLocator, TellsTwinsApartByWhatIsAroundThem) {
  TrailNode root = window();
  std::optional<TrailLocator> locator = TrailLocator::make(11, root, policy);
  ASSERT_TRUE(locator);
  EXPECT_EQ(*locator, (TrailLocator{"AXButton", "OK", {}, {{"AXSheet", "Print", {}}}, {}, {}}));
  EXPECT_EQ(locator->find(root, policy), one(11));
  locator->context.clear();
  EXPECT_EQ(locator->find(root, policy), many(2));
  locator->context = {{"AXSheet", "Print", ""}};
  EXPECT_EQ(locator->find(root, policy), none) << "an empty identifier is not a missing one";
  EXPECT_EQ(TrailLocator::make(99, root, policy), std::nullopt);
}

TEST(TrailLocator, FindsANamelessElementByItsPlace) {
  std::optional<TrailLocator> third = TrailLocator::make(23, window(), policy);
  ASSERT_TRUE(third);
  EXPECT_EQ(third->ordinal, 2);
  EXPECT_EQ(third->of, 5);
  EXPECT_EQ(third->find(window(5), policy), one(23));
  EXPECT_EQ(third->find(window(4), policy), none);
  EXPECT_EQ(third->find(window(6), policy), many(6));
  third->ordinal = -1;
  EXPECT_EQ(third->find(window(5), policy), none);
}

TEST(TrailLocator, ANamelessElementWithNothingAroundMustBeTheOnlyOne) {
  TrailNode alone = node(1, "AXWindow", "W", {node(2, "AXWebArea", "Page", {node(3, "AXButton", "")})});
  TrailNode twice = node(1, "AXWindow", "W", {node(2, "AXButton", ""), node(3, "AXButton", "")});
  EXPECT_TRUE(TrailLocator::make(3, alone, policy)->findable());
  EXPECT_EQ(TrailLocator::make(3, alone, policy)->find(alone, policy), one(3));
  EXPECT_EQ(TrailLocator::make(3, alone, policy)->find(twice, policy), many(2));
  EXPECT_FALSE(TrailLocator::make(3, twice, policy)->findable());
  TrailNode root = node(1, "AXWindow", "");
  EXPECT_FALSE(TrailLocator::make(1, root, policy)->findable());
}

TEST(TrailLocator, ALabelHelpsWhereTheIdentifierChanged) {
  TrailNode root = node(1, "AXWindow", "W", {node(2, "AXButton", "Save")});
  root.children[0].identifier = "b-17";
  TrailLocator locator = *TrailLocator::make(2, root, policy);
  root.children[0].identifier = "b-42";
  EXPECT_EQ(locator.find(root, policy), one(2));
  locator.label.clear();
  EXPECT_EQ(locator.find(root, policy), none);
}

TEST(TrailLocator, AnIdentifierThatWasCountedIsNoName) {
  const auto page = [](const std::vector<std::string>& fields, const std::string& prefix, const std::string& role) {
    TrailNode root = node(1, "AXWindow", "W");
    for (const std::string& each : fields) {
      const auto place = static_cast<int64_t>(root.children.size());
      root.children.push_back(node(place + 2, role, each));
      root.children.back().identifier = prefix + std::to_string(place);
    }
    return root;
  };
  const TrailNode before = page({"First", "Last"}, ":r", "AXTextField");
  TrailLocator first = *TrailLocator::make(2, before, policy);
  EXPECT_EQ(first.find(page({"Reference", "First", "Last"}, ":r", "AXTextField"), policy), one(3));
  first.identifier = ":r0";
  EXPECT_EQ(first.find(page({"Reference", "First", "Last"}, ":r", "AXTextField"), policy), one(3)) << "kept before";

  const TrailNode cards = page({"Archive", "Archive"}, "btn-", "AXButton");
  EXPECT_EQ(TrailLocator::make(3, cards, policy)->find(cards, policy), many(2))
      << "it would be another entry's by then";
}

TEST(TrailLocator, ANamelessEntryOfAListIsToldByWhatStandsBesideIt) {
  const auto cart = [](const std::vector<std::string>& goods) {
    TrailNode list = node(2, "AXGroup", "Cart");
    for (const std::string& each : goods) {
      const auto next = static_cast<int64_t>(list.children.size()) + 3;
      list.children.push_back(node(next, "AXStaticText", each));
      list.children.push_back(node(next + 1, "AXButton", ""));
    }
    return node(1, "AXWindow", "Shop", {list});
  };
  const auto milk =
      Base::fromJSON<TrailLocator>(Base::toJSON(*TrailLocator::make(6, cart({"Tea", "Milk", "Rice"}), policy)));
  EXPECT_EQ(milk.find(cart({"Tea", "Milk", "Rice"}), policy), one(6));
  EXPECT_EQ(milk.find(cart({"Rice", "Tea", "Milk"}), policy), none);
  EXPECT_EQ(milk.find(cart({"Tea", "Jam", "Rice"}), policy), none);
}

TEST(TrailLocator, ADocumentMayHaveAnotherName) {
  const auto office = [](const std::string& document, const std::string& sheet) {
    return node(1, "AXWindow", document,
                {node(2, "AXUnknown", document, {node(3, "AXTable", sheet, {node(4, "AXCell", "B3")})})});
  };
  const auto cell = TrailLocator::make(4, office("Untitled 1 - Spreadsheets", "May"), policy);
  EXPECT_EQ(cell->find(office("Untitled 1 - Spreadsheets", "May"), policy), one(4));
  EXPECT_EQ(cell->find(office("Budget - Spreadsheets", "May"), policy), (TrailMatch{TrailMatch::One{4, true}}));
  EXPECT_EQ(cell->find(office("Budget - Spreadsheets", "June"), policy), none);
  EXPECT_EQ(cell->find(office("Budget - Letters", "May"), policy), none);
}

TEST(TrailNode, TakesAScreenWithoutItsPasswords) {
  PlimCore::AXNode field{.handle = 2, .role = "AXSecureTextField", .label = "Password", .value = "sesame"};
  field.children = {{.handle = 3, .role = "AXStaticText", .label = "sesame"}};
  PlimCore::AXNode window{.handle = 1, .role = "AXWindow", .value = "open", .children = {field}};
  EXPECT_EQ(TrailNode::of(window),
            (TrailNode{1, "AXWindow", "", "open", {}, {{2, "AXSecureTextField", "Password", {}, {}, {}}}}));
}

TEST(TrailNode, IsSteadyWhileNothingAboutItMoves) {
  TrailNode root = window();
  EXPECT_EQ(root.steadiness(11), "12//AXButton|OK|/AXSheet|Print|/AXWindow|Report|");
  EXPECT_EQ(root.steadiness(99), std::nullopt);
  EXPECT_NE(root.steadiness(11), window(6).steadiness(11));
}

TEST(TrailLocator, AButtonWithOtherWordsDoesSomethingElse) {
  const auto page = [](const std::string& role, const std::string& label) {
    TrailNode root = node(1, "AXWindow", "W", {node(2, role, label)});
    root.children[0].identifier = "main";
    return root;
  };
  const auto isFound = [&](const std::string& role, const std::string& before, const std::string& now) {
    return TrailLocator::make(2, page(role, before), policy)->find(page(role, now), policy) == one(2);
  };
  EXPECT_FALSE(isFound("AXButton", "Save", "Save and send"));
  EXPECT_FALSE(isFound("AXButton", "Save", "Delete"));
  EXPECT_TRUE(isFound("AXButton", "Cart (2)", "Cart (13)"));
  EXPECT_TRUE(isFound("AXTextField", "Name", "Full name")) << "a field that has its identifier takes the same";
}

}  // namespace
