#include <gmock/gmock.h>
#include <signal.h>

#include <filesystem>
#include <fstream>

#include "Desktop/Windows/Windows.h"
#include "Desktop/X11/Clients.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Admission/ActionCheck.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/Focus.h"
#include "PlimHost/Reader/Nodes.h"

using namespace plim_host;
using PlimCore::AXNode;
using PlimCore::AXSnapshot;
using testing::HasSubstr;
using testing::Not;

namespace {

struct ReaderTest : TestDesktop {
  /// Shows the files of a folder, sorted by their names however an earlier one was left.
  static TestApp thunar(const std::string& folder) {
    System::run("xfconf-query", {"--channel", "thunar", "--property", "/", "--reset", "--recursive"});
    return TestApp("thunar", {folder});
  }
  /// Clicks a file in a list until it is selected; it refuses that while the list is being sorted.
  void selectFile(TestApp& files, const std::string& name) {
    EXPECT_TRUE(eventually([&] {
      const std::string row = id(files, "AXCell", name);
      if (!failure([&] { clickAt(click(reader, row, PlimCore::MouseButton::left, 1).value()); }).empty()) return false;
      return eventually([&] { return reader.properties(row).value_or(Desktop::Properties()).selected; },
                        std::chrono::seconds(10));
    })) << name;
  }
};

}  // namespace

/// Some message boxes have the keyboard, and their programs tell of the window behind them.
TEST_F(ReaderTest, NamesADialogOfWhichItsProgramTellsNothing) {
  TestApp app = TestApp::own("QtFields", {"silent"});
  bringToFront(app);
  std::optional<PlimCore::Glance> now;
  ASSERT_TRUE(eventually([&] { return (now = glance(reader, {})) && now->focus.window == "Silent"; }));
  EXPECT_FALSE(now->focus.element);
  EXPECT_THAT(now->focus.notes, ElementsAre(HasSubstr("find reads its picture")));
}

TEST_F(ReaderTest, OutlinesNameWhatAPersonSees) {
  struct Case {
    const char* program;
    const char* bundleID;
    std::vector<std::string> there;
  };
  const Case cases[] = {
      {"mousepad",
       "org.xfce.mousepad",
       {"AXWindow \"Untitled 1 - Mousepad\"", "AXMenu \"File\"", "AXTextArea focused"}},
      {"gnome-calculator",
       "org.gnome.Calculator",
       {"AXWindow \"Calculator\"", "AXButton \"7\"\n", "AXTextArea focused"}},
      {"featherpad",
       "desktop.featherpad",
       {"AXWindow \"Untitled\"", "AXMenuItem \"File\"", "AXButton \"Save\" disabled", "AXTextArea focused"}},
  };
  for (const Case& each : cases) {
    TestApp app(each.program);
    bringToFront(app);
    AXSnapshot snapshot;
    EXPECT_TRUE(eventually([&] {
      snapshot = readIfPossible({.app = each.bundleID});
      const std::string text = outline(snapshot);  // its window has its title a little later
      return text.find("focused") != std::string::npos && text.find(each.there.front()) != std::string::npos;
    }));
    std::string text = outline(snapshot);
    EXPECT_EQ(snapshot.bundleID, each.bundleID);
    for (const std::string& line : each.there) EXPECT_THAT(text, HasSubstr(line)) << text;
    EXPECT_THAT(text, Not(HasSubstr("AXMenuItem \"Save")));  // of the closed menu
    EXPECT_THAT(text, Not(HasSubstr("AXGroup\n")));
  }
}

TEST_F(ReaderTest, ListsSayWhatIsTicked) {
  TestApp app("yad", {"--list", "--checklist", "--column=Pick", "--column=Fruit", "TRUE", "Apple", "FALSE", "Pear"});
  TestApp other = TestApp::own("QtFields");
  bringToFront(app);
  id(app, "AXCell", "Pear");
  EXPECT_THAT(outline(read(app)), testing::ContainsRegex("e[0-9]+ AXCheckBox on.*\n *e[0-9]+ AXCell \"Apple\".*\n"
                                                         " *e[0-9]+ AXCheckBox off\n *e[0-9]+ AXCell \"Pear\""));
  std::string apple = id(app, "AXCheckBox");
  bringToFront(other);
  EXPECT_FALSE(click(reader, apple, PlimCore::MouseButton::left, 1)) << "also behind";
  EXPECT_TRUE(eventually([&] { return value(apple) == "0"; }));
}

