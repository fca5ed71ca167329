#include "PlimHost/Review/ReviewInbox.h"

#include "Fakes/Eventually.h"
#include "PlimHost/Review/ReviewTest.h"

namespace plim_host {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct ReviewInboxTest : ReviewTest {
  /// Changed so many seconds ago.
  void drop(const std::string& name, const std::string& bytes, double age = 0) {
    Base::writeFile(inbox / name, bytes);
    const auto changed = std::chrono::file_clock::now() - std::chrono::milliseconds(int64_t(age * 1000));
    std::filesystem::last_write_time(inbox / name, changed);
  }
  bool isThere(const std::string& name) const { return std::filesystem::exists(inbox / name); }
  std::vector<std::string> texts() {
    std::vector<std::string> texts;
    for (const PlimCore::PinComment& each : filed()) texts.push_back(each.text);
    return texts;
  }
  static std::string comment(const std::string& text) { return R"({"text":")" + text + R"(","point":{"x":1,"y":2}})"; }

  const Base::Path inbox = folder / "review-inbox";
  ReviewInbox reader{folder, {policy, comments, Base::systemWallClock(), log}};
};

TEST_F(ReviewInboxTest, TakesCommentsInOldestFirst) {
  drop("a.json", comment("second"), 10);
  drop("b.json", comment("first"), 20);
  drop("c.json", comment(" "));
  drop("d.JSON", comment("left"));
  std::filesystem::create_directory(inbox / "e.json");
  EXPECT_FALSE(reader.take());
  EXPECT_THAT(texts(), ElementsAre("second", "first"));
  EXPECT_THAT(logged(), ElementsAre("comment c1 in an app on a device no element",
                                    "comment c2 in an app on a device no element"));
  EXPECT_FALSE(isThere("a.json") || isThere("b.json") || isThere("c.json"));
  EXPECT_TRUE(isThere("d.JSON") && isThere("e.json"));
}

TEST_F(ReviewInboxTest, ReadsNothingAboveTheLimit) {
  policy.reviewDropMaxBytes = int64_t(comment("fits").size());
  drop("fits.json", comment("fits"), 1);
  drop("more.json", comment("fits!"));
  EXPECT_FALSE(reader.take());
  EXPECT_THAT(texts(), ElementsAre("fits"));
  EXPECT_THAT(logged().back(),
              HasSubstr("review-inbox: more.json is " + std::to_string(comment("fits!").size()) + " bytes; not read"));
  EXPECT_FALSE(isThere("more.json"));
}

TEST_F(ReviewInboxTest, LeavesACommentThatCannotBeKept) {
  drop("a.json", R"({"text":"later","point":{"x":1,"y":2},"picture":"iVBORw=="})");
  const Base::Path blocked = folder / "comments.json.new";
  std::filesystem::create_directory(blocked);
  EXPECT_TRUE(reader.take());
  EXPECT_THAT(texts(), IsEmpty());
  EXPECT_TRUE(std::filesystem::is_empty(folder / "comments")) << "nor does its picture stay";
  std::filesystem::remove(blocked);
  EXPECT_FALSE(reader.take());
  EXPECT_THAT(texts(), ElementsAre("later"));
}

/// One comment that cannot be kept holds up no other, nor is another filed twice.
TEST_F(ReviewInboxTest, FilesTheOthersOnce) {
  drop("a.json", comment("kept not"), 20);
  drop("b.json", comment("kept"), 10);
  const Base::Path blocked = folder / "comments.json.new";
  std::filesystem::create_directory(blocked);
  whenLogged = [&] { std::filesystem::remove(blocked); };  // once the first was not kept
  EXPECT_TRUE(reader.take());
  EXPECT_THAT(texts(), ElementsAre("kept"));
  EXPECT_FALSE(reader.take());
  EXPECT_THAT(texts(), ElementsAre("kept not", "kept"));
}

/// The host was killed between keeping the comment and removing its file.
TEST_F(ReviewInboxTest, OnlyRemovesAFileThatItKnows) {
  drop("a.json", comment("once"));
  const auto changed = std::filesystem::last_write_time(inbox / "a.json");
  EXPECT_FALSE(reader.take());
  Base::writeFile(inbox / "a.json", comment("once"));
  std::filesystem::last_write_time(inbox / "a.json", changed);
  EXPECT_FALSE(ReviewInbox(folder, {policy, comments, Base::systemWallClock(), log}).take());
  EXPECT_FALSE(isThere("a.json"));
  EXPECT_THAT(texts(), ElementsAre("once"));
}

TEST_F(ReviewInboxTest, WaitsForAFileThatIsStillBeingWritten) {
  const std::string whole = comment("whole");
  drop("a.json", whole.substr(0, 20));
  EXPECT_TRUE(reader.take());
  EXPECT_TRUE(isThere("a.json"));
  EXPECT_THAT(logged(), IsEmpty());
  drop("a.json", whole);
  EXPECT_FALSE(reader.take());
  EXPECT_THAT(texts(), ElementsAre("whole"));

  logged();
  drop("b.json", whole.substr(0, 20), 6);
  EXPECT_FALSE(reader.take());
  EXPECT_FALSE(isThere("b.json"));
  EXPECT_THAT(logged(), ElementsAre(HasSubstr("review-inbox: b.json not read: ")));
}

TEST_F(ReviewInboxTest, TakesEachFileInAsItComes) {
  policy.reviewInboxPoll = 1000;
  reader.start();
  for (size_t count = 1; count <= 3; count++) {
    Base::writeFile(inbox / "a.json", comment("now"));
    EXPECT_TRUE(eventually([&] { return filed().size() == count && !isThere("a.json"); }));
  }
}

TEST_F(ReviewInboxTest, GoesOnWhenItsFolderWasGoneForAWhile) {
  policy.reviewInboxPoll = 0.01;
  reader.start();
  std::filesystem::remove_all(inbox);
  Base::writeFile(inbox / "a.json", comment("back"));
  EXPECT_TRUE(eventually([&] { return filed().size() == 1; }));
}

}  // namespace
}  // namespace plim_host
