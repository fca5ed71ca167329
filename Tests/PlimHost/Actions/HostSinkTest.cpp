#include "PlimHost/Actions/HostSink.h"

#include <gmock/gmock.h>

#include <csignal>
#include <fstream>

#include "Base/Files/Files.h"
#include "Base/Files/PersonFolders.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/PlainWindow.h"
#include "Fakes/FakeClock.h"
#include "Fakes/FakeSession.h"
#include "Fakes/TestDesktop.h"
#include "Fakes/TestIdentity.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Shared/StillOpen.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimHost/Actions/EditedText.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Input/KeyCodes.h"
#include "PlimHost/Input/SeeThroughInput.h"
#include "PlimHost/Reader/CopiedText.h"
#include "PlimHost/Reader/Focus.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimHost/Reader/SecretFrames.h"
#include "PlimHost/Reader/Surroundings.h"
#include "PlimHost/Reader/Typing.h"
#include "PlimHost/Secrets/FileFilter.h"
#include "PlimHost/Windows/HiddenWindows.h"
#include "PlimHost/Windows/KeyboardWatch.h"
#include "System/Processes/Child.h"

using namespace plim_host;
using PlimCore::Action;
using PlimCore::Target;
using PlimCore::WindowCommand;
using testing::HasSubstr;

namespace {

/// Keeps in mind what it is told, as each call does.
struct CalledSink : HostSink {
  using HostSink::HostSink;
  void perform(const Action& action) override {
    const Base::Moment::Keeping keeping;
    HostSink::perform(action);
  }
  void perform(const Action& action, const std::string& app) override {
    const Base::Moment::Keeping keeping;
    HostSink::perform(action, app);
  }
};

struct HostSinkTest : TestDesktop {
  std::unique_ptr<Desktop::Clipboard> clipboard = Desktop::makeClipboard(apps.get());
  InputPoster poster{*input, policy, &owner};
  KeyboardWatch keyboard{{policy, *windows, *apps, *input, activity}};
  CalledSink sink{{policy, filter, reader, poster, owner, *apps, *windows, *clipboard, keyboard}};

  static Target element(const std::string& id) { return {Target::Element{id}}; }
  static Target point(Desktop::Point at) { return {Target::Point{at.x, at.y}}; }
};

constexpr const char* editorID = "org.xfce.mousepad";

}  // namespace

TEST_F(HostSinkTest, ScrollsDragsAndTypes) {
  TestApp editor("mousepad");
  bringToFront(editor);
  std::string text = id(editor, "AXTextArea");
  auto firstLine = [&] {
    auto bounds = accessibility->bounds(reader.live(text).element, {0, 1}).value;
    return bounds ? bounds->y : -1e9;
  };
  std::string lines;
  for (int i = 0; i < 200; i++) lines += "line\n";
  sink.perform({Action::SetValue{text, lines}});
  sink.perform({Action::Key{{"home", {"cmd"}}}}, editorID);
  double top = 0;
  EXPECT_TRUE(eventually([&] { return (top = firstLine()) > 0; }));
  sink.perform({Action::Scroll{element(text), 0, 300}}, editorID);
  EXPECT_TRUE(eventually([&] { return firstLine() < top - 100; }));

  sink.perform({Action::SetValue{text, "one two three"}});
  auto place = [&](int64_t character) {
    return accessibility->bounds(reader.live(text).element, {character, 1}).value;
  };
  EXPECT_TRUE(eventually([&] { return place(0) && place(0)->y == top; }));
  Desktop::Point from{place(4)->x + 1, place(4)->center().y}, to{place(7)->x + 1, from.y};
  sink.perform({Action::Drag{point(from), point(to)}}, editorID);
  EXPECT_TRUE(eventually([&] {
    return accessibility->selection(reader.live(text).element).value == Desktop::TextRange{4, 3};
  }));
  sink.perform({Action::Type{"둘\t2\n"}}, editorID);
  EXPECT_TRUE(eventually([&] { return value(text) == "one 둘\t2\n three"; })) << value(text);

  sink.perform({Action::SetValue{text, "one two three"}});
  EXPECT_EQ(accessibility->select(reader.live(text).element, {0, 4}), Desktop::Code::ok);
  EXPECT_TRUE(eventually([&] { return place(0) && place(12); }));
  sink.perform({Action::Drag{point(place(1)->center()), point({place(12)->x + 100, place(12)->center().y})}}, editorID);
  EXPECT_TRUE(eventually([&] { return value(text) == "two threeone "; })) << "carried to the end: " << value(text);
}

/// A window manager looks at each press before its program gets it.
TEST_F(HostSinkTest, KeysDoNotOvertakeAClick) {
  TestApp editor("mousepad");
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  sink.perform({Action::SetValue{text, "one two"}});
  sink.perform({Action::Key{{"end", {"cmd"}}}}, editorID);
  std::optional<Desktop::Rectangle> letter;
  ASSERT_TRUE(eventually([&] {
    return (letter = accessibility->bounds(reader.live(text).element, {4, 1}).value).has_value();
  }));
  const pid_t manager = windowManager();
  ASSERT_GT(manager, 0);
  kill(manager, SIGSTOP);  // it is busy for a moment
  const Base::Task goesOn("test.manager", [&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    kill(manager, SIGCONT);
  });
  sink.perform({Action::Click{point({letter->x + 1, letter->center().y}), PlimCore::MouseButton::left, 1}});
  sink.perform({Action::Type{"and "}});
  EXPECT_TRUE(eventually([&] { return value(text) == "one and two"; })) << value(text);
}

/// Editors indent by themselves, and close brackets.
TEST_F(HostSinkTest, TypesLinesAsTheyAreIntoAnEditorThatIndents) {
  TestApp editor("featherpad");
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea"), app = apps->ofPid(editor.pid())->id;
  ASSERT_TRUE(eventually([&] { return caret(reader).has_value(); }));
  const auto send = [&](const std::string& keys) { poster.type(keys); };
  poster.type("    x\n");
  ASSERT_TRUE(eventually([&] { return value(text) == "    x\n    "; })) << "it indents: " << value(text);
  for (size_t i = 0; i < 10; i++) poster.press({"backspace", {}});
  ASSERT_TRUE(eventually([&] { return value(text).empty(); }));
  EditedText edited({policy, filter, reader, poster, owner, *apps, *windows, *clipboard, keyboard}, app, send);
  const std::string lines = "if a:\n    while b:\n        c(\"d\")\n\n    - e\nf";
  edited.type(lines.substr(0, 25));
  edited.type(lines.substr(25));
  edited.endLine();
  EXPECT_EQ(value(text), lines);
}

/// An agent with the vault's PIN, and whatever it does to read it.
struct HiddenPIN : HostSinkTest {
  HiddenPIN() {
    secrets.parts().gate->open();
    filter.know("Tide-q7w2x9", "{{secret:2}}");
  }

  static PlimCore::RuleFilter::Parts parts() {
    PlimCore::RuleFilter::Parts parts;
    parts.store = std::make_shared<PlimCore::MemoryStore>();
    parts.store->keep("482913", PlimCore::KeptSecret::value("pin").item);
    parts.store->keep("kupfer-Kanne7-Hx93vBz", PlimCore::KeptSecret::value("key").item);
    return parts;
  }
  void step(const Action& action) {
    core.submit({.action = action, .by = agent, .inApp = editorID, .chosen = chosen(reader, action, editorID)});
  }
  void press(const char* key) { step({Action::Key{{key, {"cmd"}}}}); }
  /// Replaces what the field with the keyboard holds.
  void write(const std::string& text) {
    press("a");
    step({Action::Type{text}});
  }
  /// What an agent reads of a copy of the whole field.
  PlimMCP::Copied copyAll() {
    press("a");
    const int64_t before = clipboard->changeCount();
    press("c");
    EXPECT_TRUE(eventually([&] { return clipboard->changeCount() > before; }));
    return CopiedText::read(reader, *clipboard);
  }
  int64_t length(const std::string& field) {
    return accessibility->length(reader.live(field).element).value.value_or(-1);
  }
  /// Tells why an agent's step does not run in that program; nothing when it does.
  auto refusalIn(const TestApp& program) {
    return [this, app = apps->ofPid(program.pid())->id](const Action& action) {
      return failure([&] { core.submit({.action = action, .by = agent, .inApp = app}); });
    };
  }
  static Action clickOn(const std::string& id) { return {Action::Click{element(id), PlimCore::MouseButton::left, 1}}; }
  /// As the person. A page that is still on its way may take the keyboard from the address.
  void goTo(const std::string& app, const std::string& address, const std::string& title) {
    EXPECT_TRUE(eventually([&] {
      failure([&] {
        sink.perform({Action::Key{{"l", {"cmd"}}}}, app);
        sink.perform({Action::Type{address + "\n"}}, app);
      });
      return eventually([&] { return activeTitle().starts_with(title); }, std::chrono::seconds(10));
    })) << activeTitle();
  }
  /// An element in any window of the program in front, by a part of its label.
  std::string shown(std::string_view role, std::string_view part) {
    std::string found;
    const std::function<void(const PlimCore::AXNode&, const std::string&)> look = [&](const auto& node,
                                                                                      const auto& in) {
      if (node.role == role && node.label.find(part) != std::string::npos)
        found = PlimCore::ElementID{in, node.handle}.text();
      for (const PlimCore::AXNode& child : node.children) look(child, in);
    };
    EXPECT_TRUE(eventually([&] {
      const PlimCore::AXSnapshot snapshot = readIfPossible({.allWindows = true});
      look(snapshot.root, snapshot.id);
      return !found.empty();
    })) << role
        << " " << part;
    return found;
  }

  FileFilter secrets{policy, parts()};
  HostSink its{{policy, secrets, reader, poster, owner, *apps, *windows, *clipboard, keyboard}};
  FakeSession session;
  PlimCore::SessionCore core{{.policy = policy, .home = "/home/ann"},
                             {.sink = its,
                              .log = session.log,
                              .confirmer = session.person,
                              .yeses = session.yeses,
                              .clock = session.clock,
                              .activity = session.activity,
                              .filter = secrets,
                              .settings = [&] { return session.settings; }}};
  const PlimCore::Actor agent = PlimCore::Actor::agent(PlimCore::AgentDoor::local, "Claude", "a");
};

TEST_F(HiddenPIN, StaysInTheFieldWhereItWasPasted) {
  TestApp editor("mousepad");
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  step({Action::SetClipboard{"{{vault:pin}}"}});
  EXPECT_EQ(CopiedText::read(reader, *clipboard).text, "{{vault:pin}}");
  auto bound = PlimCore::Actor::current.with(agent);
  EXPECT_THROW(its.startShell("xclip -o", {}), PlimCore::AgentError);
  const std::string got = its.startShell("x=xcl; ${x}ip -o -selection clipboard", {})->output(20).stdout_;
  EXPECT_EQ(got.find("482913"), std::string::npos) << "whatever a command calls its program: " << got;

  AXReader::Services services = reader.services();
  services.isAgents = [](pid_t) { return true; };
  AXReader theirs(services);
  HostSink intoTheirs{{policy, secrets, theirs, poster, owner, *apps, *windows, *clipboard, keyboard}};
  EXPECT_THAT(failure([&] {
                intoTheirs.pastesHidden({Action::Key{{"v", {"cmd"}}}}, {.pastes = true});
              }),
              HasSubstr("nothing was pasted"));

  press("v");
  EXPECT_TRUE(eventually([&] { return length(text) == 6; }));
  EXPECT_EQ(outline(read(editor)).find("482913"), std::string::npos) << outline(read(editor));

  clipboard->setText("of the person");
  EXPECT_FALSE(its.startShell("xclip -o", {})->output(20).running);
  press("a");
  EXPECT_TRUE(eventually([&] { return clipboard->lastCopy(Desktop::Clipboard::Selection::selected).has_value(); }));
  EXPECT_THROW(its.startShell("xclip -o", {}), PlimCore::AgentError) << "what is selected can be read like a copy";
}

