#include "PlimCore/Admission/Arbiter.h"

#include <gtest/gtest.h>

#include <cmath>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Admission/Lane.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;
using App = std::optional<std::string>;

namespace {

constexpr App none;
const Actor local = Actor::agent(AgentDoor::local);
const Actor remote = Actor::agent(AgentDoor::remote);

Target element(std::string id) { return {Target::Element{std::move(id)}}; }
Target point(double x = 1) { return {Target::Point{x, 1}}; }
Action click(Target at, int64_t count = 1) { return {Action::Click{std::move(at), MouseButton::left, count}}; }
Action type(std::string text) { return {Action::Type{std::move(text)}}; }
Action key(std::string name, std::set<std::string> modifiers = {}) {
  return {Action::Key{{std::move(name), std::move(modifiers)}}};
}
Action shell(std::string command) { return {Action::Shell{std::move(command)}}; }
Action openURL(App in) { return {Action::OpenURL{"https://a.b", std::move(in)}}; }
Action attach(App at) { return {Action::AttachFile{{"/tmp/a"}, std::move(at)}}; }
const Action menu{Action::Menu{{"File", "Open"}}};
const Action giveBack{Action::GiveBackSecrets{{"a"}}};

/// An admission in one word.
std::string word(const Admission& verdict) {
  constexpr const char* words[] = {"paused", "denied", "browser", "busy", "allow", "ask", "declined", "asking"};
  return words[verdict.value.index()];
}

TEST(Surface, SortsActionsIntoScreenBrowserAndDisk) {
  struct Case {
    Action action;
    App app;
    AgentSurface surface;
    AgentLane lane;
  };
  AgentLane own = AgentLane::own("me");
  const Case cases[] = {
      {click(element("b1.e2")), "com.mail", AgentSurface::browser, own},
      {click(element("s1.e2")), "plim.browser/4", AgentSurface::browser, AgentLane::tab("4")},
      {click(element("s1.e2")), "plim.browser/", AgentSurface::screen, AgentLane::screen()},
      {click(point()), none, AgentSurface::screen, AgentLane::screen()},
      {openURL("plim.browser/2"), none, AgentSurface::browser, AgentLane::tab("2")},
      {openURL(none), none, AgentSurface::screen, AgentLane::screen()},
      {attach(none), "plim.browser/9", AgentSurface::browser, AgentLane::tab("9")},
      {{Action::KeepFile{"/a", "b", false, none}}, "plim.browser", AgentSurface::disk, own},
      {menu, "plim.browser", AgentSurface::browser, own},
      {shell("FOO=1 /usr/bin/open x"), none, AgentSurface::screen, AgentLane::screen()},
      {shell("ls /tmp/open"), none, AgentSurface::screen, AgentLane::screen()},
      {shell("DISPLAY=:0 xdotool key a"), none, AgentSurface::screen, AgentLane::screen()},
      {shell("Open; git status"), none, AgentSurface::disk, own},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(Base::toJSON(each.action).encoded() + " in " + each.app.value_or("none"));
    EXPECT_EQ(surfaceOf(each.action, each.app), each.surface);
    EXPECT_EQ(AgentLane::of(each.action, each.app, "me"), each.lane);
  }
}

TEST(Surface, TheAgentBrowserTakesItsOwnElementsOnly) {
  using enum PlimBrowser::Refusal;
  BrowserSettings settings;
  settings.upload = AskOrRefuse::ask;
  auto refusal = [&](const Action& action) { return PlimBrowser::refusal(&action, AgentDoor::local, settings); };
  EXPECT_EQ(refusal(click(element("b1.e2"))), std::nullopt);
  EXPECT_EQ(refusal(click(element("s1.e2"))), elementsOnly);
  EXPECT_EQ(refusal(click(element("focused"))), elementsOnly);
  EXPECT_EQ(refusal({Action::SetValue{"focused", "a"}}), std::nullopt);
  EXPECT_EQ(refusal({Action::SetValue{"s1.e2", "a"}}), elementsOnly);
  EXPECT_EQ(refusal(click(point())), elementsOnly);
  EXPECT_EQ(refusal({Action::Drag{element("b1.e2"), point()}}), elementsOnly);
  EXPECT_EQ(refusal({Action::Drag{element("b1.e2"), element("b1.e3")}}), std::nullopt);
  EXPECT_EQ(refusal(type("a")), std::nullopt);
  EXPECT_EQ(refusal(menu), notThere);
  EXPECT_EQ(refusal(attach(none)), std::nullopt);
  EXPECT_EQ(refusal(attach("s1.e2")), elementsOnly);
  settings.upload = AskOrRefuse::refuse;
  EXPECT_EQ(refusal(attach("s1.e2")), uploadOff);
  EXPECT_EQ(PlimBrowser::refusal(nullptr, AgentDoor::remote, settings), remoteDoor);
}

TEST(Arbiter, GivesEachActionItsVerdict) {
  Policy policy;
  Arbiter arbiter{.policy = policy, .home = "/home/ann"};
  arbiter.settings.shell = {ShellMode::list, ShellMode::off, {"git"}};
  struct Case {
    Actor by;
    Action action;
    const char* verdict;
  };
  const Case cases[] = {
      {Actor::human("phone"), click(point(), 99), "denied"},
      {Actor::human("phone"), {Action::QuitApp{"a"}}, "allow"},
      {local, click(point(NAN)), "denied"},
      {local, click(point()), "allow"},
      {local, key("q", {"cmd"}), "ask"},
      {local, key("a"), "allow"},
      {local, {Action::Menu{{"Mail", "Quit Mail"}}}, "ask"},
      {local, {Action::QuitApp{"a"}}, "ask"},
      {local, type("x {{vault:mail}}"), "ask"},
      {local, giveBack, "allow"},
      {local, shell("git push"), "allow"},
      {local, shell("git push {{vault:token}}"), "ask"},
      {local, shell("rm x"), "denied"},
      {remote, shell("git push {{vault:token}}"), "denied"},
      {remote, click(element("b1.e2")), "browser"},
      {local, {Action::PullFile{"~/.ssh/id_rsa"}}, "denied"},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(word(arbiter.admit(each.action, each.by, none, 1000)), each.verdict)
        << Base::toJSON(each.action).encoded();
  }
}

TEST(Arbiter, HoldsScreenActionsBackWhileThePersonIsActive) {
  Policy policy;
  policy.humanGrace = 2;
  Arbiter arbiter{.policy = policy, .home = "/home/ann"};
  arbiter.humanInput(100);
  auto at = [&](double time, const Action& action, const App& app) { return arbiter.admit(action, local, app, time); };
  EXPECT_EQ(at(101, click(point()), "a"), (Admission{Admission::PausedForHuman{102}}));
  EXPECT_EQ(word(at(102, click(point()), "a")), "allow");
  EXPECT_EQ(word(at(101, click(element("s1.e1")), none)), "allow");
  EXPECT_EQ(word(at(101, key("return"), "a")), "allow");
  EXPECT_EQ(word(at(101, key("return"), none)), "paused");
  EXPECT_EQ(word(at(101, key("x"), "a")), "paused");
  EXPECT_EQ(word(at(101, click(element("b1.e1")), "a")), "allow");
  EXPECT_EQ(word(at(101, giveBack, none)), "allow");
}

TEST(Arbiter, StopsAllAgents) {
  Policy policy;
  Arbiter arbiter{.policy = policy, .home = "/home/ann", .agentsStopped = true};
  EXPECT_EQ(arbiter.admit(giveBack, local, none, 1),
            (Admission{Admission::Denied{"the person stopped agents; nothing runs until they let them go on"}}));
  EXPECT_EQ(word(arbiter.admit(click(point()), local, "plim.browser", 1)), "browser");
  EXPECT_EQ(word(arbiter.admit(giveBack, Actor::human("phone"), none, 1)), "allow");
}

TEST(Arbiter, KeepsAgentsToTheirApplications) {
  Policy policy;
  Arbiter arbiter{.policy = policy, .allowedApps = Arbiter::Apps{"com.mail"}, .home = "/home/ann"};
  auto verdict = [&](const Action& action, const App& app) { return arbiter.admit(action, local, app, 1); };
  EXPECT_EQ(verdict({Action::OpenApp{"com.notes"}}, "com.mail"),
            (Admission{Admission::Denied{"app com.notes is not in the agent's allow list"}}));
  EXPECT_EQ(verdict(type("a"), "plim.browser/3"),
            (Admission{Admission::Denied{"app plim.browser is not in the agent's allow list"}}));
  EXPECT_EQ(word(verdict(click(element("b1.e1")), "com.mail")), "denied");
  EXPECT_EQ(word(verdict(click(point()), "com.mail")), "allow");
  EXPECT_EQ(word(verdict(openURL("com.notes"), none)), "denied");
  // Nobody can tell where these would act.
  const Action inSomeApp[] = {click(point()),
                              click(element("s1.e1")),
                              {Action::Window{7, {WindowCommand::Close{}}}},
                              openURL(none),
                              {Action::Desktop{DesktopAction::showDesktop}}};
  for (const Action& each : inSomeApp) EXPECT_EQ(word(verdict(each, none)), "denied") << Base::textOf(each.name());
  // These act in none.
  arbiter.settings.shell.local = ShellMode::all;
  for (const Action& each : {shell("xdotool key a"), giveBack, Action{Action::SetClipboard{"a"}}}) {
    EXPECT_EQ(word(verdict(each, none)), "allow") << Base::textOf(each.name());
  }
}

}  // namespace
