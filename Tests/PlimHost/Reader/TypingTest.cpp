#include <set>

#include "Fakes/TestDesktop.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimHost/Reader/QuietActs.h"
#include "PlimHost/Reader/Typing.h"

using namespace plim_host;
using PlimCore::Action;

namespace {

using TypingTest = TestDesktop;

constexpr double limit = 2;

Action key(std::string key, std::set<std::string> modifiers = {}) {
  return {Action::Key{{std::move(key), std::move(modifiers)}}};
}
Action type(std::string text) { return {Action::Type{std::move(text)}}; }
Action click(std::string id, PlimCore::MouseButton button = PlimCore::MouseButton::left) {
  return {Action::Click{{PlimCore::Target::Element{std::move(id)}}, button, 1}};
}

}  // namespace

TEST_F(TypingTest, InsertsTextWhereTheCaretIs) {
  for (const char* program : {"mousepad", "gnome-calculator", "featherpad"}) {
    TestApp app(program);
    bringToFront(app);
    std::string text = id(app, "AXTextArea");
    EXPECT_TRUE(eventually([&] { return insert(reader, "1", limit); })) << program;
    EXPECT_TRUE(insert(reader, "한글", limit));
    EXPECT_EQ(value(text), "1한글") << program;
    EXPECT_TRUE(insertLineBreak(reader, reader.focusedElement()));
    EXPECT_TRUE(insert(reader, "😀", limit));
    EXPECT_EQ(value(text), "1한글\n😀") << program;
  }
  TestApp fields = TestApp::own("QtFields");
  bringToFront(fields);
  EXPECT_TRUE(eventually([&] { return caret(reader).has_value(); }));
  EXPECT_FALSE(insertLineBreak(reader, reader.focusedElement())) << "a field of one line";
}

TEST_F(TypingTest, TellsWhereTheCursorIs) {
  using Cursor = PlimCore::TextCursor;
  for (const char* program : {"mousepad", "featherpad"}) {
    TestApp app(program);
    bringToFront(app);
    id(app, "AXTextArea");
    EXPECT_TRUE(eventually([&] { return insert(reader, "한글\n😀 ab\nc", limit); })) << program;
    const std::string name = reader.app(std::nullopt).id;
    auto becomes = [&](const Cursor& wanted) { return eventually([&] { return textCursor(reader, name) == wanted; }); };
    EXPECT_TRUE(becomes({"한글\n😀 ab\nc", "", ""})) << program;
    keys({"Up", "shift+End"});
    EXPECT_TRUE(becomes({"한글\n😀", " ab", "\nc"})) << program;
  }
  TestApp fields = TestApp::own("QtFields");
  bringToFront(fields);
  EXPECT_TRUE(eventually([&] { return caret(reader).has_value(); }));
  EXPECT_EQ(textCursor(reader, reader.app(std::nullopt).id), std::nullopt) << "a field of one line";
}

TEST_F(TypingTest, SeesWhenAKeyHadItsEffect) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  EXPECT_TRUE(eventually([&] { return caret(reader).has_value(); }));
  for (const char* pressed : {"a", "Left", "Tab"}) {
    auto before = caret(reader);
    keys({pressed});
    settle(reader, before, 10);
    EXPECT_NE(caret(reader), before) << pressed;
  }
  auto field = focusedField(reader, std::nullopt);
  keys({"b"});
  EXPECT_TRUE(eventually([&] { return focusedField(reader, std::nullopt)->held == 1; }));
  EXPECT_EQ(focusedField(reader, std::nullopt)->mark, field->mark);
  EXPECT_EQ(field->label, "mail address");
  EXPECT_EQ(field->role, "AXTextField");
}

/// "|" stands where the effect of a key is waited for.
TEST(CellsTest, WaitsWhereATabPassesACell) {
  struct Case {
    std::string_view text, inCell, inItsEditor;
  };
  for (const Case& each : {
           Case{"a\tb\n", "a\tb\n|", "a\tb\n|"},
           Case{"a\t\tb", "a\t|\t|b|", "a\t|\t|b|"},
           Case{"\na\t\t\t=1", "\n|a\t|\t|\t|=1|", "\n|a\t|\t|\t|=1|"},
       }) {
    const auto parts = [](std::string_view text) {
      std::string told;
      while (!text.empty()) {
        const size_t next = untilNextCell(text);
        told += std::string(text.substr(0, next)) + "|";
        text.remove_prefix(next);
      }
      return told;
    };
    EXPECT_EQ(parts(each.text), each.inCell);
    const size_t edited = untilCells(each.text);
    const std::string first = edited > 0 ? std::string(each.text.substr(0, edited)) + "|" : "";
    EXPECT_EQ(first + parts(each.text.substr(edited)), each.inItsEditor);
  }
}