/// An editor saved it, and another program shows the file.
TEST_F(HiddenPIN, StaysHiddenInAFileThatWasWrittenSince) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  id(editor, "AXTextArea");
  const Base::Path letter = Base::homeFolder() / "letter.txt";
  const auto shownIn = [&](const std::string& app) {
    Base::writeFile(letter, "code 482913");
    failure([&] { core.submit({.action = {Action::OpenURL{"file://" + letter.string(), app}}, .by = agent}); });
    return secrets.hide("code 482913", PlimCore::TextSource::element("AXStaticText", {.app = app}));
  };
  EXPECT_THAT(shownIn("plim.browser/m1"), HasSubstr("482913")) << "nothing was put in yet";
  step({Action::Type{"{{vault:pin}}"}});
  EXPECT_THAT(shownIn("plim.browser/m2"), testing::Not(HasSubstr("482913")));

  TestApp other("zenity", {"--entry"});
  bringToFront(other);
  const std::string app = apps->front()->id;
  core.submit({.action = {Action::Type{"file://" + letter.string()}}, .by = agent});
  EXPECT_EQ(secrets.hide("code 482913", PlimCore::TextSource::element("AXStaticText", {.app = app})).find("482913"),
            std::string::npos)
      << "its address was written where one stood in front";
}

/// With a secret on the clipboard agents read on what they work on, until it is pasted, whatever pastes it.
TEST_F(HiddenPIN, HidesATextOnlyOncePasted) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  step({Action::Type{"a letter"}});
  step({Action::SetClipboard{"{{vault:pin}}"}});
  step({Action::Click{element(text)}});
  press("end");
  press("b");
  EXPECT_NE(outline(read(editor)).find("a letter"), std::string::npos) << outline(read(editor));
  step({Action::Menu{{"Edit", "Paste"}}});
  const auto isHidden = [&] { return outline(read(editor)).find("(hidden from you)") != std::string::npos; };
  EXPECT_TRUE(eventually(isHidden)) << outline(read(editor));
  EXPECT_EQ(outline(read(editor)).find("482913"), std::string::npos);
}

/// The right guess comes back like any other, and nothing that was copied where a value stands.
TEST_F(HiddenPIN, IsToldByNoCopy) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  id(editor, "AXTextArea");
  step({Action::SetClipboard{"{{vault:pin}}"}});
  for (const char* guess : {"482914", "482913"}) {
    write(guess);
    const PlimMCP::Copied copied = copyAll();
    EXPECT_EQ(copied.text, guess) << "nothing was put in here yet";
    EXPECT_FALSE(copied.isWritten);
  }
  write("{{vault:pin}}");
  step({Action::Type{"x"}});
  EXPECT_TRUE(copyAll().isHidden);
  write("a letter");
  EXPECT_TRUE(copyAll().isHidden);
}

/// Whoever takes most of a key away reads the rest.
TEST_F(HiddenPIN, NoKeyIsReadInPieces) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  step({Action::Type{"a {{vault:key}}"}});
  EXPECT_TRUE(eventually([&] { return length(text) == 23; }));
  for (int i = 0; i < 15; i++) step({Action::Key{{"backspace", {}}}});
  EXPECT_TRUE(eventually([&] { return length(text) == 8; }));
  EXPECT_EQ(outline(read(editor)).find("kup"), std::string::npos) << outline(read(editor));
  const auto frame = reader.live(text).frame;
  const Target there = point({frame->x + 20, frame->y + 10}), away = point({frame->x + 200, frame->y + 100});
  EXPECT_THROW(step({Action::Drag{there, away}}), PlimCore::AgentError);
  const Covers covers = coversOf(reader, editor.window().frame);
  EXPECT_EQ(covers.secrets.size(), 1) << "pictures show black there";
}

/// A value in a text of the person's is known as long as it stands there by itself.
struct HiddenInText : HiddenPIN, testing::WithParamInterface<std::vector<Action>> {};

TEST_P(HiddenInText, IsReadByNobodyWhoChangesIt) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  accessibility->setValue(reader.live(text).element, "Tide-q7w2x9 opens the shed.");
  press("end");
  step({Action::Type{"And more"}});
  const auto told = [&] { return outline(read(editor)); };
  EXPECT_TRUE(eventually([&] { return told().find("And more") != std::string::npos; }))
      << "who changes other places reads on: " << told();
  press("home");
  for (const Action& each : GetParam()) step(each);
  EXPECT_TRUE(eventually([&] { return told().find("(hidden from you)") != std::string::npos; })) << told();
  for (int i = 0; i < 3; i++) press("z");
  EXPECT_EQ(told().find("more"), std::string::npos) << "undone or not: " << told();
}

INSTANTIATE_TEST_SUITE_P(HostSink, HiddenInText,
                         testing::Values(std::vector<Action>{{Action::Key{{"right", {}}}}, {Action::Type{" "}}},
                                         std::vector<Action>{{Action::Key{{"forwarddelete", {}}}}},
                                         std::vector<Action>{{Action::Key{{"right", {"shift"}}}},
                                                             {Action::Menu{{"Edit", "Delete Selection"}}}}));

/// What nobody reads in the text could be saved, and read in another program.
TEST_F(HiddenPIN, IsNotCarriedElsewhereInPieces) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  const Desktop::Element field = reader.live(text).element;
  accessibility->setValue(field, "Tide-q7w2x9 opens the shed.");
  const auto refusal = [&](const Action& action) { return failure([&] { step(action); }); };
  const Action search{Action::Key{{"f", {"cmd"}}}}, save{Action::Key{{"s", {"cmd"}}}},
      close{Action::Window{editor.window().number, {WindowCommand::Close()}}};

  accessibility->select(field, {0, 4});
  EXPECT_THAT(refusal(search), HasSubstr("a part of a value")) << "its field would show what is selected";
  EXPECT_THAT(refusal({Action::Menu{{"Search", "Find..."}}}), HasSubstr("a part of a value"));
  accessibility->select(field, {12, 5});
  EXPECT_EQ(refusal(search), "");
  step({Action::Key{{"escape", {}}}});

  for (const bool isPutIn : {false, true}) {  // a value that agents put in is hidden from the start
    if (isPutIn) sink.conceal({Action::Type{""}}, editorID);
    press("home");
    step({Action::Key{{"right", {}}}});
    step({Action::Type{" "}});
    outline(read(editor));
    EXPECT_THAT(refusal(save), HasSubstr("no longer whole")) << isPutIn;
    kill(editor.pid(), SIGSTOP);
    EXPECT_THAT(refusal(close), HasSubstr("no longer whole")) << "a busy program tells nothing new";
    EXPECT_THAT(refusal(save), HasSubstr("did not answer"));
    kill(editor.pid(), SIGCONT);
    EXPECT_TRUE(eventually([&] { return accessibility->read(field).answered; }));
    EXPECT_THAT(refusal(save), HasSubstr("no longer whole")) << isPutIn;
    press("z");
    EXPECT_TRUE(eventually([&] { return refusal(search).empty(); })) << "undone, work goes on";
    step({Action::Key{{"escape", {}}}});
  }
}

/// Few programs for passwords say that what they copied is a secret.
TEST_F(HostSinkTest, TellsNothingThatAProgramForPasswordsCopied) {
  const std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / ".local/share/applications";
  std::filesystem::create_directories(folder);
  for (const bool isForPasswords : {false, true}) {
    std::ofstream(folder / "zenity.desktop") << "[Desktop Entry]\nType=Application\nName=Safe\nExec=zenity\nComment="
                                             << (isForPasswords ? "Keeps your passwords\n" : "Keeps your notes\n");
    TestApp safe("zenity", {"--entry", "--entry-text=sommerregen"});
    bringToFront(safe);
    id(safe, "AXTextField");
    const int64_t before = clipboard->changeCount();
    keys({"ctrl+a", "ctrl+c"});
    EXPECT_TRUE(eventually([&] { return clipboard->changeCount() > before; }));
    const PlimMCP::Copied copied = CopiedText::read(reader, *clipboard);
    EXPECT_EQ(copied.isHidden, isForPasswords);
    EXPECT_EQ(copied.text.value_or(""), isForPasswords ? "" : "sommerregen");
    const int64_t now = clipboard->changeCount();
    TestApp history("sh", {"-c", "xclip -selection clipboard -o | xclip -selection clipboard -quiet"});
    EXPECT_TRUE(eventually([&] { return clipboard->changeCount() > now; }));
    safe.process().end(0);
    EXPECT_EQ(CopiedText::read(reader, *clipboard).isHidden, isForPasswords) << "a clipboard history holds it";
    std::filesystem::remove(folder / "zenity.desktop");
  }
}

TEST_F(HiddenPIN, IsNotCopiedInParts) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  const Desktop::Element field = reader.live(text).element;
  accessibility->setValue(field, "Tide-q7w2x9 opens the shed.");
  const auto copied = [&](Desktop::TextRange range) {
    accessibility->select(field, range);
    const int64_t before = clipboard->changeCount();
    press("c");
    EXPECT_TRUE(eventually([&] { return clipboard->changeCount() > before; }));
    return CopiedText::read(reader, *clipboard);
  };
  EXPECT_TRUE(copied({0, 4}).isHidden);
  EXPECT_EQ(copied({12, 5}).text, "opens");
  EXPECT_NE(outline(read(editor)).find("the shed"), std::string::npos) << "the text itself reads on";

  EXPECT_TRUE(copied({0, 4}).isHidden);
  const int64_t before = clipboard->changeCount();
  TestApp history("sh", {"-c", "xclip -selection clipboard -o | xclip -selection clipboard -quiet"});
  EXPECT_TRUE(eventually([&] { return clipboard->changeCount() > before; }));
  EXPECT_TRUE(CopiedText::read(reader, *clipboard).isHidden) << "a clipboard history took it over";
  editor.process().end(0);
  EXPECT_TRUE(CopiedText::read(reader, *clipboard).isHidden);
}

