#include "PlimCore/Session/SessionCore.h"

#include <gtest/gtest.h>

#include <latch>
#include <random>
#include <thread>

#include "Fakes/Eventually.h"
#include "Fakes/FakeSession.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Session/CallTakenBack.h"
#include "PlimCore/Vault/DigestingStore.h"
#include "PlimCore/Vault/MemoryStore.h"

using namespace PlimCore;

namespace {

const Actor agent = Actor::agent(AgentDoor::local, "Claude", "a");
const Actor person = Actor::human("phone");
const Admission allow{Admission::Allow()};

Action click(std::string element) {
  return {Action::Click{{Target::Element{std::move(element)}}, MouseButton::left, 1}};
}
Action clickAt(double x) { return {Action::Click{{Target::Point{x, 0}}, MouseButton::left, 1}}; }
Action type(std::string text) { return {Action::Type{std::move(text)}}; }
const Action quit{Action::QuitApp{"com.mail"}};

/// An agent's call, with the credential "a" unless told otherwise.
SessionCore::Request request(Action action, std::string credential = "a") {
  return {.action = std::move(action), .by = Actor::agent(AgentDoor::local, "Claude", std::move(credential))};
}

TEST(SessionCore, PutsSecretsInAndLogsTheReference) {
  FakeSession session;
  Action secret = type("{{vault:mail}}");
  EXPECT_EQ(session.core.submit({.action = secret, .by = agent, .inApp = "com.mail"}), allow);
  ASSERT_EQ(session.sink.performed().size(), 1u);
  EXPECT_EQ(session.sink.performed()[0].action, type("VALUE"));
  EXPECT_EQ(session.sink.performed()[0].road, "com.mail");
  ASSERT_EQ(session.log.entries().size(), 1u);
  EXPECT_EQ(session.log.entries()[0].action, secret);
  EXPECT_EQ(session.person.cards, 1);
  EXPECT_EQ(session.filter.approvals, 1);
  EXPECT_FALSE(session.filter.leave);
}

/// A PIN is searched for only where it was put in, and a paste puts it in.
TEST(SessionCore, HidesWhatAnAgentPastes) {
  FakeSession session;
  RuleFilter::Parts parts;
  parts.digests = std::make_shared<VaultDigests>(4, 8);
  parts.store = std::make_shared<DigestingStore>(std::make_shared<MemoryStore>(), parts.digests, "here");
  parts.seen = std::make_shared<SeenSecrets>(30);
  parts.store->keep("482913", KeptSecret::value("pin").item);
  RuleFilter filter(session.policy, {}, parts);
  SessionCore core({.policy = session.policy, .home = "/home/ann"}, {.sink = session.sink,
                                                                     .log = session.log,
                                                                     .confirmer = session.person,
                                                                     .yeses = session.yeses,
                                                                     .clock = session.clock,
                                                                     .activity = session.activity,
                                                                     .filter = filter,
                                                                     .settings = [&] { return session.settings; }});
  auto copy = [&](std::string text) { core.submit(request({Action::SetClipboard{std::move(text)}})); };
  /// Whether the field is concealed, and the rest of the application searched.
  auto hides = [&](const Action& action, const std::string& app) {
    session.sink.concealed = 0;
    EXPECT_EQ(core.submit({.action = action, .by = agent, .inApp = app}), allow);
    const std::string label = filter.hide("PIN 482913", TextSource::element("AXStaticText", {.app = app}));
    EXPECT_EQ(SecretRef::any(label), session.sink.concealed > 0) << label;
    return session.sink.concealed > 0;
  };
  const Action paste{Action::Key{{"v", {"ctrl"}}}};
  const Target there{Target::Point{5, 5}};
  const Action pastes[] = {paste,
                           {Action::Key{{"Insert", {"shift"}}}},
                           {Action::Menu{{"Edit", "Paste"}}},
                           {Action::Click{there, MouseButton::middle, 1}},
                           {Action::Drag{there, there}}};
  copy("{{vault:pin}}");
  int number = 0;
  for (const Action& each : pastes) {
    EXPECT_TRUE(hides(each, "org.app" + std::to_string(number++))) << Base::textOf(each.name());
  }
  const Action others[] = {type("482913"), {Action::Key{{"V", {"shift"}}}}, {Action::Key{{"s", {"cmd"}}}}};
  for (const Action& each : others) EXPECT_FALSE(hides(each, "org.typed")) << Base::textOf(each.name());
  copy("482913");
  EXPECT_FALSE(hides(paste, "org.other")) << "a guess comes back as it was written";
  session.sink.landing = SignInPlace::app("org.putIn");
  EXPECT_TRUE(hides(type("{{vault:pin}}"), "org.putIn"));
  session.sink.concealed = 0;
  core.submit({.action = type("{{vault:pin}}"), .by = agent, .inApp = "org.terminal"});
  EXPECT_EQ(session.sink.concealed, 0) << "work in a terminal goes on";
}

TEST(SessionCore, AnApprovalOfSecretsSparesOnlyTheirQuestion) {
  FakeSession session;
  session.settings.shell = {ShellMode::ask, ShellMode::ask, {"git"}};
  session.filter.holds = true;
  struct Case {
    Action action;
    int cards;
  };
  const Case cases[] = {
      {type("{{vault:mail}}"), 0},
      {{Action::Shell{"git push {{vault:token}}"}}, 0},
      {{Action::Shell{"curl {{vault:token}}"}}, 1},
      {quit, 1},
      {{Action::AnswerPrompt{"OK", "{{vault:login}}"}}, 1},
      {{Action::ForgetSecret{"mail"}}, 1},
  };
  for (const Case& each : cases) {
    session.person.cards = 0;
    EXPECT_EQ(session.core.submit(request(each.action)), allow);
    EXPECT_EQ(session.person.cards, each.cards) << Base::textOf(each.action.name());
  }
  session.filter.leaves = {{"mail", {"example.com"}}};
  session.core.submit(request(type("{{vault:mail}}")));
  EXPECT_TRUE(session.filter.leave);
}

/// Both work in the same editor, each in a window.
struct SharedEditor : testing::Test {
  bool does(const Action& action, bool goesOn = false) {
    session.clock.advance(10);
    try {
      return session.core
          .submit({.action = action, .by = agent, .app = "org.editor", .inApp = "org.editor", .goesOn = goesOn})
          .allows();
    } catch (const FocusChanged&) {
      return false;
    }
  }
  /// The next step brings that window to the front.
  void leadsTo(uint32_t window) {
    session.sink.onPerform = [this, window](const Action&) {
      session.sink.window = window;
      session.sink.onPerform = {};
    };
  }
  void personIn(std::optional<uint32_t> window) {
    session.clock.advance(10);
    session.sink.persons = window;
    session.core.noteHumanInput();
  }

