#include "PlimHost/Windows/KeyboardWatch.h"

#include <signal.h>

#include <list>

#include "Base/Threads/Task.h"
#include "Base/Threads/Within.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/X11/Clients.h"
#include "Fakes/PersonsDevices.h"
#include "Fakes/TestDesktop.h"
#include "System/Processes/CommandTree.h"
#include "System/Processes/Programs.h"

using namespace plim_host;
using PlimCore::HandUse;

namespace {

constexpr const char* editor = "org.xfce.mousepad";

struct KeyboardWatchTest : TestDesktop {
  KeyboardWatchTest() {
    bringToFront(fields);
    EXPECT_TRUE(eventually([&] {
      person(HandUse::writes);
      return keyboard.isPersons(theirs);
    }));
  }

  void person(HandUse what) { keyboard.personDid(what, Base::monotonicClock().now()); }
  uint32_t active() { return windows->active().value_or(Desktop::Window()).number; }
  /// Starts an editor while the person does something again and again. Whether it has the keyboard in the end.
  bool takesIt(HandUse what) {
    const Base::Clock& clock = Base::monotonicClock();
    TestApp& started = editors.emplace_back("mousepad", std::vector<std::string>{"--disable-server"});
    const Base::Task hands("person", [&] {
      while (Base::pause(clock, 0.05)) person(what);
    });
    const uint32_t window = started.window().number;
    EXPECT_TRUE(eventually([&] { return active() == window || keyboard.hasTaken(editor); }));
    if (!Base::within(1, 0.01, [&] { return keyboard.hasTaken(editor); })) return active() == window;
    EXPECT_TRUE(eventually([&] { return active() == theirs; }));
    return false;
  }

  /// An agent's editor comes to the front. The person has rested long enough for an agent, and so that no click of
  /// theirs can have brought it up.
  uint32_t comesWhileTheyRest() {
    Base::pause(Base::monotonicClock(), policy.humanGrace);
    keyboard.agentComes(editor);
    const uint32_t its = editors.emplace_back("mousepad", std::vector<std::string>{"--disable-server"}).window().number;
    EXPECT_TRUE(eventually([&] { return active() == its && devices.areKeysWatched(its); }));
    return its;
  }

  /// What tells the manager that a window is wanted now.
  static std::string startedNow() {
    const auto now = static_cast<uint32_t>(static_cast<uint64_t>(Base::monotonicClock().now() * 1000));
    return "files_TIME" + std::to_string(now);
  }

  /// Their keys wait only until it is known whose the window is.
  bool staysTheirs(uint32_t its) {
    const auto isKept = [&] { return devices.areKeysWatched(its); };
    return eventually([&] { return active() == its && !Base::within(0.5, 0.01, isKept); }) && active() == its &&
           !keyboard.hasTaken(editor);
  }

  static constexpr uint8_t a = 38, s = 39, d = 40;  // the server's keys
  PersonsDevices devices;
  TestApp fields = TestApp::own("QtFields");
  std::list<TestApp> editors;
  const uint32_t theirs = fields.window().number;
  KeyboardWatch keyboard{{policy, *windows, *apps, *input, activity}};
};

}  // namespace

TEST_F(KeyboardWatchTest, AProgramOfAnAgentTakesNoKeyboardFromWhoWrites) {
  EXPECT_FALSE(keyboard.hasTaken(editor));
  keyboard.agentComes(editor);
  EXPECT_FALSE(takesIt(HandUse::writes));
  Base::pause(Base::monotonicClock(), policy.humanGrace);
  EXPECT_FALSE(keyboard.hasTaken(editor)) << "the person has paused";

  EXPECT_TRUE(takesIt(HandUse::picks)) << "they may have opened it";
}