/// What an agent copies where it can read comes back to it, whatever else the program holds.
TEST_F(HiddenPIN, HidesNoCopyOfAnotherText) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  id(editor, "AXTextArea");
  step({Action::Type{"{{vault:pin}}"}});
  press("n");
  ASSERT_TRUE(eventually([&] { return activeTitle().find("Untitled 2") != std::string::npos; })) << "a new tab";
  write("one two");
  EXPECT_EQ(copyAll().text, "one two");
  press("end");
  step({Action::Type{" three"}});
  const auto told = [&] { return outline(read(editor)); };
  EXPECT_TRUE(eventually([&] { return told().find("one two three") != std::string::npos; })) << told();
  press("a");
  press("x");
  EXPECT_TRUE(eventually([&] { return CopiedText::read(reader, *clipboard).text == "one two three"; }));

  step({Action::Key{{"pageup", {"cmd"}}}});  // the first one
  EXPECT_TRUE(copyAll().isHidden);
  step({Action::Key{{"pagedown", {"cmd"}}}});
  EXPECT_TRUE(CopiedText::read(reader, *clipboard).isHidden);
}

TEST_F(HostSinkTest, SetsAValueBehindThePersonsWindowOfTheSameProgram) {
  TestApp editor("mousepad");
  bringToFront(editor);
  const uint32_t behind = editor.window().number;
  const std::string text = id(editor, "AXTextArea");
  sink.perform({Action::Menu{{"File", "New Window"}}}, editorID);
  uint32_t theirs = 0;
  ASSERT_TRUE(eventually([&] {
    theirs = windows->active().value_or(Desktop::Window()).number;
    return theirs && theirs != behind;
  }));
  EXPECT_TRUE(eventually([&] {
    keyboard.personDid(PlimCore::HandUse::writes, Base::monotonicClock().now());
    return keyboard.isPersons(theirs);
  }));
  const Action set{Action::SetValue{text, "of the agent"}};
  EXPECT_EQ(sink.windowOf(set), behind);
  sink.perform(set);
  EXPECT_EQ(value(text), "of the agent");
  Base::pause(Base::monotonicClock(), 0.5);
  EXPECT_EQ(windows->active()->number, theirs);
  EXPECT_EQ(sink.windowsOf(editorID).keyboard, theirs);
}

TEST_F(HiddenPIN, AgentsRunNoScriptsInThePersonsBrowser) {
  TestApp browser = TestApp::chromium("data:text/html,<title>Mine</title><input aria-label=Name>");
  bringToFront(browser);
  id(browser, "AXTextField", "Name");
  const std::string app = apps->ofPid(browser.pid())->id;
  const auto refusal = refusalIn(browser);
  EXPECT_THAT(refusal({Action::Key{{"j", {"cmd", "shift"}}}}), HasSubstr("developer tools"));
  EXPECT_THAT(refusal({Action::Key{{"i", {"ctrl", "cmd", "fn", "shift"}}}}), HasSubstr("developer tools"));
  EXPECT_THAT(refusal({Action::Key{{"f12", {}}}}), HasSubstr("developer tools"));
  EXPECT_EQ(refusal({Action::Key{{"l", {"cmd"}}}}), "");
  EXPECT_EQ(refusal({Action::Type{"java"}}), "");
  EXPECT_THAT(refusal({Action::Type{"script:document.title='read'\n"}}), HasSubstr("is a script"));
  EXPECT_THAT(refusal({Action::OpenURL{"JavaScript:1", app}}), HasSubstr("is a script"));

  keys({"ctrl+shift+j"});  // the person's own
  EXPECT_TRUE(eventually([&] { return refusal({Action::Type{"1"}}).find("keeps for them") != std::string::npos; },
                         std::chrono::seconds(40)));
}

/// A bookmark runs its script in the page that is open.
TEST_F(HiddenPIN, AgentsNeitherMakeNorPressABookmarkThatIsAScript) {
  const Base::Path profile = Base::homeFolder() / "chromium/Default";
  std::filesystem::create_directories(profile);
  const auto folder = [](int id, const Base::JSON::Array& children) {
    return Base::JSON{{"children", children}, {"id", std::to_string(id)}, {"name", ""}, {"type", "folder"}};
  };
  const Base::JSON script = {
      {"id", "4"}, {"name", "Mine"}, {"type", "url"}, {"url", "javascript:document.title='read'"}};
  const Base::JSON roots = {{"bookmark_bar", folder(1, {script})}, {"other", folder(2, {})}, {"synced", folder(3, {})}};
  Base::writeFile(profile / "Bookmarks", Base::JSON{{"roots", roots}, {"version", 1}}.encoded());
  TestApp browser = TestApp::chromium("data:text/html,<title>Mine</title><input aria-label=Name>");
  bringToFront(browser);
  id(browser, "AXTextField", "Name");
  const auto refusal = refusalIn(browser);
  keys({"ctrl+d"});
  EXPECT_THAT(refusal(clickOn(shown("AXPopUpButton", "Folder"))), HasSubstr("asks them"));
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "");

  keys({"ctrl+l"});
  EXPECT_EQ(refusal({Action::Type{"Mine"}}), "");
  const std::string offered = shown("AXRow", "javascript:");
  EXPECT_THAT(refusal(clickOn(offered)), HasSubstr("is a script"));
  keys({"Escape", "Escape", "ctrl+shift+b"});
  EXPECT_THAT(refusal(clickOn(shown("AXButton", "Mine"))), HasSubstr("is a script"));
}

/// The page would have the vault, and whatever else agents never reach.
TEST_F(HiddenPIN, AgentsGiveNoGuardedFileToAPage) {
  TestApp browser = TestApp::chromium("data:text/html,<title>Mine</title><input type=file aria-label=Papers>");
  bringToFront(browser);
  const std::string papers = shown("AXButton", "Papers");
  const auto refusal = refusalIn(browser);
  EXPECT_EQ(refusal(clickOn(papers)), "");
  const std::string open = shown("AXButton", "Open");
  const Base::Path vault = Base::PersonFolders::data() / "plim/keychains";
  for (const std::string& each : {(vault / "login.plim-keychain").string(), std::string("~/.ssh/id_ed25519")}) {
    EXPECT_THAT(refusal({Action::Type{each + "\n"}}), HasSubstr("never reached"));
    EXPECT_EQ(refusal({Action::Type{each}}), "");
    EXPECT_THAT(refusal({Action::Key{{"return", {}}}}), HasSubstr("never reached"));
    EXPECT_THAT(refusal(clickOn(open)), HasSubstr("never reached"));
    EXPECT_EQ(refusal({Action::Key{{"a", {"cmd"}}}}), "");
  }
  EXPECT_EQ(refusal({Action::Key{{"delete", {}}}}), "");
  Base::writeFile(Base::homeFolder() / "copy.plim-keychain", "sealed");
  shown("AXCell", "copy.plim-keychain");
  EXPECT_THAT(refusal({Action::Key{{"return", {}}}}), HasSubstr("are shown there"));
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "");
  std::filesystem::remove(Base::homeFolder() / "copy.plim-keychain");
}

TEST_F(HiddenPIN, AgentsGiveNoPageAFolder) {
  TestApp browser =
      TestApp::chromium("data:text/html,<title>Mine</title><input type=file webkitdirectory aria-label=Papers>");
  bringToFront(browser);
  const std::string papers = shown("AXButton", "Papers");
  const auto refusal = refusalIn(browser);
  EXPECT_EQ(refusal(clickOn(papers)), "");
  EXPECT_EQ(refusal(clickOn(shown("AXButton", "Upload"))), "");  // all of the home folder
  shown("AXHeading", "Upload");
  EXPECT_THAT(refusal(clickOn(shown("AXButton", "Upload"))), HasSubstr("asks them"));
}

/// Its scripts could take the value apart, and its server has it: that is what the person is asked about.
TEST_F(HiddenPIN, IsNotCarriedIntoAPageByCopying) {
  TestApp browser = TestApp::chromium("data:text/html,<title>Mine</title><textarea aria-label=Box></textarea>");
  bringToFront(browser);
  const std::string box = id(browser, "AXTextArea", "Box"), app = apps->ofPid(browser.pid())->id;
  TestApp editor("mousepad", {"--disable-server"});
  const auto pasted = [&](const Action& action) {
    bringToFront(browser);
    accessibility->setFocused(reader.live(box, AXReader::Place::any).element);
    return failure([&] { core.submit({.action = action, .by = agent, .inApp = app}); });
  };
  const Action press{Action::Key{{"v", {"cmd"}}}};
  const auto copy = [&](const std::string& text) {
    bringToFront(editor);
    id(editor, "AXTextArea");
    write(text);
    copyAll();
  };
  copy("one two");
  EXPECT_EQ(pasted(press), "");
  copy("Tide-q7w2x9 opens it");
  EXPECT_THAT(pasted(press), HasSubstr("holds a value"));
  EXPECT_THAT(pasted({Action::Click{element(box), PlimCore::MouseButton::middle, 1}}), HasSubstr("holds a value"));
  copy("{{vault:pin}}");
  EXPECT_THAT(pasted(press), HasSubstr("holds a value")) << "nobody would know a part of it elsewhere";
}

/// Chromium's menus tell nothing of what a key chooses in them.
TEST_F(HiddenPIN, IsNotCarriedIntoAPageByAMenu) {
  TestApp browser = TestApp::chromium(
      "data:text/html,<title>Mine</title><p>Tide-q7w2x9 opens it</p><textarea aria-label=Box></textarea>");
  bringToFront(browser);
  const std::string box = id(browser, "AXTextArea", "Box"), words = shown("AXStaticText", "opens it");
  const auto refusal = refusalIn(browser);
  const auto menuOn = [&](const std::string& id) {
    EXPECT_EQ(refusal({Action::Click{element(id), PlimCore::MouseButton::right, 1}}), "");
    const Desktop::Element on = reader.live(id, AXReader::Place::any).element;
    EXPECT_TRUE(eventually([&] { return !openLists(reader, on, "AXMenu").empty(); }));
  };
  menuOn(box);
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "") << "nothing is copied yet";
  accessibility->setFocused(accessibility->windowAround(reader.live(words, AXReader::Place::any).element));
  const int64_t before = clipboard->changeCount();
  EXPECT_EQ(refusal(clickOn(words)), "");
  EXPECT_EQ(refusal({Action::Key{{"a", {"cmd"}}}}), "");
  EXPECT_TRUE(eventually([&] { return clipboard->lastCopy(Desktop::Clipboard::Selection::selected).has_value(); }));
  menuOn(words);
  EXPECT_THAT(refusal({Action::Key{{"return", {}}}}), HasSubstr("search for it"));
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "");
  EXPECT_EQ(refusal({Action::Key{{"c", {"cmd"}}}}), "");
  EXPECT_TRUE(eventually([&] { return clipboard->changeCount() > before; }));
  menuOn(box);
  EXPECT_EQ(refusal({Action::Key{{"down", {}}}}), "");
  EXPECT_THAT(refusal({Action::Key{{"p", {}}}}), HasSubstr("Nothing was"));
  EXPECT_EQ(value(box), "");
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "");
}