  FakeSession session;
  std::map<uint32_t, double>& windows = session.sink.windows;
  std::optional<uint32_t>& front = session.sink.window;
  static constexpr double never = AppWindows::never;
};

TEST_F(SharedEditor, AnAgentsKeysStayOutOfTheWindowToWhichThePersonWent) {
  front = 1;
  EXPECT_TRUE(does(type("a")));
  front = 2;
  EXPECT_TRUE(does(type("b"))) << "it came up for the agent";
  personIn(std::nullopt);
  front = 3;
  EXPECT_TRUE(does(type("c"))) << "and so does this, while the person is elsewhere";
  front = 4;
  personIn(4);
  for (const Action& each : {type("d"), Action{Action::Key{{"s", {"ctrl"}}}}, Action{Action::Menu{{"File", "Save"}}}}) {
    EXPECT_FALSE(does(each)) << Base::textOf(each.name());
  }
  EXPECT_TRUE(does(clickAt(5)));
  EXPECT_TRUE(does(type("e"))) << "it has chosen that window";
  session.sink.onPerform = [&](const Action&) {
    front = 5;
    personIn(5);
  };
  EXPECT_TRUE(does(type("f"))) << "the person goes there while it types";
  EXPECT_FALSE(does(type("g")));
}

TEST_F(SharedEditor, AnAgentsKeysGoWhereItsLastStepWas) {
  windows = {{1, 0}, {2, never}};
  front = 1;
  session.sink.aimed = 2;
  EXPECT_TRUE(does(click("s1.e2"))) << "in the window behind the person's";
  session.sink.aimed.reset();
  EXPECT_FALSE(does(type("a"))) << "though the person has done nothing since";
  EXPECT_TRUE(does({Action::FocusApp{"org.editor"}}));
  EXPECT_EQ(session.sink.performed().back().action, (Action{Action::Window{2, {WindowCommand::Focus()}}}));
  front = 2;
  EXPECT_TRUE(does(type("a")));

  leadsTo(3);
  EXPECT_TRUE(does(type("b"))) << "a dialog comes up";
  EXPECT_TRUE(does(type("c")));
  leadsTo(2);
  EXPECT_TRUE(does(type("d"))) << "and goes again";
  EXPECT_TRUE(does(type("e"))) << "the agent goes on behind it";
  windows = {{1, 0}};
  leadsTo(1);
  EXPECT_TRUE(does({Action::Key{{"w", {"ctrl"}}}})) << "it closes its window";
  EXPECT_FALSE(does(type("f"))) << "the other one is the person's";
}

TEST_F(SharedEditor, AnAgentGoesOnInTheWindowThatItsStepBroughtUp) {
  windows = {{1, never}};
  front = 1;
  session.sink.onPerform = [&](const Action&) { windows[2] = never; };
  EXPECT_TRUE(does({Action::Menu{{"File", "New"}}}));
  session.sink.onPerform = {};
  front = 2;  // a moment later
  EXPECT_TRUE(does(type("a")));
  session.sink.onPerform = [&](const Action&) {
    windows[3] = never;
    personIn(2);
  };
  EXPECT_TRUE(does(type("b")));
  session.sink.onPerform = {};
  front = 3;
  EXPECT_FALSE(does(type("c"))) << "the person was there, and may have opened it";
}

TEST_F(SharedEditor, AStepThatGoesOnPressesNothingInTheWindowToWhichThePersonWentBack) {
  windows = {{1, never}};
  front = 1;
  leadsTo(2);
  EXPECT_TRUE(does({Action::Menu{{"File", "New"}}}));
  windows[2] = never;
  for (const uint32_t dialog : {3, 4}) {
    windows[dialog] = never;
    session.sink.aimed = dialog;
    EXPECT_TRUE(does(click("s1.e2"), true)) << "it came up since";
    windows.erase(dialog);
    session.sink.aimed = 2;
    EXPECT_TRUE(does(click("s1.e2"), true)) << "and went again";
  }
  front = session.sink.aimed = 1;
  EXPECT_FALSE(does(click("s1.e2"), true));
  EXPECT_TRUE(does(click("s1.e2"))) << "an agent may choose it";
}

TEST_F(SharedEditor, AnAgentWorksInWhatItOpenedWhereverThePersonIs) {
  windows = {{1, 0}};
  front = 1;
  session.sink.onPerform = [&](const Action&) {
    windows[2] = never;
    personIn(1);
  };
  EXPECT_TRUE(does({Action::OpenURL{"file:///letter.txt", "org.editor"}}));
  session.sink.onPerform = {};
  session.clock.advance(60);
  EXPECT_FALSE(does(type("a"))) << "it came up behind the person's window";
  session.sink.aimed = 1;
  EXPECT_FALSE(does(click("s1.e2"), true));
  session.sink.aimed = front = 2;
  EXPECT_TRUE(does(click("s1.e2"), true));
  EXPECT_TRUE(does(type("a")));
}

/// A page can lead elsewhere while the person reads the card.
TEST(SessionCore, AYesIsForThePlaceThatItsCardNamed) {
  FakeSession session;
  session.sink.landing = SignInPlace::app("com.bank");
  session.person.answer = [&](const Action&) {
    const bool isFirst = session.person.cards == 1;
    session.sink.landing = SignInPlace::app("com.other");
    return isFirst ? Confirmation::yes : Confirmation::no;
  };
  EXPECT_EQ(session.core.submit(request(type("{{vault:mail}}"))), (Admission{Admission::NotApproved()}));
  EXPECT_EQ(session.person.cards, 2);
  EXPECT_TRUE(session.sink.performed().empty());
}

/// The person takes a command off their list while the step waits for its turn.
TEST(SessionCore, AnApprovalOfSecretsDoesNotServeAStepThatNeedsItsOwnYesByNow) {
  FakeSession session;
  session.settings.shell = {ShellMode::ask, ShellMode::ask, {"git"}};
  session.filter.holds = true;
  session.filter.onHeld = [&] { session.settings.shell = {ShellMode::ask, ShellMode::ask, {}}; };
  session.person.answer = [](const Action&) { return Confirmation::no; };
  const Action push{Action::Shell{"git push {{vault:token}}"}};
  EXPECT_EQ(session.core.submit(request(push)), (Admission{Admission::NotApproved()}));
  EXPECT_EQ(session.person.cards, 1);
  EXPECT_TRUE(session.sink.performed().empty());
}

TEST(SessionCore, AsksNobodyAboutAValueThatIsNotThere) {
  FakeSession session;
  session.filter.gone = "0badcafe";
  EXPECT_THROW(session.core.submit(request(type("{{secret:0badcafe}}"))), SecretUnknown);
  EXPECT_EQ(session.person.cards, 0);
  EXPECT_EQ(session.log.entries().at(0).failure, SecretUnknown({SecretRef::Kind::seen, "0badcafe"}).what());
  EXPECT_EQ(session.core.submit(request(type("{{secret:12345678}}"))), allow);
  EXPECT_EQ(session.person.cards, 1);
}

TEST(SessionCore, WithoutAYesNothingRuns) {
  FakeSession session;
  for (auto [answer, outcome] : {std::pair(Confirmation::no, Admission{Admission::NotApproved()}),
                                 std::pair(Confirmation::stillAsking, Admission{Admission::StillAsking()})}) {
    session.person.answer = [&, answer = answer](const Action&) {
      session.settings.shell = {ShellMode::all, ShellMode::all, {}};  // allowed by now, but declined is declined
      return answer;
    };
    session.settings.shell = {ShellMode::ask, ShellMode::ask, {}};
    EXPECT_EQ(session.core.submit(request({Action::Shell{"ls"}})), outcome);
    EXPECT_EQ(session.log.entries().back().outcome, outcome);
  }
  EXPECT_TRUE(session.sink.performed().empty());
}

TEST(SessionCore, AYesThatCouldNotBeUsedIsKeptForTheNextCall) {
  FakeSession session;
  session.policy.humanGrace = 2;
  session.policy.agentApprovalHold = 300;
  auto touched = [&](const Action&) {
    session.core.noteHumanInput();  // the person puts the phone down and takes the mouse
    return Confirmation::yes;
  };
  session.person.answer = touched;
  EXPECT_TRUE(session.core.submit(request(quit)).as<Admission::PausedForHuman>());
  session.clock.advance(3);
  EXPECT_EQ(session.core.submit(request(quit)), allow);
  EXPECT_EQ(session.person.cards, 1);

  EXPECT_TRUE(session.core.submit(request(quit)).as<Admission::PausedForHuman>());
  EXPECT_EQ(session.person.cards, 2) << "a yes is good for one run";
  session.clock.advance(3);
  EXPECT_TRUE(session.core.submit(request({Action::QuitApp{"com.notes"}})).as<Admission::PausedForHuman>());
  EXPECT_EQ(session.person.cards, 3) << "and for its own question";
  session.clock.advance(301);
  EXPECT_TRUE(session.core.submit(request(quit)).as<Admission::PausedForHuman>());
  EXPECT_EQ(session.person.cards, 4) << "and for a while";
  session.core.stopAgents(true);
  session.core.stopAgents(false);
  session.clock.advance(3);
  session.core.submit(request(quit));
  EXPECT_EQ(session.person.cards, 5) << "and not beyond a stop";
}

TEST(SessionCore, AsksBeforeTheOnlyWindowOfAnAppCloses) {
  FakeSession session;
  SessionCore::Request close = request({Action::Window{7, {WindowCommand::Close{}}}});
  session.core.submit(close);
  EXPECT_EQ(session.person.cards, 0);
  close.endsApp = true;
  session.core.submit(close);
  EXPECT_EQ(session.person.cards, 1);
}

/// Two agents with the ordinary token do not type into each other's work.
TEST(SessionCore, TellsAgentsApartThatShareACredential) {
  FakeSession session;
  auto clicks = [&](std::string client, std::string identity) {
    const Actor by{
        Actor::Agent{.door = AgentDoor::local, .client = client, .credential = "token file", .identity = identity}};
    return session.core.submit({.action = clickAt(1), .by = by, .app = "a", .inApp = "a"});
  };
  EXPECT_EQ(clicks("Ann", "1"), allow);
  EXPECT_EQ(clicks("Ann", "2"), (Admission{Admission::ScreenBusy{"Ann", 30}}));
  EXPECT_EQ(clicks("another name", "1"), allow) << "a name is only what a client calls itself";
}

TEST(SessionCore, StoppingAgentsHoldsWhileTheyWaitForAnAnswer) {
  FakeSession session;
  session.person.answer = [&](const Action&) {
    session.core.stopAgents(true);
    return Confirmation::yes;
  };
  EXPECT_TRUE(session.core.submit(request(quit)).as<Admission::Denied>());
  EXPECT_TRUE(session.sink.performed().empty());
}

TEST(SessionCore, StoppingAgentsEndsWhatIsUnderWay) {
  FakeSession session;
  session.settings.shell.local = ShellMode::all;
  session.sink.onPerform = [&](const Action&) {
    session.core.stopAgents(true);
    EXPECT_TRUE(Base::currentStop().stop_requested()) << "before the next piece";
  };
  EXPECT_THROW(session.core.submit(request(type("a long text"))), AgentStopped);
  EXPECT_EQ(session.sink.endings, 1);
  session.core.stopAgents(false);
  EXPECT_THROW(session.core.shell(request({Action::Shell{"sleep 300"}})), AgentStopped);
  EXPECT_EQ(session.sink.endings, 3) << "also the command that began just then";
  session.core.stopAgents(false);
  session.sink.onPerform = {};
  EXPECT_EQ(session.core.submit(request(type("x"))), allow);
}

TEST(SessionCore, SaysNotThatThePersonStoppedWhatItsClientTookBack) {
  FakeSession session;
  session.sink.onPerform = [](const Action&) { throw AgentStopped(); };  // as whoever types sees a stop of any kind
  EXPECT_THROW(session.core.submit(request(type("a long text"))), CallTakenBack);
}

/// A command that had ended before the stop is not read after it.
TEST(SessionCore, AStoppedAgentReadsNoOutput) {
  struct Ends : ShellJob {
    explicit Ends(FakeSession& session) : session(session) {}
    ShellOutput output(double) override {
      session.core.stopAgents(true);
      return {.stdout_ = "secret plans"};
    }
    void end(ShellEnd) override {}
    FakeSession& session;
  };
  FakeSession session;
  session.settings.shell.local = ShellMode::all;
  session.sink.onShell = [&](const auto&, const auto&) { return std::make_shared<Ends>(session); };
  const SessionCore::ShellAnswer answer = session.core.shell(request({Action::Shell{"cat plans"}}));
  EXPECT_TRUE(answer.admission.as<Admission::Denied>());
  EXPECT_FALSE(answer.output);
}

TEST(SessionCore, AnAgentThatWasCutOffDoesNothingMore) {
  FakeSession session;
  bool holds = true;
  SessionCore::Request clicks = request(clickAt(1));
  std::get<Actor::Agent>(clicks.by.value).standing.holds = [&] { return holds; };
  EXPECT_EQ(session.core.submit(clicks), allow);
  SessionCore::Request quits = clicks;
  quits.action = quit;
  session.person.answer = [&](const Action&) {
    holds = false;
    return Confirmation::yes;
  };
  EXPECT_TRUE(session.core.submit(quits).as<Admission::Denied>()) << "while its card was open";
  EXPECT_TRUE(session.core.submit(clicks).as<Admission::Denied>());
  EXPECT_EQ(session.sink.performed().size(), 1u);
}

TEST(SessionCore, ATerminalFollowsTheShellSetting) {
  FakeSession session;
  std::optional<Action> asked;
  session.person.answer = [&](const Action& action) {
    asked = action;
    return Confirmation::yes;
  };
  auto verdict = [&](const Action& action) {
    asked.reset();
    SessionCore::Request typed = request(action);
    typed.app = typed.inApp = "org.terminal";
    const Admission admission = session.core.submit(typed);
    return admission.as<Admission::Denied>() ? "denied" : asked ? "asked" : admission.allows() ? "allow" : "?";
  };
  const Action line = type("rm -rf x\n"), listed = type("git status\n"), piece = type("git sta");
  const Action paste{Action::Key{{"v", {"cmd", "shift"}}}}, menu{Action::Menu{{"Edit", "Paste"}}};
  const Action middle{Action::Click{{Target::Point{1, 1}}, MouseButton::middle, 1}};
  struct Case {
    ShellMode mode;
    std::vector<Action> allowed, asked, denied;
  };
  const Case cases[] = {
      {ShellMode::off, {}, {}, {line, listed, piece, paste, menu, middle, type("plim status\n")}},
      {ShellMode::list, {listed}, {}, {line, piece, paste, menu, middle, type("git status; rm x\n")}},
      {ShellMode::ask,
       {listed},
       {line, type("git status; rm x\n")},
       {piece, paste, menu, middle, type("git !r\n"), type("^a^b\n"), type("git \\\n"), type("echo 'a\n"),
        type("git\t\n"), type("git status\nrm x\n"), type("cat {{vault:mail}}\n")}},
      {ShellMode::all, {line, listed, piece, paste, menu, middle}, {}, {}},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(session.core.agentsTerminals().empty(), each.mode <= ShellMode::list) << "nothing was let through yet";
    session.settings.shell = {each.mode, ShellMode::off, {"git"}};
    SCOPED_TRACE(Base::textOf(each.mode));
    for (const Action& action : each.allowed) EXPECT_STREQ(verdict(action), "allow") << Base::toJSON(action).encoded();
    for (const Action& action : each.denied) EXPECT_STREQ(verdict(action), "denied") << Base::toJSON(action).encoded();
    for (const Action& action : each.asked) {
      EXPECT_STREQ(verdict(action), "asked") << Base::toJSON(action).encoded();
      EXPECT_TRUE(asked && asked->as<Action::Shell>()) << "the person reads the command";
    }
  }
  EXPECT_EQ(session.core.agentsTerminals(), std::set{FakeSink::terminal});
  session.settings.shell = {ShellMode::all, ShellMode::off, {}};
  SessionCore::Request remote = request(line);
  remote.by = Actor::agent(AgentDoor::remote, "Claude", "a");
  remote.app = "org.terminal";
  EXPECT_TRUE(session.core.submit(remote).as<Admission::Denied>());
}

TEST(SessionCore, AsksBeforeItStartsAProgramThatAnAgentMayHaveWritten) {
  FakeSession session;
  std::vector<Action> cards;
  session.person.answer = [&](const Action& action) {
    cards.push_back(action);
    return Confirmation::yes;
  };
  const Action open{Action::OpenApp{"desktop.notes"}};
  const auto opened = [&] { return session.core.submit(request(open)).allows(); };
  EXPECT_TRUE(opened());
  EXPECT_TRUE(cards.empty());
  session.sink.started = "sh -c id";
  for (ShellMode mode : {ShellMode::off, ShellMode::list, ShellMode::ask}) {
    session.settings.shell = {mode, mode, {}};
    cards.clear();
    EXPECT_TRUE(opened());
    EXPECT_EQ(cards, std::vector{Action{Action::Shell{"sh -c id"}}}) << Base::textOf(mode);
  }
  session.settings.shell.commands = {"=sh -c id"};
  cards.clear();
  EXPECT_TRUE(opened());
  session.settings.shell = {ShellMode::all, ShellMode::off, {}};
  EXPECT_TRUE(opened());
  EXPECT_TRUE(cards.empty()) << "the person agreed for good";

  session.settings.shell = {};
  session.person.answer = [&](const Action& action) {
    cards.push_back(action);
    session.sink.started = "sh -c 'rm -rf x'";
    return cards.size() > 1 ? Confirmation::no : Confirmation::yes;
  };
  EXPECT_FALSE(opened());
  EXPECT_EQ(cards.back(), Action{Action::Shell{"sh -c 'rm -rf x'"}}) << "the yes was for another one";
}

TEST(SessionCore, ActsQuietlyWhileThePersonIsBusy) {
  FakeSession session;
  session.core.noteHumanInput();
  EXPECT_EQ(session.core.submit(request(click("s1.e2"))), allow);
  EXPECT_EQ(session.core.submit(request(click("b1.e2"))), allow);
  EXPECT_TRUE(session.core.submit(request(clickAt(3))).as<Admission::PausedForHuman>());
  session.clock.advance(5);
  EXPECT_EQ(session.core.submit(request(click("s1.e2"))), allow);
  std::vector<std::string> roads;
  for (const FakeSink::Performed& each : session.sink.performed()) roads.push_back(each.road);
  EXPECT_EQ(roads, (std::vector<std::string>{"quiet", "plain", "plain"}));
}

TEST(SessionCore, OneAgentHasTheScreenAtATime) {
  FakeSession session;
  EXPECT_EQ(session.core.submit(request(clickAt(1), "a")), allow);
  EXPECT_EQ(session.core.submit(request(clickAt(1), "b")), (Admission{Admission::ScreenBusy{"Claude", 30}}));
  EXPECT_EQ(session.log.entries().size(), 1u) << "nothing was decided about it";
  EXPECT_EQ(session.core.submit(request(click("b1.e2"), "b")), allow);
  session.clock.advance(30);
  EXPECT_EQ(session.core.submit(request(clickAt(1), "b")), allow);
}

TEST(SessionCore, WhatDidNotRunKeepsNobodyOffTheScreen) {
  FakeSession session;
  session.person.answer = [&](const Action&) {
    EXPECT_EQ(session.core.submit(request(clickAt(1), "b")), allow) << "the card is open";
    return Confirmation::no;
  };
  EXPECT_EQ(session.core.submit(request(type("{{vault:mail}}"), "a")), (Admission{Admission::NotApproved()}));
  EXPECT_EQ(session.core.submit(request(clickAt(1), "b")), allow);
}

TEST(SessionCore, TellsHowThePersonSharedTheDesktop) {
  FakeSession session;
  std::latch begun(1), goOn(1);
  session.sink.onPerform = [&](const Action& action) {
    if (action == click("s1.e1")) {
      begun.count_down();
      goOn.wait();
    } else {
      session.clock.advance(0.25);
      throw PersonActive("no");
    }
  };
  std::jthread other([&] { session.core.submit(request(click("s1.e1"))); });
  begun.wait();
  EXPECT_THROW(session.core.submit({.action = type("x"), .by = person}), PersonActive);
  goOn.count_down();
  EXPECT_EQ(session.touches, (std::vector<HumanTouch>{{"type", 0, 250, 1, false}}));
  EXPECT_EQ(session.log.entries()[0].failure, PersonActive("no").what());
}

TEST(SessionCore, ABusyLaneIsLoggedNotedAndKeepsTheYes) {
  FakeSession session;
  std::latch begun(1), goOn(1);
  session.sink.onPerform = [&](const Action& action) {
    if (action != click("s1.e1")) return;
    begun.count_down();
    goOn.wait();
  };
  std::jthread other([&] { session.core.submit(request(click("s1.e1"))); });
  begun.wait();
  auto steps = std::make_shared<CallSteps>(9);
  {
    auto boundSteps = CallSteps::current.with(steps);
    std::jthread time([&] {
      eventually([&] { return session.clock.waitsUntil() > 0; });
      session.clock.advance(41);
    });
    EXPECT_THROW(session.core.submit(request(quit)), LaneBusy);
  }
  ASSERT_EQ(steps->all().size(), 1u);
  EXPECT_EQ(steps->all()[0].detail, "screen");
  EXPECT_NE(session.log.entries().back().failure->find("an earlier click there has run"), std::string::npos);
  goOn.count_down();
  other.join();
  auto spent = CallBudget::left.with([] { return -1.0; });
  EXPECT_EQ(session.core.submit(request(quit)), allow) << "an idle lane needs no time";
  EXPECT_EQ(session.person.cards, 1);
}

TEST(SessionCore, AYesToWhatDidNotBeginIsStillGood) {
  FakeSession session;
  session.sink.onPerform = [&](const Action&) {
    if (session.person.cards == 1)
      throw FocusChanged("com.mail", "com.notes", static_cast<int>(session.log.entries().size()));
  };
  EXPECT_THROW(session.core.submit(request(quit)), FocusChanged) << "another application was in front";
  EXPECT_THROW(session.core.submit(request(quit)), FocusChanged);
  EXPECT_EQ(session.person.cards, 1);
  EXPECT_EQ(session.core.submit(request(quit)), allow) << "the second time something had been typed";
  EXPECT_EQ(session.person.cards, 2);
}

/// A command that runs until it is stopped.
class LongJob : public ShellJob {
 public:
  ShellOutput output(double waiting) override {
    waited = waiting;
    return {.exitCode = stopped ? 9 : -1, .running = !stopped, .endedBy = endedBy};
  }
  void end(ShellEnd by) override {
    if (!stopped.exchange(true)) endedBy = by;
  }
  std::optional<ShellEnd> endedBy;
  std::atomic<double> waited = 0;
  std::atomic<bool> stopped = false;
};

TEST(SessionCore, KeepsCommandsThatGoOn) {
  FakeSession session;
  session.settings.shell = {ShellMode::all, ShellMode::all, {}};
  session.policy.agentShellJobsKept = 2;
  std::vector<std::shared_ptr<LongJob>> jobs;
  session.sink.onShell = [&](const std::string&, const Environment& environment) {
    EXPECT_EQ(environment, (Environment{{"A", "1"}}));
    session.clock.advance(60);  // the first wait is over before it begins
    return jobs.emplace_back(std::make_shared<LongJob>());
  };
  auto run = [&](std::string holder) {
    SessionCore::Request call = request({Action::Shell{"sleep 9"}}, std::move(holder));
    call.environment = {{"A", "1"}};
    return *session.core.shell(call).output->job;
  };
  std::string other = run("b");
  std::string first = run("a");
  std::string second = run("a");
  EXPECT_EQ(jobs[0]->waited, 0);
  EXPECT_EQ(session.core.shellJob(first, Actor::agent(AgentDoor::remote, "Claude", "a"), false), std::nullopt);
  EXPECT_EQ(session.core.shellJob(other, agent, false), std::nullopt) << "it belongs to another credential";
  EXPECT_EQ(session.core.shellJob(first, person, false), std::nullopt);
  EXPECT_EQ(session.core.shellJob(first, Actor::agent(AgentDoor::local, "another client", "a"), false)->job, first);
  std::string third = run("a");
  EXPECT_TRUE(eventually([&] { return jobs[1]->stopped.load(); })) << "the oldest makes room";
  EXPECT_EQ(session.core.shellJob(first, agent, false)->endedBy, ShellEnd::room);
  EXPECT_EQ(session.core.shellJob(first, agent, false), std::nullopt) << "that was read";
  EXPECT_TRUE(session.core.shellJob(other, Actor::agent(AgentDoor::local, "x", "b"), false)->running);
  EXPECT_EQ(session.core.shellJob(second, agent, true)->exitCode, 9);
  EXPECT_EQ(session.core.shellJob(second, agent, true), std::nullopt);
}

/// A client may give up on a call and keep its connection, or lose it without a word.
TEST(SessionCore, NamesACommandFromItsStartAndKeepsWhatMayBeUnread) {
  /// Ends after what happens meanwhile.
  struct Brief : ShellJob {
    ShellOutput output(double) override {
      if (meanwhile) std::exchange(meanwhile, {})();
      return {.stdout_ = "done"};
    }
    void end(ShellEnd) override {}
    std::function<void()> meanwhile;
  };
  FakeSession session;
  session.settings.shell.local = ShellMode::all;
  std::stop_source connection;
  const auto bound = CallClient::gone.with(connection.get_token());
  struct Case {
    std::function<void()> meanwhile;
    bool isKept;
  };
  const auto look = [&](bool tells) {
    const std::vector<SessionCore::OpenJob> open = session.core.shellJobs(agent, tells);
    ASSERT_EQ(open.size(), 1u);
    EXPECT_EQ(open[0].command, "make");
  };
  for (const Case& each : {Case{[] {}, false}, Case{[&] { look(false); }, false}, Case{[&] { look(true); }, true},
                           Case{[&] { connection.request_stop(); }, true}}) {
    session.sink.onShell = [&](const auto&, const auto&) {
      auto job = std::make_shared<Brief>();
      job->meanwhile = each.meanwhile;
      return job;
    };
    EXPECT_EQ(session.core.shell(request({Action::Shell{"make"}})).output->stdout_, "done");
    const std::vector<SessionCore::OpenJob> open = session.core.shellJobs(agent);
    ASSERT_EQ(open.size(), each.isKept ? 1u : 0u);
    if (!each.isKept) continue;
    EXPECT_FALSE(open[0].running);
    EXPECT_EQ(session.core.shellJob(open[0].id, agent, false)->stdout_, "done");
    EXPECT_TRUE(session.core.shellJobs(agent).empty()) << "that was read";
  }
}

/// Others that were taken back are told of, and take no place of those that run.
TEST(SessionCore, StopsNoCommandForThoseThatAreOver) {
  FakeSession session;
  session.settings.shell.local = ShellMode::all;
  session.policy.agentShellJobsKept = 1;
  std::stop_source call;
  session.sink.onShell = [&](const std::string& command, const auto&) {
    if (command == "make") call.request_stop();
    return std::make_shared<LongJob>();
  };
  const std::string first = *session.core.shell(request({Action::Shell{"sleep 9"}})).output->job;
  for (int i = 0; i < 3; i++) {
    call = {};
    const auto scope = Base::stoppingWith(call.get_token());
    EXPECT_EQ(session.core.shell(request({Action::Shell{"make"}})).output->endedBy, ShellEnd::client);
  }
  EXPECT_TRUE(session.core.shellJob(first, agent, false)->running);
  const std::vector<SessionCore::OpenJob> open = session.core.shellJobs(agent);
  ASSERT_EQ(open.size(), 2u) << "of those that are over the newest";
  EXPECT_EQ(session.core.shellJob(open[1].id, agent, false)->endedBy, ShellEnd::client);
}

/// One that shares the credential, but is another agent.
TEST(SessionCore, EndsNoCommandOfAnotherAgentToMakeRoom) {
  FakeSession session;
  session.settings.shell = {ShellMode::all, ShellMode::all, {}};
  session.policy.agentShellJobsKept = 1;
  auto job = std::make_shared<LongJob>();
  session.sink.onShell = [&](const std::string&, const Environment&) { return job; };
  auto run = [&](std::string identity) {
    const Actor by{Actor::Agent{.door = AgentDoor::local, .credential = "token file", .identity = identity}};
    return *session.core.shell({.action = {Action::Shell{"make"}}, .by = by}).output->job;
  };
  const std::string first = run("1");
  job = std::make_shared<LongJob>();
  run("2");
  const Actor again{Actor::Agent{.door = AgentDoor::local, .credential = "token file", .identity = "3"}};
  EXPECT_TRUE(session.core.shellJob(first, again, false)->running) << "also read by one that lost its session";
}

/// Many agents over several lanes, a person who works in between and stops them now and then, and answers that come
/// late: an action runs once or not at all, one at a time in its lane, and its caller is told which.
class Crowd {
 public:
  void run() {
    session.policy.agentLaneWait = 1;
    session.sink.onPerform = [this](const Action& action) { perform(action); };
    session.person.answer = [this](const Action& action) { return answer(action); };
    {
      std::jthread time([this](std::stop_token stop) { passTime(stop); });
      std::jthread human([this](std::stop_token stop) { disturb(stop); });
      std::vector<std::jthread> agents;
      for (int number = 0; number < 12; number++) {
        agents.emplace_back([this, number] { work(number); });
      }
    }
    EXPECT_GT(done, 100);
    EXPECT_GT(busy, 0) << "no wait ran out";
  }