TEST_F(ReaderTest, CaptionsStandBeforeTheirFields) {
  TestApp form("zenity", {"--forms", "--text=Who?", "--add-entry=Name", "--add-entry=Street"});
  bringToFront(form);
  id(form, "AXTextField");
  const std::string text = outline(read(form));
  // In GTK 4 the fields have them as their names.
  EXPECT_THAT(text,
              testing::AnyOf(testing::ContainsRegex("\"Name\"\n.*AXTextField.*\n.*\"Street\"\n.*AXTextField"),
                             testing::ContainsRegex("\"Who.\"\n.*AXTextField \"Name\".*\n.*AXTextField \"Street\"")));
  EXPECT_LT(text.find("\"Cancel\""), text.find("\"OK\""));
}

TEST_F(ReaderTest, ReadsOneWindowOrAll) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  ASSERT_FALSE(click(reader, id(app, "AXButton", "Ask"), PlimCore::MouseButton::left, 1));
  app.window("Question");
  AXSnapshot dialog;
  EXPECT_TRUE(eventually([&] { return (dialog = readIfPossible({})).title == "Question"; }));
  EXPECT_EQ(dialog.otherWindows, std::vector<std::string>{"Qt Fields"});
  EXPECT_TRUE(find(dialog.root, "AXButton", "Yes"));
  EXPECT_EQ(reader.read({.allWindows = true}).root.children.size(), 2u);

  AXSnapshot flat = reader.read({.allWindows = true, .maxDepth = 1});
  EXPECT_TRUE(flat.truncated);
  EXPECT_EQ(flat.root.children.size(), 2u);
  EXPECT_TRUE(flat.root.children.front().children.empty());
  policy.agentAXMaxNodes = 3;
  AXSnapshot cut = reader.read({.allWindows = true, .search = "hunter2"});
  EXPECT_TRUE(cut.truncated);
  EXPECT_EQ(cut.root.children.back().handle, 4) << "each window is there, if only by itself";

  EXPECT_EQ(failure([&] { reader.read({.app = "org.none"}); }), "org.none is not running; list_apps shows what is");
  EXPECT_EQ(failure([&] { reader.read({.window = 7}); }), "no window 7; list_apps with app shows the current ids");
}

TEST_F(ReaderTest, ReadsTheDialogThatComesUpOnAnotherDesktop) {
  TestApp app = TestApp::own("QtFields"), persons("mousepad", {"--disable-server"});
  const std::string ask = id(app, "AXButton", "Ask");
  const uint32_t window = app.window().number;
  Desktop::X11::askManager(*Desktop::X11::shared(), window, "_NET_WM_DESKTOP", {1, 2});
  ASSERT_TRUE(eventually([&] { return !windows->window(window)->onScreen; }));
  bringToFront(persons);
  ASSERT_FALSE(click(reader, ask, PlimCore::MouseButton::left, 1));
  const std::string its = apps->ofPid(app.pid())->id;
  EXPECT_TRUE(eventually([&] { return readIfPossible({.app = its}).title == "Question"; }));
}