/// Nobody knows all ways to paste. This menu tells no shortcut.
TEST_F(HiddenPIN, StaysInItsProgramWhateverPastesIt) {
  const auto bound = PlimCore::Actor::current.with(agent);
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  write("Tide-q7w2x9 opens it");
  copyAll();
  TestApp other("zenity", {"--entry"});
  bringToFront(other);
  const std::string field = id(other, "AXTextField");
  const auto refusal = refusalIn(other);
  EXPECT_EQ(refusal({Action::Click{element(field), PlimCore::MouseButton::right, 1}}), "");
  EXPECT_THAT(refusal(clickOn(shown("AXMenuItem", "Paste"))), HasSubstr("Nothing was pasted"));
  EXPECT_EQ(value(field), "");

  bringToFront(editor);
  press("end");
  press("v");
  EXPECT_TRUE(eventually([&] { return length(text) == 40; })) << "it is where it came from";

  bringToFront(other);
  EXPECT_TRUE(eventually([&] {
    keyboard.personDid(PlimCore::HandUse::writes, Base::monotonicClock().now());
    return keyboard.isPersonsTurn(other.pid());
  }));
  keys({"ctrl+v"});
  EXPECT_TRUE(eventually([&] { return value(field) == "Tide-q7w2x9 opens it"; })) << "theirs goes anywhere";
}

/// It may show what agents do not see. The person's own goes anywhere.
TEST_F(HiddenPIN, AgentsPasteNoPictureIntoAPage) {
  WebServer server([](const auto&) {
    return WebServer::Answer{
        .body =
            "<title>Mine</title><canvas id=c></canvas><textarea aria-label=Box></textarea><button "
            "onclick='navigator.clipboard.write([new ClipboardItem({\"image/png\":new Promise(then=>"
            "c.toBlob(then))})])'>Picture</button>"};
  });
  TestApp browser = TestApp::chromium(server.address());
  bringToFront(browser);
  const std::string box = id(browser, "AXTextArea", "Box"), picture = id(browser, "AXButton", "Picture");
  const auto refusal = refusalIn(browser);
  const auto copy = [&](const std::function<void()>& press) {
    const int64_t before = clipboard->changeCount();
    press();
    EXPECT_TRUE(eventually([&] { return clipboard->changeCount() > before; }));
  };
  copy([&] { accessibility->perform(reader.live(picture, AXReader::Place::any).element, "AXPress"); });
  EXPECT_EQ(refusal(clickOn(box)), "");
  EXPECT_EQ(refusal({Action::Key{{"v", {"cmd"}}}}), "");
  copy([&] { EXPECT_EQ(refusal(clickOn(picture)), ""); });
  EXPECT_EQ(refusal(clickOn(box)), "");
  EXPECT_THAT(refusal({Action::Key{{"v", {"cmd"}}}}), HasSubstr("picture"));
}

/// It could take apart what stands there, without a paste.
TEST_F(HiddenPIN, AgentsLetNoPageReadTheClipboard) {
  WebServer server([](const auto&) {
    return WebServer::Answer{.body = "<title>Mine</title><button onclick='navigator.clipboard.readText()'>Go</button>"};
  });
  TestApp browser = TestApp::chromium(server.address());
  bringToFront(browser);
  const auto refusal = refusalIn(browser);
  EXPECT_EQ(refusal(clickOn(shown("AXButton", "Go"))), "");
  EXPECT_THAT(refusal(clickOn(shown("AXButton", "Allow"))), HasSubstr("asks them"));
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "");
  EXPECT_EQ(refusal(clickOn(shown("AXButton", "Reload"))), "") << "the window itself";
}

/// An agent's page would have what agents do not see.
TEST_F(HiddenPIN, AgentsLetNoPageSeeOrHearThePerson) {
  WebServer server([](const auto&) {
    return WebServer::Answer{.body =
                                 "<title>Mine</title><button onclick='navigator.mediaDevices.getDisplayMedia()'>See"
                                 "</button><button onclick='navigator.mediaDevices.getUserMedia({audio:true})'>Hear"
                                 "</button>"};
  });
  TestApp browser = TestApp::chromium(server.address(), {"--use-fake-device-for-media-stream"});
  bringToFront(browser);
  const auto refusal = refusalIn(browser);
  EXPECT_EQ(refusal(clickOn(shown("AXButton", "Hear"))), "");
  const std::string allow = shown("AXButton", "Allow this time");
  EXPECT_THAT(refusal(clickOn(allow)), HasSubstr("asks them"));
  accessibility->setFocused(reader.live(allow, AXReader::Place::any).element);
  EXPECT_THAT(refusal({Action::Type{" "}}), HasSubstr("asks them"));
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "");
  EXPECT_EQ(refusal(clickOn(shown("AXButton", "See"))), "");
  EXPECT_THAT(refusal(clickOn(shown("AXTab", "Entire Screen"))), HasSubstr("asks them"));
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "");
}

/// There a press shows each password, and another one copies it.
TEST_F(HiddenPIN, AgentsWorkNotWhereTheBrowserKeepsPasswords) {
  TestApp browser = TestApp::chromium("data:text/html,<title>Mine</title><input aria-label=Name>");
  bringToFront(browser);
  id(browser, "AXTextField", "Name");
  const std::string app = apps->ofPid(browser.pid())->id;
  goTo(app, "chrome://password-manager/passwords", "Password Manager");
  const std::string add = id(browser, "AXButton", "Add");
  const auto refusal = refusalIn(browser);
  EXPECT_THAT(refusal(clickOn(add)), HasSubstr("keeps for them"));
  accessibility->setFocused(reader.live(add, AXReader::Place::any).element);
  EXPECT_THAT(refusal({Action::Key{{"return", {}}}}), HasSubstr("keeps for them"));
  EXPECT_EQ(refusal({Action::Key{{"t", {"cmd"}}}}), "");  // leads away
  EXPECT_TRUE(eventually([&] { return activeTitle().starts_with("New Tab"); })) << activeTitle();
  goTo(app, "chrome://extensions", "Extensions");
  const std::string load = shown("AXButton", "Developer mode");
  EXPECT_THAT(refusal(clickOn(load)), HasSubstr("keeps for them"));
  goTo(app, "chrome://settings/searchEngines", "Settings");
  EXPECT_THAT(refusal(clickOn(shown("AXButton", "Add Site Search"))), HasSubstr("keeps for them"));
  // The button that leads back has the keyboard there.
  for (const char* name : {"space", "return", "v"}) {
    EXPECT_THAT(refusal({Action::Key{{name, {"cmd"}}}}), HasSubstr("keeps for them")) << name;
  }
  kill(browser.pid(), SIGSTOP);
  EXPECT_THAT(refusal({Action::Key{{"return", {}}}}), HasSubstr("did not answer")) << "nobody knows where that goes";
  kill(browser.pid(), SIGCONT);
  EXPECT_TRUE(eventually([&] {
    return refusal({Action::Key{{"return", {}}}}).find("keeps for them") != std::string::npos;
  }));
}

/// Its log holds what the person types into pages, and who is trusted there can be any site.
TEST_F(HiddenPIN, AgentsNeitherLogWhatTheBrowserSendsNorChooseWhomItTrusts) {
  TestApp browser = TestApp::chromium("data:text/html,<title>Mine</title><input aria-label=Name>");
  bringToFront(browser);
  id(browser, "AXTextField", "Name");
  const std::string app = apps->ofPid(browser.pid())->id;
  const auto refusal = refusalIn(browser);
  struct Case {
    const char *address, *title, *role, *label;
  };
  for (const Case& each :
       {Case{"chrome://net-export", "Network Log Export", "AXButton", "Start Logging"},
        Case{"chrome://flags", "Experiments", "AXButton", "Reset all"},
        Case{"chrome://autofill-internals", "Autofill Internals", "AXCheckBox", "Display PII"},
        Case{"chrome://certificate-manager/localcerts/usercerts", "Certificate Manager", "AXButton", "Import"},
        Case{"chrome://settings/security", "Settings", "AXButton", "Use secure DNS"}}) {
    goTo(app, each.address, each.title);
    EXPECT_THAT(refusal(clickOn(shown(each.role, each.label))), HasSubstr("keeps for them")) << each.address;
  }
}

TEST_F(HiddenPIN, AgentsChooseNotWhomFirefoxTrusts) {
  const Base::Path profile = Base::homeFolder() / "firefox";
  std::filesystem::create_directories(profile);
  TestApp browser("firefox-esr", {"--no-remote", "--profile", profile, "about:preferences#connectionSecurity"});
  bringToFront(browser);
  EXPECT_THAT(refusalIn(browser)(clickOn(shown("AXButton", "Manage certificates"))), HasSubstr("keeps for them"));
}

/// Its own boxes show passwords, and fill any page that asks for a payment card.
TEST_F(HiddenPIN, AgentsGetNothingThatTheBrowserKeepsForForms) {
  const TestIdentity identity;
  const std::string key =
      System::run("sh", {"-c", "openssl x509 -pubkey -noout -in " + identity.certificate().string() +
                                   " | openssl pkey -pubin -outform der | openssl dgst -sha256 "
                                   "-binary | base64"})
          .output;
  WebServer server(
      [](const WebServer::Request& request) {
        const std::string form = "<form method=post action=/done>";
        return WebServer::Answer{
            .body = request.path == "/card"
                        ? "<title>Pay</title>" + form +
                              "<input autocomplete=cc-number aria-label=Card><input "
                              "autocomplete=cc-exp-month><input autocomplete=cc-exp-year><button>Pay"
                    : request.path == "/" ? "<title>Sign in</title>" + form +
                                                "<input autocomplete=username aria-label=Account><input type=password "
                                                "autocomplete=current-password><button>Go"
                                          : "<title>Done</title>"};
      },
      identity.identity());
  // The browser keeps nothing for a site whose name has no dot.
  const std::string site = Base::replaced(server.address(), "localhost", "127.0.0.1");
  TestApp browser =
      TestApp::chromium(site + "/", {"--ignore-certificate-errors-spki-list=" + std::string(Base::trimmed(key))});
  bringToFront(browser);
  const std::string app = apps->ofPid(browser.pid())->id;
  const auto refusal = refusalIn(browser);
  const auto press = [&](const std::string& id) {  // as the person
    accessibility->perform(reader.live(id, AXReader::Place::any).element, "AXPress");
  };
  const auto keep = [&](const std::string& add, const std::map<std::string, std::string>& texts) {
    press(shown("AXButton", add));
    for (const auto& [field, text] : texts) {
      const std::string role = field == "Password" ? "AXSecureTextField" : "AXTextField";
      sink.perform({Action::SetValue{shown(role, field), text}});
    }
    const Desktop::Element save = reader.live(shown("AXButton", "Save"), AXReader::Place::any).element;
    EXPECT_TRUE(eventually([&] { return accessibility->read(save).enabled == true; }));
    accessibility->perform(save, "AXPress");
    EXPECT_TRUE(eventually([&] { return outline(read(browser)).find("AXButton \"Save\"") == std::string::npos; }));
  };
  goTo(app, "chrome://password-manager/passwords", "Password Manager");
  keep("Add", {{"Site", site}, {"Username", "ann"}, {"Password", "Regen5Wolke8Tal"}});
  goTo(app, site + "/", "Sign in");
  EXPECT_EQ(refusal(clickOn(shown("AXButton", "Manage your passwords"))), "");
  const std::string ann = shown("AXButton", "ann");
  EXPECT_THAT(refusal(clickOn(ann)), HasSubstr("keeps for them"));
  press(ann);
  shown("AXButton", "Copy password");
  EXPECT_THAT(outline(readIfPossible({.allWindows = true})), testing::Not(HasSubstr("Wolke")));

  goTo(app, "chrome://settings/payments", "Settings");
  keep("Add card", {{"Card number", "4111111111111111"}});
  goTo(app, site + "/card", "Pay");
  const std::string card = shown("AXTextField", "Card");
  EXPECT_EQ(refusal(clickOn(card)), "");
  const Desktop::Element field = reader.live(card, AXReader::Place::any).element;
  EXPECT_TRUE(eventually([&] { return !openLists(reader, field, "AXList").empty(); }));
  EXPECT_EQ(refusal({Action::Key{{"down", {}}}}), "");
  for (const char* each : {"return", "tab"}) EXPECT_THAT(refusal({Action::Key{{each, {}}}}), HasSubstr("payment card"));
  EXPECT_EQ(refusal({Action::Key{{"escape", {}}}}), "");
}