/// As an office program, where a letter opens a table.
TEST_F(KeyboardWatchTest, AnotherApplicationOfTheAgentsProcessTakesNoKeyboardEither) {
  const std::string letter = "org.gnome.Calculator";
  const Desktop::Window first = editors.emplace_back("mousepad").window();
  const auto x = Desktop::X11::Connection::open();
  xcb_change_property(*x, XCB_PROP_MODE_REPLACE, first.number, x->atom("_GTK_APPLICATION_ID"), XCB_ATOM_STRING, 8,
                      letter.size(), letter.data());
  x->synchronise();
  const TestApp asks("mousepad", {"--opening-mode=window"});
  uint32_t table = 0;
  ASSERT_TRUE(eventually([&] {
    for (const Desktop::Window& each : windows->windows(true)) {
      if (each.pid == first.pid && each.number != first.number) table = each.number;
    }
    return table != 0;
  }));
  bringToFront(fields);
  ASSERT_TRUE(eventually([&] {
    person(HandUse::writes);
    return keyboard.isPersons(theirs);
  }));

  keyboard.agentComes(letter);
  windows->raise(table);
  EXPECT_TRUE(eventually([&] { return keyboard.hasTaken(letter) && active() == theirs; }));
}

/// As "make; editor FILE" does, where the editor runs already and a command began long ago. Whatever the person presses
/// meanwhile is not for that, also when they write in the same program.
TEST_F(KeyboardWatchTest, WhatACommandOpensInAProgramThatRunsTakesNoKeyboardEither) {
  const uint32_t letter = editors.emplace_back("mousepad").window().number;
  for (const uint32_t home : {theirs, letter}) {
    for (const HandUse what : {HandUse::writes, HandUse::confirms, HandUse::picks}) {
      Base::pause(Base::monotonicClock(), policy.humanGrace);
      ASSERT_TRUE(eventually([&] { return keyboard.goTo(home) && active() == home; }));
      const Base::Task hands("person", [&] {
        while (Base::pause(Base::monotonicClock(), 0.05)) person(what);
      });
      const KeyboardWatch::Command command = keyboard.commandStarts();
      EXPECT_FALSE(keyboard.hasTaken(editor));
      System::Environment environment = System::ownEnvironment();
      environment["DESKTOP_STARTUP_ID"] = command.startupID;
      const size_t before = windows->windows(true).size();
      System::run("mousepad", {"--opening-mode=window"}, {.environment = environment});
      ASSERT_TRUE(eventually([&] { return windows->windows(true).size() > before; }));
      Base::pause(Base::monotonicClock(), 0.5);  // some managers leave it behind by themselves
      EXPECT_TRUE(eventually([&] { return active() == home; })) << (home == letter) << static_cast<int>(what);
    }
  }
}

/// It comes up right there, a moment later.
TEST_F(KeyboardWatchTest, WhoClicksIntoTheirWindowDoesNotCallWhatACommandBringsUpThere) {
  const uint32_t its = editors.emplace_back("mousepad").window().number;
  const Desktop::Rectangle mine = windows->window(theirs)->frame;
  ASSERT_EQ(windows->move(its, {mine.x, mine.y}), Desktop::Code::ok);
  const auto x = Desktop::X11::Connection::open();
  for (const double later : {0.0, 0.8}) {
    const KeyboardWatch::Command command = keyboard.commandStarts();
    ASSERT_TRUE(eventually([&] { return keyboard.goTo(theirs) && active() == theirs; }));
    clickAt({mine.x + 100, mine.y + 100});
    keyboard.presses({.kind = Desktop::PersonInput::Kind::button});
    person(HandUse::picks);
    Base::pause(Base::monotonicClock(), later);
    const auto moment = static_cast<uint32_t>(std::stoul(command.startupID.substr(command.startupID.find("TIME") + 4)));
    xcb_change_property(*x, XCB_PROP_MODE_REPLACE, its, x->atom("_NET_WM_USER_TIME"), XCB_ATOM_CARDINAL, 32, 1,
                        &moment);
    x->synchronise();
    windows->raise(its);
    EXPECT_TRUE(eventually([&] { return keyboard.hasTaken(editor) && active() == theirs; })) << later;
    Base::pause(Base::monotonicClock(), policy.humanGrace);
  }
}

