#include "PlimMCP/Browser/BrowserTools.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"

using namespace PlimMCP;
using testing::StartsWith;

namespace {

struct BrowserDesk : FakeObserver {
  std::vector<PlimCore::BrowserTabInfo> browserTabs(const std::optional<std::string>& close) override {
    if (close) std::erase_if(tabs, [&](const auto& tab) { return tab.app == *close; });
    return tabs;
  }
  std::optional<std::string> chromeTab(const ChromeWish& wish) override {
    asked.push_back(wish);
    return reply;
  }
  std::optional<std::string> browserHandOver(PlimCore::BlockKind, const std::string&,
                                             const std::string& words) override {
    said = words;
    return page;
  }

  std::optional<std::string> tabWaitingForFile() override { return "plim.browser/m2"; }
  std::optional<PlimCore::AXFocus> settledFocus(const App& expect, const std::optional<Seen>&) override {
    looked = expect;
    return std::nullopt;
  }
  std::optional<PlimCore::AXNode> inPage(const std::string&, const App&) override { return field; }

  std::optional<std::string> looked;
  std::optional<PlimCore::AXNode> field;
  std::vector<PlimCore::BrowserTabInfo> tabs = {{"plim.browser/m1", "A", true, {}},
                                                {"plim.browser/m2", "B", false, "x"}};
  std::vector<ChromeWish> asked;
  std::optional<std::string> reply, page, said;
};

struct BrowserTools : testing::Test {
  BrowserTools() { fake.services.observer = &desk; }
  FakeRunner fake;
  BrowserDesk desk;
};

TEST_F(BrowserTools, LooksAtTheTabThatGotTheFile) {
  EXPECT_THAT(fake.say("attach_file", R"({"paths":["/home/ann/a.txt"]})"), testing::HasSubstr(R"("ok":true)"));
  EXPECT_EQ(desk.looked, "plim.browser/m2");
}

TEST_F(BrowserTools, WipesNoLongTextUnasked) {
  desk.field = PlimCore::AXNode{.role = "AXTextArea", .value = "one\ntwo\nthree"};
  const std::string set = R"({"element":"b1.e2","value":"new")";
  EXPECT_THAT(fake.say("set_value", set + "}"), StartsWith("would_replace: "));
  EXPECT_THAT(fake.say("set_value", set + R"(,"replace":true})"),
              testing::HasSubstr(R"("replaced":"one\ntwo\nthree")"));
}

TEST_F(BrowserTools, ListsTabsAndClosesOne) {
  EXPECT_EQ(fake.say("tabs", "{}"), R"({"tabs":[{"app":"plim.browser/m1","loading":true,"page":"A"},)"
                                    R"({"app":"plim.browser/m2","page":"B","with_person":"x"}]})");
  EXPECT_THAT(fake.say("tabs", R"({"close":"plim.browser/m1"})"),
              StartsWith(R"({"closed":"plim.browser/m1","tabs":[{)"));
  for (const char* close : {"plim.browser", "plim.browser/", "org.mail"}) {
    EXPECT_EQ(fake.say("tabs", JSON{{"close", close}}.encoded()),
              "bad_arguments: close takes a tab's app id, plim.browser/<tab>, as tabs lists them");
  }
}

TEST_F(BrowserTools, ReadsAndClicksThePersonsOwnBrowser) {
  auto read = [&](const char* reply) {
    desk.reply = reply;
    return fake.say("chrome_tab", R"({"app":"plim.browser/m1","op":"read","x":-1})");
  };
  EXPECT_EQ(read("not json"), R"({"app":"plim.browser/m1","op":"read","result":"not json"})");
  EXPECT_EQ(read(R"({"error":3})"), R"({"app":"plim.browser/m1","op":"read","result":{"error":3}})");
  EXPECT_EQ(read(R"({"error":"no tab"})"), "failed: the extension says: no tab");
  EXPECT_FALSE(desk.asked.back().at);

  auto click = [&](const char* point) {
    return fake.say("chrome_tab", std::string(R"({"app":"plim.browser/m1","op":"click")") + point + "}");
  };
  desk.reply = "true";
  EXPECT_THAT(click(R"(,"x":1,"y":0)"), StartsWith("{"));
  EXPECT_EQ(desk.asked.back().at, std::pair(1.0, 0.0));
  size_t asked = desk.asked.size();
  for (const char* point : {"", R"(,"x":1)", R"(,"x":1.1,"y":0)", R"(,"x":1,"y":"0")"}) {
    EXPECT_THAT(click(point), StartsWith("bad_arguments: click takes x and y"));
  }
  fake.session.core.stopAgents(true);
  EXPECT_THAT(click(R"(,"x":1,"y":0)"), StartsWith("denied: the person stopped agents"));
  EXPECT_THAT(read("1"), StartsWith("denied: the person stopped agents"));
  EXPECT_EQ(desk.asked.size(), asked);
  fake.session.core.stopAgents(false);
  desk.reply.reset();
  EXPECT_THAT(fake.say("chrome_tab", R"({"app":"plim.browser/m1","op":"read"})"), StartsWith("no_answer: "));
  EXPECT_EQ(fake.say("chrome_tab", R"({"app":"plim.browser/m1","op":"Read"})"), "bad_arguments: op is read or click");
}

TEST_F(BrowserTools, HandsATabToThePerson) {
  const std::pair<const char*, const char*> wrong[] = {
      {R"({"kind":"captcha"})", "bad_arguments: app is required and is text"},
      {R"({"app":"org.mail","kind":"sign_in"})", "bad_arguments: app takes your tab's app id"},
      {R"({"app":"plim.browser/m1","kind":"dialog"})", "bad_arguments: kind is one of sign_in, captcha, action"},
      {R"({"app":"plim.browser/m1","kind":"action","why":""})", "bad_arguments: kind action needs why"},
      {R"({"app":"org.mail","kind":"code"})", "failed: this computer cannot ask the person"},
  };
  for (auto [arguments, message] : wrong) EXPECT_THAT(fake.say("hand_over", arguments), StartsWith(message));
  EXPECT_FALSE(desk.said);

  EXPECT_THAT(fake.say("hand_over", R"({"app":"plim.browser/m1","kind":"captcha","why":"a\nb"})"),
              StartsWith(R"({"app":"plim.browser/m1","asked":"captcha","next":"the person has it now)"));
  EXPECT_EQ(desk.said, "a b");
  desk.page = "Welcome";
  EXPECT_THAT(fake.say("hand_over", R"({"app":"plim.browser/m1","kind":"sign_in"})"),
              StartsWith(R"({"app":"plim.browser/m1","done":"sign_in",)"));
}

}  // namespace
