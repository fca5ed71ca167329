#include "PlimHost/History/HistoryBook.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimHost/History/LogWords.h"

namespace plim_host {
namespace {

using namespace PlimProtocol;
using PlimCore::AgentDeed;
using PlimCore::CardAnswer;
using testing::ElementsAre;
using Outcome = AgentDeed::Outcome;
using Ending = CardAnswer::Ending;

AgentDeed deed(double at, std::string name, std::optional<std::string> subject = {}, Outcome outcome = Outcome::done,
               std::optional<std::string> summary = {}) {
  return {at, {std::move(name), std::move(subject), PlimCore::AgentDoor::local, "claude"}, std::move(summary), outcome};
}

struct HistoryBookTest : testing::Test {
  HistoryBookTest() {
    logs.deeds = {deed(1030, "shell", "git push", Outcome::failed, "Publish"), deed(1020, "click", "Save"),
                  deed(1010, "observe", "Mail", Outcome::read), deed(1005, "observe", "Mail", Outcome::read)};
    logs.cards = {{1031, {PlimCore::CardAsk::Agent{logs.deeds[0].ask}}, Ending::yes, {}, "phone", {}},
                  {500.25, {PlimCore::CardAsk::SignIn{"Mail"}}, Ending::timedOut, {}, {}, {}}};
    PlimCore::PinComment comment;
    comment.id = "7";
    comment.text = "Wrong colour";
    comment.at = 100;
    logs.comments = {comment};
    PlimCore::PlimNeed need;
    need.id = "n1";
    need.at = 50;
    need.need = "A way to drag";
    need.state = PlimCore::PlimNeed::State::closed;
    need.answer = "Done";
    logs.needs = {need};
  }

  HistoryView view(HistoryAsk ask = {.watch = true}) {
    return HistoryBook::view(
        logs, ask, {PlimCore::Policy::standard(), now, [](const auto&) { return std::nullopt; }, PlimWords::Lang::en});
  }
  std::vector<std::string> titles(HistoryAsk ask) {
    std::vector<std::string> titles;
    for (const HistoryEntry& entry : view(std::move(ask)).entries) titles.push_back(entry.title);
    return titles;
  }

  HistoryBook::Logs logs;
  double now = 1120;
};

TEST_F(HistoryBookTest, ListsEverythingNewestFirst) {
  const HistoryView all = view();
  EXPECT_THAT(titles({}), ElementsAre("Publish", "Connecting from Mail", "Wrong colour", "A way to drag"));
  const HistoryEntry& run = all.entries[0];
  EXPECT_EQ(run.id, "run.mcp.1005000.claude");
  EXPECT_EQ(run.live, true);
  EXPECT_EQ(run.line, "Reads 2 · Commands 1 · Click 1");
  std::vector<std::string> marks;
  for (const HistoryMark& mark : run.marks) marks.push_back(mark.said);
  EXPECT_THAT(marks, ElementsAre("Working now", "1 approved", "1 failed"));
  EXPECT_EQ(all.entries[1].id, "card.500250");
  EXPECT_EQ(all.unanswered, "1 comment");
  EXPECT_THAT(all.counts, ElementsAre(HistoryCount{HistoryFilter::cards, 2}, HistoryCount{HistoryFilter::blocked, 2},
                                      HistoryCount{HistoryFilter::comments, 1}, HistoryCount{HistoryFilter::needs, 1}));
  for (const double other : {1121.0, 1000.0}) {
    now = other;
    EXPECT_EQ(view().entries[0].live, false) << "long ago, or by a clock that was ahead";
  }
}

TEST_F(HistoryBookTest, FindsWhatIsAskedFor) {
  EXPECT_THAT(titles({.filter = HistoryFilter::needs}), ElementsAre("A way to drag"));
  EXPECT_THAT(titles({.query = " PUSH "}), ElementsAre("Publish"));
  const HistoryView none = view({.watch = true, .query = " Safari ", .entry = "comment.7"});
  EXPECT_TRUE(none.entries.empty());
  EXPECT_EQ(none.empty, "Nothing matches 'safari'");
  EXPECT_EQ(none.detail->comment->answerTitle, "Waiting for an answer");
  EXPECT_EQ(none.counts[0].count, 2);
}

TEST_F(HistoryBookTest, OpensARunInItsSteps) {
  const HistoryDetail detail = *view({.entry = "run.mcp.1005000.claude"}).detail;
  EXPECT_EQ(detail.whoLine, "Agent on this computer · claude");
  EXPECT_EQ(detail.count, "4 steps");
  ASSERT_EQ(detail.chapters->size(), 2u);
  const HistoryStep& looked = detail.chapters->at(0).steps.at(0);
  EXPECT_THAT(looked.times, ElementsAre(1005, 1010));
  EXPECT_EQ(looked.kind, HistoryStep::Kind::read);
  const HistoryStep& command = detail.chapters->at(1).steps.at(0);
  EXPECT_EQ(detail.chapters->at(1).said, "Publish");
  EXPECT_TRUE(command.code);
  EXPECT_EQ(command.card->how, "Approval card");
  EXPECT_EQ(command.card->device, "phone");
}

TEST(LogWords, ShortenToTheFirstLine) {
  EXPECT_EQ(LogWords::shortened("\n\nHello"), "Hello");
  EXPECT_EQ(LogWords::shortened("Open it\nthen send"), "Open it…");
  EXPECT_EQ(LogWords::shortened(std::string(81, 'x')), std::string(80, 'x') + "…");
  EXPECT_EQ(LogWords::shortened("  hi  "), "  hi  ");
  EXPECT_EQ(LogWords::shortened("rm \u202eeton"), "rm \\u{202e}eton") << "else it would read \"rm note\"";
}

/// A device of another version is still understood.
TEST(History, ReadsWordsThatItDoesNotKnow) {
  auto read = [](const char* text) { return Base::fromJSON<HistoryAsk>(Base::JSON::parse(text)); };
  EXPECT_EQ(read(R"({"watch":true,"filter":"new"})").filter, HistoryFilter::unknown);
  EXPECT_THROW(read(R"({"watch":true,"filter":1})"), Base::JSONError);
  EXPECT_EQ(Base::toJSON(HistoryMark{HistoryMark::Kind::autoApproved, "x"}).encoded(),
            R"({"kind":"auto_approved","said":"x"})");
}

}  // namespace
}  // namespace plim_host