/// Also before they have done anything there.
TEST_F(KeyboardWatchTest, WhoGoesToWhatACommandOpenedStaysThere) {
  const uint32_t open = editors.emplace_back("mousepad").window().number;
  ASSERT_TRUE(eventually([&] { return keyboard.goTo(theirs) && active() == theirs; }));
  const KeyboardWatch::Command command = keyboard.commandStarts();
  System::Environment environment = System::ownEnvironment();
  environment["DESKTOP_STARTUP_ID"] = command.startupID;
  System::run("mousepad", {"--opening-mode=window"}, {.environment = environment});
  uint32_t its = 0;
  ASSERT_TRUE(eventually([&] {
    for (const Desktop::Window& each : windows->windows(true)) {
      if (each.pid == editors.back().pid() && each.number != open) its = each.number;
    }
    return its != 0;
  }));
  person(HandUse::writes);
  ASSERT_TRUE(eventually([&] { return active() == theirs; }));
  Base::pause(Base::monotonicClock(), 1.5);
  keyboard.presses({.kind = Desktop::PersonInput::Kind::holds});  // Alt+Tab
  person(HandUse::picks);
  windows->raise(its);
  EXPECT_FALSE(Base::within(1, 0.01, [&] { return active() != its; }));
  person(HandUse::writes);
  EXPECT_TRUE(keyboard.isPersons(its));
}

/// As a new sheet does that an office program makes behind: some managers put it above, without the keyboard.
TEST_F(KeyboardWatchTest, WhatComesUpBehindDoesNotCoverTheWindowInWhichThePersonWrites) {
  const uint32_t sheet = editors.emplace_back("xterm").window().number;
  const auto x = Desktop::X11::Connection::open();
  xcb_unmap_window(*x, sheet);
  constexpr uint32_t hints[9] = {1, 0};  // it takes no keys
  xcb_change_property(*x, XCB_PROP_MODE_REPLACE, sheet, XCB_ATOM_WM_HINTS, XCB_ATOM_WM_HINTS, 32, 9, hints);
  x->synchronise();
  const auto isInFront = [&](uint32_t window) { return windows->windows(true).front().number == window; };
  ASSERT_TRUE(eventually(
      [&] { return !windows->window(sheet) && keyboard.goTo(theirs) && active() == theirs && isInFront(theirs); }));
  keyboard.agentComes(apps->ofPid(editors.back().pid()).value().id);
  keyboard.keepUncovered();
  xcb_map_window(*x, sheet);
  x->synchronise();
  EXPECT_TRUE(eventually([&] { return windows->window(sheet).value_or(Desktop::Window()).onScreen; }));
  EXPECT_TRUE(eventually([&] { return isInFront(theirs); }));
  EXPECT_EQ(active(), theirs);
}

TEST_F(KeyboardWatchTest, LeavesThePersonsOwnProgramsAlone) { EXPECT_TRUE(takesIt(HandUse::writes)); }

/// As over a remote desktop, from where the first key is known only once it has gone its way.
TEST_F(KeyboardWatchTest, WhoWritesOnHasItBack) {
  for (const HandUse first : {HandUse::writes, HandUse::confirms}) {
    comesWhileTheyRest();
    Base::pause(Base::monotonicClock(), 1.2);
    person(first);
    EXPECT_TRUE(eventually([&] { return active() == theirs; }));
    EXPECT_TRUE(keyboard.isPersons(theirs));
  }
}

/// As from a phone, whose keys this program sends.
TEST_F(KeyboardWatchTest, WhoWorksFromElsewhereHasTheKeyboardBackBeforeTheirKeys) {
  const uint32_t its = comesWhileTheyRest();
  keyboard.comeHome();
  EXPECT_EQ(active(), theirs);
  EXPECT_TRUE(keyboard.isPersons(theirs));

  ASSERT_TRUE(keyboard.goTo(its));
  EXPECT_EQ(active(), its);
  EXPECT_TRUE(eventually([&] { return !devices.areKeysWatched(its); }));
  person(HandUse::writes);
  keyboard.comeHome();
  Base::pause(Base::monotonicClock(), 0.3);
  EXPECT_EQ(active(), its);
}

