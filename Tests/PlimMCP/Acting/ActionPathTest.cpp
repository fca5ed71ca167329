#include "PlimMCP/Acting/ActionPath.h"

#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "PlimMCP/Runner/Targets.h"

using namespace PlimMCP;
using PlimCore::Action;
using PlimCore::Target;

namespace {

struct ActionPathTest : testing::Test {
  FakeRunner fake;

  std::vector<FakeSink::Performed> performed() const { return fake.session.sink.performed(); }
  Action last() const { return performed().back().action; }
};

}  // namespace

TEST_F(ActionPathTest, AsksForTheAppWhereInputGoesToWhateverIsInFront) {
  constexpr std::string_view which =
      "focus_changed: which app is this for? Pass app (a bundle id, as observe or after.bundle_id names it); nothing "
      "was sent";
  std::string shot = fake.runner().screenshots.add({100, 50, 2});
  std::string point = R"({"x":10,"y":20,"screenshot_id":")" + shot + "\"}";
  EXPECT_EQ(fake.say("type", R"({"text":"a"})"), which);
  EXPECT_EQ(fake.say("click", R"({"target":)" + point + "}"), which);
  EXPECT_TRUE(performed().empty());
  EXPECT_EQ(fake.say("click", R"({"element":"s3.e1","observe":false})"), R"({"ok":true,"via":"element"})");
  EXPECT_EQ(fake.say("click", R"({"app":"org.x","target":)" + point + "}"), R"({"ok":true,"via":"pointer"})");
  EXPECT_EQ(performed().back().road, "org.x");
  EXPECT_EQ(last().as<Action::Click>()->at, (Target{Target::Point{120, 90}}));
}

TEST_F(ActionPathTest, RefusesPointsOfAScreenshotThatIsGone) {
  fake.ids.start(100, 10, {});
  EXPECT_EQ(
      fake.say("hover", R"({"app":"org.x","target":{"x":1,"y":2,"screenshot_id":"p7"}})"),
      "stale_snapshot: screenshot p7 is from before plim-host restarted; nothing from then is kept (this run's ids "
      "start at 100). Take a new screenshot.");
  EXPECT_TRUE(performed().empty());
}

TEST_F(ActionPathTest, SaysHowADragGoesFromOneAppToAnother) {
  fake.show("s3", "org.mail");
  fake.show("s4", "org.files");
  EXPECT_EQ(fake.say("drag", R"({"from":{"element":"s4.e1"},"to":{"element":"s3.e1"}})"),
            "bad_arguments: from and to are in two apps; with both in sight, take a screenshot and drag between two "
            "points of it, with app the one to drag from. Nothing was sent");
  EXPECT_TRUE(performed().empty());
  EXPECT_EQ(fake.say("drag", R"({"from":{"element":"s3.e2"},"to":{"element":"s3.e1"},"observe":false})"),
            R"({"ok":true,"via":"element"})");
}

TEST_F(ActionPathTest, RefusesAnElementOfAnotherApp) {
  fake.show("s3", "org.mail");
  fake.show("b4", "plim.browser/m3");
  EXPECT_EQ(
      fake.say("click", R"({"element":"s3.e1","app":"org.x"})"),
      "bad_arguments: element s3.e1 is in org.mail, not org.x; find or observe with app org.x gives its elements. "
      "Nothing was sent");
  EXPECT_EQ(fake.say("click", R"({"element":"b4.e1","app":"plim.browser","observe":false})"),
            R"({"ok":true,"via":"cdp"})");
  EXPECT_EQ(performed().size(), 1);
}