 private:
  static constexpr int callsEach = 60;

  struct Fate {
    std::atomic<int> performed = 0;
    std::atomic<bool> declined = false;
  };

  /// Where an action's number stands, so that the sink and the person know it again.
  static Action action(int lane, int number) {
    std::string text = std::to_string(number);
    if (lane == 0) return {Action::QuitApp{text}};                   // the screen, with a card
    if (lane == 1) return {Action::Menu{{text}}};                    // the screen
    return {Action::SetValue{"b1.e" + std::to_string(lane), text}};  // tabs of the agent browser
  }
  static int numberOf(const Action& action) {
    if (auto* quit = action.as<Action::QuitApp>()) return std::stoi(quit->bundleID);
    if (auto* menu = action.as<Action::Menu>()) return std::stoi(menu->path[0]);
    return std::stoi(action.as<Action::SetValue>()->value);
  }

  void work(int agent) {
    std::mt19937 random(static_cast<unsigned>(agent));
    for (int i = 0; i < callsEach; i++) {
      int number = agent * callsEach + i;
      int lane = static_cast<int>(random() % 5);
      SessionCore::Request call{.action = action(lane, number),
                                .by = Actor::agent(AgentDoor::local, "x", "agent " + std::to_string(agent % 2))};
      if (lane > 1) call.app = "plim.browser/" + std::to_string(lane);
      bool ran = false;
      for (int tries = 0; tries < 5 && !ran; tries++) ran = attempt(call);
      EXPECT_EQ(fates[number].performed, ran ? 1 : 0);
      EXPECT_FALSE(ran && fates[number].declined);
    }
  }