TEST_F(ReaderTest, ElementIdsKeepTheirMeaningOrAreRefused) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  std::string name = id(app, "AXTextField", "Name"), ask = id(app, "AXButton", "Ask");
  EXPECT_NO_THROW(reader.live(name));

  // Qt gives the names of a closed dialog's elements to the next one.
  auto dialogButton = [&](std::string_view label) {
    EXPECT_FALSE(click(reader, ask, PlimCore::MouseButton::left, 1));
    app.window("Question");
    std::string found;
    EXPECT_TRUE(eventually([&] {
      AXSnapshot dialog = readIfPossible({.app = std::nullopt});
      const AXNode* button = find(dialog.root, "AXButton", label);
      if (button) found = PlimCore::ElementID{dialog.id, button->handle}.text();
      return button != nullptr;
    }));
    return found;
  };
  std::string yes = dialogButton("Yes");
  EXPECT_FALSE(click(reader, yes, PlimCore::MouseButton::left, 1));
  EXPECT_TRUE(eventually([&] { return failure([&] { reader.live(yes); }) == yes + " is gone; call observe again"; }));

  Desktop::Window window = app.window("Qt Fields");
  EXPECT_EQ(windows->move(window.number, {window.frame.x + 40, window.frame.y}), Desktop::Code::ok);
  EXPECT_TRUE(eventually([&] { return failure([&] { reader.live(name); }) == name + " moved; call observe again"; }));

  std::string snapshot = PlimCore::ElementID::parse(name)->snapshot;
  EXPECT_EQ(failure([&] { reader.live("Name"); }), "Name is not an element id");
  EXPECT_EQ(failure([&] { reader.live(snapshot + ".e0"); }), snapshot + " has no e0");
  EXPECT_EQ(failure([&] { reader.live(snapshot + ".e999"); }), snapshot + " has no e999");
  reader.forget(snapshot);
  EXPECT_EQ(failure([&] { reader.live(name); }), "snapshot " + snapshot + " is unknown or too old; call observe again");
  policy.agentSnapshotsKept = 2;
  name = id(app, "AXTextField", "Name");
  read(app);
  EXPECT_NO_THROW(reader.live(name));
  read(app);
  EXPECT_NE(failure([&] { reader.live(name); }), "");
}

TEST_F(ReaderTest, ClicksWithoutThePointerOrTellsWhere) {
  using enum PlimCore::MouseButton;
  TestApp calculator("gnome-calculator"), front = TestApp::own("QtFields");
  bringToFront(calculator);
  std::string seven = id(calculator, "AXButton", "7"), display = id(calculator, "AXTextArea");
  Desktop::Point center = reader.properties(seven)->frame->center();
  EXPECT_EQ(click(reader, seven, right, 1), center);
  EXPECT_EQ(click(reader, seven, left, 2), center);
  EXPECT_EQ(plim_host::center(reader, seven), center);

  bringToFront(front);
  EXPECT_FALSE(click(reader, seven, left, 1)) << "also in an application behind";
  EXPECT_TRUE(eventually([&] { return value(display) == "7"; }));
  EXPECT_THAT(failure([&] { click(reader, seven, right, 1); }), HasSubstr("is frontmost, not org.gnome.Calculator"));

  std::string tick = id(front, "AXCheckBox", "Tick");
  clickAt(click(reader, tick, left, 1).value());
  EXPECT_TRUE(eventually([&] { return value(tick) == "0"; }));
  // A panel of another program that takes no keyboard.
  Desktop::Rectangle frame = *reader.properties(tick)->frame;
  TestApp panel("xterm", {"-xrm", "*overrideRedirect: true", "-geometry",
                          "20x3+" + std::to_string(int(frame.x)) + "+" + std::to_string(int(frame.y) - 10)});
  EXPECT_TRUE(eventually(
      [&] { return failure([&] { plim_host::center(reader, tick); }).starts_with(tick + " is under a window of"); }));
}

TEST_F(ReaderTest, SwitchesAToolOnSoThatItsProgramHearsOfIt) {
  TestApp app = TestApp::own("QtFields", {"tools"});
  bringToFront(app);
  if (auto point = click(reader, id(app, "AXCheckBox", "Hear"), PlimCore::MouseButton::left, 1)) clickAt(*point);
  app.window("Heard");
}

TEST_F(ReaderTest, ChoosesFromListsAsAPersonDoes) {
  TestApp fields = TestApp::own("QtFields");
  bringToFront(fields);
  auto press = [&](const std::string& id) {
    if (auto point = click(reader, id, PlimCore::MouseButton::left, 1)) clickAt(*point);
  };
  std::string choice = id(fields, "AXPopUpButton", "Choice");
  EXPECT_FALSE(find(read(fields).root, "AXRow", "first")) << "the list is closed";
  press(choice);
  press(id(fields, "AXRow", "first"));
  EXPECT_TRUE(eventually([&] { return value(choice) == "first"; }));
  press(id(fields, "AXMenuItem", "File"));
  press(id(fields, "AXMenuItem", "Open..."));
  fields.window("Question");

  // What the program itself offers would open the item and end the dialog.
  TestApp list("yad", {"--list", "--column=Name", "one", "two"});
  bringToFront(list);
  std::string two = id(list, "AXCell", "two");
  press(two);
  EXPECT_TRUE(eventually([&] { return reader.properties(two)->selected; }));

  TestApp editor("mousepad");
  bringToFront(editor);
  press(id(editor, "AXMenu", "File"));
  press(id(editor, "AXMenuItem", "New"));
  id(editor, "AXTab", "Untitled 2");
  std::string text = outline(read(editor));
  EXPECT_EQ(text.find("AXTextArea"), text.rfind("AXTextArea")) << "only the page in front: " << text;
}

