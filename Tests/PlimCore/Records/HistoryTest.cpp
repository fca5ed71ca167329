#include <gtest/gtest.h>

#include "Fakes/FakeClock.h"
#include "Fakes/PlainFilter.h"
#include "PlimCore/Records/AgentRuns.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Records/OpenAsks.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;
using PlimWords::Lang;

namespace {

const Actor agent = Actor::agent(AgentDoor::remote, "x");

AgentDeed deed(double at, std::string name = "click", std::optional<std::string> summary = {},
               std::optional<std::string> client = {}) {
  return {at, {.name = std::move(name), .client = std::move(client)}, std::move(summary)};
}
CardAnswer card(double at, std::string name = "click") {
  return {at, {CardAsk::Agent{{.name = std::move(name)}}}, CardAnswer::Ending::yes};
}

TEST(AgentAsk, NamesItsSubjectAndNoSecret) {
  using Names = Action::Names;
  struct Case {
    Action action;
    std::optional<std::string> subject;
  };
  const Case cases[] = {
      {{Action::Type{"{{vault:mail}} {{secret:a1}} {{vault:mail}} {{totp:bank}}"}}, "mail, bank"},
      {{Action::Type{"hello"}}, std::nullopt},
      {{Action::Menu{{"File", "Open"}}}, "File > Open"},
      {{Action::KeepSecret{"s3cret", "mail"}}, "mail"},
      {{Action::GroupSecrets{{{"b", {"x"}}, {"a", {}}}, {{"c", {}}, {"a", {}}}}}, "a, b, c"},
      {{Action::SetKeyNames{"k", "Claude", false}}, "Claude off"},
      {{Action::SetPlain{Names{"a", "b"}, true}}, "a, b plain"},
      {{Action::AnswerPrompt{"OK", "{{vault:login}}"}}, "OK, login"},
      {{Action::AnswerPrompt{"OK", "secret"}}, "OK"},
      {{Action::Desktop{DesktopAction::apps}}, std::nullopt},
      {{Action::Key{{"delete", {"shift"}}}}, "shift+delete"},
      {{Action::Key{{"return", {}}}}, "return"},
      {{Action::Key{{"a", {}}}}, std::nullopt},
      {{Action::Key{{"a", {"shift"}}}}, std::nullopt},
  };
  for (const Case& each : cases) EXPECT_EQ(AgentAsk::subjectOf(each.action), each.subject);

  PlainFilter filter(std::map<std::string, std::string>{{"hunter2", "{{secret:1}}"}});
  const auto told = [&](const Action& action) { return AgentAsk::of(action, agent, filter)->subject; };
  const auto pressed = AgentAsk::pressed.with({"Delete hunter2", "thunar"});
  EXPECT_EQ(told({Action::Click{}}), "Delete {{secret:1}} (thunar)");
  EXPECT_EQ(told({Action::Key{{"delete", {"shift"}}}}), "shift+delete (thunar)");
  EXPECT_EQ(told({Action::Key{{"a", {}}}}), std::nullopt);
}

TEST(AgentDeeds, KeepTheNewest) {
  FakeClock clock(50);
  std::vector<std::vector<AgentDeed>> saves;
  PlainFilter filter(std::map<std::string, std::string>{{"hunter2", "{{secret:1}}"}});
  AgentDeeds deeds(2, clock, filter, {deed(1), deed(3), deed(2)}, [&] { saves.push_back(deeds.all()); });
  EXPECT_EQ(deeds.all(), (std::vector{deed(3), deed(2)}));
  Action quit{Action::QuitApp{"com.mail"}};
  deeds.record(quit, Actor::human("phone"), {}, {Admission::Allow()}, false);
  EXPECT_TRUE(saves.empty());
  deeds.record(quit, agent, "tidy up", {Admission::Denied{"no"}}, false);
  AgentDeed expected{50, {"quitApp", "com.mail", AgentDoor::remote, "x"}, "tidy up", AgentDeed::Outcome::refused};
  EXPECT_EQ(deeds.all(), (std::vector{expected, deed(3)}));
  ASSERT_EQ(saves.size(), 1u);
  EXPECT_EQ(saves[0], deeds.all());
  EXPECT_EQ(Base::toJSON(deed(1)).encoded(), R"({"ask":{"door":"mcp","name":"click"},"at":1,"outcome":"done"})");
  EXPECT_EQ(AgentDeed::outcomeOf({Admission::Allow()}, true), AgentDeed::Outcome::failed);
  EXPECT_EQ(AgentDeed::outcomeOf({Admission::ScreenBusy{"a", 1}}, false), AgentDeed::Outcome::waited);
  EXPECT_EQ(AgentDeed::outcomeOf({Admission::StillAsking()}, false), AgentDeed::Outcome::asking);
}

TEST(AgentDeeds, TellWhetherAnAgentMayHaveBeenAtWork) {
  FakeClock clock(50);
  PlainFilter filter;
  const std::vector<AgentDeed> saved = {deed(2000), deed(1000)};
  const AgentDeeds whole(3, clock, filter, saved), cut(2, clock, filter, saved);
  EXPECT_TRUE(whole.mayHaveWorked(1030));
  EXPECT_FALSE(whole.mayHaveWorked(1500));
  EXPECT_FALSE(whole.mayHaveWorked(500));
  EXPECT_TRUE(cut.mayHaveWorked(500)) << "it is forgotten";
}

TEST(AgentDeeds, HoldNoKnownSecret) {
  FakeClock clock(50);
  PlainFilter filter(std::map<std::string, std::string>{{"hunter2", "{{secret:1}}"}});
  AgentDeeds deeds(2, clock, filter);
  deeds.record({Action::Shell{"login hunter2"}}, agent, {}, {Admission::Allow()}, false);
  EXPECT_EQ(deeds.all().at(0).ask.subject, "login {{secret:1}}");
  deeds.record({Action::Shell{"cat <<END\n" + std::string(4'000'000, 'x')}}, agent, {}, {Admission::Denied{"no"}},
               false);
  const std::string subject = deeds.all().at(0).ask.subject.value();
  EXPECT_TRUE(subject.starts_with("cat <<END xxx") && subject.size() < 200) << subject.size();
}

TEST(CardAnswers, TellWhatAButtonMeant) {
  std::map<PromptAnswer, int64_t> answers = {{PromptAnswer::no, 0}, {PromptAnswer::yes, 1}};
  EXPECT_EQ(CardAnswer::endingOf({}, answers), CardAnswer::Ending::timedOut);
  EXPECT_EQ(CardAnswer::endingOf(0, answers), CardAnswer::Ending::no);
  EXPECT_EQ(CardAnswer::endingOf(1, answers), CardAnswer::Ending::yes);
  EXPECT_EQ(CardAnswer::endingOf(2, answers), CardAnswer::Ending::picked);
}

TEST(CardAnswers, HaveTheirFileForm) {
  FakeClock clock(5);
  CardAnswers book(9, clock);
  book.record({CardAsk::SignIn{"Claude"}}, CardAnswer::Ending::always, PlimWords::phraseOf("허용"), "phone", true);
  book.record({CardAsk::Agent{{.name = "click"}}}, CardAnswer::Ending::timedOut);
  const char* text = R"([{"asked":{"agent":{"_0":{"door":"mcp","name":"click"}}},"at":5,"ending":"timedOut"},)"
                     R"({"asked":{"signIn":{"asker":"Claude"}},"at":5,"auto":true,"button":)";
  std::string json = Base::toJSON(book.all()).encoded();
  EXPECT_TRUE(json.starts_with(text)) << json;
  EXPECT_EQ(Base::fromJSON<std::vector<CardAnswer>>(Base::JSON::parse(json)), book.all());
  EXPECT_THROW(Base::fromJSON<CardAsk>(Base::JSON::parse("{}")), Base::JSONError);
}

TEST(AgentRuns, CutDeedsAndFindTheirCards) {
  CardAnswer signIn{550, {CardAsk::SignIn{"x"}}, CardAnswer::Ending::yes};
  auto [runs, loose] = AgentRuns::runs({deed(1200), deed(500), deed(0), deed(100, "click", {}, "other")},
                                       {card(850), card(1801), card(550), signIn}, 600);
  ASSERT_EQ(runs.size(), 3u);
  EXPECT_EQ(runs[0].deeds, std::vector{deed(1200)});
  EXPECT_EQ(runs[0].id(), "run.mcp.1200000");
  EXPECT_EQ(runs[1].deeds, (std::vector{deed(0), deed(500)}));
  EXPECT_EQ(runs[1].cards, (std::vector{card(550), card(850)})) << "as near to both: to the first";
  EXPECT_EQ(runs[2].client, "other");
  EXPECT_EQ(runs[2].id(), "run.mcp.100000.other") << "another agent may have begun at the same moment";
  EXPECT_EQ(loose, (std::vector{card(1801), signIn}));
}

TEST(AgentRun, TellsItsStoryInChapters) {
  AgentRun run;
  for (double at : {1, 2, 3, 4, 5}) run.deeds.push_back(deed(at));
  run.cards = {card(3.1), card(9, "type")};
  std::vector<RunChapter> chapters = run.chapters();
  ASSERT_EQ(chapters.size(), 1u);
  EXPECT_EQ(chapters[0].steps,
            (std::vector<RunStep>{{deed(1), {1, 2}, {}}, {deed(3), {3}, card(3.1)}, {deed(4), {4, 5}, {}}}));

  run = {.deeds = {deed(0), deed(1, "click", "A"), deed(2, "type", "A"), deed(3), deed(4, "click", "B")}};
  std::vector<std::pair<std::optional<std::string>, size_t>> told;
  for (const RunChapter& each : run.chapters()) told.emplace_back(each.said, each.steps.size());
  EXPECT_EQ(told, (decltype(told){{std::nullopt, 1}, {"A", 3}, {"B", 1}}));
  EXPECT_TRUE(AgentRun().chapters().empty());
}

TEST(AgentWords, SpeakToThePerson) {
  for (ActionName name : {ActionName::click, ActionName::openUrl, ActionName::answerPrompt}) {
    std::string_view text = Base::textOf(name);
    EXPECT_NE(AgentWords::action(text, Lang::en), text);
    EXPECT_NE(AgentWords::action(text, Lang::en), AgentWords::action(text, Lang::ko)) << "no English for it";
  }
  EXPECT_EQ(AgentWords::action("hover", Lang::en), "hover");
  EXPECT_EQ(AgentAsk{.name = "observe"}.said(Lang::en), "Read screen");
  EXPECT_EQ(AgentAsk{.name = "openUrl"}.said(Lang::ko), "링크 열기");
  EXPECT_EQ(AgentWords::name(" My CLAUDE ", Lang::ko), "Claude");
  EXPECT_EQ(AgentWords::name("OpenAI agent", Lang::ko), "ChatGPT");
  EXPECT_EQ(AgentWords::name(" MCP ", Lang::en), "Agent");
  EXPECT_EQ(AgentWords::name(" Bob ", Lang::en), " Bob ");
  EXPECT_EQ(AgentWords::risk("shell", Lang::en), "Risky");
  EXPECT_EQ(AgentWords::risk("observe", Lang::en), std::nullopt);
}

TEST(OpenAsks, HoldARestartOff) {
  Policy policy;
  EXPECT_EQ(OpenAsks::restartWaits({{"old", 6400}}, 10000, policy), std::nullopt);
  EXPECT_EQ(OpenAsks::restartWaits({{"a", 6400.5}, {"b", 10005}}, 10000, policy),
            "A person is being asked to move a value; restarting plim now forgets these asks and their callers get 404 "
            "unknown_ask:\n  b, asked 0 s ago\n  a, asked 3599 s ago\nRun it again once they are answered (or 60 min "
            "after they were asked), or with --now to restart anyway.");
}

}  // namespace