  /// Whether the action ran.
  bool attempt(const SessionCore::Request& call) {
    try {
      bool ran = session.core.submit(call).allows();
      done += ran;
      return ran;
    } catch (const LaneBusy&) {
      busy++;
      return false;
    } catch (const AgentStopped&) {  // while it ran
      done++;
      return true;
    }
  }

  void perform(const Action& action) {
    auto* set = action.as<Action::SetValue>();
    std::atomic<int>& lane = inLane[set ? static_cast<size_t>(set->element.back() - '0') : 0];
    EXPECT_EQ(lane++, 0) << "two at once in a lane";
    fates[numberOf(action)].performed++;
    std::this_thread::sleep_for(std::chrono::microseconds(200));
    lane--;
  }

  Confirmation answer(const Action& action) {
    int number = numberOf(action);
    if (number % 7 == 0) fates[number].declined = true;
    if (fates[number].declined) return Confirmation::no;
    return number % 3 == 0 && late++ % 2 == 0 ? Confirmation::stillAsking : Confirmation::yes;
  }

  void passTime(const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      session.clock.advance(0.4);
      std::this_thread::sleep_for(std::chrono::microseconds(300));
    }
  }

  void disturb(const std::stop_token& stop) {
    for (int i = 0; !stop.stop_requested(); i++) {
      session.core.noteHumanInput();
      session.core.stopAgents(i % 8 == 0);
      session.core.shellMode(AgentDoor::local);
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    session.core.stopAgents(false);
  }

  FakeSession session;
  std::vector<Fate> fates = std::vector<Fate>(12 * callsEach);
  std::array<std::atomic<int>, 5> inLane = {};
  std::atomic<int> done = 0;
  std::atomic<int> busy = 0;
  std::atomic<int> late = 0;
};

TEST(SessionCore, KeepsItsPromisesInACrowd) { Crowd().run(); }

}  // namespace
