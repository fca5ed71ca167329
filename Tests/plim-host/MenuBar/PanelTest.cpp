#include <gmock/gmock.h>

#include <future>

#include "Base/Files/PersonFolders.h"
#include "Fakes/FreePort.h"
#include "Fakes/HostProgram.h"
#include "Fakes/TestDesktop.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Person/PinComment.h"
#include "PlimHost/Settings/StopFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimVault/Keychain/KeychainStore.h"
#include "System/HTTPS/Client.h"
#include "plim-host/MenuBar/WindowWalk.h"

using testing::HasSubstr;

namespace {

/// A person at a desktop without a tray.
struct PanelTest : TestDesktop {
  std::optional<Desktop::Window> shown(std::string_view title) {
    for (const Desktop::Window& each : windows->windows(true)) {
      if (each.pid == host.pid() && each.title == title) return each;
    }
    return std::nullopt;
  }
  /// Presses a button of the host's window as soon as it shows.
  void press(std::string_view title, std::string_view button) {
    EXPECT_TRUE(eventually([&] {
      const std::optional<Desktop::Window> window = shown(title);
      if (!window) return false;
      const PlimCore::AXSnapshot snapshot = readIfPossible({.window = window->number});
      const PlimCore::AXNode* node = find(snapshot.root, "AXButton", button);
      if (!node || !node->frame) return false;
      clickAt({node->frame->x + node->frame->width / 2, node->frame->y + node->frame->height / 2});
      return true;
    })) << button;
  }

  bool says(std::string_view text) {
    const std::optional<Desktop::Window> panel = shown("plim");
    return panel && find(readIfPossible({.window = panel->number}).root, "AXStaticText", text);
  }
  /// Presses a button of the panel until that has done what it is for: one that has just moved takes no press.
  void pressUntil(std::string_view row, const std::function<bool()>& isDone) {
    EXPECT_TRUE(eventually([&] {
      press("plim", row);
      return eventually(isDone, std::chrono::seconds(5));
    })) << row;
  }
  void stop() {
    pressUntil("Stop", [] { return plim_host::StopFile::load(); });
  }
  /// The button takes no press in the first second.
  void allowAgain() {
    pressUntil("Allow again", [] { return !plim_host::StopFile::load(); });
  }
  std::string call(const std::string& tool, const Base::JSON& arguments) const {
    const Base::JSON call = {{"jsonrpc", "2.0"},
                             {"id", 1},
                             {"method", "tools/call"},
                             {"params", Base::JSON{{"name", tool}, {"arguments", arguments}}}};
    const std::string token = Base::readFile(PlimCore::PlimFolder::path() / "mcp-token").value();
    return System::HTTPS::Client()
        .send({.method = "POST",
               .url = "http://127.0.0.1:" + port + "/mcp",
               .headers = {{"Authorization", "Bearer " + token}},
               .body = call.encoded()})
        .body;
  }
  /// What the agent gets for a command that needs the person's yes. It waits for them.
  std::future<std::string> command(const std::string& command) {
    plim_host::ShellFile::change([](PlimCore::ShellSettings& all) { all.local = PlimCore::ShellMode::ask; });
    EXPECT_TRUE(eventually([&] { return shown("plim").has_value(); }));
    return std::async(std::launch::async, [this, command] { return call("shell", {{"command", command}}); });
  }
  /// The button with that answer in the same card as the text; missing when the panel shows no such question.
  std::optional<Desktop::Point> answerTo(std::string_view question, std::string_view button) {
    const std::optional<Desktop::Window> panel = shown("plim");
    if (!panel) return std::nullopt;
    const PlimCore::AXSnapshot snapshot = readIfPossible({.window = panel->number});
    std::optional<Desktop::Point> found;
    bool isIt = false;
    const std::function<void(const PlimCore::AXNode&)> look = [&](const PlimCore::AXNode& node) {
      if (node.label == question) isIt = true;
      if (isIt && !found && node.role == "AXButton" && node.label == button && node.frame) {
        found = {node.frame->x + node.frame->width / 2, node.frame->y + node.frame->height / 2};
      }
      for (const PlimCore::AXNode& child : node.children) look(child);
    };
    look(snapshot.root);
    return found;
  }
  /// Waits for it.
  std::optional<Desktop::Point> placeOf(std::string_view question, std::string_view button) {
    std::optional<Desktop::Point> place;
    EXPECT_TRUE(eventually([&] { return (place = answerTo(question, button)).has_value(); })) << host.log();
    return place;
  }
  /// Waits until it lies still, too: a window manager may be placing the panel.
  std::optional<Desktop::Point> restingPlaceOf(std::string_view question, std::string_view button) {
    std::optional<Desktop::Point> place;
    EXPECT_TRUE(eventually([&] {
      const std::optional<Desktop::Point> before = std::exchange(place, placeOf(question, button));
      Base::pause(Base::monotonicClock(), 0.6);
      return place && place == before;
    }));
    return place;
  }