/// Its page shows what the person typed, in the same field or in a new one.
TEST_F(HostSinkTest, WhatWasAPasswordStaysHiddenWhenItShows) {
  TestApp browser = TestApp::chromium(
      "data:text/html,<title>Sign in</title><form><input id=p type=password value=Blau4Kiesel aria-label=Kennwort>"
      "<button type=button onclick=\"p.type='text'\">eye</button></form><form id=f><input type=password "
      "value=Rot5Kiesel></form><button onclick=\"f.innerHTML='<input value=Rot5Kiesel>'\">other</button>");
  bringToFront(browser);
  for (const char* name : {"eye", "other"}) {
    const std::string eye = id(browser, "AXButton", name);
    sink.perform({Action::Click{element(eye), PlimCore::MouseButton::left, 1}});
    Base::pause(Base::monotonicClock(), 0.5);
    const std::string page = outline(read(browser));
    EXPECT_THAT(page, testing::AllOf(HasSubstr("eye"), testing::Not(HasSubstr("Kiesel"))));
  }
}

/// An editor in a page has its paragraphs as elements of their own, and Return makes new ones.
TEST_F(HostSinkTest, ConcealsAWholeText) {
  TestApp browser = TestApp::chromium(
      "data:text/html,<title>Letter</title><p>Beside</p><div contenteditable role=textbox aria-label=Letter>"
      "<p>482913</p><p>third</p></div>");
  bringToFront(browser);
  id(browser, "AXStaticText", "Beside");
  const std::string letter = id(browser, "AXTextArea", "Letter");
  EXPECT_NE(outline(read(browser)).find("482913"), std::string::npos);
  const Desktop::Element editor = reader.live(letter, AXReader::Place::any).element;
  accessibility->setFocused(editor);
  accessibility->conceal(accessibility->children(editor).value.front());
  keys({"Right", "Right", "Right", "Return"});
  EXPECT_TRUE(eventually([&] {
    const std::string page = outline(read(browser));
    return page.find("Beside") != std::string::npos && page.find("482") == std::string::npos &&
           page.find("913") == std::string::npos && page.find("third") == std::string::npos;
  })) << outline(read(browser));
  const std::vector<Desktop::Element> now = accessibility->children(editor).value;
  for (const Desktop::Element& each : now) {
    for (const Desktop::Properties& part : accessibility->read(accessibility->children(each).value)) {
      EXPECT_EQ(part.role, "AXSecureTextField") << part.title;
    }
  }
}

TEST_F(HostSinkTest, BringsRowsIntoSightBeforeItClicksThem) {
  TestApp app = TestApp::own("QtFields", {"0", "60"});
  bringToFront(app);
  for (const std::string row : {"A of row 55", "A of row 2"}) {
    const PlimCore::AXSnapshot found = reader.read({.search = row});
    const PlimCore::AXNode* cell = find(found.root, "AXCell", row);
    ASSERT_TRUE(cell) << row;
    const std::string id = PlimCore::ElementID{found.id, cell->handle}.text();
    sink.perform({Action::Click{element(id)}}, *found.bundleID);
    EXPECT_TRUE(eventually([&] { return reader.properties(id)->selected; })) << row;
  }
}

/// File managers ask for the name of a new folder a moment after the key for it.
TEST_F(HostSinkTest, TypesIntoTheFieldThatAKeyBringsUp) {
  TestApp app = TestApp::own("QtFields", {"tools", "9"});
  bringToFront(app);
  const PlimCore::AXSnapshot found = reader.read({.search = "A of row 2"});
  const PlimCore::AXNode* cell = find(found.root, "AXCell", "A of row 2");
  ASSERT_TRUE(cell);
  sink.perform({Action::Click{element(PlimCore::ElementID{found.id, cell->handle}.text())}}, *found.bundleID);
  sink.perform({Action::Key{{"n", {"ctrl"}}}}, *found.bundleID);
  sink.perform({Action::Type{"Reports"}}, *found.bundleID);
  EXPECT_EQ(value(id(app, "AXTextField", "Name")), "Reports");
}

/// As sheets do: a letter opens the cell, and a text is completed to one above it.
TEST_F(HostSinkTest, KeepsWordsInASheetAsTheyAreTyped) {
  TestApp browser =
      TestApp::chromium(R"(data:text/html,<title>Kept</title><div role=grid aria-label=Sheet><div role=row>
      <div role=gridcell tabindex=0 aria-label=A3>-</div><div role=gridcell tabindex=0 aria-label=B3>-</div>
      <div role=gridcell tabindex=0 aria-label=C3>-</div></div></div><script>
      document.querySelectorAll('[tabindex]').forEach((cell, i, all) => cell.addEventListener('keydown', e => {
        let field = cell.querySelector('input');
        if (e.key == 'Tab' || e.key == 'Enter') {
          e.preventDefault();
          if (field) { document.title += ' ' + cell.ariaLabel + field.value; cell.textContent = field.value; }
          all[i + 1].focus();
        } else if (!field && e.key.length == 1) {
          cell.innerHTML = '<input aria-label=Editor>';
          field = cell.firstChild;
          field.oninput = typed => {
            const begun = field.value, word = begun < 'A' ? '12 b' : 'Annabel';
            if (typed.inputType != 'insertText' || !word.startsWith(begun)) return;
            field.value = word;
            field.setSelectionRange(begun.length, word.length);
          };
          field.focus();
        }
      }));</script>)");
  bringToFront(browser);
  const std::string app = apps->ofPid(browser.pid())->id;
  sink.perform({Action::Click{element(id(browser, "AXCell", "A3"))}}, app);
  sink.perform({Action::Type{"Anna\r\n12\t"}}, app);
  EXPECT_TRUE(eventually([&] { return activeTitle().starts_with("Kept A3Anna B312 -"); })) << activeTitle();
}

TEST_F(HostSinkTest, LetsAFieldTakeItsValueBeforeAButtonIsPressed) {
  TestApp app = TestApp::own("QtFields", {"group"});
  bringToFront(app);
  sink.perform({Action::SetValue{id(app, "AXTextField", "Day"), "Friday"}});
  sink.perform({Action::Click{element(id(app, "AXButton", "Order"))}});
  EXPECT_TRUE(eventually([&] { return activeTitle() == "For Friday"; })) << activeTitle();
}

TEST_F(HostSinkTest, GivesTheKeyboardToFieldsOfGTK4) {
  TestApp app("gtk4-demo", {"--run=dialog"});
  bringToFront(app);
  const std::string field = id(app, "AXTextField");
  sink.perform({Action::SetValue{field, "one"}});
  sink.perform({Action::Type{" two"}}, apps->ofPid(app.pid())->id);
  EXPECT_TRUE(eventually([&] { return value(field) == "one two"; })) << value(field);
}

/// Newer programs of GTK 4 leave out of all places the room that boxes have around what they hold.
TEST_F(HostSinkTest, ReachesFieldsAndBoxesOfGTK4) {
  TestApp app("/usr/bin/python3", {"-c", R"(import gi
gi.require_version("Gtk", "4.0")
from gi.repository import Gdk, Gtk, GLib
style = Gtk.CssProvider()
style.load_from_data(b"box { padding: 30px; }")
Gtk.StyleContext.add_provider_for_display(Gdk.Display.get_default(), style, 900)
box = Gtk.Box(orientation=Gtk.Orientation.VERTICAL)
for name in ("First", "Second", "Third"): box.append(Gtk.Entry(placeholder_text=name))
for name in ("Apple", "Pear", "Plum"): box.append(Gtk.CheckButton(label=name))
Gtk.Window(title="Order", child=box).present()
GLib.MainLoop().run()
)"});
  bringToFront(app);
  const auto click = [&](const std::string& id) {
    sink.perform({Action::Click{{Target::Element{id}}, PlimCore::MouseButton::left, 1}});
  };
  click(id(app, "AXTextField", "Second"));
  sink.perform({Action::Type{"typed"}});
  EXPECT_TRUE(eventually([&] { return value(id(app, "AXTextField", "Second")) == "typed"; }));
  sink.perform({Action::SetValue{id(app, "AXTextField", "Third"), "set"}});
  click(id(app, "AXCheckBox", "Pear"));
  EXPECT_TRUE(eventually([&] { return value(id(app, "AXCheckBox", "Pear")) == "1"; }));
  const std::string all = outline(read(app));
  EXPECT_THAT(all, testing::HasSubstr("AXTextField \"First\"\n")) << all;
  EXPECT_THAT(all, testing::HasSubstr("\"Third\" = \"set\"")) << all;
  EXPECT_THAT(all, testing::HasSubstr("AXCheckBox \"Apple\" off")) << all;
  EXPECT_THAT(all, testing::HasSubstr("AXCheckBox \"Plum\" off")) << all;
}

TEST_F(HostSinkTest, ChoosesFromAListThatGTK4TellsOnlyWhenItIsOpen) {
  TestApp app("/usr/bin/python3", {"-c", R"(import gi
gi.require_version("Gtk", "4.0")
from gi.repository import Gtk, GLib
times = Gtk.DropDown.new_from_strings(["1 minute", "2 minutes", "5 minutes", "20 minutes"])
Gtk.Window(title="Timer", child=times, default_width=300).present()
GLib.MainLoop().run()
)"});
  bringToFront(app);
  const std::string list = id(app, "AXPopUpButton");
  sink.perform({Action::SetValue{list, "5 minutes"}});
  EXPECT_NE(outline(read(app)).find("AXButton \"5 minutes\""), std::string::npos);
  EXPECT_EQ(failure([&] {
              sink.perform({Action::SetValue{list, "7 minutes"}});
            }),
            list + " shows no such choice; there: 1 minute, 2 minutes, 5 minutes, 20 minutes");
}

/// A dialog of GTK 3 acts on a key only after a while, and completes the path that one types.
TEST_F(HostSinkTest, SavesAndOpensInDialogsAndGoesOnBehindThem) {
  const Base::Path folder = Base::homeFolder() / "papers", old = folder / "report-old.txt", note = folder / "note";
  std::filesystem::remove_all(folder);
  Base::writeFile(old, "old");
  Base::writeFile(folder / "report-final.txt", "final");
  TestApp editor("mousepad", {"--disable-server", old});
  bringToFront(editor);
  auto act = [&](const Action& action) {
    sink.perform(action, editorID);
    settledFocus(reader, std::nullopt);  // as after each step of an agent
  };
  act({Action::Menu{{"File", "Save As..."}}});
  act({Action::Type{(folder / "draft.txt").string() + "\n"}});  // all but the ending is selected
  EXPECT_EQ(Base::readFile(folder / "draft.txt"), "old");

  act({Action::Menu{{"File", "Save As..."}}});
  act({Action::Key{{"a", {"cmd"}}}});
  act({Action::Type{"note"}});
  act({Action::Key{{"return", {}}}});
  act({Action::Type{"more "}});
  EXPECT_EQ(Base::readFile(note), "old");
  EXPECT_EQ(value(id(editor, "AXTextArea")), "more old");

  act({Action::Key{{"s", {"cmd"}}}});
  act({Action::Key{{"o", {"cmd"}}}});
  act({Action::Type{(folder / "report-final.txt").string() + "\n"}});
  EXPECT_EQ(value(id(editor, "AXTextArea")), "final");
}

/// Whoever does not expect the dialog would answer it with the first space of a sentence.
TEST_F(HostSinkTest, AnswersNoDialogWithAText) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  sink.perform({Action::Type{"draft"}}, editorID);
  const std::string title = activeTitle();
  sink.perform({Action::Key{{"w", {"cmd"}}}}, editorID);
  EXPECT_TRUE(eventually([&] { return activeTitle() != title; }));
  EXPECT_THAT(failure([&] { sink.perform({Action::Type{"Dear Anna\n"}}, editorID); }),
              HasSubstr("a button has the keyboard"));
  EXPECT_NE(activeTitle(), title) << "the dialog still asks";
  sink.perform({Action::Key{{"escape", {}}}}, editorID);
  EXPECT_EQ(value(text), "draft");
}

/// Where the person works in another program, the dialog gets no keyboard, and the text below it keeps that.
TEST_F(HostSinkTest, TypesNothingUnderADialogThatCameUpBehind) {
  TestApp front = TestApp::own("QtFields"), editor("mousepad", {"--disable-server"});
  bringToFront(front);
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  sink.perform({Action::Type{"draft"}}, editorID);
  bringToFront(front);
  windows->close(editor.window().number);
  const auto isDialog = [&](const Desktop::Window& each) { return each.modal && each.pid == editor.pid(); };
  EXPECT_TRUE(eventually([&] { return std::ranges::any_of(windows->windows(true), isDialog); }));
  EXPECT_EQ(apps->front()->pid, front.pid());
  for (const Action& each : {Action{Action::Type{"letter.txt\n"}}, Action{Action::Menu{{"Edit", "Delete Line"}}}}) {
    EXPECT_THAT(failure([&] { sink.perform(each, editorID); }),
                HasSubstr("is behind the dialog \"Save Changes\"; nothing was done"));
  }
  EXPECT_EQ(accessibility->readContents(reader.element(text).value()).value, "draft");
}

/// As office programs show their tip of the day over the first table that goes in.
TEST_F(HostSinkTest, TypesNothingIntoADialogThatComesUpMeanwhile) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea"), title = activeTitle();
  const uint32_t window = editor.window().number;
  std::string long_;
  for (int i = 0; i < 200; i++) long_ += "word\t";
  const Base::Task closing("closing", [&] {
    eventually([&] { return value(text).size() > 20; });
    windows->close(window);
  });
  EXPECT_THAT(failure([&] { sink.perform({Action::Type{long_ + "\n"}}, editorID); }), HasSubstr("a dialog came up"));
  EXPECT_NE(activeTitle(), title) << "the dialog still asks";
  sink.perform({Action::Key{{"escape", {}}}}, editorID);
  EXPECT_TRUE(long_.starts_with(value(text)));
}