TEST_F(ActionPathTest, OpensATabOfItsOwnForAPage) {
  ASSERT_EQ(fake.call("open_url", R"({"url":"https://a.org","bundle_id":"plim.browser"})").isError, false);
  std::string first = *last().as<Action::OpenURL>()->bundleID;
  fake.call("open_url", R"({"url":"https://a.org","bundle_id":"plim.browser"})");
  EXPECT_TRUE(first.starts_with("plim.browser/m")) << first;
  EXPECT_NE(last().as<Action::OpenURL>()->bundleID, first);
  EXPECT_EQ(newTab(PlimCore::AgentDoor::remote)[0], 'r');
}

TEST_F(ActionPathTest, KeepsElementsToTheAllowedApps) {
  PlimCore::SessionCore core{{.policy = fake.session.policy, .allowedApps = {{"org.mail"}}, .home = "/home/ann"},
                             {.sink = fake.session.sink,
                              .log = fake.session.log,
                              .confirmer = fake.session.person,
                              .yeses = fake.session.yeses,
                              .clock = fake.session.clock,
                              .activity = fake.session.activity,
                              .filter = fake.session.filter}};
  RunnerServices services = {.core = core,
                             .clock = fake.session.clock,
                             .wall = fake.session.clock,
                             .policy = fake.session.policy,
                             .filter = fake.session.filter,
                             .ids = fake.ids,
                             .observer = &fake.observer};
  AgentTools runner(services);
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Bank", .bundleID = "org.bank"}};
  };
  for (auto [id, app] : {std::pair("s3", "org.mail"), {"s4", "org.bank"}}) {
    auto snapshot = std::make_shared<PlimCore::AXSnapshot>();
    snapshot->id = id;
    snapshot->bundleID = app;
    runner.seen.read(snapshot, 32);
  }
  auto may = [&](const std::string& tool, std::string_view arguments) {
    return !runner.run(tool, *JSON::parse(arguments).object(), fake.caller).isError;
  };
  EXPECT_TRUE(may("click", R"({"element":"s3.e1"})"));
  EXPECT_FALSE(may("click", R"({"element":"s4.e1"})"));
  EXPECT_FALSE(may("drag", R"({"from":"s4.e1","to":"s4.e2"})"));
  EXPECT_FALSE(may("set_value", R"({"element":"s4.e1","value":"a"})"));
  EXPECT_FALSE(may("set_value", R"({"element":"focused","value":"a"})"));
}

TEST_F(ActionPathTest, WordsEachRefusal) {
  fake.session.clock.hurries = true;
  fake.session.person.answer = [](const Action&) { return PlimCore::Confirmation::stillAsking; };
  EXPECT_EQ(fake.say("quit_app", R"({"bundle_id":"org.x"})"),
            "asked: the person has a card for quit_app and has not answered yet; call quit_app again with the same "
            "arguments in a little while to take their answer (the card stays up 300 s)");
  fake.session.person.answer = [](const Action&) { return PlimCore::Confirmation::no; };
  EXPECT_EQ(fake.say("quit_app", R"({"bundle_id":"org.x"})"),
            "not_approved: the person did not approve quit_app; do not retry it");
  fake.session.clock.hurries = true;
  fake.session.sink.onPerform = [](const Action&) { throw PlimCore::PersonActive("The person types."); };
  EXPECT_TRUE(fake.say("open_app", R"({"bundle_id":"org.x"})").starts_with("paused_for_human: "));
  EXPECT_EQ(fake.say("make_password", R"({"name":"git"})"), "failed: this computer has no vault");
  EXPECT_EQ(fake.say("make_password", R"({"name":"git","length":7})"), "bad_arguments: length is 8 to 64");
  EXPECT_EQ(fake.say("set_key_names", R"({"key":"a","on":true})"), "failed: this door keeps no agent keys");
  fake.observer.gone = "org.x";
  EXPECT_EQ(fake.say("quit_app", R"({"bundle_id":"org.x"})"), "failed: app org.x is not running");
  EXPECT_EQ(fake.session.person.cards, 2);
}

TEST_F(ActionPathTest, AsksNobodyAboutWhatCannotBeDone) {
  fake.observer.hindrance = "no prompt is open";
  EXPECT_EQ(fake.say("answer_prompt", R"({"button":"OK"})"), "failed: no prompt is open");
  const std::string closed = R"({"paths":["~/.ssh/id_rsa"]})", open = R"({"paths":["~/a.txt"]})";
  EXPECT_TRUE(fake.say("attach_file", closed).starts_with("denied: ")) << "nobody learns whether it is there";
  EXPECT_EQ(fake.say("attach_file", open), "failed: no prompt is open");
  fake.session.core.stopAgents(true);
  EXPECT_TRUE(fake.say("attach_file", open).starts_with("denied: "));
  EXPECT_EQ(fake.session.person.cards, 0);
}

TEST_F(ActionPathTest, TheLogHasOnceThatAnotherAgentKeptTheScreen) {
  fake.session.clock.hurries = true;
  fake.session.policy.agentScreenCallWait = 5;
  const std::string click = R"({"element":"s3.e1","observe":false})";
  fake.caller.identity = "one";
  EXPECT_FALSE(fake.call("click", click).isError);
  fake.caller.identity = "another";
  EXPECT_TRUE(fake.say("click", click).starts_with("screen_busy: "));
  const std::vector<FakeLog::Entry> logged = fake.session.log.entries();
  ASSERT_EQ(logged.size(), 2u);
  EXPECT_TRUE(logged[1].outcome.as<PlimCore::Admission::ScreenBusy>());

  fake.session.policy.agentScreenCallWait = 35;
  const std::string waited = fake.say("click", click);
  EXPECT_NE(waited.find("another agent (token file) had the screen; this waited 25.0 s for it, then ran"), waited.npos)
      << waited;
}

TEST_F(ActionPathTest, WaitsForThePersonToLetGo) {
  fake.session.clock.hurries = true;
  fake.session.core.noteHumanInput();
  EXPECT_EQ(
      fake.say("hover", R"({"element":"s3.e1","observe":false})"),
      R"({"ok":true,"via":"element","waited":"a person was using the computer; this waited 2.0 s for them, then ran"})");
  ASSERT_EQ(fake.calls.size(), 1);
  EXPECT_EQ(fake.calls[0].steps, (std::vector<PlimCore::CallStep>{{"waited", "person", {}, 2000}}));

  fake.session.core.noteHumanInput();
  EXPECT_EQ(fake.say("key", R"({"key":"f5","app":"org.x"})").substr(0, 12), R"({"ok":true,")");
  std::string shot = fake.runner().screenshots.add({});
  fake.session.core.noteHumanInput();
  EXPECT_EQ(fake.say("hover", R"({"app":"org.x","target":{"x":1,"y":2,"screenshot_id":")" + shot + "\"}}"),
            "paused_for_human: a person is using the computer; retry after 2.0 s");
}

TEST_F(ActionPathTest, LooksBeforeAnActionThatMayChangeNothing) {
  fake.call("click", R"({"element":"s3.e1"})");
  EXPECT_EQ(fake.observer.glances, 1);
  fake.call("open_app", R"({"bundle_id":"org.x"})");
  fake.call("click", R"({"element":"b3.e1"})");
  EXPECT_EQ(fake.observer.glances, 1);
}

TEST_F(ActionPathTest, GuardsALongValue) {
  fake.observer.onGlance = [](const auto&) {
    PlimCore::Glance glance;
    glance.target.emplace().value = "one\ntwo";
    return glance;
  };
  EXPECT_EQ(
      fake.say("set_value", R"({"element":"s3.e1","value":"a"})"),
      "would_replace: the element holds 7 characters (\"one two\"), and set_value replaces all of it. Pass replace: "
      "true if you mean to, or click into it and type to add. Nothing was changed");
  EXPECT_FALSE(fake.call("set_value", R"({"element":"s3.e1","value":"a","replace":true})").isError);
}

TEST_F(ActionPathTest, RunsShellCommands) {
  fake.session.settings.shell = {.local = PlimCore::ShellMode::all};
  fake.session.sink.onShell = [](const std::string&, const PlimCore::Environment&) {
    return std::make_shared<PlimCore::EndedJob>(PlimCore::ShellOutput{.exitCode = 3, .stdout_ = "hi", .cut = true});
  };
  EXPECT_EQ(fake.say("shell", R"({"command":"ls"})"),
            R"({"cut":"only the end of the output is shown","exit_code":3,"stderr":"","stdout":"hi"})");
  fake.session.settings.shell = {};
  EXPECT_EQ(fake.call("shell", R"({"command":"ls"})").isError, true);
}