TEST_F(KeyboardWatchTest, WhatThePersonWritesAfterARestIsInTheirWindow) {
  const std::string name = id(fields, "AXTextField", "Name");
  comesWhileTheyRest();
  const std::string text = id(editors.back(), "AXTextArea");
  devices.type({a, s, d});
  EXPECT_TRUE(eventually([&] { return value(name).find("asd") != std::string::npos; })) << value(name);
  EXPECT_EQ(active(), theirs);
  EXPECT_EQ(value(text), "");
}

/// A busy machine tells late that an agent's window has come up, and they may write by then.
TEST_F(KeyboardWatchTest, TheirKeysStayOutOfAnAgentsWindowFromBeforeItComesUp) {
  const std::string name = id(fields, "AXTextField", "Name");
  const uint32_t its = comesWhileTheyRest();
  const std::string text = id(editors.back(), "AXTextArea");
  devices.type({a});
  ASSERT_TRUE(eventually([&] { return active() == theirs; }));

  const Base::Task agent("agent", [&] { windows->raise(its); });
  devices.type({s, d});
  EXPECT_TRUE(eventually([&] { return value(name).find("asd") != std::string::npos; })) << value(name);
  person(HandUse::writes);
  EXPECT_TRUE(eventually([&] { return active() == theirs; }));
  EXPECT_EQ(value(text), "");
}

/// However long it takes the program that holds it up.
TEST_F(KeyboardWatchTest, TheirFirstKeyComesHomeToAnotherDesktop) {
  const std::string name = id(fields, "AXTextField", "Name");
  const uint32_t its = comesWhileTheyRest();
  Desktop::X11::askManager(*Desktop::X11::shared(), theirs, "_NET_WM_DESKTOP", {1, 2});
  ASSERT_TRUE(eventually([&] { return !windows->window(theirs)->onScreen; }));
  const pid_t keeper = PersonsDevices::keeper();
  ASSERT_GT(keeper, 0);
  kill(keeper, SIGSTOP);
  devices.type({a});
  person(HandUse::writes);
  Base::pause(Base::monotonicClock(), 0.3);
  kill(keeper, SIGCONT);
  EXPECT_TRUE(eventually([&] { return value(name).find('a') != std::string::npos; })) << value(name);
  EXPECT_TRUE(eventually([&] { return windows->raise(its) == Desktop::Code::ok && windows->space() == 0; }));
}

/// As under GNOME and MATE, where the topmost window is next, and that is often plim's panel.
TEST_F(KeyboardWatchTest, WhenAnAgentsWindowClosesThePersonsHasTheKeyboardWhicheverIsNext) {
  PlainWindow next({600, 100, 300, 200}, "next");
  xcb_unmap_window(next.x(), next.number());
  next.x().synchronise();
  ASSERT_TRUE(eventually([&] { return !windows->window(next.number()); }));
  bringToFront(fields);
  ASSERT_TRUE(eventually([&] {
    person(HandUse::writes);
    return keyboard.isPersons(theirs);
  }));
  const uint32_t its = comesWhileTheyRest();
  next.setNumbers("_NET_WM_USER_TIME", XCB_ATOM_CARDINAL, {0});  // the manager has it wait behind the active one
  next.show();
  ASSERT_EQ(active(), its);

  editors.pop_back();
  ASSERT_TRUE(eventually([&] { return !windows->window(its); }));
  EXPECT_TRUE(eventually([&] { return active() == theirs; }));
  EXPECT_TRUE(keyboard.isPersons(theirs));
}