TEST_F(ReaderTest, ClicksThePartOfACellThatItsListShows) {
  TestApp table = TestApp::own("QtFields", {"0", "100000"});  // the row numbers push the last column out of sight
  bringToFront(table);
  std::string cell = id(table, "AXCell", "C of row 0");
  auto point = click(reader, cell, PlimCore::MouseButton::left, 1);
  ASSERT_TRUE(point);
  clickAt(*point);
  EXPECT_TRUE(eventually([&] { return reader.properties(cell)->selected; })) << point->x;
}

TEST_F(ReaderTest, FilesThatWereSortedAnewAreNamedByWhatLiesThere) {
  const Base::Path folder = std::filesystem::temp_directory_path() / "sorted-files";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  const std::vector<std::string> names = {"apple.txt", "banana.txt", "cherry.txt", "damson.txt", "elder.txt"};
  for (size_t i = 0; i < names.size(); i++) {
    std::ofstream(folder / names[i]) << std::string(names.size() - i, 'x');
  }
  TestApp files = thunar(folder);
  bringToFront(files);
  keys({"ctrl+2"});
  // Its dialog for a new name tells which file is chosen.
  const auto asksFor = [&](const std::string& name) {
    keys({"F2"});
    const bool asks = eventually([&] { return activeTitle() == "Rename \"" + name + "\""; }, std::chrono::seconds(10));
    EXPECT_TRUE(asks) << activeTitle() << ", not " << name;
    return asks;
  };
  const auto goBack = [&] {
    keys({"Escape"});
    EXPECT_TRUE(eventually([&] { return activeTitle() == "sorted-files - Thunar"; }));
  };

  const std::string damson = id(files, "AXCell", "damson.txt");
  selectFile(files, "banana.txt");
  ASSERT_TRUE(asksFor("banana.txt"));
  keys({"z", "Return"});
  ASSERT_TRUE(eventually([&] { return std::filesystem::exists(folder / "z.txt"); }));
  EXPECT_TRUE(eventually([&] { return activeTitle() == "sorted-files - Thunar"; }));
  reader.endStep();
  EXPECT_THAT(failure([&] { click(reader, damson, PlimCore::MouseButton::left, 1); }), HasSubstr("changed"))
      << "another file lies there now";
  for (const char* name : {"elder.txt", "z.txt", "cherry.txt"}) {
    selectFile(files, name);
    asksFor(name);
    goBack();
  }

  clickAt(click(reader, id(files, "AXCell", "Size"), PlimCore::MouseButton::left, 1).value());
  const auto top = [&](const std::string& name) {
    const auto frame = reader.properties(id(files, "AXCell", name)).value_or(Desktop::Properties()).frame;
    return frame ? frame->y : 0;
  };
  EXPECT_TRUE(eventually([&] { return top("elder.txt") < top("apple.txt"); })) << "the smallest comes first";
  for (const char* name : {"apple.txt", "cherry.txt", "elder.txt"}) {
    selectFile(files, name);
    asksFor(name);
    goBack();
  }
}