  /// What tests before it kept would stand in its windows.
  struct Fresh {
    Fresh() {
      namespace Folders = Base::PersonFolders;
      for (const Base::Path& each : {Folders::config(), Folders::data(), Folders::state()}) {
        EXPECT_TRUE(eventually([&] {  // a browser that is about to end still writes there
          std::error_code failure;
          std::filesystem::remove_all(each / "plim", failure);
          return !failure;
        }));
      }
    }
  } fresh;
  const std::string port = freePort();
  HostProgram host{true, {"--mcp-port", port}};
};

/// With a double click, or when another question goes away as they press.
TEST_F(PanelTest, AnswersTheQuestionThatThePersonChose) {
  std::future<std::string> first = command("echo first ran");
  const std::optional<Desktop::Point> allow = restingPlaceOf("echo first ran", "Allow");
  ASSERT_TRUE(allow);
  std::future<std::string> second = command("echo second ran");
  ASSERT_TRUE(placeOf("echo second ran", "Allow"));
  EXPECT_EQ(placeOf("echo first ran", "Allow"), allow) << "it stays where it is";
  ASSERT_TRUE(eventually([&] {
    // One that has just come takes no press; and at once the second question moves there.
    for (int times = 0; times < 2; times++) clickAt(*allow);
    return first.wait_for(std::chrono::seconds(3)) == std::future_status::ready;
  }));
  EXPECT_THAT(first.get(), HasSubstr("first ran\\n"));
  ASSERT_TRUE(eventually([&] {
    const std::optional<Desktop::Point> decline = answerTo("echo second ran", "Decline");
    if (decline) clickAt(*decline);
    return second.wait_for(std::chrono::milliseconds(100)) == std::future_status::ready;
  }));
  EXPECT_THAT(second.get(), HasSubstr("not_approved"));
}

// One that moved takes no press for a moment, so agents that look again and again could keep it from being answered.
TEST_F(PanelTest, KeepsAQuestionInItsPlaceWhileAgentsLook) {
  std::future<std::string> asked = command("echo ran");
  ASSERT_TRUE(eventually([&] { return says("Waiting for your answer"); })) << host.log();
  const std::optional<Desktop::Point> allow = restingPlaceOf("echo ran", "Allow");
  ASSERT_TRUE(allow);
  call("observe", Base::JSON::Object());
  ASSERT_TRUE(eventually([&] { return says("An agent is looking"); }));
  EXPECT_EQ(placeOf("echo ran", "Allow"), allow);
  ASSERT_TRUE(eventually([&] {
    clickAt(*allow);
    return asked.wait_for(std::chrono::milliseconds(100)) == std::future_status::ready;
  }));
}

// Where one row was, the next would be: "Quit plim" below "Settings…".
TEST_F(PanelTest, KeepsItsRowsInTheirPlaceWhileAgentsWork) {
  ASSERT_TRUE(eventually([&] { return says("No agent at work"); }));
  const std::optional<Desktop::Point> quit = restingPlaceOf("No agent at work", "Quit plim");
  call("observe", Base::JSON::Object());
  EXPECT_EQ(placeOf("An agent is looking", "Quit plim"), quit);
}

/// What stands at its end could be anything.
TEST_F(PanelTest, AllowsALongCommandOnceItsEndWasSeen) {
  std::string words;
  for (int i = 0; i < 300; i++) words += " word" + std::to_string(i);
  std::future<std::string> asked = command(": " + words + "; echo ran to its end");
  const std::string question = "The agent wants to run this command.";
  const std::optional<Desktop::Point> allow = restingPlaceOf(question, "Allow");
  ASSERT_TRUE(allow);
  for (int i = 0; i < 3; i++) {
    clickAt(*allow);
    EXPECT_EQ(asked.wait_for(std::chrono::milliseconds(500)), std::future_status::timeout);
  }
  keys({"Tab", "Tab", "End"});
  ASSERT_TRUE(eventually([&] {
    if (const auto now = answerTo(question, "Allow")) clickAt(*now);
    return asked.wait_for(std::chrono::milliseconds(500)) == std::future_status::ready;
  })) << host.log();
  EXPECT_THAT(asked.get(), HasSubstr("ran to its end"));
}

/// All that the panel, the settings and the vault offer, told apart by ear and seen with weak eyes.
TEST_F(PanelTest, IsWorkedByKeysWithTheScreenOff) {
  PlimVault::KeychainStore vault(std::make_shared<System::Keychain>(System::Keychain::standardFile()));
  for (const char* name : {"tide-harbour", "wifi"}) {
    vault.keep("Tide-q7w2x9k4-" + std::string(name), PlimCore::KeptSecret::value(name).item);
  }
  std::future<std::string> first = command("echo first ran"), second = command("echo second ran");
  ASSERT_TRUE(placeOf("echo first ran", "Allow") && placeOf("echo second ran", "Allow"));
  WindowWalk walk(*this, host.pid());
  const auto inFront = [&](const std::string& title) {
    EXPECT_TRUE(eventually([&] {
      windows->raise(shown(title)->number);
      return activeTitle() == title && walk.here();
    })) << title;
  };
  inFront("plim");
  walk.hear("panel");
  keys({"ctrl+comma"});
  ASSERT_TRUE(eventually([&] { return activeTitle() == "plim Settings" && walk.here(); }));
  std::set<std::string> pages;
  while (pages.insert(walk.here()->label()).second) {
    walk.hear(walk.here()->label());
    if (!walk.go("Down")) break;
  }
  EXPECT_GT(pages.size(), 8u);
  const auto comesUp = [&](const std::string& title, WindowWalk& its) {
    EXPECT_TRUE(eventually([&] { return activeTitle() == title && its.here(); })) << title;
  };
  EXPECT_TRUE(walk.goTo("Vault", "Up") && walk.goTo("Stored values: Enter a value", "Tab"));
  keys({"Return"});
  comesUp("plim vault", walk);
  walk.hear("form for a value");
  keys({"Escape"});
  comesUp("plim Settings", walk);
  keys({"Escape"});
  EXPECT_TRUE(eventually([&] { return !shown("plim Settings"); }));
  host.run({"open"});
  comesUp("plim Settings", walk);
  walk.hear("set-up");
  keys({"Escape"});
  inFront("plim");
  EXPECT_TRUE(walk.goTo("Connect a phone…", "Tab"));
  keys({"Return"});
  ASSERT_TRUE(eventually([&] { return activeTitle() == "Add a plim Device"; }));
  WindowWalk pairing(*this, windows->active()->pid);
  comesUp("Add a plim Device", pairing);
  EXPECT_THAT(pairing.hear("phone"), testing::ElementsAre(HasSubstr("A code for your phone's camera")));
  keys({"Escape"});
  inFront("plim");
  pressUntil("plim vault…", [&] { return shown("plim vault").has_value(); });
  inFront("plim vault");
  EXPECT_TRUE(walk.goTo("tide-harbour\nValue", "Down"));  // others may stand above it
  const std::vector<std::string> heard = walk.hear("vault");
  EXPECT_THAT(heard, testing::Contains(testing::StartsWith("tide-harbour: Not a secr")));
  EXPECT_THAT(heard, testing::Contains(testing::StartsWith("tide-harbour: Kind: Value")));
  EXPECT_TRUE(walk.goTo("tide-harbour: Delete…", "Tab"));
  keys({"Return"});
  EXPECT_TRUE(eventually([&] { return walk.here() && walk.here()->label() == "Cancel"; }));
  EXPECT_TRUE(walk.goTo("Delete", "Tab"));
  keys({"Return"});
  EXPECT_TRUE(eventually([&] { return walk.here() && walk.here()->role == "AXCell"; })) << "the next item";
  keys({"Escape"});
  stop();
  first.get();
  second.get();
  allowAgain();
  for (const char* name : {"tide-harbour", "wifi"}) vault.remove(name);
}

/// The person would hear them while they work elsewhere.
TEST_F(PanelTest, KeepsPagesOfAgentsFromThoseThatReadTheScreen) {
  const WebServer site([](const auto&) { return WebServer::Answer{200, "<title>Shop</title>"}; });
  ASSERT_TRUE(eventually([&] { return says("No agent at work"); }));
  ASSERT_THAT(call("open_url", {{"url", site.address()}, {"bundle_id", "plim.browser"}}), HasSubstr("Shop"));
  const std::string browser = System::run("pgrep", {"-P", std::to_string(host.pid()), "chrom"}).output;
  ASSERT_NE(browser, "");
  EXPECT_FALSE(accessibility->application(std::stoi(browser)));
}

/// Each letter would be spoken as they type it, and be told to every program that reads the screen.
TEST_F(PanelTest, TellsNobodyThePasswordThatAnAgentAskedFor) {
  const WebServer site([](const auto&) {
    return WebServer::Answer{200, "<!doctype html><input type=password autofocus>"};
  });
  ASSERT_TRUE(eventually([&] { return says("No agent at work"); }));
  const std::string opened = call("open_url", {{"url", site.address()}, {"bundle_id", "plim.browser"}});
  ASSERT_THAT(opened, HasSubstr("plim.browser/"));
  const size_t at = opened.find("plim.browser/");
  const Base::JSON wish = {{"app", opened.substr(at, opened.find_first_of("\\\"", at) - at)},
                           {"kind", "input"},
                           {"what", "password"},
                           {"account", "me"},
                           {"label", "p"}};
  auto asked = std::async(std::launch::async, [&] { return call("hand_over", wish); });
  ASSERT_TRUE(eventually([&] { return says("Waiting for your answer"); })) << asked.get();
  WindowWalk walk(*this, host.pid());
  ASSERT_TRUE(eventually([&] {
    windows->raise(shown("plim")->number);
    return activeTitle() == "plim" && walk.here();
  }));
  ASSERT_TRUE(walk.goTo("Paste or type", "Tab"));
  EXPECT_FALSE(walk.here()->value);
  keys({"a", "b"});
  ASSERT_TRUE(eventually([&] {
    keys({"Return"});  // as in any field
    return asked.wait_for(std::chrono::milliseconds(200)) == std::future_status::ready;
  }));
  EXPECT_THAT(asked.get(), HasSubstr("entered"));
}

// The window for it would take a password for nothing.
TEST_F(PanelTest, AsksForThePasswordAsLongAsTheQuestionIsOpen) {
  PlimVault::KeychainStore(std::make_shared<System::Keychain>(System::Keychain::standardFile()))
      .keep("Tide-q7w2x9k4-pier", PlimCore::KeptSecret::value("wifi").item);
  ASSERT_TRUE(eventually([&] { return shown("plim").has_value(); }));
  auto asked = std::async(std::launch::async, [this] { return call("set_clipboard", {{"text", "{{vault:wifi}}"}}); });
  const auto button = [&](const char* name) { return answerTo("Waiting for your answer", name); };
  const std::string prompt = "plim asks for your password";
  ASSERT_TRUE(eventually([&] {
    if (const auto allow = button("Allow")) clickAt(*allow);
    return shown(prompt).has_value();
  })) << host.log();
  WindowWalk walk(*this, shown(prompt)->pid);
  windows->raise(shown(prompt)->number);  // the last click may have brought the panel back in front
  EXPECT_TRUE(eventually([&] { return activeTitle() == prompt && walk.here(); }));
  EXPECT_GT(walk.hear("password").size(), 1u);
  EXPECT_TRUE(eventually([&] {
    if (const auto decline = button("Decline")) clickAt(*decline);
    return !shown(prompt);
  }));
  EXPECT_THAT(asked.get(), HasSubstr("not_approved"));
}

TEST_F(PanelTest, SaysThatAnAgentWorksForAsLongAsItsCommandRuns) {
  std::future<std::string> asked = command("sleep 6; echo ran");
  std::optional<Desktop::Point> allow;
  ASSERT_TRUE(eventually([&] { return (allow = answerTo("sleep 6; echo ran", "Allow")).has_value(); })) << host.log();
  ASSERT_TRUE(eventually([&] {
    clickAt(*allow);
    return says("An agent is working");
  }));
  while (asked.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready) {
    ASSERT_FALSE(says("No agent at work"));
  }
  EXPECT_THAT(asked.get(), HasSubstr("ran\\n"));
  EXPECT_TRUE(eventually([&] { return says("No agent at work"); }));
}

TEST_F(PanelTest, StaysMinimisedWhileAgentsWork) {
  ASSERT_TRUE(eventually([&] { return says("No agent at work"); }));
  const uint32_t panel = shown("plim")->number;
  ASSERT_EQ(windows->minimise(panel, true), Desktop::Code::ok);
  ASSERT_TRUE(eventually([&] { return !shown("plim"); }));
  call("observe", Base::JSON::Object());
  ASSERT_TRUE(eventually([&] { return shown("plim agent pill").has_value(); }));
  EXPECT_FALSE(shown("plim"));
  windows->minimise(panel, false);
  EXPECT_TRUE(eventually([&] { return says("An agent is looking") || says("No agent at work"); }));
}

// It may come to the front while the person writes.
TEST_F(PanelTest, TakesNoSpaceThatWasMeantForAText) {
  ASSERT_TRUE(eventually([&] { return says("No agent at work"); }));
  windows->raise(shown("plim")->number);
  ASSERT_TRUE(eventually([&] { return activeTitle() == "plim"; }));
  keys({"space"});
  Base::pause(Base::monotonicClock(), 0.5);
  EXPECT_THAT(host.log(), testing::Not(HasSubstr("agents stopped")));
}

TEST_F(PanelTest, StopsAgentsAndComesBackWithASecondStart) {
  stop();
  host.logged("agents stopped by plim's panel");
  EXPECT_TRUE(eventually([&] { return shown("plim agent pill").has_value(); }));
  allowAgain();
  host.logged("agents go on by plim's panel");

  windows->close(shown("plim")->number);
  EXPECT_TRUE(eventually([&] { return !shown("plim"); }));
  const System::Finished again = host.startAgain();
  EXPECT_TRUE(again.exit.good()) << again.errors;
  pressUntil("Quit plim", [&] { return host.log().find("stopping\n") != std::string::npos; });
}

TEST_F(PanelTest, ComesBackWhereThereIsNoTrayWhenThePersonOpensTheApplication) {
  EXPECT_TRUE(eventually([&] { return shown("plim").has_value(); }));
  windows->close(shown("plim")->number);
  EXPECT_TRUE(eventually([&] { return !shown("plim"); }));
  EXPECT_TRUE(host.run({"open"}).exit.good());
  EXPECT_TRUE(eventually([&] { return shown("plim").has_value(); }));
}

TEST_F(PanelTest, HidesTheSignOfAgentsAsSoonAsItIsTurnedOff) {
  Phone phone;
  host.meet(phone);
  stop();
  EXPECT_TRUE(eventually([&] { return shown("plim agent pill").has_value(); }));
  for (const bool on : {false, true}) {
    phone.sendJSON(PlimProtocol::MessageKind::changeOption, PlimProtocol::ChangeOption{"agentPill", on ? "on" : "off"});
    // It shows for some seconds only.
    if (on) {
      allowAgain();
      stop();
    }
    EXPECT_TRUE(eventually([&] { return shown("plim agent pill").has_value() == on; })) << on << host.log();
  }
  // The next host would keep them stopped.
  allowAgain();
  EXPECT_TRUE(eventually([] { return !plim_host::StopFile::load(); }));
}

// It tells what agents do, and some lockers let it lie above them.
TEST_F(PanelTest, ShowsNoSignOfAgentsOnALockedScreen) {
  ASSERT_TRUE(eventually([&] { return says("No agent at work"); }));
  System::Child locker({.program = "i3lock", .arguments = {"--nofork"}});
  ASSERT_TRUE(
      eventually([&] { return call("status", Base::JSON::Object()).find("screen_locked") != std::string::npos; }));
  call("list_apps", Base::JSON::Object());
  ASSERT_TRUE(eventually([&] { return says("An agent is looking"); }));
  EXPECT_FALSE(shown("plim agent pill"));
  locker.end(5);
  EXPECT_TRUE(eventually([&] {
    call("list_apps", Base::JSON::Object());
    return shown("plim agent pill").has_value();
  }));
}

TEST_F(PanelTest, PinsACommentToWhatThePersonPointsAt) {
  TestApp editor("mousepad");
  const Desktop::Window window = editor.window();
  const Desktop::Point place = {window.frame.x + 100, window.frame.bottom() - 100};
  // The screen is covered then: the editor does not get the click.
  const auto isCovered = [&] {
    const auto all = windows->windows(true);
    return std::ranges::any_of(all, [&](const auto& each) {
      return each.pid == host.pid() && each.frame.contains(place) && each.frame.width > 1000;
    });
  };
  pressUntil("Leave a Comment…", isCovered);
  clickAt(place);
  keys({"h", "i"});  // at once
  EXPECT_TRUE(eventually([&] { return activeTitle() == "Leave a Comment"; }));
  keys({"Return"});
  host.logged(" on org.xfce.mousepad AXTextArea");
  const auto kept = PlimCore::PlimFolder::file<std::vector<PlimCore::PinComment>>("comments.json").read().value();
  EXPECT_EQ(kept.back().text, "hi");
  EXPECT_TRUE(kept.back().picture);

  pressUntil("Leave a Comment…", isCovered);
  clickAt(place);
  EXPECT_TRUE(eventually([&] { return activeTitle() == "Leave a Comment"; }));
  keys({"h", "o"});
  const uint32_t written = windows->active()->number;
  keys({"Escape"});
  EXPECT_TRUE(eventually([&] { return windows->active() && windows->active()->number != written; }));
  EXPECT_TRUE(windows->window(written)) << "a key has thrown away what was written";
  keys({"Escape"});  // goes on writing
  EXPECT_TRUE(eventually([&] { return windows->active() && windows->active()->number == written; }));
  EXPECT_TRUE(eventually([&] {
    keys({"Return"});  // the first may come before the window has taken the keyboard back
    Base::pause(Base::monotonicClock(), 0.3);
    return PlimCore::PlimFolder::file<std::vector<PlimCore::PinComment>>("comments.json").read()->front().text == "ho";
  }));
}

// It comes by itself at the host's start and with a question, but the person opens it to work in it.
TEST_F(PanelTest, TakesTheKeyboardOnlyFromWhoOpensIt) {
  ASSERT_TRUE(eventually([&] { return shown("plim").has_value(); }));
  host.ended(SIGTERM);
  TestApp editor("mousepad");
  bringToFront(editor);
  HostProgram next(true, {"--mcp-port", port});
  const auto panel = [&] {
    const std::vector<Desktop::Window> all = windows->windows(true);
    const auto found = std::ranges::find_if(all, [&](const Desktop::Window& each) { return each.pid == next.pid(); });
    return found == all.end() ? 0 : found->number;
  };
  const auto isWriting = [&] { return windows->active().value_or(Desktop::Window()).pid == editor.pid(); };
  ASSERT_TRUE(eventually([&] { return panel() != 0; })) << next.log();
  Base::pause(Base::monotonicClock(), 1);
  EXPECT_TRUE(isWriting());

  windows->close(panel());
  ASSERT_TRUE(eventually([&] { return panel() == 0; }));
  plim_host::ShellFile::change([](PlimCore::ShellSettings& all) { all.local = PlimCore::ShellMode::ask; });
  const auto asked = std::async(std::launch::async, [&] { return call("shell", {{"command", "echo ran"}}); });
  ASSERT_TRUE(eventually([&] { return panel() != 0; })) << next.log();
  Base::pause(Base::monotonicClock(), 1);
  EXPECT_TRUE(isWriting());

  windows->close(panel());
  ASSERT_TRUE(eventually([&] { return panel() == 0; }));
  const auto more = std::async(std::launch::async, [&] { return call("shell", {{"command", "echo more"}}); });
  ASSERT_TRUE(eventually([&] { return panel() != 0; })) << next.log();
  Base::pause(Base::monotonicClock(), 0.1);  // until it lies where it belongs
  const Desktop::Rectangle frame = windows->window(panel())->frame;
  clickAt({frame.center().x, frame.y + 45});  // beside its name
  EXPECT_TRUE(eventually([&] { return activeTitle() == "plim"; }));

  windows->close(panel());
  ASSERT_TRUE(eventually([&] { return panel() == 0; }));
  EXPECT_TRUE(next.startAgain().exit.good());
  EXPECT_TRUE(eventually([&] { return activeTitle() == "plim"; }));
  next.ended(SIGTERM);
}

// While a question waits it stays above the person's windows.
TEST_F(PanelTest, DoesNotCoverWhatIsOpenedFromIt) {
  std::future<std::string> asked = command("echo ran");
  ASSERT_TRUE(eventually([&] { return answerTo("echo ran", "Allow").has_value(); })) << host.log();
  Base::pause(Base::monotonicClock(), 0.6);
  pressUntil("Settings…", [&] { return shown("plim Settings").has_value(); });
  const auto onTop = [&] {
    const std::vector<Desktop::Window> all = windows->windows(true);
    const auto first = std::ranges::find_if(all, [&](const Desktop::Window& each) { return each.pid == host.pid(); });
    return first == all.end() ? std::nullopt : first->title;
  };
  EXPECT_TRUE(eventually([&] { return onTop() == "plim Settings"; }));
  windows->close(shown("plim Settings")->number);
  EXPECT_TRUE(eventually([&] {
    if (const auto decline = answerTo("echo ran", "Decline")) clickAt(*decline);
    return asked.wait_for(std::chrono::milliseconds(100)) == std::future_status::ready;
  }));
}

// A laptop that was taken from its desk.
TEST_F(PanelTest, ComesBackOnTheMonitorThatIsLeft) {
  ASSERT_TRUE(eventually([&] { return says("No agent at work"); }));
  const Desktop::Rectangle left = windows->displays().front().frame;
  const uint32_t desk = windows->makeDisplay("desk", 1400, 900);
  const auto isLeft = [&](std::string_view title) {
    const std::optional<Desktop::Window> window = shown(title);
    return window && left.contains(window->frame.center());
  };
  pressUntil("Settings…", [&] { return shown("plim Settings").has_value(); });
  for (const char* title : {"plim Settings", "plim"}) {
    const uint32_t number = shown(title)->number;
    windows->move(number, {left.right() + 150, 50});
    ASSERT_TRUE(eventually([&] { return !isLeft(title); }));
    Base::pause(Base::monotonicClock(), 0.6);
    windows->close(number);
    ASSERT_TRUE(eventually([&] { return !shown(title); }));
  }
  windows->removeDisplay(desk);
  EXPECT_TRUE(host.run({"open"}).exit.good());
  EXPECT_TRUE(eventually([&] { return isLeft("plim"); }));
  pressUntil("Settings…", [&] { return shown("plim Settings").has_value(); });
  EXPECT_TRUE(eventually([&] { return isLeft("plim Settings"); }));
}

TEST_F(PanelTest, TakesAnswersFromTheKeyboardOneAfterTheOther) {
  ASSERT_TRUE(eventually([&] { return says("No agent at work"); }));
  EXPECT_TRUE(host.startAgain().exit.good());
  ASSERT_TRUE(eventually([&] { return activeTitle() == "plim"; }));
  std::vector<std::future<std::string>> asked;
  for (const std::string each : {"echo first", "echo second", "echo third"}) {
    asked.push_back(command(each));
    ASSERT_TRUE(eventually([&] { return answerTo(each, "Decline").has_value(); })) << host.log();
  }
  keys({"Tab"});  // to "Stop"
  for (std::future<std::string>& each : asked) {
    keys({"Tab"});  // from "Stop", or from the question that came next
    ASSERT_TRUE(eventually([&] {
      keys({"space"});  // one that has just moved takes no press
      return each.wait_for(std::chrono::milliseconds(200)) == std::future_status::ready;
    })) << host.log();
    EXPECT_THAT(each.get(), HasSubstr("not_approved"));
  }
}

}  // namespace