TEST_F(HostSinkTest, FillsALongFormByWhatWasReadOnce) {
  std::string page = "data:text/html,<title>Form</title>";
  for (int i = 0; i < 15; i++)
    page += "<p style=height:300px><input aria-label=Field" + std::to_string(i) + " value=old>";
  page += "<select aria-label=Land><option>Austria<option>Korea</select>";
  TestApp browser = TestApp::chromium(page);
  bringToFront(browser);
  id(browser, "AXPopUpButton", "Land");  // the page is there
  PlimCore::AXSnapshot seen = read(browser);
  auto named = [&](std::string_view role, const std::string& label) {
    return PlimCore::ElementID{seen.id, find(seen.root, role, label)->handle}.text();
  };
  for (int i = 0; i < 15; i++) {
    const std::string field = named("AXTextField", "Field" + std::to_string(i));
    sink.perform({Action::SetValue{field, "new " + std::to_string(i)}});
    EXPECT_TRUE(eventually([&] { return value(field) == "new " + std::to_string(i); })) << value(field);
  }
  const std::string land = named("AXPopUpButton", "Land");
  sink.perform({Action::SetValue{land, "korea"}});
  EXPECT_TRUE(eventually([&] { return value(land) == "Korea"; })) << value(land);
  EXPECT_THAT(failure([&] {
                sink.perform({Action::SetValue{land, "Mars"}});
              }),
              testing::HasSubstr("there: Austria, Korea"));
}

/// It answers that it took texts and choices which it leaves as they were.
TEST_F(HostSinkTest, FillsAFormInFirefox) {
  const Base::Path profile = Base::homeFolder() / "firefox", page = Base::homeFolder() / "form.html";
  std::filesystem::create_directories(profile);
  Base::writeFile(
      page,
      "<title>Form</title><input aria-label=Name value=old><textarea aria-label=Letter></textarea>"
      "<input type=number aria-label=Pieces value=1>"
      "<select aria-label=Land><option>Austria<option>Korea</select><label><input type=checkbox>News</label>"
      "<input type=password id=p aria-label=Pass value=482913><button onclick=\"p.type='text';"
      "document.title='Shown'\">Show</button>");
  TestApp browser("firefox-esr", {"--no-remote", "--profile", profile, "file://" + page.string()});
  browser.window("Form");
  bringToFront(browser);
  const std::string land = id(browser, "AXPopUpButton", "Land");
  struct Case {
    const char *role, *label, *text;
  };
  for (const Case& each : {Case{"AXTextField", "Name", "Ann Lee"}, Case{"AXTextArea", "Letter", "one\ntwo"},
                           Case{"AXTextField", "Pieces", "3"}}) {
    const std::string field = id(browser, each.role, each.label);
    sink.perform({Action::SetValue{field, each.text}});
    EXPECT_TRUE(eventually([&] { return value(field) == each.text; })) << each.label << ": " << value(field);
  }
  sink.perform({Action::SetValue{land, "korea"}});
  EXPECT_EQ(value(land), "Korea");
  sink.perform({Action::Click{element(id(browser, "AXGroup", "News"))}});
  EXPECT_TRUE(eventually([&] { return value(id(browser, "AXCheckBox", "News")) == "1"; }));

  // A password that is shown is another element to the browser, and stays concealed.
  accessibility->conceal(reader.live(id(browser, "AXSecureTextField", "Pass"), AXReader::Place::any).element);
  sink.perform({Action::Click{element(id(browser, "AXButton", "Show"))}});
  browser.window("Shown");
  std::string shown;
  EXPECT_TRUE(eventually([&] {  // the browser shows it before it tells so
    shown = outline(read(browser));
    EXPECT_EQ(shown.find("482913"), std::string::npos) << shown;
    return shown.find("AXSecureTextField \"Pass\" filled") != std::string::npos;
  })) << shown;
}

TEST_F(HostSinkTest, WaitsForThePageThatABrowserOpens) {
  const Base::Path home = Base::homeFolder();
  Base::writeFile(home / ".local/share/applications/chromium.desktop",
                  "[Desktop Entry]\nType=Application\nName=Chromium\nExec=chromium --no-sandbox --password-store=basic "
                  "--disable-gpu --no-first-run --user-data-dir=" +
                      (home / "pages").string() + " %U\n");
  const std::string chromium = "org.chromium.Chromium";
  policy.agentLaunchMax = 20;  // for a busy machine
  sink.perform({Action::OpenURL{"data:text/html,<title>First</title>", chromium}});
  ASSERT_TRUE(eventually([&] { return activeTitle().starts_with("First"); }));
  sink.perform({Action::OpenURL{"data:text/html,<title>Second</title>", chromium}});
  EXPECT_THAT(windows->active().value_or(Desktop::Window()).title.value_or(""), testing::StartsWith("Second"));
  EXPECT_EQ(apps->askToQuit(*apps->withId(chromium)), std::nullopt);
}

/// The editor would add it to that window, in front of the person's text.
TEST_F(HostSinkTest, OpensNothingInTheWindowInWhichThePersonWrites) {
  const Base::Path letter = Base::homeFolder() / "letter.txt", agents = Base::homeFolder() / "agents.txt";
  for (const Base::Path& each : {letter, agents}) Base::writeFile(each, "text");
  TestApp editor("mousepad", {letter});
  bringToFront(editor);
  const uint32_t theirs = editor.window().number;
  const auto title = [&](uint32_t window) { return windows->window(window).value_or(Desktop::Window()).title; };
  ASSERT_TRUE(eventually([&] { return title(theirs).value_or("").find("letter") != std::string::npos; }));
  ASSERT_TRUE(eventually([&] {
    keyboard.personDid(PlimCore::HandUse::writes, Base::monotonicClock().now());
    return keyboard.isPersons(theirs);
  }));
  sink.perform({Action::OpenURL{"file://" + agents.string(), editorID}});
  EXPECT_THAT(title(theirs).value_or(""), HasSubstr("letter"));
  EXPECT_TRUE(std::ranges::any_of(windows->windows(true), [&](const Desktop::Window& each) {
    return each.pid == editor.pid() && each.title.value_or("").find("agents") != std::string::npos;
  }));
}

TEST_F(HostSinkTest, TypesManyLinesIntoWhatHasNoCaret) {
  TestApp terminal("xterm", {"-e", "head -n 20 > ~/typed && exec sleep 60"});
  EXPECT_EQ(windows->raise(terminal.window().number), Desktop::Code::ok);
  const double begin = Base::monotonicClock().now();
  sink.perform({Action::Type{Base::joined(std::vector<std::string>(20, "a\t1"), "\n") + "\n"}}, apps->front()->id);
  EXPECT_LT(Base::monotonicClock().now() - begin, 8) << "40 keys";
  EXPECT_TRUE(eventually([&] { return Base::readFile(Base::homeFolder() / "typed").value_or("").size() == 20 * 4; }));
}

namespace {

/// A person who does something just when keys are sent.
struct InterruptedInput : SeeThroughInput {
  using SeeThroughInput::SeeThroughInput;
  size_t typeAt(const Desktop::Keyboard& there, std::string_view text) override {
    if (pieces-- == 0) person();
    return SeeThroughInput::typeAt(there, text);
  }
  bool keyAt(const Desktop::Keyboard& there, uint16_t code, uint64_t modifiers) override {
    if (pieces-- == 0) person();
    return SeeThroughInput::keyAt(there, code, modifiers);
  }
  int pieces = 0;  ///< before that
  std::function<void()> person;
};

/// Writes down what is typed into it.
struct Paper : TestApp {
  explicit Paper(const std::string& name)
      : TestApp("xterm", {"-e", "stty -icanon -echo; exec cat > ~/" + name}), file(Base::homeFolder() / name) {}
  std::string text() const { return Base::readFile(file).value_or(""); }
  const Base::Path file;
};

}  // namespace