TEST_F(ReaderTest, WhoSelectsFilesFromTheKeyboardGoesOnWhereverAnAgentLooks) {
  const Base::Path folder = std::filesystem::temp_directory_path() / "selected-files";
  std::filesystem::create_directories(folder);
  for (const char* name : {"a.txt", "b.txt", "c.txt", "d.txt", "e.txt"}) std::ofstream(folder / name) << name;
  TestApp files = thunar(folder);
  bringToFront(files);
  keys({"ctrl+2"});
  selectFile(files, "b.txt");
  reader.endStep();
  const auto isSelected = [&](const std::string& name) {
    return outline(read(files)).find("AXCell \"" + name + "\" selected") != std::string::npos;
  };
  EXPECT_TRUE(eventually([&] { return isSelected("b.txt"); }));
  for (const char* next : {"c.txt", "d.txt", "e.txt"}) {
    keys({"shift+Down"});
    EXPECT_TRUE(eventually([&] { return isSelected(next); }, std::chrono::seconds(10))) << next;
    EXPECT_TRUE(isSelected("b.txt")) << next;
  }
}

TEST_F(ReaderTest, ReadingFilesScrollsNowhere) {
  const Base::Path around = std::filesystem::temp_directory_path() / "around-files", folder = around / "many-files";
  std::filesystem::create_directories(folder);
  for (int i = 100; i < 300; i++) std::ofstream(folder / ("file" + std::to_string(i)));
  TestApp files = thunar(folder);
  bringToFront(files);
  keys({"ctrl+2"});
  id(files, "AXCell", "file100");
  // Thunar goes back to where a folder was left whenever it looks at its files again.
  for (const auto& [key, title] : {std::pair("alt+Up", "around-files - Thunar"), {"alt+Left", "many-files - Thunar"}}) {
    keys({key});
    ASSERT_TRUE(eventually([&] { return activeTitle() == title; }));
  }
  id(files, "AXCell", "file100");
  const std::string last = id(files, "AXCell", "file299");
  const auto shows = [&] {
    const auto frame = reader.properties(last).value_or(Desktop::Properties()).frame;
    return frame && files.window().frame.contains(frame->center());
  };
  keys({"End"});
  ASSERT_TRUE(eventually(shows));
  for (int i = 0; i < 3; i++) {
    read(files);
    EXPECT_TRUE(eventually(shows, std::chrono::seconds(10))) << i;  // Thunar goes back there by and by
  }
}

TEST_F(ReaderTest, SetsValuesAndSaysWhenItCannot) {
  TestApp editor("mousepad"), fields = TestApp::own("QtFields");
  std::string text = id(editor, "AXTextArea");
  bringToFront(fields);
  setValue(reader, text, "한글 👩‍👩‍👧");
  EXPECT_EQ(value(text), "한글 👩‍👩‍👧");
  std::string name = id(fields, "AXTextField", "Name");
  accessibility->setFocused(reader.live(name).element);
  setValue(reader, "focused", "to the one in front");
  EXPECT_EQ(value(name), "to the one in front");
  accessibility->conceal(reader.live(name).element);
  EXPECT_EQ(node(reader.properties(name).value()).value, "•") << "nobody reads what a person gave";
  std::string label = id(fields, "AXStaticText", "Notes");
  EXPECT_EQ(failure([&] { setValue(reader, label, "x"); }),
            label + "'s value cannot be set; click it and type instead");
}

TEST_F(ReaderTest, NamesFieldsByTheirOwnCaptions) {
  TestApp app = TestApp::own("QtFields", {"group"});
  bringToFront(app);
  id(app, "AXPopUpButton", "Size");
  const std::string copies = id(app, "AXTextField", "Copies");
  EXPECT_EQ(node(reader.properties(copies).value()).state, "") << "it takes numbers";
  setValue(reader, copies, "7");
  EXPECT_EQ(value(copies), "7");
}

TEST_F(ReaderTest, PressesNothingInAClosedWindow) {
  TestApp app("gtk4-demo", {"--run=dialog"});
  bringToFront(app);
  click(reader, id(app, "AXButton", "Message Dialog"), PlimCore::MouseButton::left, 1);
  const PlimCore::AXNode* found = nullptr;
  PlimCore::AXSnapshot dialog;
  EXPECT_TRUE(eventually([&] {
    dialog = readIfPossible({.app = apps->ofPid(app.pid())->id});
    return (found = find(dialog.root, "AXButton", "OK")) != nullptr;
  }));
  ASSERT_TRUE(found);
  const std::string button = PlimCore::ElementID{dialog.id, found->handle}.text();
  click(reader, button, PlimCore::MouseButton::left, 1);
  EXPECT_TRUE(eventually([&] {
    return failure([&] { click(reader, button, PlimCore::MouseButton::left, 1); })
        .starts_with(button + " is gone: its window is closed");
  }));
}

