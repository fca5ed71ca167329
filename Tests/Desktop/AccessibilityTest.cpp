#include "Desktop/Accessibility/Accessibility.h"

#include <fmt/format.h>
#include <signal.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/Threads/Within.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Accessibility/Line.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Input/Input.h"
#include "Fakes/TestApp.h"

using namespace Desktop;

namespace {

constexpr double timeout = 0.5;
constexpr uint16_t escape = 53;

struct AccessibilityTest : testing::Test {
  std::unique_ptr<Windows> windows = makeWindows();
  std::unique_ptr<Accessibility> accessibility = makeAccessibility(timeout, *windows);
  std::unique_ptr<Input> input = makeInput();

  void SetUp() override { ASSERT_TRUE(accessibility->trusted()); }

  /// The program's element, once it shows itself and its window.
  Element root(TestApp& app) {
    Element found;
    EXPECT_TRUE(eventually([&] {
      auto application = accessibility->application(app.pid());
      if (application && !accessibility->windows(*application).value.empty()) found = *application;
      return bool(found);
    }));
    return found;
  }
  Tree tree(const Element& application) { return accessibility->walk(accessibility->windows(application).value, {}); }
  /// Any label when it is empty.
  Element look(const Element& application, std::string_view role, std::string_view label = "") {
    for (const Tree::Node& node : tree(application).nodes) {
      if (node.properties.role == role && (label.empty() || node.properties.label() == label)) return node.element;
    }
    return {};
  }
  /// Waits for it.
  Element find(const Element& application, std::string_view role, std::string_view label = "") {
    Element found;
    EXPECT_TRUE(eventually([&] { return bool(found = look(application, role, label)); })) << role << " " << label;
    return found;
  }
  std::vector<std::string> titles(const Element& application) {
    std::vector<std::string> all;
    for (const Element& each : accessibility->windows(application).value) {
      all.push_back(accessibility->read(each).title);
    }
    return all;
  }
  /// The item at a path of titles from the menu bar.
  MenuItem menuItem(const Element& application, const std::vector<std::string>& path) {
    MenuItem found{.submenu = accessibility->menuBar(application).value};
    for (const std::string& title : path) {
      std::vector<MenuItem> items;
      if (found.submenu) items = accessibility->menuItems(*found.submenu).value;
      auto item = std::find_if(items.begin(), items.end(), [&](const MenuItem& each) { return each.title == title; });
      if (item == items.end()) {
        ADD_FAILURE() << "no menu item " << title;
        return {};
      }
      found = *item;
    }
    return found;
  }
};

double secondsFor(const std::function<void()>& work) {
  double begin = Base::monotonicClock().now();
  work();
  return Base::monotonicClock().now() - begin;
}

}  // namespace

TEST_F(AccessibilityTest, ReadsWhatAWindowShows) {
  TestApp app = TestApp::own("QtFields");
  Element application = root(app);
  EXPECT_EQ(accessibility->pid(application), app.pid());
  ASSERT_TRUE(eventually([&] { return bool(accessibility->focused(application).value); }));
  std::string text;
  for (const Tree::Node& node : tree(application).nodes) {
    const Properties& it = node.properties;
    text += std::string(node.level, ' ') + it.role.substr(2) + " " + it.label() + (it.value ? " = " + *it.value : "") +
            (it.enabled == true ? "" : " off") + (it.focused ? " focused" : "") + "\n";
  }
  EXPECT_EQ(text, R"( Window Qt Fields
  Group 
   StaticText Name
   TextField Name = héllo 한글 😀! focused
   TextField mail address = 
   StaticText Password
   SecureTextField Password = 
   StaticText Notes
   TextArea Notes = one
two
    Group 
   CheckBox Tick = 1
   StaticText Choice
   PopUpButton Choice = second
   StaticText Volume
   Slider Volume = 30
   Button Ask
   Button Off off
  MenuBar 
   MenuItem File
)");
  EXPECT_EQ(accessibility->read(find(application, "AXSecureTextField")).subrole, "AXSecureTextField");
  EXPECT_EQ(accessibility->length(find(application, "AXSecureTextField")).value, 6);

  Element window = accessibility->windows(application).value.front();
  EXPECT_EQ(accessibility->windowNumber(window), app.window().number);
  Element button = find(application, "AXButton", "Ask");
  EXPECT_EQ(accessibility->at(application, accessibility->read(button).frame->center()).value, button);
  EXPECT_EQ(accessibility->parent(accessibility->parent(button).value.value()).value, window);
  EXPECT_FALSE(accessibility->application(getpid()));
}