/// As a search that is closed: the agent's window had the keyboard for a moment, and is the manager's next.
TEST_F(KeyboardWatchTest, WhenThePersonsDialogClosesTheyAreInTheWindowBeforeIt) {
  {
    const PlainWindow dialog({100, 100, 300, 200}, "search");
    ASSERT_TRUE(eventually([&] { return active() == dialog.number(); }));
    ASSERT_TRUE(eventually([&] {
      person(HandUse::writes);
      return keyboard.isPersons(dialog.number());
    }));
    keyboard.agentComes(editor);
    editors.emplace_back("mousepad", std::vector<std::string>{"--disable-server"});
    ASSERT_TRUE(eventually([&] {
      person(HandUse::writes);
      return keyboard.hasTaken(editor) && active() == dialog.number();
    }));
    Base::pause(Base::monotonicClock(), 0.3);  // or that may have opened the editor
    person(HandUse::picks);                    // its "Close"
  }
  EXPECT_TRUE(eventually([&] { return active() == theirs; }));
  person(HandUse::writes);
  EXPECT_TRUE(keyboard.isPersons(theirs));
}

/// As one that shows how far something is.
TEST_F(KeyboardWatchTest, WhenTheirDialogClosesBehindAnAgentsWindowTheyAreInTheWindowBeforeIt) {
  uint32_t closed = 0;
  {
    const PlainWindow dialog({100, 100, 300, 200}, "progress");
    closed = dialog.number();
    ASSERT_TRUE(eventually([&] {
      person(HandUse::writes);
      return active() == closed && keyboard.isPersons(closed);
    }));
    comesWhileTheyRest();
  }
  ASSERT_TRUE(eventually([&] { return !windows->window(closed); }));
  person(HandUse::writes);
  EXPECT_TRUE(eventually([&] { return active() == theirs; }));
  EXPECT_TRUE(keyboard.isPersons(theirs));
}

/// Who copies something, or starts a command in a terminal, has not asked for what an agent's command starts then.
TEST_F(KeyboardWatchTest, WhatAnAgentsCommandJustStartedIsNotWhatThePersonPressedFor) {
  const uint32_t terminal = editors.emplace_back("xterm").window().number;
  for (const HandUse what : {HandUse::picks, HandUse::confirms}) {
    Base::pause(Base::monotonicClock(), policy.humanGrace);
    windows->raise(terminal);
    ASSERT_TRUE(eventually([&] {
      person(HandUse::writes);
      return keyboard.isPersons(terminal);
    }));
    const Base::Task hands("person", [&] {
      while (Base::pause(Base::monotonicClock(), 0.05)) person(what);
    });
    keyboard.commandStarts();
    EXPECT_FALSE(keyboard.hasTaken(editor));
    const System::CommandTree command({.program = "mousepad", .arguments = {"--disable-server"}}, 1);
    EXPECT_TRUE(eventually([&] { return keyboard.hasTaken(editor) && active() == terminal; }));
    command.endAll();
    EXPECT_TRUE(command.gone(System::Limit::in(20)));
  }
}

/// The step began before the click.
TEST_F(KeyboardWatchTest, WhoClicksIntoTheirWindowKeepsItFromAnAgentsStep) {
  keyboard.agentComes(editor);  // windows are followed from here on
  const uint32_t its = editors.emplace_back("mousepad", std::vector<std::string>{"--disable-server"}).window().number;
  bringToFront(fields);
  ASSERT_TRUE(eventually([&] {
    person(HandUse::writes);
    return keyboard.isPersons(theirs);
  }));
  const Desktop::Rectangle mine = windows->window(theirs)->frame, other = windows->window(its)->frame;
  const double left = mine.x + 8, right = mine.x + mine.width - 8, top = mine.y + 8, low = mine.y + mine.height - 8;
  std::optional<Desktop::Point> free;
  for (const Desktop::Point& each : {Desktop::Point{left, low}, {right, low}, {left, top}, {right, top}}) {
    if (!other.contains(each)) free = each;
  }
  ASSERT_TRUE(free);
  input->move(*free);
  EXPECT_TRUE(eventually([&] {
    // On a busy machine the window may come only once the step counts as over.
    if (!keyboard.goTo(theirs)) return false;
    keyboard.agentComes(editor);
    keyboard.presses({.kind = Desktop::PersonInput::Kind::button});
    person(HandUse::picks);
    windows->raise(its);
    return Base::within(1, 0.01, [&] { return keyboard.hasTaken(editor) && active() == theirs; });
  }));
}