TEST_F(TypingTest, WorksBehindThePersonsApplication) {
  TestApp editor("featherpad"), gtk("mousepad"), front = TestApp::own("QtFields");
  for (TestApp* each : {&editor, &gtk, &front}) each->window();  // each comes to the front when it starts
  struct Case {
    TestApp& app;
    std::string id;
  };
  for (const Case& each : {Case{editor, "desktop.featherpad"}, Case{gtk, "org.xfce.mousepad"}}) {
    SCOPED_TRACE(each.id);
    bringToFront(each.app);
    std::string text = id(each.app, "AXTextArea");
    EXPECT_TRUE(eventually([&] { return caret(reader).has_value(); }));
    EXPECT_EQ(failure([&] { behind(reader, type("x"), each.id); }),
              "a person is using the computer and " + each.id +
                  " is the app in front; nothing was sent. Retry in a moment, or act on an app that is not in front");
    bringToFront(front);
    const auto result = std::make_shared<PlimCore::StepResult>();
    const auto bound = PlimCore::StepResult::current.with(result);
    behind(reader, type("1+7\n"), each.id);
    EXPECT_TRUE(std::exchange(result->brokenLine, false)) << "that Return was to press something";
    behind(reader, key("A", {"Cmd"}), each.id);
    behind(reader, type("one\n가나👩‍👩‍👧"), each.id);
    EXPECT_FALSE(result->brokenLine);
    EXPECT_EQ(value(text), "one\n가나👩‍👩‍👧");
    behind(reader, key("backspace"), each.id);
    EXPECT_EQ(value(text), "one\n가나") << "the whole sign goes";
    behind(reader, key("Backspace"), each.id);
    EXPECT_EQ(value(text), "one\n가");
    behind(reader, key("A", {"Cmd"}), each.id);
    behind(reader, key("delete"), each.id);
    EXPECT_EQ(value(text), "");
    behind(reader, key("delete"), each.id);
    EXPECT_EQ(failure([&] { behind(reader, key("escape"), each.id); }),
              each.id +
                  " is not in front and its focused element has no accessibility way to do cancel, so nothing "
                  "was sent; focus_app " +
                  each.id + ", then retry");
    EXPECT_NE(failure([&] { behind(reader, key("f5"), each.id); }).find("this key needs the keyboard"),
              std::string::npos);
    EXPECT_EQ(apps->front()->pid, front.pid());
  }
}

TEST_F(TypingTest, PressesQuietlyAndNeverInFront) {
  TestApp behind("gnome-calculator"), front = TestApp::own("QtFields");
  std::string seven = id(behind, "AXButton", "7"), display = id(behind, "AXTextArea");
  bringToFront(front);
  quietly(reader, click(seven));
  EXPECT_TRUE(eventually([&] { return value(display) == "7"; }));
  quietly(reader, {Action::SetValue{display, "5"}});
  EXPECT_EQ(value(display), "5");
  EXPECT_EQ(apps->front()->pid, front.pid());

  std::string tick = id(front, "AXCheckBox", "Tick");
  auto why = [&](const Action& action) {
    std::string said = failure([&] { quietly(reader, action); });
    constexpr std::string_view before = "a person is using the computer and ";
    return said.substr(0, before.size()) == before ? said.substr(before.size(), said.find(';') - before.size()) : said;
  };
  EXPECT_EQ(why(click(tick)), tick + " is in the app in front");
  EXPECT_EQ(why(click(seven, PlimCore::MouseButton::right)), "click needs the pointer or the keys");
  EXPECT_EQ(why(key("a")), "key needs the pointer or the keys");
  EXPECT_EQ(why(click(display)), display + " cannot be pressed without the pointer");
}

