#include "PlimMCP/Batch/BatchTool.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "Base/Threads/Monitor.h"
#include "Fakes/Eventually.h"
#include "Fakes/FakeRunner.h"
#include "Fakes/FakeWindow.h"

using namespace PlimMCP;
using testing::StartsWith;

namespace {

struct Batch : testing::Test {
  Batch() { fake.observer.snapshot = window("s2", "org.editor", {element(2, "AXButton", "Save")}); }
  size_t performed() const { return fake.session.sink.performed().size(); }
  FakeRunner fake;
};

constexpr const char* three = R"({"steps":[{"tool":"click","arguments":{"element":"s1.e2"}},)"
                              R"({"tool":"type","arguments":{"text":"a","app":"org.editor","observe":true}},)"
                              R"({"tool":"key","arguments":{"key":"return","app":"org.editor"}}]})";

TEST_F(Batch, RunsItsStepsAndLooksOnce) {
  fake.show("s1", "org.editor");
  ToolResult result = fake.call("batch", three);
  EXPECT_EQ(result.structured["done"]->encoded(), R"(["click via element","type via keyboard","key via keyboard"])");
  EXPECT_FALSE(result.structured["via"]);
  EXPECT_TRUE(result.structured["outline"]);
  EXPECT_EQ(fake.observer.wishes.size(), 1);
  EXPECT_EQ(fake.observer.wishes[0].app, "org.editor");
  ASSERT_EQ(fake.calls.size(), 1);
  EXPECT_EQ(fake.calls[0].steps.at(0).what, "batch.click");
}

TEST_F(Batch, StopsAtTheFirstStepThatFails) {
  fake.session.sink.onPerform = [](const PlimCore::Action& action) {
    if (action.as<PlimCore::Action::Type>()) throw PlimCore::HandsOff("Security");
  };
  ToolResult result = fake.call("batch", three);
  EXPECT_TRUE(result.isError);
  EXPECT_EQ(*result.structured["code"], JSON("person_only"));
  EXPECT_EQ(*result.structured["step"], JSON(2));
  EXPECT_EQ(result.structured["done"]->encoded(), R"(["click via element"])");
  EXPECT_THAT(*result.structured["message"]->string(), testing::StartsWith("step 2 (type): Security is showing"));
  EXPECT_EQ(performed(), 2);
}

TEST_F(Batch, RunsNothingWhenAStepIsNoAction) {
  EXPECT_EQ(fake.say("batch", R"({"steps":[]})"), "bad_arguments: steps is a list of {tool, arguments}");
  for (const char* tool : {"observe", "Click"}) {
    JSON steps = {{"steps", JSON::Array{JSON{{"tool", "desktop"}, {"arguments", JSON{{"action", "apps"}}}},
                                        JSON{{"tool", tool}}}}};
    EXPECT_EQ(fake.say("batch", steps.encoded()), "bad_arguments: step 2: " + std::string(tool) +
                                                      " is no action; a batch takes click, type, key and their like");
  }
  const std::string half =
      R"({"steps":[{"tool":"desktop","arguments":{"action":"apps"}},{"tool":"type","arguments":{"app":"a"}}]})";
  EXPECT_THAT(fake.say("batch", half), testing::HasSubstr("step 2 (type): text is required"));
  JSON many = {{"steps", JSON::Array(21, JSON{{"tool", "click"}})}};
  EXPECT_EQ(fake.say("batch", many.encoded()), "bad_arguments: at most 20 steps");
  EXPECT_EQ(performed(), 0);
}

/// Two calls of one agent do not type into each other's text.
TEST(BatchOfOneAgent, KeepsItsOtherCallsWaiting) {
  FakeRunner fake;
  fake.services.note = {};
  fake.services.calls = {};
  fake.services.observer = nullptr;
  fake.caller.identity = "agent";
  CoreRunner& tools = fake.runner();
  const JSON step = {{"tool", "type"}, {"arguments", JSON{{"text", "batch"}, {"app", "a"}}}};
  const JSON::Object steps = {{"steps", JSON::Array(20, step)}};
  std::atomic<bool> begun = false;
  fake.session.sink.onPerform = [&](const PlimCore::Action&) { begun = true; };
  Base::Task other("other", [&] {
    eventually([&] { return begun.load(); });
    for (int i = 0; i < 20; i++) tools.run("type", {{"text", "single"}, {"app", "a"}}, fake.caller);
  });
  EXPECT_FALSE(tools.run("batch", steps, fake.caller).isError);
  other.join();
  const std::vector<FakeSink::Performed> all = fake.session.sink.performed();
  const auto isBatch = [](const auto& each) {
    return each.action.template as<PlimCore::Action::Type>()->text == "batch";
  };
  const auto first = std::ranges::find_if(all, isBatch);
  EXPECT_EQ(std::find_if_not(first, all.end(), isBatch) - first, 20);
}

/// Closing the last tab of the only window ends the application, as quitting it does.
TEST(ClosingTabs, AsksWhenTheLastOneGoes) {
  struct OneWindow : FakeObserver {
    bool hasOneWindow(const std::string&) override { return true; }
  } observer;
  FakeRunner fake;
  fake.services.observer = &observer;
  observer.snapshot = window("s1", "a", {element(2, "AXTab", "One"), element(3, "AXTab", "Two")});
  const char* close = R"({"key":"w","modifiers":["control"],"app":"a"})";
  fake.call("key", close);
  EXPECT_EQ(fake.session.person.cards, 0);
  observer.snapshot = window("s2", "a", {element(2, "AXTab", "One")});
  fake.call("key", close);
  EXPECT_EQ(fake.session.person.cards, 1);

  observer.snapshot = window("s3", "a",
                             {element(2, "AXMenuItem", "Copy"), element(3, "AXMenuItem", "Quit"),
                              element(4, "AXMenuItem", "Close Window"), element(5, "AXButton", "Save")});
  fake.call("observe", "{}");
  for (const auto& [item, cards] : {std::pair("s3.e2", 1), {"s3.e5", 1}, {"s3.e3", 2}, {"s3.e4", 3}}) {
    fake.call("click", std::string(R"({"element":")") + item + "\"}");
    EXPECT_EQ(fake.session.person.cards, cards) << item;
  }
}

/// Whatever its program calls it, and either sign is enough.
TEST(MenuItems, AreWhatTheirShortcutsAre) {
  struct OneWindow : FakeObserver {
    bool hasOneWindow(const std::string&) override { return true; }
    std::optional<PlimCore::MenuChoice> chosen(const PlimCore::Action&, const App&) override { return item; }
    PlimCore::MenuChoice item;
  } observer;
  FakeRunner fake;
  fake.services.observer = &observer;
  observer.snapshot = window("s1", "a", {element(2, "AXMenuItem", "")});
  fake.call("observe", "{}");
  struct Case {
    PlimCore::MenuChoice item;
    int cards;
  };
  int asked = 0;
  for (const Case& c : std::initializer_list<Case>{{{"Beenden", PlimCore::KeyCombo{"q", {"cmd"}}}, 1},
                                                   {{"Zavřít okno", PlimCore::KeyCombo{"w", {"cmd", "shift"}}}, 1},
                                                   {{"Uložit", PlimCore::KeyCombo{"s", {"cmd"}}}, 0},
                                                   {{"Quit", PlimCore::KeyCombo{"s", {"cmd"}}}, 1},
                                                   {{"Obnovit"}, 0}}) {
    observer.item = c.item;
    fake.call("menu", JSON{{"path", JSON::Array{"Soubor", c.item.title}}, {"app", "a"}}.encoded());
    EXPECT_EQ(fake.session.person.cards, asked += c.cards) << c.item.title;
    fake.call("click", R"({"element":"s1.e2"})");
    EXPECT_EQ(fake.session.person.cards, asked += c.cards) << c.item.title;
  }
}

TEST(BatchOfOneAgent, EndsWhenItsCallIsTakenBack) {
  FakeRunner fake;
  fake.services.observer = nullptr;
  std::stop_source call;
  fake.session.sink.onPerform = [&](const PlimCore::Action&) { call.request_stop(); };
  auto scope = Base::stoppingWith(call.get_token());
  const std::string step = R"({"tool":"key","arguments":{"key":"a","app":"a"}})";
  EXPECT_THAT(fake.say("batch", R"({"steps":[)" + step + "," + step + "]}"), StartsWith("cancelled: step 2 (key): "));
  EXPECT_EQ(fake.session.sink.performed().size(), 1u);
}

}  // namespace