TEST_F(ReaderTest, TellsThatAFieldOfAToolbarCountsWithReturn) {
  TestApp browser = TestApp::chromium("data:text/html,<title>Mine</title><input aria-label=Name value=Ann autofocus>");
  bringToFront(browser);
  const auto counts = [&] {
    const std::optional<PlimCore::AXFocus> focus = settledFocus(reader, std::nullopt);
    return focus && std::ranges::any_of(focus->notes, [](const std::string& each) {
             return each.find("once return is pressed") != std::string::npos;
           });
  };
  id(browser, "AXTextField", "Name");
  EXPECT_FALSE(counts());
  keys({"ctrl+l"});
  EXPECT_TRUE(eventually(counts));
}

TEST_F(ReaderTest, TellsWhetherAnActChangedAnything) {
  using PlimCore::Action, PlimCore::ActionCheck::unchanged;
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  auto act = [&](const std::string& id) {
    auto before = glance(reader, id);
    if (auto point = click(reader, id, PlimCore::MouseButton::left, 1)) clickAt(*point);
    settledFocus(reader, std::nullopt);
    auto after = glance(reader, id);
    return unchanged({Action::Click{{PlimCore::Target::Element{id}}, PlimCore::MouseButton::left, 1}}, before.value(),
                     after.value());
  };
  EXPECT_FALSE(act(id(app, "AXCheckBox", "Tick")));
  EXPECT_TRUE(act(id(app, "AXButton", "Off")));
  EXPECT_FALSE(act(id(app, "AXButton", "Ask"))) << "a dialog came up";
  EXPECT_EQ(settledFocus(reader, std::nullopt)->window, "Question");
  EXPECT_EQ(settledFocus(reader, std::nullopt)->windows, 2);

  policy.agentLaunchMax = 0.2;
  EXPECT_EQ(settledFocus(reader, "org.none")->window, "Question") << "what is in front when the time is over";
}

TEST_F(ReaderTest, AProgramWithoutAccessibilityIsSeenInFrontByItsWindow) {
  TestApp app("xterm", {"-T", "Plain"});
  app.window("Plain");
  ASSERT_TRUE(eventually([&] {
    auto front = apps->front();
    return front && front->pid == app.pid();
  }));
  policy.agentLaunchMax = 0.01;  // it has run for longer
  std::optional<PlimCore::AXFocus> focus = settledFocus(reader, apps->ofPid(app.pid())->id);
  EXPECT_EQ(focus->window, "Plain");
  EXPECT_EQ(focus->windows, 1);
}

TEST_F(ReaderTest, AHungApplicationHoldsUpNobodyElse) {
  TestApp hung("mousepad"), other = TestApp::own("QtFields");
  auto patient = Desktop::makeAccessibility(3, *windows);
  AXReader reader({policy, *patient, *windows, *apps, filter, [](const std::string&) {}});
  auto idOf = [&](TestApp& app, std::string_view role) {
    AXSnapshot snapshot = reader.read({.window = app.window().number});
    return PlimCore::ElementID{snapshot.id, find(snapshot.root, role, "")->handle}.text();
  };
  id(hung, "AXTextArea");  // waits until it shows
  id(other, "AXCheckBox");
  std::string text = idOf(hung, "AXTextArea"), tick = idOf(other, "AXCheckBox");
  kill(hung.pid(), SIGSTOP);

  std::atomic<bool> ended = false;
  std::string said;
  Base::Task stuck("stuck", [&] {
    said = failure([&] { setValue(reader, text, "x"); });
    ended = true;
  });
  idOf(other, "AXCheckBox");
  EXPECT_FALSE(click(reader, tick, PlimCore::MouseButton::left, 1));
  EXPECT_FALSE(ended) << "others are read and worked meanwhile";
  stuck.join();
  EXPECT_EQ(failure([&] { center(reader, text); }).substr(0, 31), "the app did not answer where " + text.substr(0, 2));
  kill(hung.pid(), SIGCONT);
  EXPECT_EQ(said.substr(0, said.find(" (")), "the app did not answer setting " + text + "'s value");
}