/// Its name is the page's title.
TEST_F(AccessibilityTest, ReadsATextThatIsAPageOfAWizard) {
  TestApp app("/usr/bin/python3", {"-c", R"(import gi
gi.require_version("Gtk", "3.0")
from gi.repository import Gtk
wizard = Gtk.Assistant(default_height=300)
page = Gtk.Label(label="Apply removes all accounts.")
wizard.append_page(page)
wizard.set_page_title(page, "Finish")
wizard.set_page_type(page, Gtk.AssistantPageType.CONFIRM)
wizard.show_all()
Gtk.main())"});
  find(root(app), "AXStaticText", "Apply removes all accounts.");
}

TEST_F(AccessibilityTest, SetsAFieldThatFillsItselfWhenItIsEmptied) {
  TestApp app = TestApp::own("QtFields");
  const Element application = root(app);
  std::optional<Element> mail;
  ASSERT_TRUE(eventually([&] {
    for (const Tree::Node& node : tree(application).nodes) {
      if (node.properties.label() == "mail address") mail = node.element;
    }
    return mail.has_value();
  }));
  for (const char* text : {"first", "second one", "3"}) {
    EXPECT_EQ(accessibility->setValue(*mail, text), Code::ok);
    EXPECT_EQ(accessibility->read(*mail).value, text);
  }
  EXPECT_EQ(accessibility->select(*mail, {0, 1}), Code::ok);
  EXPECT_EQ(accessibility->insert(*mail, "typed over it"), Code::ok);
  EXPECT_EQ(accessibility->read(*mail).value, "typed over it");
}

/// The dialog would write over the old file, whatever name stands in its field.
TEST_F(AccessibilityTest, TakesNoNameBehindWhereTheDialogLeavesItAside) {
  std::ofstream(std::filesystem::path(std::getenv("HOME")) / "old.txt") << "old";
  TestApp app = TestApp::own("QtFields", {"file"});
  const uint32_t dialog = app.window("Save as").number;
  ASSERT_TRUE(eventually([&] { return windows->active().value_or(Window()).number == dialog; }));
  const Element application = root(app);
  std::optional<Element> name;
  ASSERT_TRUE(eventually([&] {
    bool isChosen = false;
    for (const Tree::Node& node : tree(application).nodes) {
      if (node.properties.value == "old.txt") name = node.element;
      isChosen |= node.properties.selected && node.properties.label() == "old.txt";
    }
    return name && isChosen;
  }));
  EXPECT_TRUE(accessibility->canSetValue(*name) && accessibility->canInsert(*name));
  TestApp front("zenity", {"--info"});
  const uint32_t other = front.window().number;
  ASSERT_TRUE(eventually([&] { return windows->active().value_or(Window()).number == other; }));
  EXPECT_TRUE(eventually([&] { return !accessibility->canSetValue(*name) && !accessibility->canInsert(*name); }));
}

TEST_F(AccessibilityTest, NamesTheFileThatADialogBehindOpens) {
  std::ofstream(std::filesystem::path(std::getenv("HOME")) / "chosen.txt") << "text";
  TestApp app = TestApp::own("QtFields", {"open"});
  const uint32_t dialog = app.window("Open files").number;
  find(root(app), "AXCell", "chosen.txt");
  EXPECT_NE(windows->active().value_or(Window()).number, dialog);
  EXPECT_EQ(accessibility->setValue(find(root(app), "AXTextField", "File name:"), "chosen.txt"), Code::ok);
  EXPECT_EQ(accessibility->perform(find(root(app), "AXButton", "Open"), "AXPress"), Code::ok);
  EXPECT_EQ(app.window("1 chosen.txt").title, "1 chosen.txt");
}

TEST_F(AccessibilityTest, WalksManyElementsInOrder) {
  TestApp app = TestApp::own("QtFields", {"2000"});
  Element application = root(app);
  Tree all;
  ASSERT_TRUE(eventually([&] { return (all = tree(application)).nodes.size() > 2000; }));
  EXPECT_FALSE(all.cut);
  auto sameBeginning = [&](const Tree& part) {
    return std::equal(part.nodes.begin(), part.nodes.end(), all.nodes.begin(),
                      [](const Tree::Node& a, const Tree::Node& b) { return a.element == b.element; });
  };
  std::vector<Element> from = accessibility->windows(application).value;
  for (size_t count : {1, 7, 500}) {
    Tree part = accessibility->walk(from, {.elements = count});
    EXPECT_EQ(part.nodes.size(), count);
    EXPECT_TRUE(part.cut && sameBeginning(part));
  }
  Tree levels = accessibility->walk(from, {.levels = 2});
  EXPECT_TRUE(levels.cut);
  EXPECT_EQ(levels.nodes.size(), 3u);
  EXPECT_EQ(accessibility->walk(from, {.childrenEach = 1}).nodes.size(), 3u);
  EXPECT_EQ(accessibility->walk({from[0], from[0]}, {.levels = 1}).repeats, 1u);

  const Element label = all.nodes[1000].element;
  Tree there;
  EXPECT_TRUE(eventually([&] {  // its place changes until the window has its own
    there = accessibility->walk(from, {.meeting = accessibility->read(label).frame});
    return !there.nodes.empty() && there.nodes.back().element == label;
  }));
  EXPECT_LT(there.nodes.size(), 10u);
}

TEST_F(AccessibilityTest, ReadsWhatShowsOfAListWithAHundredThousandRows) {
  TestApp app = TestApp::own("QtFields", {"0", "100000"});
  Element application = root(app);
  Element table = find(application, "AXTable");
  auto firstRow = [&] {
    for (const Tree::Node& node : tree(application).nodes) {
      if (node.properties.title.starts_with("A of row ")) return std::stoi(node.properties.title.substr(9));
    }
    return -1;
  };
  Tree all = tree(application);
  EXPECT_TRUE(all.cut);
  EXPECT_LT(all.nodes.size(), 200u);
  EXPECT_EQ(firstRow(), 0);
  EXPECT_EQ(accessibility->read(find(application, "AXCell", "A of row 0")).value, "checked");
  EXPECT_EQ(menuItem(application, {"File", "Never"}).key, "") << "an underlined letter is no shortcut";
  input->scroll(accessibility->read(table).frame->center(), 0, 120 * 100, Input::Scroll::whole);
  EXPECT_TRUE(eventually([&] { return firstRow() >= 100; }));
}

TEST_F(AccessibilityTest, KnowsOfRowsThatAreScrolledOutOfSight) {
  TestApp app = TestApp::own("QtFields", {"0", "60"});
  Element application = root(app);
  find(application, "AXTable");
  const Tree all = tree(application);
  const auto table =
      std::ranges::find_if(all.nodes, [](const auto& each) { return each.properties.role == "AXTable"; });
  EXPECT_GT(table->rowsAway, 20u);
  const Matches found = accessibility->search(accessibility->windows(application).value, "A of row 55", 5, 20);
  ASSERT_EQ(found.elements.size(), 1u);
  EXPECT_FALSE(table->properties.frame->meets(accessibility->read(found.elements[0]).frame.value()));
  EXPECT_EQ(accessibility->reveal(found.elements[0]), Code::noValue) << "the wheel has to bring it there";
}

TEST_F(AccessibilityTest, ReadsAFormThatIsScrolledOutOfSight) {
  std::vector<std::string> arguments = {"--form", "--scroll", "--width=300", "--height=200"};
  for (int i = 1; i <= 20; i++) arguments.push_back(fmt::format("--field=Field {}", i));
  TestApp app("yad", arguments);
  Element application = root(app);
  const Element last = find(application, "AXTextField", "Field 20");
  std::vector<std::string> fields;
  for (const Tree::Node& node : tree(application).nodes) {
    if (node.properties.role == "AXTextField") fields.push_back(node.properties.label());
  }
  ASSERT_EQ(fields.size(), 20u);
  EXPECT_EQ(fields[6], "Field 7") << "in the order of the form";
  EXPECT_FALSE(accessibility->read(last).frame);
  EXPECT_EQ(accessibility->reveal(last), Code::ok);
  EXPECT_TRUE(accessibility->read(last).frame);
}

// The places beside the files stand in an area that scrolls.
TEST_F(AccessibilityTest, ReadsWhatShowsOfAnAreaThatWasScrolledFar) {
  const Base::Path home = Base::homeFolder();
  std::string places;
  for (int i = 1; i <= 80; i++) {
    Base::makeFolders(home / fmt::format("place {}", i), 0700);
    places += fmt::format("file://{}/place%20{}\n", home.string(), i);
  }
  Base::makeFolders(home / ".config/gtk-3.0", 0700);
  Base::writeFile(home / ".config/gtk-3.0/bookmarks", places);
  TestApp app("yad", {"--file"});
  Element application = root(app);
  const Element first = find(application, "AXRow", (home / "place 1").string());
  input->scroll(accessibility->read(first).frame.value().center(), 0, 120 * 100, Input::Scroll::whole);
  ASSERT_TRUE(eventually([&] { return !accessibility->read(first).frame; }));
  const Element last = find(application, "AXRow", (home / "place 80").string());
  EXPECT_TRUE(accessibility->read(last).frame);
}

TEST_F(AccessibilityTest, WritesTextIntoFieldsOfEveryToolkit) {
  struct Case {
    TestApp app;
    std::string_view role;
  };
  Case cases[] = {
      {TestApp::own("QtFields"), "AXTextField"},       {TestApp::own("QtFields"), "AXTextArea"},
      {TestApp("zenity", {"--entry"}), "AXTextField"}, {TestApp("mousepad"), "AXTextArea"},
      {TestApp("gnome-calculator"), "AXTextArea"},
  };
  for (Case& each : cases) {
    Element application = root(each.app);
    Element field = find(application, each.role);
    SCOPED_TRACE(field.path());
    auto value = [&] { return accessibility->read(field).value; };
    // The long texts of newer GTK 4 take a selection from the keys alone.
    const auto select = [&](TextRange range) {
      if (accessibility->select(field, range) == Code::ok) return;
      constexpr uint16_t home = 115, right = 124;
      const auto press = [&](uint16_t key, uint64_t modifiers) {
        for (const bool down : {true, false}) input->key(key, down, modifiers);
      };
      EXPECT_EQ(windows->raise(each.app.window().number), Code::ok);
      const Point middle = accessibility->read(field).frame.value().center();
      for (const bool down : {true, false}) input->button(middle, Button::left, down, 1);
      const TextRange all{range.from, std::min(range.length, accessibility->length(field).value.value() - range.from)};
      press(home, Modifier::command);
      for (int64_t i = 0; i < range.from; i++) press(right, 0);
      for (int64_t i = 0; i < all.length; i++) press(right, Modifier::shift);
      EXPECT_TRUE(eventually([&] { return accessibility->selection(field).value == all; }));
    };
    ASSERT_TRUE(accessibility->canInsert(field));
    EXPECT_EQ(accessibility->setValue(field, "héllo 한글 😀!"), Code::ok);
    EXPECT_EQ(value(), "héllo 한글 😀!");
    EXPECT_EQ(accessibility->length(field).value, 11);
    select({1, 8});
    EXPECT_EQ(accessibility->selection(field).value, (TextRange{1, 8}));
    EXPECT_EQ(accessibility->insert(field, "é한😀"), Code::ok);
    EXPECT_EQ(value(), "hé한😀😀!");
    EXPECT_EQ(accessibility->selection(field).value, (TextRange{4, 0})) << "the caret stands behind the new text";
    select({0, 99});
    EXPECT_EQ(accessibility->insert(field, ""), Code::ok);
    EXPECT_EQ(value(), "");
  }
}

// Toolkits count places in points of their own and from corners of their own, so the pointer shows whether ours are
// right.
TEST_F(AccessibilityTest, GivesFramesThatThePointerHits) {
  auto qt = [](std::string factor) { return TestApp::own("QtFields", {}, {{"QT_SCALE_FACTOR", std::move(factor)}}); };
  auto gtk = [](std::string program, std::string factor) { return TestApp(program, {}, {{"GDK_SCALE", factor}}); };
  struct Case {
    TestApp app;
    std::string_view role, label;
    std::function<bool(const Element&, const Element&)> wasHit;  ///< by the application and the element
  };
  auto isFocused = [&](const Element& application, const Element& it) {
    return accessibility->focused(application).value == it;
  };
  auto isSeven = [&](const Element& application, const Element&) {
    return accessibility->read(find(application, "AXTextArea")).value == "7";
  };
  auto isGone = [&](const Element& application, const Element&) {
    return accessibility->windows(application).value.empty();
  };
  auto isTicked = [&](const Element&, const Element& it) { return accessibility->read(it).value == "0"; };
  Case cases[] = {{qt("1"), "AXTextArea", "Notes", isFocused},
                  {qt("1.25"), "AXCheckBox", "Tick", isTicked},
                  {qt("2"), "AXSecureTextField", "Password", isFocused},
                  {qt("1.1458"), "AXTextArea", "Notes", isFocused},
                  {gtk("gnome-calculator", "1"), "AXStaticText", "7", isSeven},
                  {gtk("gnome-calculator", "2"), "AXStaticText", "7", isSeven},
                  {TestApp("zenity", {"--entry", "--entry-text=Two"}, {{"GDK_SCALE", "2"}}), "AXButton", "OK", isGone}};
  for (Case& each : cases) each.app.window();  // one that comes up later takes the keyboard
  for (Case& each : cases) {
    SCOPED_TRACE(fmt::format("{} {}", each.role, each.label));
    const Window window = each.app.window();
    const Element application = root(each.app);
    EXPECT_EQ(windows->raise(window.number), Code::ok);
    const Element it = find(application, each.role, each.label);
    EXPECT_EQ(accessibility->windowNumber(accessibility->windowAround(it)), window.number);
    const Rectangle frame = accessibility->read(it).frame.value();
    EXPECT_EQ(accessibility->read(accessibility->at(application, frame.center()).value.value()).label(),
              accessibility->read(it).label());
    for (const Tree::Node& node : tree(application).nodes) {
      if (node.element == it) EXPECT_EQ(node.properties.frame, frame);
    }
    // The corners are the element's too.
    for (const Point& corner : {Point{frame.x + 2, frame.y + 2}, Point{frame.right() - 3, frame.bottom() - 3}}) {
      EXPECT_EQ(accessibility->read(accessibility->at(application, corner).value.value()).label(),
                accessibility->read(it).label());
    }
    input->button(frame.center(), Button::left, true, 1);
    input->button(frame.center(), Button::left, false, 1);
    EXPECT_TRUE(eventually([&] { return each.wasHit(application, it); }));
  }
}

TEST_F(AccessibilityTest, FollowsTheKeyboardFocus) {
  TestApp fields = TestApp::own("QtFields"), forms("yad", {"--form", "--field=One", "--field=Two:H"});
  std::pair<TestApp*, std::string_view> cases[] = {{&fields, "AXTextArea"}, {&forms, "AXSecureTextField"}};
  for (auto& [app, role] : cases) app->window();
  for (auto& [app, role] : cases) {
    EXPECT_EQ(windows->raise(app->window().number), Code::ok);
    Element application = root(*app);
    EXPECT_TRUE(eventually([&] { return bool(accessibility->focused(application).value); }));
    Element field = find(application, role);
    EXPECT_NE(accessibility->focused(application).value, field);
    EXPECT_EQ(accessibility->setFocused(field), Code::ok);
    EXPECT_TRUE(eventually([&] { return accessibility->focused(application).value == field; }));
  }
  for (auto& [app, role] : cases) {
    EXPECT_EQ(windows->raise(app->window().number), Code::ok);
    for (auto& [each, role] : cases) {
      Element application = root(*each);
      EXPECT_EQ(accessibility->focused(application).value, find(application, role)) << "also in the program behind";
    }
  }
}

TEST_F(AccessibilityTest, FindsTheFieldWithTheKeyboardAmongButtonsThatHandItOn) {
  TestApp fields = TestApp::own("QtFields", {"tools"});
  ASSERT_EQ(windows->raise(fields.window().number), Code::ok);
  const Element application = root(fields), name = find(application, "AXTextField", "Name");
  ASSERT_TRUE(eventually([&] { return accessibility->read(name).focused; }));
  ASSERT_TRUE(accessibility->read(find(application, "AXButton", "Insert")).focused);
  // It was not there when the field got the keyboard.
  EXPECT_EQ(makeAccessibility(timeout, *windows)->focused(application).value, name);
}

TEST_F(AccessibilityTest, ReadsAndPressesMenusWithoutOpeningThem) {
  TestApp fields = TestApp::own("QtFields"), mousepad("mousepad");
  Element qt = root(fields), gtk = root(mousepad);
  MenuItem item = menuItem(qt, {"File", "More", "Rename"});
  EXPECT_EQ(item.key, "R");
  EXPECT_EQ(item.modifiers, 1);
  EXPECT_EQ(accessibility->perform(item.element, "AXPress"), Code::ok);
  EXPECT_TRUE(eventually([&] { return titles(qt) == std::vector<std::string>{"Renamed"}; }));
  item = menuItem(qt, {"File", "Never"});
  EXPECT_EQ(item.enabled, false);
  EXPECT_EQ(accessibility->perform(item.element, "AXPress"), Code::notTaken);
  EXPECT_EQ(accessibility->perform(find(qt, "AXStaticText", "Name"), "AXPress"), Code::noAction);

  item = menuItem(gtk, {"File", "Save As..."});
  EXPECT_EQ(item.key, "s");
  EXPECT_EQ(item.modifiers, 1);
  EXPECT_EQ(menuItem(gtk, {"View", "Fullscreen"}).modifiers, 8) << "F11 alone";
  EXPECT_EQ(accessibility->perform(menuItem(gtk, {"File", "New Window"}).element, "AXPress"), Code::ok);
  EXPECT_TRUE(eventually([&] { return titles(gtk).size() == 2; }));

  TestApp calculator("gnome-calculator");
  EXPECT_EQ(accessibility->menuBar(root(calculator)).code, Code::noAttribute);
}

TEST_F(AccessibilityTest, LeavesOutWhatGTK4HoldsBack) {
  TestApp calculator("gnome-calculator");
  const Element application = root(calculator);
  std::vector<std::string> hidden;
  EXPECT_TRUE(eventually([&] {  // nothing has a place until the window is drawn
    const Tree tree = this->tree(application);
    hidden.clear();
    for (const Tree::Node& each : tree.nodes) {
      if (each.level > 2 && !each.properties.frame)
        hidden.push_back(each.properties.role + " " + each.properties.title);
    }
    return hidden.empty() && tree.nodes.size() > 30;
  })) << testing::PrintToString(hidden);
}

// Such a field of GTK 4 calls itself a plain one, and tells what was typed.
TEST_F(AccessibilityTest, HidesWhatFieldsShowAsDots) {
  TestApp app("/usr/bin/python3", {"-c", R"(import gi
gi.require_version("Gtk", "4.0")
from gi.repository import Gtk, GLib
box = Gtk.Box(orientation=Gtk.Orientation.VERTICAL)
for name, text, shows in (("Plain", "*hello", True), ("Spare", "", True), ("Password", "geheim", False), ("Empty", "", False)):
    field = Gtk.Entry(placeholder_text=name, text=text, visibility=shows)
    box.append(field)
    if name == "Password":
        eye = Gtk.Button(label="Eye")
        eye.connect("clicked", lambda eye, field=field: field.set_visibility(not field.get_visibility()))
box.append(eye)
Gtk.Window(title="Sign in", child=box).present()
GLib.MainLoop().run()
)"});
  const Element application = root(app);
  const Element password = find(application, "AXSecureTextField", "Password");
  const auto own = [&](const Element& field) { return accessibility->read(field).ownRole(); };
  const std::optional<std::string> dot = accessibility->read(password).value;
  EXPECT_TRUE(dot == "●" || dot == "•") << dot.value_or("") << ": fonts decide which";
  EXPECT_EQ(accessibility->read(find(application, "AXTextField", "Plain")).value, "*hello");

  for (const auto& [name, role] : {std::pair("Spare", "AXTextField"), {"Empty", "AXSecureTextField"}}) {
    const Element field = find(application, "AXTextField", name);
    accessibility->tryLetter(field);
    EXPECT_EQ(own(field), role) << name;
    EXPECT_EQ(accessibility->length(field).value, 0) << name;
  }

  for (const char* role : {"AXTextField", "AXSecureTextField"}) {
    EXPECT_EQ(accessibility->perform(find(application, "AXButton", "Eye"), "AXPress"), Code::ok);
    EXPECT_TRUE(eventually([&] { return own(password) == role; })) << role;
    EXPECT_EQ(accessibility->read(password).role, "AXSecureTextField") << "also while it shows its text";
  }
}

// It goes on telling the place of a page that another one took.
TEST_F(AccessibilityTest, LeavesOutPagesOfGTK4BehindAnother) {
  TestApp demo("gtk4-demo", {"--run=stack"});
  const Element application = root(demo);
  const auto hasBox = [&] {
    return std::ranges::any_of(tree(application).nodes,
                               [](const Tree::Node& each) { return each.properties.role == "AXCheckBox"; });
  };
  EXPECT_FALSE(hasBox());
  for (const char* page : {"Page 2", "Page 1", "Page 2"}) {
    const Element tab = find(application, "AXTab", page);
    EXPECT_EQ(accessibility->perform(tab, "AXPress"), Code::ok);
    EXPECT_TRUE(accessibility->read(tab).selected) << page;
    EXPECT_TRUE(eventually([&] { return hasBox() == (page == std::string("Page 2")); })) << page;
  }
}

// Its popovers are windows of their own, and it tells places in them from another corner.
TEST_F(AccessibilityTest, KnowsWherePopoversOfGTK4Lie) {
  for (const char* factor : {"1", "2"}) {
    TestApp calculator("gnome-calculator", {}, {{"GDK_SCALE", factor}});
    const Element application = root(calculator);
    EXPECT_EQ(accessibility->perform(find(application, "AXButton", "Basic"), "AXPress"), Code::ok);
    const Element menu = find(application, "AXMenu");
    auto popover = [&] {
      for (const Window& each : windows->windows(true)) {
        if (each.pid == calculator.pid() && each.layer > 0) return each.frame;
      }
      return Rectangle();
    };
    EXPECT_TRUE(eventually([&] { return accessibility->read(menu).frame == popover(); })) << factor;
    for (const Tree::Node& each : tree(application).nodes) {
      if (each.element == menu) EXPECT_EQ(each.properties.frame, popover()) << factor;
    }
  }
}

// It lists no menu that hangs in a menu bar, and goes on telling the places of what was in one.
TEST_F(AccessibilityTest, KnowsWhichMenusOfGTK2AreOpen) {
  if (!std::filesystem::exists("/usr/bin/gtk-demo")) GTEST_SKIP() << "Debian 13 has none";
  TestApp demo("gtk-demo", {}, {{"GTK_MODULES", "gail:atk-bridge"}});
  const Element application = root(demo);
  const auto press = [&](uint16_t key) {
    for (bool down : {true, false}) input->key(key, down, 0);
  };
  ASSERT_TRUE(eventually([&] { return windows->active() && windows->active()->pid == demo.pid(); }));
  constexpr uint16_t home = 115, enter = 36;
  ASSERT_TRUE(eventually([&] {
    for (uint16_t key : {home, enter}) press(key);  // starts the first of its programs, once it hears them
    return Base::within(3, 0.05, [&] { return titles(application).size() > 1; });
  }));
  const Element file = find(application, "AXMenu", "File");
  const auto shows = [&](const std::vector<Element>& from) {
    return std::ranges::any_of(accessibility->walk(from, {}).nodes,
                               [](const Tree::Node& each) { return each.properties.title == "Save As..."; });
  };
  for (int again = 0; again < 2; again++) {
    EXPECT_FALSE(shows(accessibility->windows(application).value));
    EXPECT_EQ(accessibility->perform(file, "AXPress"), Code::ok);
    EXPECT_TRUE(eventually([&] {
      const std::vector<Element> all = accessibility->windows(application).value;
      return accessibility->read(all.back()).role == "AXMenu" && shows({all.back()});
    }));
    press(escape);
    EXPECT_TRUE(eventually([&] { return windows->openMenus().empty(); }));
  }
}

// A program within an act that shows a dialog must stay alive, whatever is asked, typed or ended meanwhile.
TEST_F(AccessibilityTest, PressesWhatBringsUpADialog) {
  for (bool gtk : {false, true}) {
    TestApp app = gtk ? TestApp("mousepad") : TestApp::own("QtFields");
    Element application = root(app);
    const std::vector<std::string> before = titles(application);
    const MenuItem item = menuItem(application, {"File", "Open..."});
    auto showsDialog = [&] { return titles(application).size() == before.size() + 1; };
    for (int again = 0; again < 2; again++) {
      EXPECT_EQ(accessibility->perform(item.element, "AXPress"), Code::ok);
      EXPECT_TRUE(eventually(showsDialog));
      // The one that pressed ends, the person types.
      accessibility = makeAccessibility(timeout, *windows);
      EXPECT_TRUE(showsDialog());
      EXPECT_TRUE(eventually([&] {
        input->key(escape, true, 0);
        input->key(escape, false, 0);
        return titles(application) == before;
      }));
    }
  }
}

/// Its bars count in points of two pixels each there, and its pages in pixels.
TEST_F(AccessibilityTest, KnowsWhereAPageOfAnEnlargedChromiumLies) {
  TestApp browser = TestApp::chromium(
      "data:text/html,<title>page</title><button onclick='document.title=`pressed`' "
      "style='position:absolute;left:150px;top:60px'>Go</button>",
      {"--force-device-scale-factor=2", "--force-renderer-accessibility"});
  const Window window = browser.window("page");
  ASSERT_TRUE(eventually([&] { return windows->raise(window.number) == Code::ok; }));
  const Element application = root(browser);
  const auto isPressed = [&] {
    const std::optional<Window> now = windows->window(window.number);
    return now && now->title.value_or("").starts_with("pressed");
  };
  EXPECT_TRUE(eventually([&] {
    const Element button = find(application, "AXButton", "Go");
    const std::optional<Rectangle> frame = button ? accessibility->read(button).frame : std::nullopt;
    if (!frame || accessibility->at(application, frame->center()).value != button) return false;
    input->button(frame->center(), Button::left, true, 1);
    input->button(frame->center(), Button::left, false, 1);
    return Base::within(1, 0.02, isPressed);
  }));
}

// As a password prompt of the desktop is answered.
TEST_F(AccessibilityTest, KnowsTheDialogsThatABrowserDoesNotList) {
  TestApp browser = TestApp::chromium("data:text/html,<title>Page</title>some text");
  Element application = root(browser);
  windows->raise(browser.window("Page").number);
  ASSERT_TRUE(eventually([&] { return accessibility->focused(application).value.has_value(); }));
  constexpr uint16_t s = 1;
  input->key(s, true, Modifier::command);
  input->key(s, false, 0);
  EXPECT_TRUE(eventually([&] { return std::ranges::count(titles(application), "Save File") == 1; }));
  EXPECT_EQ(accessibility->read(accessibility->focusedWindow(application).value.value()).title, "Save File");
  EXPECT_TRUE(find(application, "AXButton", "Save"));
}

TEST_F(AccessibilityTest, KnowsSuchADialogAlsoOnceItShowsAnotherFolder) {
  const auto folder = std::filesystem::path(std::getenv("HOME")) / "A first folder";
  std::filesystem::create_directories(folder / "Letters");
  TestApp browser = TestApp::chromium("data:text/html,<title>Page</title><input type=file autofocus>");
  const Element application = root(browser);
  windows->raise(browser.window("Page").number);
  constexpr uint16_t space = 49;
  const auto asks = [&] { return std::ranges::count(titles(application), "Open File") == 1; };
  ASSERT_TRUE(eventually([&] {
    const auto focused = accessibility->focused(application).value;
    if (asks() || !focused || accessibility->read(*focused).role != "AXButton") return asks();
    for (const bool down : {true, false}) input->key(space, down, 0);
    return Base::within(3, 0.05, asks);  // a page that has just come up may not hear it
  }));
  const Element cell = find(application, "AXCell", "A first folder");
  const Point at = accessibility->read(cell).frame.value().center();
  EXPECT_TRUE(eventually([&] {  // a dialog that has just come up may take two clicks for one
    for (const int count : {1, 2}) {
      for (const bool down : {true, false}) input->button(at, Button::left, down, count);
    }
    return Base::within(3, 0.05, [&] { return bool(look(application, "AXCell", "Letters")); });
  }));
  std::filesystem::remove_all(folder);
}

TEST_F(AccessibilityTest, AnswersAPrompt) {
  TestApp prompt("zenity", {"--password"});
  Element application = root(prompt);
  Element field;
  EXPECT_TRUE(eventually([&] {
    field = look(application, "AXSecureTextField");
    if (!field) field = look(application, "AXTextField");  // one of GTK 4 that is empty
    return bool(field);
  }));
  accessibility->tryLetter(field);
  EXPECT_EQ(accessibility->read(field).ownRole(), "AXSecureTextField");
  EXPECT_EQ(accessibility->setValue(field, "s3cret"), Code::ok);
  EXPECT_EQ(accessibility->length(field).value, 6);
  EXPECT_NE(accessibility->read(field).value, "s3cret");
  EXPECT_EQ(accessibility->actions(field), std::vector<std::string>{"AXConfirm"});
  EXPECT_EQ(accessibility->perform(find(application, "AXButton", "OK"), "AXPress"), Code::ok);
  EXPECT_EQ(prompt.process().wait(System::Limit::in(20)), (System::Exit{0}));
}

TEST_F(AccessibilityTest, ReadsAndPressesWebPages) {
  TestApp browser = TestApp::chromium(
      "data:text/html,<title>Shop</title><nav aria-label=Main>Home</nav><h1 id=top>Sale</h1><input id=mail "
      "value=me@x.org placeholder=Mail>"
      "<select><option>One<option selected>Two</select><button onclick=\"document.title='Bought'\">Buy</button>"
      "<div contenteditable aria-label=Letter><p>Dear <a href=x>Ann</a>,<p>hello<ul><li>one</ul></div>");
  Element application = root(browser);
  EXPECT_EQ(accessibility->exposeWeb(browser.pid()), Code::ok);
  Element page = find(application, "AXWebArea", "Shop");
  EXPECT_TRUE(accessibility->pageAddress(page).value.starts_with("data:text/html,<title>Shop"));
  Properties heading = accessibility->read(find(application, "AXHeading", "Sale"));
  EXPECT_EQ(heading.identifier, "top");
  EXPECT_EQ(heading.value, "1");
  find(application, "AXLandmarkNavigation", "Main");
  Element field = find(application, "AXTextField", "Mail");
  EXPECT_EQ(accessibility->read(field).value, "me@x.org");
  EXPECT_FALSE(accessibility->canSetValue(field));
  EXPECT_EQ(accessibility->insert(field, "x"), Code::noAttribute);
  EXPECT_EQ(accessibility->read(find(application, "AXPopUpButton")).value, "Two");
  EXPECT_EQ(accessibility->read(find(application, "AXTextArea", "Letter")).value, "Dear Ann,\nhello\n• one");
  EXPECT_EQ(accessibility->perform(find(application, "AXButton", "Buy"), "AXPress"), Code::ok);
  find(application, "AXWebArea", "Bought");
  EXPECT_EQ(accessibility->menuBar(application).code, Code::noAttribute);
}

TEST_F(AccessibilityTest, ReadsTheBeginningOfALongPageAndSearchesAllOfIt) {
  const std::string script =
      "for (let i = 0; i < 9000; i++) document.body.append(Object.assign(document.createElement"
      "('div'), {textContent: 'line ' + i}))";
  TestApp browser = TestApp::chromium("data:text/html,<title>Log</title><body><script>" + script + "</script>");
  Element application = root(browser);
  find(application, "AXWebArea", "Log");
  const std::vector<Element> windows = accessibility->windows(application).value;
  Tree tree;
  ASSERT_TRUE(
      eventually([&] { return (tree = accessibility->walk(windows, {.elements = 4000})).nodes.size() == 4000; }));
  EXPECT_TRUE(tree.cut);
  const Matches found = accessibility->search(windows, "LINE 8765", 5, 60);
  EXPECT_TRUE(found.whole);
  ASSERT_FALSE(found.elements.empty());
  EXPECT_EQ(accessibility->read(found.elements.front()).title, "line 8765");
  EXPECT_TRUE(accessibility->search(windows, "line 9876", 5, 60).elements.empty());

  // Of what lies in an area the rest of the page need not be read.
  accessibility->reveal(found.elements.front());
  const Tree shown = accessibility->walk(windows, {.meeting = accessibility->read(found.elements.front()).frame});
  EXPECT_FALSE(shown.cut);
  EXPECT_TRUE(std::ranges::any_of(shown.nodes, [](const auto& each) { return each.properties.title == "line 8765"; }));
  EXPECT_LT(shown.nodes.size(), 300u);
}

TEST_F(AccessibilityTest, WaitsForAHungProgramOnce) {
  TestApp hung("mousepad"), other = TestApp::own("QtFields");
  Element application = root(hung), running = root(other);
  Element text = find(application, "AXTextArea");
  kill(hung.pid(), SIGSTOP);
  EXPECT_LT(secondsFor([&] {
              EXPECT_EQ(accessibility->read(std::vector(300, text)).back().code, Code::noAnswer);
              EXPECT_EQ(accessibility->windows(application).code, Code::noAnswer);
              EXPECT_EQ(accessibility->perform(text, "AXPress"), Code::noAnswer);
              EXPECT_EQ(accessibility->setFocused(text), Code::noAnswer);
              EXPECT_EQ(tree(running).nodes.front().properties.title, "Qt Fields");
            }),
            timeout + 0.4);
  EXPECT_FALSE(accessibility->walk({application}, {}).answered);
  EXPECT_FALSE(accessibility->read(text).answered);
  EXPECT_FALSE(accessibility->isTold([&] { accessibility->boxNames(text); }));
  EXPECT_TRUE(accessibility->isTold([&] { accessibility->boxNames(running); }));
  Base::pause(Base::monotonicClock(), timeout);
  // A new call waits for it again, so one that is only slow is read.
  Base::Task wake("wake", [&] {
    Base::pause(Base::monotonicClock(), timeout / 2);
    kill(hung.pid(), SIGCONT);
  });
  EXPECT_EQ(accessibility->read(text).code, Code::ok);
  EXPECT_TRUE(accessibility->walk({application}, {}).answered);

  kill(hung.pid(), SIGKILL);
  EXPECT_TRUE(eventually([&] { return accessibility->read(text).code == Code::gone; }));
  EXPECT_EQ(accessibility->perform(text, "AXPress"), Code::gone);
}

/// What they copied is there for longer than they are.
TEST_F(AccessibilityTest, ForgetsProgramsThatHaveEndedButNotTheirCopies) {
  TestApp app("mousepad");
  const Element text = find(root(app), "AXTextArea");
  accessibility->conceal(text);
  const double then = Base::monotonicClock().now();
  kill(app.pid(), SIGKILL);
  EXPECT_TRUE(eventually([&] { return !accessibility->pid(text); }));
  EXPECT_TRUE(accessibility->concealed(app.pid(), then));
  EXPECT_FALSE(accessibility->concealed(app.pid(), Base::monotonicClock().now())) << "another may get its number";
}

/// Whoever asked is gone by the time of such an answer.
TEST_F(AccessibilityTest, HandsNoAnswerToAnEndedQuestion) {
  TestApp app = TestApp::own("QtFields");
  const Element application = root(app);
  Conversation conversation(Line::open(timeout));
  bool isLate = false;
  kill(app.pid(), SIGSTOP);
  {
    std::stop_source stop;
    auto stopping = Base::stoppingWith(stop.get_token());
    stop.request_stop();
    conversation.get(application, Bus::name, [&](Code, GVariant*) { isLate = true; });
    conversation.finish();
  }
  kill(app.pid(), SIGCONT);
  std::optional<Code> code;
  conversation.get(application, Bus::name, [&](Code its, GVariant*) { code = its; });
  conversation.finish();
  EXPECT_EQ(code, Code::ok);
  EXPECT_FALSE(isLate);
}

TEST(Accessibility, ManagesWithoutABusAndFindsItLater) {
  std::string bus = std::getenv("DBUS_SESSION_BUS_ADDRESS");
  setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent", 1);
  auto windows = makeWindows();
  auto accessibility = makeAccessibility(timeout, *windows);
  EXPECT_LT(secondsFor([&] {
              EXPECT_FALSE(accessibility->trusted());
              EXPECT_FALSE(accessibility->application(1));
              EXPECT_EQ(accessibility->read(Element(":1.1", "/x")).code, Code::gone);
              EXPECT_TRUE(accessibility->walk({Element(":1.1", "/x")}, {}).nodes.empty());
            }),
            0.1);
  setenv("DBUS_SESSION_BUS_ADDRESS", bus.c_str(), 1);
  EXPECT_FALSE(accessibility->trusted()) << "tried again at most once a second";
  EXPECT_TRUE(eventually([&] { return accessibility->trusted(); }));
}