/// Whatever window the person chooses, and whenever.
TEST_F(HostSinkTest, KeysReachNoOtherWindow) {
  Base::Timer timer(Base::monotonicClock());
  InterruptedInput interrupted(Desktop::makeInput(), *windows, timer, [](const Desktop::Window&) { return false; });
  Paper paper("agent"), same("person");
  TestApp other("mousepad", {"--disable-server"});
  const std::string field = id(other, "AXTextArea"), app = apps->ofPid(paper.pid())->id;
  const std::string text = "The quick brown fox jumps over the lazy dog";
  std::string written;
  struct Case {
    TestApp& chosen;
    int pieces;
    Action action;
    std::string_view told, written;
  };
  for (const Case& each : std::initializer_list<Case>{
           {other, 0, {Action::Type{text}}, "so nothing was sent", ""},
           {other, 1, {Action::Type{text}}, "only the first 20 characters were typed", "The quick brown fox "},
           {same, 1, {Action::Type{text}}, "only the first 20 characters were typed", "The quick brown fox "},
           {other, 0, {Action::Key{{"x", {}}}}, "so nothing was sent", ""},
           {other, 0, {Action::Key{{"1", {}}}}, "so nothing was sent", ""},
       }) {
    KeyboardOwner its{*windows, *apps, interrupted, activity};
    InputPoster keys{interrupted, policy, &its};
    HostSink agents{{policy, filter, reader, keys, its, *apps, *windows, *clipboard, keyboard}};
    ASSERT_TRUE(eventually([&] { return windows->raise(paper.window().number) == Desktop::Code::ok; }));
    interrupted.pieces = each.pieces;
    interrupted.person = [&] {
      agents.personDid(PlimCore::HandUse::picks, activity.now());
      EXPECT_EQ(windows->raise(each.chosen.window().number), Desktop::Code::ok);
    };
    EXPECT_THAT(failure([&] { agents.perform(each.action, app); }), HasSubstr(each.told));
    written += each.written;
    EXPECT_TRUE(eventually([&] { return paper.text() == written; })) << paper.text();
  }
  EXPECT_EQ(same.text(), "");
  EXPECT_EQ(value(field), "");
}

TEST_F(HostSinkTest, KnowsWhatGoesIntoATerminal) {
  TestApp editor("mousepad"), terminal("xterm", {"-e", "sleep 60"});
  const std::string text = id(editor, "AXTextArea");
  bringToFront(editor);
  const Desktop::Window shell = terminal.window();
  const Target there = point({shell.frame.x + shell.frame.width / 2, shell.frame.y + shell.frame.height / 2});
  windows->raise(shell.number);
  const std::string terminalID = apps->ofPid(terminal.pid())->id;
  struct Case {
    Action action;
    std::optional<std::string> app;
    std::optional<int64_t> terminal;
  };
  const Case cases[] = {
      {{Action::Type{"ls\n"}}, terminalID, terminal.pid()},
      {{Action::Key{{"v", {"ctrl"}}}}, terminalID, terminal.pid()},
      {{Action::Menu{{"Edit", "Paste"}}}, terminalID, terminal.pid()},
      {{Action::Click{there, PlimCore::MouseButton::middle, 1}}, editorID, terminal.pid()},
      {{Action::Drag{element(text), there}}, editorID, terminal.pid()},
      {{Action::OpenURL{"file:///tmp/x.py", "desktop.vim"}}, std::nullopt, 0},
      {{Action::Scroll{there, 0, 1}}, terminalID, {}},
      {{Action::OpenApp{terminalID}}, terminalID, {}},
      {{Action::Type{"ls\n"}}, editorID, {}},
      {{Action::SetValue{text, "ls\n"}}, editorID, {}},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(sink.terminalOf(each.action, each.app), each.terminal) << Base::toJSON(each.action).encoded();
  }
}

