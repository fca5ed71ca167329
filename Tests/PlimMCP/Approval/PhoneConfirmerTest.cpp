#include "PlimMCP/Approval/PhoneConfirmer.h"

#include <gtest/gtest.h>

#include <future>
#include <thread>

#include "Person.h"
#include "PlimCore/Records/AgentCall.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::Actor;
using PlimCore::AgentDoor;
using PlimCore::AutoApproval;
using PlimCore::CardAnswer;
using PlimCore::Confirmation;
using PlimCore::PromptAnswer;

const Actor agent{Actor::Agent{
    .door = AgentDoor::local, .client = "Claude", .credential = "key", .conversation = "conv", .phone = "phone"}};

Action shell(std::string command) { return {Action::Shell{std::move(command)}}; }
Action push(std::string path) { return {Action::PushFile{std::move(path)}}; }

/// One call of an agent on a thread of its own.
template <class Result>
class Call {
 public:
  explicit Call(std::function<Result()> call)
      : task_("call", [this, call] {
          Result result = call();
          result_.set_value(result);
        }) {}
  /// The connection closed.
  void close() { task_.stop(); }
  bool isOver() { return future_.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
  Result result() { return future_.get(); }

 private:
  std::promise<Result> result_;
  std::future<Result> future_ = result_.get_future();
  Base::Task task_;
};

Call<Confirmation> confirm(Person& person, Action action, Actor actor = agent,
                           std::optional<PlimCore::SignInPlace> at = {}) {
  return Call<Confirmation>([&person, action, actor, at] {
    return person.confirmer.confirm({.action = action, .by = actor, .at = at}, std::nullopt);
  });
}

/// Lets the call's time run out.
Confirmation leave(Person& person, Call<Confirmation>& call) {
  person.card();
  EXPECT_TRUE(eventually([&] {
    if (!call.isOver()) person.clock.advance(1);
    return call.isOver();
  }));
  return call.result();
}

TEST(PhoneConfirmer, TurnsThePressedButtonIntoAnAnswer) {
  struct Press {
    Action action;
    int64_t button;
    Confirmation answer;
    CardAnswer::Ending ending;
    bool remembered = false;
  };
  const Press presses[] = {
      {shell("ls"), 0, Confirmation::no, CardAnswer::Ending::no},
      {shell("ls"), 1, Confirmation::yes, CardAnswer::Ending::yes},
      {shell("ls"), 2, Confirmation::yes, CardAnswer::Ending::always, true},
      // Buttons that the card does not have.
      {shell("ls"), 3, Confirmation::no, CardAnswer::Ending::no},
      {shell("ls | wc"), 2, Confirmation::no, CardAnswer::Ending::no},
      {push("/a"), -1, Confirmation::no, CardAnswer::Ending::no},
  };
  for (const Press& press : presses) {
    Person person;
    auto call = confirm(person, press.action);
    int64_t id = person.card().id;
    EXPECT_TRUE(person.desk.answer(id, press.button, "typed", "Phone"));
    EXPECT_FALSE(person.desk.answer(id, 1));
    EXPECT_EQ(call.result(), press.answer) << press.button;
    EXPECT_FALSE(person.desk.answer(id, 1));
    EXPECT_EQ(person.last().ending, press.ending);
    EXPECT_EQ(person.last().device, "Phone");
    EXPECT_EQ(person.noted("remember ls"), press.remembered);
    EXPECT_TRUE(person.isQuiet());
  }
}

TEST(PhoneConfirmer, LogsNoSecretThatAnAgentWroteOut) {
  Person person;
  auto asked = confirm(person, shell("mysql -p hunter2"));
  const PhoneCard card = person.card();
  EXPECT_EQ(card.command, "mysql -p hunter2") << "the person reads what will run";
  EXPECT_TRUE(person.noted("confirm " + std::to_string(card.id) + " asked: "));
  person.desk.answer(card.id, 0);
  asked.result();
  EXPECT_FALSE(person.noted("hunter2"));
}

TEST(PhoneConfirmer, KeepsALateYesForOneRepeat) {
  Person person;
  auto first = confirm(person, push("/a"));
  EXPECT_EQ(leave(person, first), Confirmation::stillAsking);
  int64_t id = person.card().id;

  auto again = confirm(person, push("/a"));
  EXPECT_TRUE(eventually([&] { return person.noted("asked again"); }));
  EXPECT_EQ(leave(person, again), Confirmation::stillAsking);
  person.desk.answer(id, 1);
  EXPECT_TRUE(eventually([&] { return person.last().at > 0; }));

  EXPECT_EQ(confirm(person, push("/a")).result(), Confirmation::yes);
  EXPECT_EQ(person.shownCards(), 1u);

  auto third = confirm(person, push("/a"));
  EXPECT_EQ(person.card().id, id + 1);
  person.desk.answer(id + 1, 0);
  EXPECT_EQ(third.result(), Confirmation::no);
}

TEST(PhoneConfirmer, ALateYesHoldsOnlyWhereTheCardSaid) {
  const auto editor = PlimCore::SignInPlace::app("org.editor"), bank = PlimCore::SignInPlace::app("org.bank");
  const Action quit{Action::Key{{"q", {"cmd"}}}};
  Person person;
  auto first = confirm(person, quit, agent, editor);
  leave(person, first);
  person.desk.answer(person.card().id, 1);
  EXPECT_TRUE(eventually([&] { return person.last().at > 0; }));

  auto elsewhere = confirm(person, quit, agent, bank);
  person.desk.answer(person.card().id, 0);
  EXPECT_EQ(elsewhere.result(), Confirmation::no);
  EXPECT_EQ(confirm(person, quit, agent, editor).result(), Confirmation::yes);
  EXPECT_EQ(person.shownCards(), 2u);
}

TEST(PhoneConfirmer, LetsALateYesExpireAndForgetsALateNo) {
  for (int64_t button : {0, 1}) {
    Person person;
    auto first = confirm(person, push("/a"));
    leave(person, first);
    person.desk.answer(person.card().id, button);
    EXPECT_TRUE(eventually([&] { return person.last().at > 0; }));
    if (button == 1) person.clock.advance(person.policy.agentApprovalHold);
    auto next = confirm(person, push("/a"));
    person.desk.answer(person.card().id, 0);
    EXPECT_EQ(next.result(), Confirmation::no);
    EXPECT_EQ(person.shownCards(), 2u);
  }
}

TEST(PhoneConfirmer, EndsUnansweredCards) {
  Person person;
  auto call = confirm(person, push("/a"));
  leave(person, call);
  person.clock.advance(person.policy.agentConfirmTimeout);
  EXPECT_TRUE(eventually([&] { return person.isQuiet(); }));
  EXPECT_TRUE(eventually([&] { return person.last().ending == CardAnswer::Ending::timedOut; }));
  EXPECT_TRUE(person.noted("confirm 1000000: no answer in 300 s, so no"));
}

/// The agent repeats a call whose connection was closed: the one yes runs the step once.
TEST(PhoneConfirmer, GivesNoYesToACallThatNobodyWaitsFor) {
  Person person;
  auto closed = confirm(person, push("/a"));
  int64_t id = person.card().id;
  closed.close();
  EXPECT_EQ(closed.result(), Confirmation::stillAsking);
  auto repeated = confirm(person, push("/a"));
  EXPECT_TRUE(eventually([&] { return person.noted("asked again"); }));
  person.desk.answer(id, 1);
  EXPECT_EQ(repeated.result(), Confirmation::yes);

  auto next = confirm(person, push("/a"));
  EXPECT_EQ(person.card().id, id + 1);
  next.close();
}

/// A lost connection ends no call, but nobody hears its answer.
TEST(PhoneConfirmer, KeepsAnAnswerWhoseConnectionIsLost) {
  Person person;
  std::stop_source connection;
  const auto confirming = [&] { return person.confirmer.confirm({push("/a"), agent}, std::nullopt); };
  const auto picking = [&] {
    const auto by = Actor::current.with(agent);
    return person.confirmer.pick({.key = "k",
                                  .text = PlimWords::phraseOf("Which?"),
                                  .buttons = {PlimWords::phraseOf("A"), PlimWords::phraseOf("B")}});
  };
  const auto bound = PlimCore::CallClient::gone.with(connection.get_token());
  {
    Call<Confirmation> step(confirming);
    Call<Picked> choice(picking);
    ASSERT_TRUE(eventually([&] { return person.cards().size() == 2; }));
    connection.request_stop();
    for (const auto& [id, card] : person.cards()) person.desk.answer(id, 1);
    EXPECT_EQ(step.result(), Confirmation::stillAsking) << "the step does not run for nobody";
    EXPECT_EQ(choice.result(), Picked::stillAsking());
  }
  const auto connected = PlimCore::CallClient::gone.with(std::stop_token());
  EXPECT_EQ(confirming(), Confirmation::yes);
  EXPECT_EQ(picking(), Picked::tapped(1));
  EXPECT_EQ(person.shownCards(), 2u);
}

TEST(PhoneConfirmer, TakesAwayWhatItsAgentTookBack) {
  FakeQueue queue;
  Person person(&queue);
  const Action quit{Action::Key{{"q", {"cmd"}}}};
  auto call = confirm(person, quit);
  person.card();
  call.close();
  call.result();
  person.clock.advance(59);
  auto again = confirm(person, quit);
  ASSERT_TRUE(eventually([&] { return person.noted("asked again"); }));
  person.clock.advance(2);
  EXPECT_FALSE(again.isOver());
  again.close();
  again.result();
  person.clock.advance(59);
  EXPECT_FALSE(person.isQuiet());
  person.clock.advance(1);
  EXPECT_TRUE(eventually([&] { return person.isQuiet() && person.noted("its agent needs no answer any more"); }));
  EXPECT_TRUE(eventually([&] { return queue.was("withdraw c/1 plim: 부탁한 쪽이 거두었어요"); }));
  EXPECT_TRUE(person.history.all().empty()) << "the person did not leave it unanswered";
}

/// After the person's "Stop" nothing is left to allow: neither what a call waits for, nor what was asked before.
TEST(PhoneConfirmer, AsksNoMoreForAgentsThatWereStopped) {
  Person person;
  const PersonDesk::Pick pick{.key = "k", .buttons = {PlimWords::phraseOf("A"), PlimWords::phraseOf("B")}};
  const auto picking = [&] {
    const auto by = Actor::current.with(agent);
    return person.confirmer.pick(pick);
  };
  auto left = confirm(person, push("/a"));
  leave(person, left);
  auto waiting = confirm(person, push("/b"));
  Call<Picked> choice(picking);
  Call<Picked> hosts([&] { return person.confirmer.pick({.key = "host", .buttons = pick.buttons}); });
  ASSERT_TRUE(eventually([&] { return person.cards().size() == 4; }));
  const std::map<int64_t, PhoneCard> before = person.cards();

  person.confirmer.endQuestions();
  EXPECT_EQ(person.cards().size(), 1u) << "the host asks on";
  EXPECT_EQ(waiting.result(), Confirmation::stillAsking);
  EXPECT_EQ(choice.result(), Picked::stillAsking());
  EXPECT_TRUE(person.history.all().empty()) << "the person did not leave them unanswered";
  const std::map<int64_t, PhoneCard> after = person.cards();
  for (const auto& [id, card] : before) EXPECT_EQ(person.desk.answer(id, 1), after.contains(id));
  EXPECT_EQ(hosts.result(), Picked::tapped(1));

  // Once agents may go on, all is asked anew.
  auto again = confirm(person, push("/a"));
  EXPECT_FALSE(before.contains(person.card().id));
  person.desk.answer(person.card().id, 0);
  EXPECT_EQ(again.result(), Confirmation::no);
  std::stop_source stopped;
  stopped.request_stop();
  const auto bound = Base::stoppingWith(stopped.get_token());
  EXPECT_EQ(person.confirmer.confirm({push("/c"), agent}, std::nullopt), Confirmation::stillAsking);
  EXPECT_TRUE(person.isQuiet()) << "a call that was stopped on its way there asks nothing";
}

TEST(PhoneConfirmer, AsksNoMoreForWhomThePersonCutOff) {
  std::atomic<bool> holds = true;
  Actor lapsing = Actor::agent(AgentDoor::local, "x", "a");
  std::get<Actor::Agent>(lapsing.value).standing = {[&] { return holds.load(); }};
  Person person;
  auto its = confirm(person, push("/a"), lapsing), others = confirm(person, push("/b"));
  ASSERT_TRUE(eventually([&] { return person.cards().size() == 2; }));
  person.confirmer.endLapsed();
  EXPECT_EQ(person.cards().size(), 2u);
  holds = false;
  person.confirmer.endLapsed();
  EXPECT_EQ(person.cards().size(), 1u);
  EXPECT_EQ(its.result(), Confirmation::stillAsking);
  person.desk.answer(person.card().id, 1);
  EXPECT_EQ(others.result(), Confirmation::yes);
}

/// Of identical calls that wait side by side, one yes lets one through, and a no all.
TEST(PhoneConfirmer, LetsOneCallThroughOnOneYes) {
  Person person;
  auto first = confirm(person, push("/a"));
  int64_t id = person.card().id;
  auto second = confirm(person, push("/a"));
  EXPECT_TRUE(eventually([&] { return person.noted("asked again"); }));
  person.desk.answer(id, 1);
  EXPECT_TRUE(eventually([&] { return person.shownCards() == 2 && first.isOver() != second.isOver(); }));
  person.desk.answer(person.card().id, 0);
  const std::set<Confirmation> answers = {first.result(), second.result()};
  EXPECT_EQ(answers, (std::set<Confirmation>{Confirmation::yes, Confirmation::no}));
}

TEST(PhoneConfirmer, ShowsABoundedNumberOfCards) {
  Person person;
  person.policy.agentConfirmCallWait = 0;
  auto ask = [&](const std::string& credential, size_t number) {
    const Actor by = Actor::agent(AgentDoor::local, "x", credential);
    return person.confirmer.confirm({push("/" + std::to_string(number)), by}, std::nullopt);
  };
  for (size_t i = 0; i < CardDesk::mostOfOne; i++) EXPECT_EQ(ask("a", i), Confirmation::stillAsking);
  EXPECT_THROW(ask("a", 100), PlimCore::CannotAsk);
  EXPECT_EQ(ask("a", 0), Confirmation::stillAsking) << "its card is open already";
  for (size_t i = CardDesk::mostOfOne; i < CardDesk::mostInAll; i++) ask("b" + std::to_string(i), i);
  EXPECT_THROW(ask("c", 0), PlimCore::CannotAsk);
  EXPECT_TRUE(eventually([&] { return person.cards().size() == CardDesk::mostInAll; }));
  person.desk.answer(person.card().id, 0);
  EXPECT_TRUE(eventually([&] {  // there is room once the call behind the answered card has ended
    try {
      return ask("c", 0) == Confirmation::stillAsking;
    } catch (const PlimCore::CannotAsk&) {
      return false;
    }
  }));
}

TEST(PhoneConfirmer, SaysAtOnceThatNobodyCanBeAsked) {
  FakeQueue queue;
  Person person(&queue);
  person.hasDevice = false;
  const Actor nameless = Actor::agent(AgentDoor::local, "x", "a");  // the queue takes no calls without a conversation
  EXPECT_THROW(person.confirmer.confirm({push("/a"), nameless}, std::nullopt), PlimCore::CannotAsk);
  queue.onPost = [] { return std::nullopt; };
  EXPECT_THROW(person.confirmer.confirm({push("/a"), agent}, std::nullopt), PlimCore::CannotAsk);
  EXPECT_THROW(person.confirmer.pick({.key = "k", .buttons = {PlimWords::phraseOf("A")}}), PlimCore::CannotAsk);
  EXPECT_TRUE(person.isQuiet());
  EXPECT_TRUE(person.history.all().empty()) << "the person did not leave it unanswered";
  queue.onPost = [] { return QueuedPost::asked(QueuedTicket::network("c", 1)); };
  auto call = confirm(person, push("/a"));
  EXPECT_EQ(leave(person, call), Confirmation::stillAsking);
}

TEST(PhoneConfirmer, SaysAtOnceThatTheQueueClosedAnAskThatNobodyElseSees) {
  FakeQueue queue;
  queue.onVerdict = [](const auto&) { return QueuedVerdict::over; };
  Person person(&queue);
  person.hasDevice = false;
  Call<std::string> call([&] {
    try {
      person.confirmer.confirm({push("/a"), agent}, std::nullopt);
      return std::string();
    } catch (const PlimCore::CannotAsk& error) {
      return std::string(error.what());
    }
  });
  ASSERT_TRUE(eventually([&] {
    if (!call.isOver()) person.clock.advance(0.2);
    return call.isOver();
  }));
  EXPECT_NE(call.result().find("closed it"), std::string::npos);
  EXPECT_TRUE(eventually([&] { return person.isQuiet(); }));
  EXPECT_FALSE(person.noted("stays open for a late yes"));
}

TEST(PhoneConfirmer, AnswersTwentyAgentsEachForItself) {
  Person person;
  std::vector<std::unique_ptr<Call<Confirmation>>> calls;
  for (int i = 0; i < 20; i++) {
    Actor actor = Actor::agent(AgentDoor::local, "agent " + std::to_string(i));
    calls.push_back(std::make_unique<Call<Confirmation>>([&person, i, actor] {
      return person.confirmer.confirm({push("/" + std::to_string(i / 2)), actor}, std::nullopt);
    }));
  }
  EXPECT_TRUE(eventually([&] { return person.cards().size() == 20; }));
  auto isEven = [](const PhoneCard& card) {
    const std::string& client = *card.asked->agent()->client;
    return (client.back() - '0') % 2 == 0;
  };
  for (const auto& [id, card] : person.cards()) person.desk.answer(id, isEven(card) ? 1 : 0);
  for (size_t i = 0; i < calls.size(); i++) {
    EXPECT_EQ(calls[i]->result(), i % 2 == 0 ? Confirmation::yes : Confirmation::no) << i;
  }
}

TEST(PhoneConfirmer, RefusesAnswersFromAnEarlierRun) {
  Person person(nullptr, 1'234'567);
  auto call = confirm(person, push("/a"));
  EXPECT_EQ(person.card().id, 1'234'567);
  EXPECT_FALSE(person.desk.answer(PlimCore::PersonCardID::confirmBase, 1));
  call.close();
  // The numbers start over before they reach that of the unlock card.
  Person last(nullptr, 1'999'999'999);
  auto one = confirm(last, push("/a"));
  EXPECT_EQ(last.card().id, 1'999'999'999);
  one.close();
  last.desk.answer(1'999'999'999, 0);
  EXPECT_TRUE(eventually([&] { return last.isQuiet(); }));
  auto two = confirm(last, push("/b"));
  EXPECT_EQ(last.card().id, PlimCore::PersonCardID::confirmBase);
  two.close();
}

TEST(PhoneConfirmer, AnswersByRuleWhatThePersonLetsPass) {
  struct Rule {
    AutoApproval mode;
    bool vaultOpen;
    Action action;
    std::vector<PlimCore::VaultLeave> leaving;
    bool passes;
  };
  const PlimCore::VaultLeave leave{"a", {"a.com"}, false};
  const Action typed{Action::Type{"{{vault:a}}"}};
  const Rule rules[] = {
      {AutoApproval::off, true, push("/a"), {}, false},
      {AutoApproval::askSecrets, true, push("/a"), {}, true},
      {AutoApproval::askSecrets, true, typed, {leave}, false},
      {AutoApproval::handsOnly, true, typed, {leave}, true},
      {AutoApproval::handsOnly, false, typed, {leave}, false},
      {AutoApproval::handsOnly, true, {Action::ForgetSecret{"a"}}, {}, false},
  };
  for (const Rule& rule : rules) {
    Person person;
    person.standing = rule.mode;
    person.vaultOpen = rule.vaultOpen;
    Call<Confirmation> call([&] {
      return person.confirmer.confirm({.action = rule.action, .by = agent, .leaving = rule.leaving}, std::nullopt);
    });
    if (!rule.passes) person.desk.answer(person.card().id, 0);
    EXPECT_EQ(call.result(), rule.passes ? Confirmation::yes : Confirmation::no);
    EXPECT_EQ(person.shownCards(), rule.passes ? 0u : 1u);
    EXPECT_EQ(person.last().auto_.has_value(), rule.passes);
  }
}

/// A page that asks for a text suggests one.
TEST(PhoneConfirmer, FillsNoFieldByAStandingApproval) {
  for (const bool mayStayEmpty : {false, true}) {
    Person person;
    person.standing = AutoApproval::askSecrets;
    PhoneCard card{.text = PlimWords::Phrase("?"),
                   .buttons = {PlimWords::Phrase("yes"), PlimWords::Phrase("no")},
                   .takes = PlimCore::CardField::input(PlimCore::PersonInput::text),
                   .mayStayEmpty = mayStayEmpty,
                   .auto_ = PlimCore::AutoAnswer{.button = 0}};
    Call<std::optional<PhoneConfirmer::Tap>> call([&] { return person.confirmer.ask(card, 60); });
    if (!mayStayEmpty) person.desk.answer(person.card().id, 1);
    const auto answer = call.result();
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->button, mayStayEmpty ? 0 : 1);
    EXPECT_FALSE(answer->text);
  }
}

TEST(PhoneConfirmer, KnowsWhichButtonsSendTheField) {
  using PlimCore::CardField;
  PhoneCard card{.buttons = std::vector(4, PlimWords::Phrase("?")), .primary = 2};
  EXPECT_THAT(card.typed(), testing::IsEmpty());
  card.takes = CardField::captcha();
  EXPECT_THAT(card.typed(), testing::ElementsAre(2)) << "the next one opens the page elsewhere";
  card.takes = CardField::input(PlimCore::PersonInput::password);
  EXPECT_THAT(card.typed(), testing::ElementsAre(2, 3));
  card.mayStayEmpty = true;
  EXPECT_THAT(card.typed(), testing::IsEmpty());
}

TEST(PhoneConfirmer, GrantsEachStepOnce) {
  Person person;
  person.confirmer.grant({push("/a"), push("/b")}, agent);
  EXPECT_EQ(confirm(person, push("/a")).result(), Confirmation::yes);
  EXPECT_TRUE(person.noted(
      "confirm 1000000: its yes, given after the call that asked had left, used now by agent(mcp, Claude)"));
  auto again = confirm(person, push("/a"));
  EXPECT_EQ(person.card().id, PlimCore::PersonCardID::confirmBase + 2);
  person.desk.answer(person.card().id, 0);
  EXPECT_EQ(again.result(), Confirmation::no);
  person.clock.advance(person.policy.agentApprovalHold);
  auto late = confirm(person, push("/b"));
  person.desk.answer(person.card().id, 0);
  EXPECT_EQ(late.result(), Confirmation::no);
}

TEST(PhoneConfirmer, KeepsKnownSecretsOutOfTheHistory) {
  Person person;
  auto call = confirm(person, shell("login hunter2"));
  PhoneCard card = person.card();
  EXPECT_EQ(card.command, "login hunter2");
  person.desk.answer(card.id, 2);
  call.result();
  EXPECT_EQ(person.last().asked.agent()->subject, "login {{secret:1}}");
  EXPECT_TRUE(person.noted("remember login hunter2"));
}

// Questions of tools.

PersonDesk::Pick choice(std::string key) {
  return {.key = std::move(key),
          .text = PlimWords::phraseOf("Which?"),
          .buttons = {PlimWords::phraseOf("A"), PlimWords::phraseOf("B")}};
}

Call<Picked> pick(Person& person, std::string key) {
  return Call<Picked>([&person, key] {
    auto bound = Actor::current.with(agent);
    return person.confirmer.pick(choice(key));
  });
}

TEST(PersonDesk, HandsOnePickToTheNextCallWithItsKey) {
  Person person;
  auto first = pick(person, "k");
  PhoneCard card = person.card();
  EXPECT_TRUE(eventually([&] {
    if (!first.isOver()) person.clock.advance(1);
    return first.isOver();
  }));
  EXPECT_EQ(first.result(), Picked::stillAsking());
  EXPECT_TRUE(person.desk.answer(card.id, 1));
  EXPECT_TRUE(eventually([&] { return person.last().ending == CardAnswer::Ending::picked; }));
  EXPECT_EQ(pick(person, "k").result(), Picked::tapped(1));
  EXPECT_EQ(person.shownCards(), 1u);

  auto second = pick(person, "k");
  auto other = pick(person, "other");
  EXPECT_TRUE(eventually([&] { return person.cards().size() == 2; }));
  person.clock.advance(44);
  for (const auto& [id, open] : person.cards()) person.desk.answer(id, 0);
  EXPECT_EQ(second.result(), Picked::tapped(0));
  EXPECT_EQ(other.result(), Picked::tapped(0));
}

TEST(PersonDesk, TakesAButtonThatTheCardDoesNotHaveForANo) {
  Person person;
  auto call = pick(person, "k");
  EXPECT_TRUE(person.desk.answer(person.card().id, 2));
  EXPECT_EQ(call.result(), Picked::tapped(CardDesk::Tap::noButton));
  EXPECT_TRUE(person.isQuiet());
}

TEST(PersonDesk, TellsACallThatNobodyAnswered) {
  Person person;
  person.policy.agentConfirmCallWait = 1000;
  auto call = pick(person, "k");
  person.card();
  person.clock.advance(300);
  EXPECT_EQ(call.result(), Picked::unanswered());
  EXPECT_TRUE(person.noted("pick 1000000: no answer in 300 s"));
}

TEST(PersonDesk, GivesTypedTextToTheAskerAlone) {
  Person person;
  Call<PersonDesk::Answer> call([&] {
    return person.confirmer.ask(PersonDesk::Question{.key = "k",
                                                     .text = PlimWords::phraseOf("Code?"),
                                                     .buttons = {PlimWords::phraseOf("No"), PlimWords::phraseOf("Go")},
                                                     .field = PlimCore::CardField::code()});
  });
  person.desk.answer(person.card().id, 1, "123456", "Phone");
  EXPECT_EQ(call.result(), (PersonDesk::Answer{Picked::tapped(1), "123456"}));
  EXPECT_EQ(Base::toJSON(person.history.all()).encoded().find("123456"), std::string::npos);
  EXPECT_FALSE(person.noted("123456"));
}

TEST(PhoneConfirmer, AsksForTheHostWithinTheCall) {
  Person person;
  PhoneCard card{.text = PlimWords::phraseOf("Key?"), .buttons = choice("").buttons, .owner = {1}};
  Call<std::optional<PhoneConfirmer::Tap>> call([&] { return person.confirmer.askSecureInput(card, 60); });
  PhoneCard shown = person.card();
  EXPECT_EQ(shown.life, 60);
  EXPECT_EQ(say(shown.note.value(), PlimWords::Lang::en), "Tapping asks this phone for Face ID (or Touch ID).");
  EXPECT_EQ(shown.doing(), 1);
  person.desk.answer(shown.id, 1, "secret");
  EXPECT_EQ(call.result()->text, "secret");
  EXPECT_EQ(person.confirmer.ask(card, 0), std::nullopt);
  EXPECT_EQ(person.shownCards(), 2u);
}

// The approval queue.

TEST(ApprovalQueue, AnswersACardInThePersonsStead) {
  for (bool yes : {true, false}) {
    FakeQueue queue;
    queue.onVerdict = [&](const auto&) { return yes ? QueuedVerdict::yes : QueuedVerdict::no; };
    Person person(&queue);
    auto call = confirm(person, push("/a"));
    EXPECT_TRUE(eventually([&] { return !queue.asks().empty(); }));
    EXPECT_TRUE(eventually([&] {
      if (!call.isOver()) person.clock.advance(1);
      return call.isOver();
    }));
    EXPECT_EQ(call.result(), yes ? Confirmation::yes : Confirmation::no);
    EXPECT_EQ(person.last().device, "승인 대기열");
    EXPECT_EQ(queue.calls(), std::vector<std::string>{"post 이 컴퓨터에 파일 놓기 reuse"});
  }
}

TEST(ApprovalQueue, HoldsUpNoCardWhenItHangs) {
  std::promise<void> over;
  FakeQueue queue;
  queue.onPost = [&, hanging = over.get_future().share()] {
    hanging.wait();
    return QueuedPost::asked(QueuedTicket::network("c", 7));
  };
  Person person(&queue);
  auto call = confirm(person, shell("ls"));
  EXPECT_TRUE(eventually([&] {
    if (person.isQuiet()) person.clock.advance(0.5);
    return !person.isQuiet();
  })) << "the queue had its time";
  person.desk.answer(person.card().id, 1, {}, "Phone");
  EXPECT_EQ(call.result(), Confirmation::yes);
  // The ask that came to be after all is taken back.
  over.set_value();
  EXPECT_TRUE(eventually([&] { return queue.was("withdraw c/7 here:approve"); }));
}

/// The queue's yes is on its way when the card's time is over.
TEST(ApprovalQueue, RecordsAYesThatComesAsTheCardRunsOut) {
  std::promise<void> reading, over;
  FakeQueue queue;
  queue.onVerdict = [&, late = over.get_future().share()](const auto&) {
    reading.set_value();
    late.wait();
    return QueuedVerdict::yes;
  };
  Person person(&queue);
  person.policy.agentConfirmCallWait = 1000;
  auto call = confirm(person, push("/a"));
  EXPECT_TRUE(eventually([&] { return !queue.asks().empty(); }));
  auto read = reading.get_future();
  EXPECT_TRUE(eventually([&] {
    if (read.wait_for(std::chrono::milliseconds(2)) == std::future_status::ready) return true;
    person.clock.advance(1);
    return false;
  }));
  person.clock.advance(300);
  EXPECT_TRUE(eventually([&] { return person.isQuiet(); }));
  over.set_value();
  EXPECT_EQ(call.result(), Confirmation::yes);
  EXPECT_EQ(person.last().ending, CardAnswer::Ending::yes);
  EXPECT_EQ(person.last().device, "승인 대기열");
}

TEST(ApprovalQueue, KeepsTheAskOfSomeStepsForALateYes) {
  std::atomic<QueuedVerdict> verdict = QueuedVerdict::waiting;
  FakeQueue queue;
  queue.onVerdict = [&](const auto&) { return verdict.load(); };
  Person person(&queue);
  auto first = confirm(person, push("/a"));
  leave(person, first);
  person.clock.advance(300);
  EXPECT_TRUE(eventually([&] { return person.noted("the ask c/1 stays open for a late yes"); }));
  verdict = QueuedVerdict::yes;
  EXPECT_EQ(confirm(person, push("/a")).result(), Confirmation::yes);
  EXPECT_EQ(queue.asks().size(), 1u);

  auto other = confirm(person, {Action::QuitApp{"a"}});
  verdict = QueuedVerdict::waiting;
  leave(person, other);
  person.clock.advance(300);
  EXPECT_TRUE(eventually([&] { return queue.was("withdraw c/1 plim 카드의 시간이 지났어요"); }));
}

/// What the person said yes to in the queue long after the card is asked anew once that yes is old.
TEST(ApprovalQueue, ForgetsAnAskThatIsOlderThanItsLife) {
  FakeQueue queue;
  std::atomic<int> asks = 0;
  std::atomic<bool> yes = false;
  queue.onPost = [&] { return QueuedPost::asked(QueuedTicket::network("c", ++asks)); };
  queue.onVerdict = [&](const QueuedTicket& ticket) {
    return yes && ticket.name() == "c/1" ? QueuedVerdict::yes : QueuedVerdict::waiting;
  };
  Person person(&queue);
  auto first = confirm(person, push("/a"));
  leave(person, first);
  person.clock.advance(person.policy.agentConfirmTimeout);
  EXPECT_TRUE(eventually([&] { return person.noted("the ask c/1 stays open for a late yes"); }));
  yes = true;
  person.clock.advance(person.policy.agentQueuedLives);
  auto next = confirm(person, push("/a"));
  EXPECT_TRUE(eventually([&] { return next.isOver() || !person.isQuiet(); }));
  if (!person.isQuiet()) person.desk.answer(person.card().id, 0);
  EXPECT_EQ(next.result(), Confirmation::no);
  EXPECT_EQ(asks, 2);
}

/// An earlier yes in the queue spares the person the card, and their phone the ringing.
TEST(ApprovalQueue, ShowsNoCardForWhatIsAllowedThere) {
  FakeQueue queue;
  queue.onPost = [] { return QueuedPost::reused(); };
  Person person(&queue);
  EXPECT_EQ(confirm(person, push("/a")).result(), Confirmation::yes);
  EXPECT_EQ(person.shownCards(), 0u);
}

TEST(ApprovalQueue, SeesNoKnownSecretAndNoStepForFaceID) {
  FakeQueue queue;
  Person person(&queue);
  auto call = confirm(person, shell("login hunter2"));
  EXPECT_TRUE(eventually([&] { return !queue.asks().empty(); }));
  EXPECT_EQ(queue.asks()[0].change, "login {{secret:1}}");
  EXPECT_EQ(queue.asks()[0].why.find("hunter2"), std::string::npos);
  person.desk.answer(person.card().id, 0);
  EXPECT_EQ(call.result(), Confirmation::no);

  person.vaultOpen = false;
  auto secret = confirm(person, {Action::Type{"{{vault:a}}"}});
  EXPECT_TRUE(eventually([&] { return queue.was("notify"); }));
  EXPECT_TRUE(eventually([&] { return !person.isQuiet(); }));
  person.desk.answer(person.card().id, 0);
  EXPECT_EQ(secret.result(), Confirmation::no);
  EXPECT_TRUE(eventually([&] { return queue.was("finish notice"); }));
  EXPECT_EQ(queue.asks().size(), 1u);
}

/// The vault was locked while the question was open, and a device showed the card afresh under another number.
TEST(ApprovalQueue, CannotOpenTheVault) {
  for (const bool yes : {false, true}) {
    std::atomic<QueuedVerdict> verdict = QueuedVerdict::waiting;
    FakeQueue queue;
    queue.onVerdict = [&](const auto&) { return verdict.load(); };
    Person person(&queue);
    person.policy.agentConfirmCallWait = 1000;
    auto call = confirm(person, {Action::Type{"{{vault:a}}"}});
    EXPECT_TRUE(eventually([&] { return !queue.asks().empty(); }));
    const int64_t number = person.card().id;
    person.vaultOpen = false;
    person.desk.renew(number);
    verdict = yes ? QueuedVerdict::yes : QueuedVerdict::no;
    EXPECT_TRUE(eventually([&] {
      if (!call.isOver() && !queue.was("notify")) person.clock.advance(1);
      return call.isOver() || queue.was("notify");
    }));
    EXPECT_EQ(call.isOver(), !yes);
    if (yes) EXPECT_TRUE(person.desk.answer(person.card().id, 1, {}, "Phone"));
    EXPECT_EQ(call.result(), yes ? Confirmation::yes : Confirmation::no);
    EXPECT_EQ(person.last().device, yes ? "Phone" : "승인 대기열");
    EXPECT_FALSE(queue.was("withdraw c/1 here:approve")) << "it was answered there";
  }
}

TEST(ApprovalQueue, TakesPlainChoices) {
  FakeQueue queue;
  queue.onReading = [] { return PersonReading::chose("b1"); };
  Person person(&queue);
  auto call = pick(person, "k");
  EXPECT_TRUE(eventually([&] {
    if (!call.isOver()) person.clock.advance(1);
    return call.isOver();
  }));
  EXPECT_EQ(call.result(), Picked::tapped(1));
  EXPECT_EQ(person.last().device, "Vemo");
  EXPECT_TRUE(eventually([&] { return queue.was("finish choice"); }));
  EXPECT_EQ(queue.calls().front(), "choose Which? 2");
}

}  // namespace
}  // namespace PlimMCP