TEST_F(TypingTest, SeesWhetherAMenuBehindBringsUpItsDialog) {
  using PlimCore::StepResult;
  TestApp qt = TestApp::own("QtFields"), front("mousepad");
  id(qt, "AXMenuItem", "File");
  bringToFront(front);
  const auto result = std::make_shared<StepResult>();
  const auto bound = StepResult::current.with(result);
  const std::string app = apps->ofPid(qt.pid())->id;
  behind(reader, {Action::Menu{{"File", "More", "Nothing..."}}}, app);
  EXPECT_TRUE(std::exchange(result->noDialog, false));
  behind(reader, {Action::Menu{{"File", "Open..."}}}, app);
  EXPECT_FALSE(result->noDialog);
}

TEST_F(TypingTest, ChoosesBehindFromTheMenusOfTheWindowThatItsKeysGoTo) {
  TestApp editor("mousepad"), front = TestApp::own("QtFields");
  front.window();  // it comes to the front when it starts
  bringToFront(editor);
  id(editor, "AXTextArea");
  auto titles = [&] {
    std::set<std::string> all;
    for (const Desktop::Window& each : windows->windows(false)) {
      if (each.pid == editor.pid()) all.insert(each.title.value_or(""));
    }
    return all;
  };
  keys({"ctrl+shift+n"});
  ASSERT_TRUE(
      eventually([&] { return windows->active().value_or(Desktop::Window()).title == "Untitled 2 - Mousepad"; }));
  ASSERT_TRUE(eventually([&] { return caret(reader).has_value(); }));
  bringToFront(front);
  behind(reader, {Action::Menu{{"File", "Close Window"}}}, "org.xfce.mousepad");
  EXPECT_TRUE(eventually([&] { return titles() == std::set<std::string>{"Untitled 1 - Mousepad"}; }));
}

TEST_F(TypingTest, ReadsAndChoosesFromMenus) {
  TestApp editor("mousepad"), qt = TestApp::own("QtFields");
  qt.window();  // it comes to the front when it starts
  bringToFront(editor);
  auto choose = [&](const MenuPath& path) { pressMenu(reader, path, [] { keys({"Escape"}); }); };
  std::vector<PlimCore::MenuEntry> all = menus(reader, std::nullopt, {});
  auto save = std::ranges::find(all, MenuPath{"File", "Save As..."}, &PlimCore::MenuEntry::path);
  ASSERT_NE(save, all.end());
  EXPECT_EQ(save->shortcut, "cmd+shift+s");
  EXPECT_TRUE(std::ranges::all_of(all, [](const PlimCore::MenuEntry& each) { return each.path.size() == 2; }));
  EXPECT_EQ(menus(reader, "org.xfce.mousepad", {"file"}).front().path.front(), "file") << "as the caller wrote it";
  EXPECT_EQ(failure([&] { choose({"file", "new", "Blank"}); }), "no menu item file > new > Blank; there: ");
  EXPECT_TRUE(failure([&] { choose({}); }).starts_with("no menu item ; there: File, Edit, "));

  // Some menus have nothing in them until they open.
  const MenuPath templates = {"File", "New From Template"};
  EXPECT_TRUE(
      failure([&] { menus(reader, std::nullopt, templates); }).starts_with("New From Template has no items before"));
  const std::string missing = failure([&] { choose({"File", "New From Template", "Never"}); });
  EXPECT_TRUE(missing.starts_with("no menu item File > New From Template > Never; there: ")) << missing;
  EXPECT_FALSE(missing.ends_with("there: "));
  EXPECT_FALSE(menus(reader, std::nullopt, templates).empty());

  choose({"Edit", "Select All"});
  EXPECT_TRUE(eventually([&] { return caret(reader).has_value(); })) << "the text has the keyboard again";

  // The item brings up a dialog, and both applications go on answering.
  choose({"file", "save as…"});
  EXPECT_TRUE(eventually([&] { return readIfPossible({.allWindows = true}).root.children.size() == 2; }));
  EXPECT_TRUE(failure([&] {
                choose({"File", "New"});
              }).starts_with("menu File > New is behind the dialog \"Save As\""));
  bringToFront(qt);
  EXPECT_FALSE(menus(reader, std::nullopt, {"File", "More"}).empty());
  choose({"File", "More", "Rename"});
  EXPECT_TRUE(eventually([&] { return readIfPossible({}).title == "Renamed"; }));
  EXPECT_EQ(failure([&] {
              choose({"File", "Never"});
            }),
            "the app refused menu File > Never: it is switched off, or cannot do that");
  bringToFront(editor);
  keys({"Escape"});
  EXPECT_TRUE(eventually([&] { return readIfPossible({.allWindows = true}).root.children.size() == 1; }));
}