/// Each dialog would cost the agent its place otherwise, and the person would see windows come and go.
TEST_F(KeyboardWatchTest, WhenAnAgentsDialogClosesItGoesOnInTheWindowBehind) {
  const std::string name = id(fields, "AXTextField", "Name");
  const uint32_t its = comesWhileTheyRest();
  constexpr uint16_t save = 1, escape = 53;
  const auto press = [&](uint16_t key, uint64_t modifiers) {
    for (const bool down : {true, false}) input->key(key, down, modifiers);
  };
  press(save, Desktop::Modifier::command);
  uint32_t dialog = 0;
  ASSERT_TRUE(eventually([&] { return (dialog = active()) != its && devices.areKeysWatched(dialog); }));
  keyboard.agentComes(editor);
  press(escape, 0);
  ASSERT_TRUE(eventually([&] { return !windows->window(dialog); }));
  EXPECT_FALSE(Base::within(0.5, 0.01, [&] { return active() == theirs; }));
  EXPECT_TRUE(eventually([&] { return active() == its && devices.areKeysWatched(its); }));

  devices.type({a});
  EXPECT_TRUE(eventually([&] { return value(name).find('a') != std::string::npos; })) << value(name);
  EXPECT_EQ(active(), theirs);
}

TEST_F(KeyboardWatchTest, WhoClicksIntoTheNewWindowStaysThere) {
  const uint32_t its = comesWhileTheyRest();
  clickAt(windows->window(its)->frame.center());
  person(HandUse::picks);
  EXPECT_TRUE(eventually([&] { return keyboard.isPersons(its); }));
  EXPECT_TRUE(eventually([&] { return !devices.areKeysWatched(its); }));
  person(HandUse::writes);
  Base::pause(Base::monotonicClock(), 0.3);
  EXPECT_EQ(active(), its);
}

/// As something of their own menu, an on-screen keyboard, or "Stop".
TEST_F(KeyboardWatchTest, WhoClicksOnWhatLiesOverTheNewWindowHasNotGoneThere) {
  const std::string name = id(fields, "AXTextField", "Name");
  const uint32_t its = comesWhileTheyRest();
  const Desktop::Point middle = windows->window(its)->frame.center();
  {
    PlainWindow menu({middle.x - 50, middle.y - 50, 100, 100}, "", true);
    const uint32_t clicks = XCB_EVENT_MASK_BUTTON_PRESS;
    xcb_change_window_attributes(menu.x(), menu.number(), XCB_CW_EVENT_MASK, &clicks);
    menu.x().synchronise();
    clickAt(middle);
    keyboard.presses({.kind = Desktop::PersonInput::Kind::button});
  }
  person(HandUse::picks);
  Base::pause(Base::monotonicClock(), 0.3);
  EXPECT_FALSE(keyboard.isPersons(its));
  devices.type({a, s, d});
  EXPECT_TRUE(eventually([&] { return value(name).find("asd") != std::string::npos; })) << value(name);
}

/// Agents run a command every few seconds.
TEST_F(KeyboardWatchTest, WhatThePersonOpensIsTheirsWhateverCommandsRun) {
  keyboard.commandStarts();
  person(HandUse::confirms);
  const uint32_t its = editors.emplace_back("mousepad", std::vector<std::string>{"--disable-server"}).window().number;
  EXPECT_TRUE(staysTheirs(its));
}

/// As "make && editor" does. An agent's window over it changes nothing.
TEST_F(KeyboardWatchTest, WhatTheirTerminalOpensLateIsTheirsToo) {
  const std::string go = (Base::homeFolder() / "go").string();
  const std::string line = "until [ -e " + go + " ]; do sleep 0.1; done; mousepad --disable-server";
  const uint32_t terminal =
      editors.emplace_back("xterm", std::vector<std::string>{"-e", "sh", "-c", line}).window().number;
  windows->raise(terminal);
  ASSERT_TRUE(eventually([&] {
    person(HandUse::confirms);
    return keyboard.isPersons(terminal);
  }));
  Base::pause(Base::monotonicClock(), policy.humanGrace);
  const Base::Task commands("agent", [&] {
    while (Base::pause(Base::monotonicClock(), 0.05)) keyboard.commandStarts();
  });
  Base::writeFile(go, "");
  ASSERT_TRUE(eventually([&] { return active() && active() != terminal; }));
  const uint32_t its = active();
  EXPECT_TRUE(staysTheirs(its));
  EXPECT_TRUE(keyboard.isPersons(its));
}

