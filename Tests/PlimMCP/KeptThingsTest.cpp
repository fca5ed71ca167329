#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "PlimCore/Person/PinComments.h"
#include "PlimCore/Person/PlimNeeds.h"
#include "PlimMCP/Comments/CommentShelf.h"
#include "PlimMCP/Recipes/RecipeShelf.h"

using namespace PlimMCP;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Needs.

struct Needs : testing::Test {
  Needs() { fake.services.needs = &book; }
  FakeRunner fake;
  PlimCore::PlimNeeds book{300};
};

TEST_F(Needs, AreFiledWithoutSecretsAndAnswered) {
  fake.session.filter.know("hunter2", "{{secret:1}}");
  fake.caller.client = "Agent";
  EXPECT_THAT(fake.say("report_need", R"({"close":"x","doing":"a","blocked":"with hunter2","need":"c"})"),
              StartsWith(R"({"id":"n1","note":"kept for plim's developers)"));
  EXPECT_EQ(book.all()[0].blocked, "with {{secret:1}}");
  EXPECT_EQ(fake.call("report_need", "{}").structured["open"]->encoded(),
            R"([{"at":"1970-01-01T00:16:40Z","blocked":"with {{secret:1}}","client":"Agent","doing":"a",)"
            R"("door":"mac","id":"n1","need":"c"}])");
  EXPECT_EQ(fake.say("report_need", R"({"need":"c"})"),
            "bad_arguments: doing is required and is text; the call sent need");
  EXPECT_EQ(fake.say("report_need", R"({"doing":"a","blocked":" ","need":"c"})"), "bad_arguments: blocked is empty");

  EXPECT_EQ(fake.say("report_need", R"({"close":{"id":"n1","answer":" "}})"), "bad_arguments: answer is empty");
  EXPECT_THAT(fake.say("report_need", R"({"close":{"id":"n1","answer":"done"}})"),
              StartsWith(R"({"id":"n1","note":"agents read it)"));
  EXPECT_EQ(fake.say("report_need", R"({"all":"yes"})"), R"({"closed":1,"note":"no open need","open":[]})");
  EXPECT_THAT(fake.say("report_need", R"({"all":true})"), HasSubstr(R"("answer":"done","answered_at":"1970)"));
}

TEST_F(Needs, ALongListIsCut) {
  for (int i = 0; i < 31; i++) book.add({.doing = "a", .blocked = "b", .need = std::to_string(i)}, 1);
  JSON list = fake.call("report_need", "{}").structured;
  EXPECT_EQ(list["open"]->array()->size(), 30);
  EXPECT_EQ(*list["open_left_out"], JSON(1));
  EXPECT_EQ(*list["open"]->array()->at(0)["need"], JSON("0"));
}

// Recipes.

struct MemoryRecipes : RecipeShelf {
  std::vector<PlimCore::Recipe> all() override { return list; }
  std::optional<std::string> text(const std::string& name) override {
    reads++;
    auto found = texts.find(name);
    return found == texts.end() ? std::nullopt : std::optional(found->second);
  }
  void keep(const PlimCore::Recipe& recipe, const std::string& text) override {
    list.insert(list.begin(), recipe);
    texts[recipe.name] = text;
  }
  std::vector<PlimCore::Recipe> list;
  std::map<std::string, std::string> texts;
  int reads = 0;
};

struct Recipes : testing::Test {
  Recipes() { fake.services.recipes = &shelf; }
  std::string keep(const std::string& name, const std::string& script) {
    return fake.say("recipes", JSON{{"keep", JSON{{"name", name}, {"about", "counts"}, {"script", script}}}}.encoded());
  }
  FakeRunner fake;
  MemoryRecipes shelf;
};

TEST_F(Recipes, AreKeptOnceAndListed) {
  EXPECT_THAT(fake.say("recipes", R"({"keep":"x"})"), HasSubstr("none kept yet"));
  EXPECT_EQ(keep("count", "#!/bin/zsh\necho 1"), R"({"kept":"count","run":"zsh ~/plim/recipes/count.sh"})");
  EXPECT_EQ(shelf.texts["count"], "#!/bin/zsh\n# plim recipe: counts\necho 1");
  EXPECT_THAT(keep("count", "echo 2"), StartsWith("exists: a recipe count is kept already"));
  EXPECT_THAT(fake.say("recipes", "{}"),
              HasSubstr(R"("recipes":[{"about":"counts","name":"count","run":"zsh ~/plim/recipes/count.sh"}])"));
  EXPECT_THAT(fake.say("recipes", R"({"name":"count"})"), HasSubstr(R"("text":"echo 1")")) << "as it was given";
}

TEST_F(Recipes, HoldNoSecret) {
  fake.session.filter.know("hunter2", "{{secret:1}}");
  EXPECT_EQ(keep("login", "curl -u ann:hunter2"),
            "bad_arguments: the script holds a value plim hides (a key, a kept value); take it as an argument ($1) "
            "instead");
  EXPECT_THAT(keep("login", "echo {{vault:mail}}"), StartsWith("bad_arguments: a recipe holds no {{secret:…}}"));
  EXPECT_TRUE(shelf.list.empty());
  shelf.reads = 0;
  EXPECT_EQ(fake.say("recipes", R"({"name":"../x"})"), "not_found: no recipe ../x; recipes without name lists them");
  EXPECT_EQ(shelf.reads, 0);
  EXPECT_EQ(fake.say("recipes", R"({"name":3})"), "bad_arguments: name is text");
}

// Comments.

struct Comments : testing::Test {
  Comments() {
    fake.services.comments = &shelf;
    fake.session.clock.hurries = true;
  }
  void add(const std::string& text, std::optional<std::string> picture = {}) {
    board.add({.text = text, .point = {10.5, -3.5}, .picture = std::move(picture)}, 0);
  }
  FakeRunner fake;
  PlimCore::PinComments board{200};
  CommentShelf shelf{
      board, [](const std::string& name) { return name == "gone" ? std::nullopt : std::optional("PNG " + name); }};
};

TEST_F(Comments, AreListedOldestFirstWithAFewPictures) {
  for (int i = 1; i <= 6; i++) add(std::to_string(i), std::to_string(i));
  ToolResult result = fake.call("comments", "{}");
  const JSON::Array& open = *result.structured["open"]->array();
  ASSERT_EQ(open.size(), 6);
  EXPECT_EQ(open[0].encoded(),
            R"({"at":"1970-01-01T00:00:00Z","id":"c1","on":"mac","picture":0,"point":{"x":11,"y":-4},"text":"1"})");
  EXPECT_EQ(*open[4]["picture_left_out"], JSON("at most 4 pictures a call: comments id=c5 gives this one's"));
  EXPECT_EQ(*result.structured["pictures_left_out"], JSON(2));
  EXPECT_EQ(result.pngs.at(0), "PNG 1");
}

TEST_F(Comments, OneShowsAllOfItself) {
  PlimCore::PinnedElement field{.role = "AXTextField", .value = std::string(195, 'a') + "hunter2"};
  field.file = "Main.cpp";
  field.line = 7;
  fake.session.filter.know("hunter2", "{{secret:1}}");
  board.add({.text = "this", .whole = "whole", .element = field, .picture = "gone"}, 0);
  ToolResult result = fake.call("comments", R"({"id":"c1","wait":3})");
  EXPECT_EQ(*result.structured["picture"], JSON("gone from this computer"));
  EXPECT_EQ(*result.structured["whole_picture"], JSON(0));
  const JSON& element = *result.structured["element"];
  EXPECT_EQ(*element["source"], JSON("Main.cpp:7"));
  EXPECT_EQ(*element["value"], JSON(std::string(195, 'a') + "{{sec"));
  EXPECT_EQ(fake.say("comments", R"({"id":"c9"})"), "bad_arguments: no comment c9; call comments for the ids");
}

TEST_F(Comments, AreAnsweredOnceDone) {
  add("this");
  EXPECT_EQ(fake.say("comments", R"({"id":"c1","answer":" \n"})"), "bad_arguments: answer is empty");
  EXPECT_THAT(fake.say("comments", R"({"id":"c1","answer":"done"})"), HasSubstr(R"("state":"answered")"));
  JSON all = fake.call("comments", R"({"all":true})").structured;
  EXPECT_EQ(*all["answered"], JSON(1));
  EXPECT_EQ(*all["answers"]->array()->at(0)["answer"], JSON("done"));
  EXPECT_TRUE(all["open"]->array()->empty());

  fake.session.policy.commentsShown = 2;
  for (const char* id : {"c2", "c3"}) {
    add(id);
    fake.call("comments", std::string(R"({"answer":"done","id":")") + id + "\"}");
  }
  const JSON newest = fake.call("comments", R"({"all":true})").structured;
  EXPECT_EQ(*newest["answers"]->array()->at(0)["id"], JSON("c3"));
  EXPECT_EQ(newest["answers"]->array()->size(), 2);
}

TEST_F(Comments, AreWaitedFor) {
  const double start = fake.session.clock.now();
  EXPECT_THAT(fake.say("comments", R"({"wait":120})"), HasSubstr("no open comment"));
  EXPECT_NEAR(fake.session.clock.now() - start, 50, 0.3);
  EXPECT_EQ(fake.say("comments", R"({"id":"c1","wait":"1"})"), "bad_arguments: wait is a number");
}

TEST(Kept, ThingsNeedAPlace) {
  FakeRunner fake;
  EXPECT_EQ(fake.say("comments", "{}"), "failed: this computer keeps no comments");
  EXPECT_EQ(fake.say("recipes", "{}"), "failed: this computer keeps no recipes");
  EXPECT_EQ(fake.say("report_need", "{}"), "failed: this computer keeps no needs");
  EXPECT_EQ(fake.say("trails", "{}"), "failed: this computer keeps no trails");
  EXPECT_EQ(fake.say("trails", R"({"run":true})"), "failed: this computer keeps no trails");
}

}  // namespace
