#include "PlimHost/Observer/HostObserver.h"
#include "PlimHost/Reader/CopiedText.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <algorithm>

#include "Base/Threads/Timer.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/Session/Session.h"
#include "Desktop/TextReader/TextReader.h"
#include "Fakes/TestDesktop.h"
#include "PlimHost/Capture/AgentCapture.h"
#include "PlimHost/Windows/KeyboardWatch.h"

using namespace plim_host;

namespace {

struct HostObserverTest : TestDesktop {
  std::unique_ptr<Desktop::Capture> capture =
      Desktop::makeCapture(*windows, [](const Desktop::Window&) { return false; });
  Base::Timer timer{Base::monotonicClock()};
  std::unique_ptr<Desktop::TextReader> text = Desktop::makeTextReader(timer);
  std::unique_ptr<Desktop::Clipboard> clipboard = Desktop::makeClipboard();
  std::unique_ptr<Desktop::Session> session = Desktop::makeSession(System::ownEnvironment()["HOME"], [](auto&) {});
  AgentCapture shots{{policy, filter, *capture, *text, *windows, *apps, [](auto&, auto) { return Covers(); }}};
  KeyboardWatch keyboard{{policy, *windows, *apps, *input, activity}};
  HostObserver observer{{reader, shots, *apps, *windows, *input, *capture, *text, *clipboard, *session, keyboard}};
};

}  // namespace

TEST_F(HostObserverTest, ListsTheApplicationsThatAPersonSwitchesTo) {
  TestApp fields = TestApp::own("QtFields"), editor("mousepad");
  fields.window();
  const uint32_t number = editor.window().number;
  PlainWindow ours({100, 100, 300, 200}, "plim vault");
  const std::vector<PlimMCP::RunningApp> all = observer.apps();
  EXPECT_EQ(all.size(), 2u);
  EXPECT_TRUE(std::ranges::none_of(all, [](const auto& each) { return each.pid == getpid(); }));
  auto found = std::ranges::find(all, "org.xfce.mousepad", &PlimMCP::RunningApp::bundleID);
  ASSERT_NE(found, all.end());
  ASSERT_EQ(found->windows.size(), 1u);
  EXPECT_EQ(found->windows.front().id, number);
}

/// Where agents may act is decided by whoever holds the window, the element or the address, not by what a call says.
TEST_F(HostObserverTest, TellsInWhichApplicationAnActionActs) {
  using PlimCore::Action;
  const std::string mousepad = "org.xfce.mousepad";
  TestApp fields = TestApp::own("QtFields"), editor("mousepad");
  const Desktop::Window other = fields.window();
  const Desktop::Window window = editor.window();
  windows->move(window.number, {0, 0});
  windows->move(other.number, {700, 0});
  const std::string fieldsID = apps->ofPid(fields.pid())->id;
  auto at = [&](uint32_t number) {
    const Desktop::Point center = windows->window(number)->frame.center();
    return PlimCore::Target{PlimCore::Target::Point{center.x, center.y}};
  };
  const PlimCore::Target nowhere{PlimCore::Target::Point{1270, 790}};
  auto click = [](PlimCore::Target target) { return Action{Action::Click{target, PlimCore::MouseButton::left, 1}}; };
  const PlimCore::AXSnapshot outline = observer.outline({.app = mousepad});
  const std::string element = PlimCore::ElementID{outline.id, 1}.text();

  struct Case {
    Action action;
    std::optional<std::string> place;
  };
  const Case cases[] = {
      {click(at(window.number)), mousepad},
      {click(at(other.number)), fieldsID},
      {click(nowhere), "the desktop"},
      {click({PlimCore::Target::Element{element}}), mousepad},
      {click({PlimCore::Target::Element{"s999.e1"}}), std::nullopt},
      {{Action::Drag{at(window.number), at(other.number)}}, fieldsID},  // of several the one that was not said
      {{Action::Window{other.number, {PlimCore::WindowCommand::Close{}}}}, fieldsID},
      {{Action::Window{1, {PlimCore::WindowCommand::Close{}}}}, std::nullopt},
      {{Action::Type{"a"}}, std::nullopt},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(observer.workplace(each.action, mousepad), each.place) << Base::toJSON(each.action).encoded();
  }
  EXPECT_TRUE(observer.hasOneWindow(mousepad));
}

/// What is typed next goes by it: into a text of many lines a second value is added, and a line is replaced.
TEST_F(HostObserverTest, TellsWhatAFieldIsThoughAgentsNoLongerReadIt) {
  TestApp editor("mousepad"), fields = TestApp::own("QtFields");
  const auto concealed = [&](TestApp& app, std::string_view role, std::string_view label) {
    bringToFront(app);
    const Desktop::Element field = reader.live(id(app, role, label)).element;
    accessibility->setFocused(field);
    accessibility->conceal(field);
    const auto application = accessibility->application(app.pid());
    EXPECT_TRUE(eventually([&] { return accessibility->focused(*application).value == field; }));
    EXPECT_TRUE(accessibility->read(field).concealed);
    return observer.focusedInput(apps->ofPid(app.pid())->id);
  };
  using PlimCore::FieldFocus, PlimCore::FocusedInput;
  EXPECT_EQ(concealed(editor, "AXTextArea", ""), (FocusedInput{FieldFocus::text, std::nullopt}));
  EXPECT_EQ(concealed(fields, "AXTextField", "Name"), (FocusedInput{FieldFocus::text, 11}));
}

/// The person is asked only about what a yes lets happen.
TEST_F(HostObserverTest, TellsWhatNoYesCouldMakeHappen) {
  using PlimCore::Action;
  const Base::Path home = Base::homeFolder();
  Base::writeFile(home / "key.txt", "key");
  const auto why = [&](const Action& action) { return failure([&] { observer.checkDoable(action, {}); }); };
  EXPECT_EQ(why({Action::KeepFile{"~/gone.txt", "key", false, {}}}), "~/gone.txt is not there");
  EXPECT_EQ(why({Action::KeepFile{"~/key.txt", "key", false, {}}}), "");
  EXPECT_EQ(why({Action::AttachFile{{"~/key.txt", "~/gone.txt"}, {}}}), "~/gone.txt is not there");
  EXPECT_EQ(why({Action::AnswerPrompt{"OK", {}}}), "no prompt only the person answers is open");
  EXPECT_EQ(why({Action::Shell{"xdg-open a.txt"}}), "");
  CopiedText::put(reader, *clipboard, "482913", "{{vault:pin}}", [](int32_t) {});
  EXPECT_THAT(why({Action::Shell{"xdg-open a.txt"}}), testing::HasSubstr("this command could read it"));
  EXPECT_EQ(why({Action::Shell{"ls"}}), "");
}