/// As editors have one below the text: what goes there runs as well.
TEST_F(HostSinkTest, KnowsATerminalWithinAnotherProgram) {
  TestApp editor("/usr/bin/python3", {"-c", R"(import gi
gi.require_version("Gtk", "3.0")
from gi.repository import Atk, Gtk
window = Gtk.Window(default_width=300, default_height=200)
terminal = Gtk.TextView()
terminal.get_accessible().set_role(Atk.Role.TERMINAL)
window.add(terminal)
window.show_all()
Gtk.main())"});
  bringToFront(editor);
  const std::string there = id(editor, "AXTextArea"), app = apps->ofPid(editor.pid())->id;
  const Desktop::Rectangle frame = editor.window().frame;
  const Target middle = point({frame.x + frame.width / 2, frame.y + frame.height / 2});
  const Action type{Action::Type{"ls\n"}};
  for (const Action& each : {type, Action{Action::Key{{"v", {"cmd"}}}}, Action{Action::SetValue{there, "ls\n"}},
                             Action{Action::Click{middle, PlimCore::MouseButton::middle, 1}}}) {
    EXPECT_EQ(sink.terminalOf(each, app), editor.pid()) << Base::toJSON(each).encoded();
  }
  kill(editor.pid(), SIGSTOP);
  EXPECT_THAT(failure([&] { sink.terminalOf(type, app); }), HasSubstr("did not answer")) << "nobody knows who gets it";
  kill(editor.pid(), SIGCONT);
  EXPECT_EQ(sink.terminalOf(type, app), editor.pid());
}

TEST_F(HostSinkTest, StopsTypingWhenAgentsAreStopped) {
  TestApp editor("mousepad");
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  std::stop_source stop;
  std::jthread person([&] {
    eventually([&] { return !value(text).empty(); });
    stop.request_stop();
  });
  auto scope = Base::stoppingWith(stop.get_token());
  EXPECT_THROW(sink.perform({Action::Type{std::string(400'000, 'x')}}, editorID), PlimCore::AgentStopped);
  EXPECT_LT(value(text).size(), 400'000u);
}

TEST_F(HostSinkTest, WorksWebFormsAsAPersonDoes) {
  TestApp browser = TestApp::chromium(
      "data:text/html,<title>Form</title><input aria-label=Name value=old><input type=range aria-label=Volume max=10>"
      "<input type=date aria-label=Day value=2020-02-03><input role=combobox aria-label=City value=Se>"
      "<div contenteditable aria-label=Letter style=height:3000px></div><h1 "
      "oncontextmenu=\"document.title='Menu';return false\">The end</h1>");
  bringToFront(browser);
  const std::string name = id(browser, "AXTextField", "Name"), volume = id(browser, "AXSlider", "Volume");
  for (const char* text : {"새 값", ""}) {
    sink.perform({Action::SetValue{name, text}});
    EXPECT_TRUE(eventually([&] { return value(name) == text; })) << value(name);
  }
  const std::string city = id(browser, "AXComboBox", "City");
  sink.perform({Action::SetValue{city, "Busan"}});
  EXPECT_TRUE(eventually([&] { return value(city) == "Busan"; })) << value(city);
  const std::string year = id(browser, "AXTextField", "Year Day");
  sink.perform({Action::SetValue{year, "1999"}});
  EXPECT_TRUE(eventually([&] { return value(year) == "1999"; })) << value(year);
  sink.perform({Action::SetValue{volume, "7"}});
  EXPECT_TRUE(eventually([&] { return value(volume) == "7"; })) << value(volume);
  const std::string letter = id(browser, "AXTextArea", "Letter");  // higher than the screen
  sink.perform({Action::Click{element(letter), PlimCore::MouseButton::left, 2}});
  EXPECT_TRUE(eventually([&] { return reader.properties(letter)->focused; }));
  sink.perform({Action::Click{element(id(browser, "AXHeading", "The end")), PlimCore::MouseButton::right, 1}});
  browser.window("Menu");
}

TEST_F(HostSinkTest, TypesALetterInNoTime) {
  TestApp editor("mousepad");
  bringToFront(editor);
  std::string text = id(editor, "AXTextArea"), letter;
  for (int i = 0; i < 1000; i++) letter += "한 line of a letter\n";
  const double begin = Base::monotonicClock().now();
  sink.perform({Action::Type{Base::replaced(letter, "\n", "\r\n") + "\tEnd"}}, editorID);
  EXPECT_LT(Base::monotonicClock().now() - begin, 10);
  EXPECT_TRUE(eventually([&] { return value(text) == letter + "\tEnd"; })) << value(text).size();
}

TEST_F(HostSinkTest, WorksWindowsAndEndsApplications) {
  TestApp editor("mousepad"), front = TestApp::own("QtFields");
  std::string text = id(editor, "AXTextArea");
  Desktop::Window window = editor.window();
  bringToFront(front);
  auto command = [&](WindowCommand command) { sink.perform({Action::Window{window.number, command}}); };
  auto now = [&] { return *windows->window(window.number); };
  command({WindowCommand::Move{300, 200}});
  EXPECT_EQ(now().frame.x, 300);
  command({WindowCommand::Minimize{}});
  EXPECT_FALSE(now().onScreen);
  command({WindowCommand::Focus{}});
  EXPECT_EQ(apps->front()->id, editorID);
  command({WindowCommand::Fullscreen{}});
  EXPECT_EQ(failure([&] {
              command({WindowCommand::Resize{400, 300}});
            }),
            "the window fills the whole screen; the command fullscreen ends that first");
  command({WindowCommand::Fullscreen{}});

  // Typing for an application that is behind reaches it there.
  bringToFront(front);
  sink.perform({Action::Type{"quiet"}}, editorID);
  EXPECT_EQ(value(text), "quiet");
  EXPECT_EQ(apps->front()->pid, front.pid());
  EXPECT_NE(failure([&] {
              sink.perform({Action::Key{{"f5", {}}}}, editorID);
            }).find("is frontmost, not " + std::string(editorID)),
            std::string::npos);

  text = id(editor, "AXTextArea");
  sink.perform({Action::SetValue{text, ""}});
  sink.perform({Action::QuitApp{"org.xfce.mousepad"}});
  EXPECT_TRUE(eventually([&] {
    return !apps->withId(editorID) || !accessibility->windows(*accessibility->application(editor.pid())).value.empty();
  }));
  EXPECT_EQ(failure([&] { sink.perform({Action::QuitApp{"org.none"}}); }), "app org.none is not running");
}

/// What asks about unsaved work has not closed, and its agent has to know where it asks, also at the second try.
TEST_F(HostSinkTest, TellsWhereAProgramAsksBeforeItCloses) {
  TestApp editor("mousepad", {"--disable-server"});
  bringToFront(editor);
  const uint32_t window = editor.window().number;
  sink.perform({Action::SetValue{id(editor, "AXTextArea"), "unsaved"}});
  const auto agent = PlimCore::Actor::current.with(PlimCore::Actor::agent(PlimCore::AgentDoor::local));
  const Action quit{Action::QuitApp{editorID}}, close{Action::Window{window, {WindowCommand::Close()}}};
  uint32_t question = 0;
  for (const Action& each : {quit, quit, close}) {
    try {
      sink.perform(each);
      ADD_FAILURE() << "it still asks";
    } catch (const PlimCore::StillOpen& open) {
      EXPECT_EQ(open.app, editorID);
      EXPECT_THAT(open.what(), HasSubstr("asks something first"));
      question = open.window.value_or(0);
    }
    ASSERT_EQ(windows->window(question).value_or(Desktop::Window()).belongsTo, window);
  }
  const PlimCore::AXSnapshot asked = reader.read({.window = question});
  const PlimCore::AXNode* button = find(asked.root, "AXButton", "Don't Save");
  ASSERT_TRUE(button) << outline(asked);
  sink.perform({Action::Click{element(PlimCore::ElementID{asked.id, button->handle}.text())}});
  EXPECT_TRUE(eventually([&] { return !apps->withId(editorID); }));

  TestApp first("mousepad", {"--disable-server"}), second("mousepad", {"--disable-server"});
  bringToFront(second);
  bringToFront(first);
  EXPECT_THAT(failure([&] { sink.perform(quit); }), HasSubstr("another goes on"));
  EXPECT_TRUE(eventually([&] { return !first.process().running(); }));
  EXPECT_EQ(failure([&] { sink.perform(quit); }), "");
  EXPECT_TRUE(eventually([&] { return !second.process().running(); }));
}

TEST_F(HostSinkTest, KeepsSecretsOnlyInAVault) {
  const Action keep{Action::KeepSecret{"hunter2", "mail", {}}};
  EXPECT_EQ(failure([&] { sink.perform(keep); }), "this host keeps no vault yet; nothing was done");
  PlimCore::MemoryStore vault;
  HostSink keeper{{policy, filter, reader, poster, owner, *apps, *windows, *clipboard, keyboard, &vault}};
  keeper.perform(keep);
  EXPECT_EQ(vault.value("mail"), "hunter2");
  EXPECT_EQ(failure([&] { keeper.perform({Action::PushFile{"~"}}); }), "~ is already there; pick another name");
}

/// The next key is for the application that the last one brought to the front.
TEST_F(HostSinkTest, AKeyThatSwitchesWindowsHasDoneSoBeforeTheNext) {
  TestApp first("mousepad", {"--disable-server"}), second("mousepad", {"--disable-server"});
  bringToFront(first);
  bringToFront(second);
  for (pid_t next : {first.pid(), second.pid(), first.pid(), second.pid(), first.pid()}) {
    sink.perform({Action::Key{{"tab", {"alt"}}}}, editorID);
    EXPECT_EQ(windows->active().value_or(Desktop::Window()).pid, next);
  }
}

/// They would hide what the person sees, and nothing can be done there.
TEST_F(HostSinkTest, SaysWhenThereIsNoFurtherSpace) {
  using enum PlimCore::DesktopAction;
  const int spaces = windows->spaces();
  ASSERT_GT(spaces, 1);
  ASSERT_EQ(windows->space(), 0);
  EXPECT_THAT([&] { sink.perform({Action::Desktop{previousSpace}}); },
              testing::ThrowsMessage<std::exception>(testing::HasSubstr("this is the first space")));
  for (int i = 1; i < spaces; i++) {
    sink.perform({Action::Desktop{nextSpace}});
    EXPECT_TRUE(eventually([&] { return windows->space() == i; }));
  }
  EXPECT_THAT([&] { sink.perform({Action::Desktop{nextSpace}}); },
              testing::ThrowsMessage<std::exception>(testing::HasSubstr("this is the last space")));
  for (int i = spaces; i > 1; i--) {
    sink.perform({Action::Desktop{previousSpace}});
    EXPECT_TRUE(eventually([&] { return windows->space() == i - 2; }));
  }
}

TEST_F(HostSinkTest, BringsNoWindowOfOursToTheFront) {
  const Base::Path copy = Base::homeFolder() / std::filesystem::read_symlink("/proc/self/exe").filename();
  std::filesystem::copy_file("/usr/bin/xterm", copy);
  TestApp::install(copy);
  TestApp ours(copy), editor("mousepad", {"--disable-server"});
  ours.window();
  bringToFront(editor);
  const std::string id = apps->ofPid(ours.pid())->id;
  EXPECT_NE(id, "");
  EXPECT_THAT(failure([&] { sink.perform({Action::FocusApp{id}}); }), testing::StartsWith("plim's own windows"));
  EXPECT_THAT(failure([&] { sink.perform({Action::OpenApp{id}}); }), testing::StartsWith("plim's own windows"));
  EXPECT_THAT(failure([&] {
                sink.perform({Action::OpenURL{"plim://show", id}});
              }),
              testing::StartsWith("plim's own windows"));
  EXPECT_EQ(apps->front()->pid, editor.pid());
}

TEST_F(HostSinkTest, SendsNothingToTheLockOfTheScreen) {
  TestApp editor("mousepad");
  bringToFront(editor);
  const std::string text = id(editor, "AXTextArea");
  isLocked = true;
  const std::string lock(Desktop::lockScreen);
  EXPECT_THROW(sink.perform({Action::Type{"a"}}, lock), PlimCore::ScreenLocked);
  EXPECT_THROW(sink.perform({Action::Key{{"return", {}}}}, lock), PlimCore::ScreenLocked);
  const Action::Click click{point(editor.window().frame.center())};
  for (const std::string& app : {lock, std::string(editorID)}) {
    EXPECT_THROW(sink.perform({click}, app), PlimCore::ScreenLocked);
  }
  EXPECT_THROW(reader.read({}), PlimCore::ScreenLocked);
  EXPECT_EQ(value(text), "");
  sink.perform({Action::Type{"behind"}}, editorID);
  EXPECT_EQ(value(text), "behind") << "an application that is named takes text behind the lock";
}

namespace {

/// An open menu gets all keys and clicks, whatever window is active.
struct OpenMenuTest : HostSinkTest {
  void SetUp() override {
    HostSinkTest::SetUp();
    bringToFront(editor);
    text = id(editor, "AXTextArea");
    sink.perform({Action::SetValue{text, "a letter"}});
  }
  /// What an agent is told of its action; empty when it was done.
  std::string act(const Action& action, const char* who = "a") {
    const auto bound = PlimCore::Actor::current.with(PlimCore::Actor::agent(PlimCore::AgentDoor::local, "Claude", who));
    return failure([&] { sink.perform(action, editorID); });
  }
  std::string key(const char* name, const char* who = "a") { return act({Action::Key{{name, {}}}}, who); }
  void openAsPerson() {
    sink.personDid(PlimCore::HandUse::writes, activity.now());
    openBy([] { keys({"alt+e"}); });
  }
  void openAsAgent() {
    openBy([&] { EXPECT_EQ(key("f10"), ""); });
  }
  /// A menu bar that was left a moment ago opens nothing yet.
  void openBy(const std::function<void()>& press) {
    EXPECT_TRUE(eventually([&] {
      press();
      return eventually([&] { return isOpen(); }, std::chrono::seconds(5));
    }));
  }
  bool isOpen() { return !windows->openMenus().empty(); }

  TestApp editor{"mousepad", {"--disable-server"}};
  std::string text;
};

}  // namespace

TEST_F(OpenMenuTest, OfThePersonGetsNothingFromAgents) {
  openAsPerson();
  for (const Action& each : {Action{Action::Type{"t"}}, {Action::Key{{"t", {}}}}, {Action::Click{point({600, 400})}}}) {
    EXPECT_NE(act(each).find("a menu of Mousepad is open"), std::string::npos) << act(each);
  }
  EXPECT_TRUE(isOpen());
  EXPECT_EQ(value(text), "a letter");
}

TEST_F(OpenMenuTest, OfThePersonClosesWhenTheyHaveForgottenIt) {
  FakeClock clock;
  const PlimCore::Activity since{clock};
  KeyboardOwner its{*windows, *apps, *input, since};
  const auto bound = PlimCore::Actor::current.with(PlimCore::Actor::agent(PlimCore::AgentDoor::local));
  openAsPerson();
  clock.advance(59);
  EXPECT_THROW(its.check(), PlimCore::PersonActive);
  clock.advance(2);
  its.check();
  EXPECT_FALSE(isOpen());
}

TEST_F(OpenMenuTest, OfAnAgentClosesWhenItGoesOnElsewhere) {
  openAsAgent();
  EXPECT_EQ(key("down"), "") << "it chooses";
  EXPECT_TRUE(isOpen());
  EXPECT_EQ(act({Action::Click{element(text)}}), "");
  EXPECT_FALSE(isOpen());
  openAsAgent();
  EXPECT_EQ(act({Action::Type{"b"}}, "b"), "") << "another agent's";
  EXPECT_NE(value(text).find("b"), std::string::npos);
}

TEST_F(OpenMenuTest, OfAnAgentTakesItsKeysUnderTheSignThatItWorks) {
  openAsAgent();
  const PlainWindow sign({600, 8, 300, 50}, std::string(HiddenWindows::pillTitle), true);
  EXPECT_EQ(key("down"), "");
  EXPECT_TRUE(isOpen());
}

TEST_F(OpenMenuTest, OfAnAgentClosesAtThePersonsFirstKey) {
  openAsAgent();
  Base::pause(Base::monotonicClock(), 0.3);
  sink.personDid(PlimCore::HandUse::writes, activity.now());
  EXPECT_TRUE(eventually([&] { return !isOpen(); }));
}

TEST_F(OpenMenuTest, OfAnAgentClosesBeforeKeysThatAreSentForThePerson) {
  openAsAgent();
  Base::pause(Base::monotonicClock(), 0.3);
  owner.makeWay();
  EXPECT_FALSE(isOpen());
  openAsPerson();
  owner.makeWay();
  EXPECT_TRUE(isOpen());
}

/// Else the next letter goes into the text.
TEST_F(HostSinkTest, OpensMenusOfQtByTheirLetters) {
  TestApp editor("featherpad", {"--standalone"});
  bringToFront(editor);
  id(editor, "AXTextArea");
  for (int i = 0; i < 5; i++) {
    input->key(*KeyCodes::code("e"), true, Desktop::Modifier::option);
    input->key(*KeyCodes::code("e"), false, 0);
    EXPECT_TRUE(eventually([&] { return !windows->openMenus().empty(); }, std::chrono::seconds(5)));
    EXPECT_TRUE(owner.closeMenus());
  }
}

/// Where the person's next letters would choose.
TEST_F(HostSinkTest, OpensNoMenuBehind) {
  TestApp editor("mousepad", {"--disable-server"}), other("gtk4-demo");
  const std::string file = id(editor, "AXMenu", "File");
  id(other, "AXButton", "Primary menu");
  const PlimCore::AXSnapshot seen = read(other);
  const PlimCore::AXNode* named = find(seen.root, "AXButton", "Primary menu");
  ASSERT_TRUE(named && !named->children.empty());
  const std::string menu = PlimCore::ElementID{seen.id, named->children.front().handle}.text();  // what is pressed
  TestApp front = TestApp::own("QtFields");
  bringToFront(front);
  for (const std::string& each : {file, menu}) {
    const Action click{Action::Click{element(each), PlimCore::MouseButton::left, 1}};
    EXPECT_THAT(failure([&] { sink.perform(click); }), HasSubstr("menu and set_value choose"));
    EXPECT_THAT(failure([&] { sink.performQuietly(click, {}); }), HasSubstr("menu and set_value choose"));
    EXPECT_TRUE(windows->openMenus().empty());
  }
}
