#include "PlimMCP/Observe/Outline.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "Fakes/FakeWindow.h"

using namespace PlimMCP;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct Outline : testing::Test {
  Outline() { show("s1", {"Open", "Save", "Close", "Print", "Quit"}); }

  void show(std::string id, const std::vector<std::string>& buttons) {
    std::vector<PlimCore::AXNode> elements;
    for (const std::string& each : buttons) {
      elements.push_back(element(static_cast<int64_t>(elements.size()) + 2, "AXButton", each));
    }
    fake.observer.snapshot = window(std::move(id), "org.editor", std::move(elements));
  }
  JSON observe(std::string_view arguments) {
    ToolResult result = fake.call("observe", arguments);
    EXPECT_FALSE(result.isError) << result.structured.encoded();
    return result.structured;
  }
  std::string text(const JSON& answer, std::string_view key) {
    const JSON* value = answer[key];
    return value && value->string() ? *value->string() : "(none)";
  }

  FakeRunner fake;
};

TEST_F(Outline, ReadsWhatIsInFront) {
  JSON answer = observe("{}");
  EXPECT_THAT(text(answer, "outline"), HasSubstr("e3 AXButton \"Save\""));
  EXPECT_EQ(*answer["truncated"], JSON(false));
  EXPECT_FALSE(answer["other_windows"]);
  EXPECT_EQ(fake.observer.wishes.at(0).app, std::nullopt);
  EXPECT_FALSE(fake.observer.wishes[0].allWindows);
  EXPECT_FALSE(observe("{}")["note"]);
  fake.observer.snapshot.root.children.clear();
  EXPECT_THAT(text(observe("{}"), "note"), HasSubstr("screenshot shows it")) << "a program without accessibility";

  PlimCore::AXNode files = element(2, "AXGroup", "");
  files.frame = {0, 20, 100, 60};
  fake.observer.snapshot = window("s1", "org.files", {element(3, "AXButton", "Open"), files});
  fake.observer.snapshot.root.frame = {0, 0, 100, 100};
  EXPECT_THAT(text(observe("{}"), "note"), StartsWith("a large part of this window tells nothing"));

  PlimCore::AXNode cell = element(4, "AXTextField", "");
  cell.frame = {0, 20, 20, 5};
  files.children = {cell};
  fake.observer.snapshot = window("s1", "org.books", {files});
  fake.observer.snapshot.root.frame = {0, 0, 100, 100};
  EXPECT_FALSE(observe("{}")["note"]) << "an empty form";
  fake.observer.snapshot.root.children[0].focused = true;
  EXPECT_THAT(text(observe("{}"), "note"), StartsWith("a large part of this window tells nothing")) << "a drawn table";
}

TEST_F(Outline, RefusesArgumentsBeforeItReads) {
  const std::pair<const char*, const char*> cases[] = {
      {R"({"app":3})", "app is text"},
      {R"({"all_windows":"yes"})", "all_windows is true or false"},
      {R"({"window":-1})", "window is a window id"},
      {R"({"window":4294967296})", "window is a window id"},
      {R"({"max_depth":0})", "max_depth is 1 or more"},
      {R"({"max_tokens":99})", "max_tokens is 100 or more"},
      {R"({"view":"All"})", "view is all, controls or text"},
      {R"({"fold":1})", "fold is true or false"},
      {R"({"root":7})", "root is an element id from observe, e.g. b4.e12"},
  };
  for (auto [arguments, message] : cases) {
    EXPECT_EQ(fake.say("observe", arguments), std::string("bad_arguments: ") + message);
  }
  EXPECT_TRUE(fake.observer.wishes.empty());
}

TEST_F(Outline, TellsOnlyWhatChangedSinceAnEarlierReading) {
  observe("{}");
  show("s2", {"Open", "Save as", "Close", "Print", "Quit"});
  JSON answer = observe(R"({"since":"s1"})");
  EXPECT_FALSE(answer["outline"]);
  EXPECT_THAT(text(answer, "changes"), HasSubstr("+ "));
  EXPECT_THAT(text(answer, "changes"), HasSubstr("Save as"));
  EXPECT_THAT(text(answer, "note"), StartsWith("what changed since s1: + a new line"));

  show("s3", {"Open", "Save as", "Close", "Print", "Quit"});
  answer = observe(R"({"since":"s2"})");
  EXPECT_EQ(text(answer, "changes"), "");
  EXPECT_EQ(text(answer, "note"), "nothing in the outline changed since s2");
}

TEST_F(Outline, ShowsADialogWholeThatIsOpenAnew) {
  fake.observer.snapshot.windows = {1, 2};
  observe("{}");
  fake.observer.snapshot.id = "s2";
  fake.observer.snapshot.windows = {2};
  EXPECT_EQ(text(observe(R"({"since":"s1"})"), "changes"), "");
  fake.observer.snapshot.id = "s3";
  fake.observer.snapshot.windows = {3};
  EXPECT_EQ(text(observe(R"({"since":"s2"})"), "delta"), "the whole outline: s2 read another window");
}