/// Also in a program in which an agent works.
TEST_F(KeyboardWatchTest, WhatThePersonOpensIsTheirsWhoeverWorksThere) {
  keyboard.agentComes(editor);
  person(HandUse::confirms);
  const System::Environment start = {{"DESKTOP_STARTUP_ID", startedNow()}};
  const uint32_t its =
      editors.emplace_back("mousepad", std::vector<std::string>{"--disable-server"}, start).window().number;
  EXPECT_TRUE(staysTheirs(its));
}

/// What a command started runs on for the person too.
TEST_F(KeyboardWatchTest, WhatThePersonOpensIsTheirsWhoeverStartedTheProgram) {
  const System::CommandTree command({.program = "mousepad"}, 1);
  const auto editorsWindows = [&] {
    std::vector<uint32_t> all;
    for (const Desktop::Window& each : windows->windows(true)) {
      if (System::isInAgentShell(each.pid)) all.push_back(each.number);
    }
    return all;
  };
  ASSERT_TRUE(eventually([&] { return editorsWindows().size() == 1; }));
  const uint32_t first = editorsWindows()[0];
  ASSERT_TRUE(eventually([&] { return keyboard.goTo(theirs) && active() == theirs; }));
  const KeyboardWatch::Command another = keyboard.commandStarts();  // another one runs meanwhile
  Base::pause(Base::monotonicClock(), 0.01);                        // each has a moment of its own
  System::Environment environment = System::ownEnvironment();
  environment["DESKTOP_STARTUP_ID"] = startedNow();
  person(HandUse::confirms);
  System::run("mousepad", {"--opening-mode=window"}, {.environment = environment});
  ASSERT_TRUE(eventually([&] { return editorsWindows().size() == 2; }));
  const std::vector<uint32_t> both = editorsWindows();
  const uint32_t its = both[0] == first ? both[1] : both[0];
  EXPECT_TRUE(eventually([&] { return active() == its && keyboard.isPersons(its); }));
  EXPECT_FALSE(Base::within(0.5, 0.01, [&] { return active() != its; }));
  command.endAll();
}

/// The password belongs to the locker, whatever lies behind it.
TEST_F(KeyboardWatchTest, LeavesAllAsItIsWhileTheScreenIsLocked) {
  const uint32_t its = comesWhileTheyRest();
  {
    const TestApp locker("i3lock", {"--nofork"});
    ASSERT_TRUE(eventually([&] { return windows->isKeyboardApart(); }));
    devices.type({a, s});
    person(HandUse::writes);
    EXPECT_FALSE(Base::within(1, 0.01, [&] { return active() != its; }));
  }
  ASSERT_TRUE(eventually([&] { return !windows->isKeyboardApart(); }));
  person(HandUse::writes);
  EXPECT_TRUE(eventually([&] { return active() == theirs; }));
}

/// A program asks for a password while an agent runs commands that have nothing to do with it.
TEST_F(KeyboardWatchTest, AnAnswerToAQuestionDoesNotGoIntoTheLetter) {
  Base::pause(Base::monotonicClock(), policy.humanGrace);
  TestApp& asks = editors.emplace_back("zenity", std::vector<std::string>{"--password"});
  const Base::Task commands("agent", [&] {
    while (Base::pause(Base::monotonicClock(), 0.05)) keyboard.commandStarts();
  });
  const uint32_t its = asks.window().number;
  EXPECT_TRUE(eventually([&] { return active() == its; }));
  EXPECT_FALSE(Base::within(0.5, 0.01, [&] { return devices.areKeysWatched(its); }));
}