TEST_F(Outline, ComparesWithWhatASearchSaw) {
  fake.call("find", R"({"text":"save"})");
  show("s2", {"Open", "Save", "Close", "Print", "Quit", "Undo"});
  EXPECT_THAT(text(observe(R"({"since":"s1"})"), "changes"), testing::EndsWith("+  e7 AXButton \"Undo\""));
  fake.call("find", R"({"text":"save"})");
  fake.observer.snapshot.id = "s3";
  fake.observer.snapshot.root.label = "Save as";
  EXPECT_EQ(text(observe(R"({"since":"s2"})"), "delta"),
            "the whole outline: s2 came from find, which did not see this window");
}

TEST_F(Outline, TellsWhatMayBeMissing) {
  EXPECT_FALSE(observe("{}")["incomplete"]);
  fake.observer.snapshot.truncated = true;
  EXPECT_THAT(text(observe("{}"), "incomplete"), HasSubstr("more than is read at once"));
  fake.observer.snapshot.loading = true;
  EXPECT_THAT(text(observe("{}"), "incomplete"), HasSubstr("still loading"));
  fake.observer.snapshot.answered = false;
  EXPECT_THAT(text(observe("{}"), "incomplete"), StartsWith("Editor was busy"));
  EXPECT_EQ(*observe("{}")["truncated"], JSON(true));
}

TEST_F(Outline, SaysWhyChangesCannotBeTold) {
  observe("{}");
  fake.show("s9", "org.editor");
  auto reason = [&](const char* arguments) { return text(observe(arguments), "delta"); };
  EXPECT_EQ(reason(R"({"since":"s7"})"), "the whole outline: s7 is not a recent snapshot");
  EXPECT_EQ(reason(R"({"since":"s9"})"), "the whole outline: s9 was not shown whole");
  show("s2", {"Open"});
  EXPECT_EQ(reason(R"({"since":"s1","fold":false})"),
            "the whole outline: s1 was read with other view, fold, window or max_depth");
  EXPECT_EQ(reason(R"({"since":"s1"})"), "the whole outline: more than half of it changed");
  fake.observer.snapshot.bundleID = "org.other";
  EXPECT_EQ(reason(R"({"since":"s1"})"), "the whole outline: s1 read another app");
}

TEST_F(Outline, CallsNothingNewThatWasOnlyCut) {
  fake.session.policy.agentMinTokens = 1;
  show("s1", {"Open", "Save", "Close", "Print", std::string(60, 'x')});
  JSON answer = observe(R"({"max_tokens":30})");
  EXPECT_EQ(*answer["truncated"], JSON(true));
  EXPECT_THAT(text(answer, "cut"), testing::ContainsRegex("^cut at [0-9]+ of [0-9]+ characters; root"));
  EXPECT_LE(text(answer, "outline").size(), 90);
  fake.observer.snapshot.id = "s2";
  EXPECT_EQ(text(observe(R"({"since":"s1"})"), "changes"), "");
}

TEST_F(Outline, OpensAnElementOfAnEarlierReading) {
  fake.observer.snapshot =
      window("b4", "plim.browser/m3",
             {element(2, "AXGroup", "Tools", {element(3, "AXButton", "Cut")}), element(4, "AXButton", "Quit")});
  observe("{}");
  JSON answer = observe(R"({"root":"b4.e2"})");
  EXPECT_THAT(text(answer, "outline"), HasSubstr("Cut"));
  EXPECT_THAT(text(answer, "outline"), testing::Not(HasSubstr("Quit")));
  EXPECT_EQ(text(answer, "note"), "as b4 read it; observe without root reads the page again");
  EXPECT_EQ(fake.observer.wishes.size(), 1);
  EXPECT_EQ(fake.say("observe", R"({"root":"b9.e2"})"),
            "stale_snapshot: b9.e2 is not in a recent snapshot; call observe again");
}

TEST_F(Outline, BringsAPictureOfTheSameWindow) {
  fake.observer.shot = {.png = "PNG", .width = 20, .height = 10, .geometry = {}};
  fake.observer.front = 7;
  ToolResult result = fake.call("observe", R"({"app":"org.editor","screenshot":true})");
  EXPECT_EQ(result.pngs, std::vector<std::string>{"PNG"});
  EXPECT_EQ(*result.structured["width"], JSON(20));
  EXPECT_EQ(*result.structured["app"], JSON("Editor"));
  EXPECT_EQ(fake.observer.shots.at(0).source, (ShotSource{ShotSource::Window{7}}));
  EXPECT_TRUE(fake.call("observe", R"({"screenshot":"true"})").pngs.empty());
  fake.observer.front.reset();
  JSON hidden = observe(R"({"app":"org.editor","screenshot":true})");
  EXPECT_TRUE(hidden["outline"]);
  EXPECT_EQ(text(hidden, "code"), "not_found");
}

}  // namespace
