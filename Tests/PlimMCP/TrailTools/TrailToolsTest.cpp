#include "PlimMCP/TrailTools/TrailTools.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "Fakes/FakeWindow.h"
#include "PlimMCP/Acting/TrailDoor.h"
#include "PlimMCP/Tools/ToolArguments.h"
#include "PlimTrails/TrailFolder.h"

using namespace PlimMCP;
using PlimCore::Action;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

/// An editor whose Save button brings up "Saved".
struct Trails : testing::Test {
  Trails() {
    fake.services.trails = &door;
    fake.session.clock.hurries = true;
    fake.observer.onOutline = [this](const Observer::OutlineWish& wish) {
      std::vector<PlimCore::AXNode> elements = {element(2, "AXTextField", "Name"), element(3, "AXButton", "Save")};
      if (saved) elements.push_back(element(4, "AXStaticText", "Saved"));
      return window("s" + std::to_string(++reads), wish.app.value_or("org.editor"), std::move(elements));
    };
    fake.session.sink.onPerform = [this](const Action& action) { saved = saved || action.as<Action::Click>(); };
  }

  /// What an agent does once: reads, types a name, saves.
  void work() {
    fake.call("observe", "{}");
    fake.call("type", R"({"text":"letter.txt","app":"org.editor","observe":false})");
    fake.call("click", R"({"element":"s1.e3","observe":false})");
  }
  std::string keep(const std::string& more = "", int steps = 2) {
    return fake.say("trails", R"({"keep":{"name":"save","about":"saves a letter","steps":)" + std::to_string(steps) +
                                  R"(,"check":{"app":"org.editor","text":"saved"})" + more + "}}");
  }

  FakeRunner fake;
  Base::Path folder = Base::homeFolder() / "trails";
  PlimTrails::TrailFolder shelf{folder};
  bool runs = true;
  TrailDoor door{shelf, [this] { return runs; }};
  bool saved = false;
  int reads = 0;
  std::vector<std::string> seen;  ///< the applications that were read
};

TEST_F(Trails, AreKeptFromWhatTheAgentDidAndRunAgain) {
  std::filesystem::remove_all(folder);
  work();
  EXPECT_EQ(
      keep(R"(,"params":{"file":"letter.txt"})"),
      R"({"kept":"save","params":["file"],"steps":["type app=\"org.editor\" text=\"{{param:file}}\"","click AXButton \"Save\""]})");
  EXPECT_THAT(keep(), StartsWith("exists: a trail save is kept already"));

  saved = false;
  EXPECT_EQ(
      fake.say("trails", R"({"name":"save","run":true,"params":{"file":"other.txt"}})"),
      R"({"done":true,"ran":["type app=\"org.editor\" text=\"{{param:file}}\"","click AXButton \"Save\""],"trail":"save"})");
  auto performed = fake.session.sink.performed();
  ASSERT_EQ(performed.size(), 4);
  EXPECT_EQ(performed[2].action.as<Action::Type>()->text, "other.txt");
  EXPECT_EQ(fake.calls.back().steps.at(0).what, "trail.type");
  EXPECT_THAT(fake.say("trails", R"({"name":"save"})"), HasSubstr(R"("last_run":"done")"));
  EXPECT_THAT(fake.say("trails", "{}"), HasSubstr(R"("trails":[{"about":"saves a letter","name":"save")"));
}

TEST(TrailBook, RemembersThoseWhoActedLast) {
  TrailBook book;
  const auto act = [&](const std::string& caller) { book.note(caller, {}, [](auto&) {}); };
  for (size_t i = 0; i < TrailBook::most; i++) act(std::to_string(i));
  act("0");
  act("another");
  EXPECT_TRUE(book.of("0"));
  EXPECT_TRUE(book.of("another"));
  EXPECT_FALSE(book.of("1"));
}

TEST_F(Trails, ThatAreDamagedAreToldAndKeptAnew) {
  std::filesystem::remove_all(folder);
  work();
  keep();
  Base::writeFile(folder / "save.json", R"({"about":"sav)");
  EXPECT_THAT(fake.say("trails", "{}"), HasSubstr(R"("unreadable":["save.json"])"));
  EXPECT_THAT(fake.say("trails", R"({"name":"save"})"), StartsWith("failed: trail save could not be read: "));
  EXPECT_THAT(keep(), StartsWith("failed: trail save could not be read: "));
  EXPECT_THAT(keep(R"(,"replace":true)"), StartsWith(R"({"kept":"save")"));
}

TEST_F(Trails, WaitForAProgramThatIsBusy) {
  std::filesystem::remove_all(folder);
  work();
  ASSERT_THAT(keep(), StartsWith(R"({"kept")"));
  saved = false;
  const auto screen = fake.observer.onOutline;
  int silent = 0;
  fake.observer.onOutline = [&](const Observer::OutlineWish& wish) {
    if (saved && silent++ == 0) throw PlimCore::AgentError("the app did not answer");
    return screen(wish);
  };
  EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"), StartsWith(R"({"done":true)"));
  EXPECT_GT(silent, 1);
}

TEST_F(Trails, StopWhereTheScreenNoLongerFits) {
  std::filesystem::remove_all(folder);
  work();
  ASSERT_THAT(keep(), StartsWith(R"({"kept")"));
  saved = false;
  fake.session.sink.onPerform = [](const Action& action) {
    if (action.as<Action::Click>()) throw PlimCore::HandsOff("Security");
  };
  JSON stop = fake.call("trails", R"({"name":"save","run":true})").structured;
  EXPECT_EQ(*stop["code"], JSON("trail_stopped"));
  EXPECT_EQ(*stop["why"], JSON("person_only"));
  EXPECT_EQ(*stop["at_step"], JSON(2));
  EXPECT_EQ(stop["ran"]->array()->size(), 1);
  // Every reading was let go of, or booked for the step that acted on it.
  size_t held = static_cast<size_t>(reads) - fake.observer.forgotten.size();
  EXPECT_EQ(held, 2) << "the agent's own, and the one of the click";

  runs = false;
  EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"), StartsWith("off: running trails is off"));

  runs = true;
  fake.session.sink.onPerform = [this](const Action&) { runs = false; };
  const size_t before = fake.session.sink.performed().size();
  stop = fake.call("trails", R"({"name":"save","run":true})").structured;
  EXPECT_EQ(*stop["why"], JSON("off")) << "the person turned it off while it ran";
  EXPECT_EQ(fake.session.sink.performed().size(), before + 1);
}

TEST_F(Trails, RefuseWhatWouldNotRunAgain) {
  std::filesystem::remove_all(folder);
  EXPECT_EQ(keep(), "not_found: no actions of yours to keep yet");
  work();
  EXPECT_EQ(keep("", 21), "bad_arguments: steps is how many of your last actions make the trail, 1 to 20");
  EXPECT_EQ(fake.say("trails", R"({"keep":1})"), "bad_arguments: keep is {name, about, steps, check}");
  EXPECT_EQ(keep(R"(,"params":{"file":1})"), "bad_arguments: params maps a name to the text you used this time");
  fake.session.filter.know("letter.txt", "{{secret:1}}");
  EXPECT_THAT(keep(), StartsWith("cannot_keep: the steps hold a value plim hides"));
  saved = false;
  EXPECT_THAT(keep(), StartsWith("check_failed: "));
  saved = true;
  const auto screen = std::exchange(fake.observer.onOutline, [](const auto&) -> PlimCore::AXSnapshot {
    throw ArgumentError("the plim browser has 2 tabs open");
  });
  EXPECT_EQ(keep(), "bad_arguments: the plim browser has 2 tabs open");
  fake.observer.onOutline = screen;
  fake.call("scroll", R"({"element":"s1.e3","dy":3,"observe":false})");
  EXPECT_THAT(keep("", 1), HasSubstr("(scroll: not kept in trails)"));
  fake.call("type", R"({"text":"{{secret:9}}","app":"org.editor","observe":false})");
  EXPECT_THAT(keep("", 1), HasSubstr("only this session can fill"));
  fake.call("click", R"({"element":"s77.e3","observe":false})");
  EXPECT_THAT(keep("", 1), HasSubstr("its element's snapshot is gone"));
  fake.call("type", R"({"text":"a","app":"pid 812","observe":false})");
  EXPECT_THAT(keep("", 1), HasSubstr("its application is not an installed one"));
  fake.observer.focus = PlimCore::AXFocus{"Files", "org.editor", {}, element(2, "AXGroup", "")};
  fake.call("key", R"({"key":"forwarddelete","app":"org.editor","observe":false})");
  EXPECT_THAT(keep("", 1), HasSubstr("nothing tells what it deletes"));
  EXPECT_EQ(fake.say("trails", R"({"name":"No"})"), "not_found: no trail No; trails without name lists them");
}

TEST(TrailTabs, StayWhileTheirRunIsAtWork) {
  TrailTabs tabs;
  EXPECT_EQ(tabs.replace("ann", "buy", "m1"), std::nullopt);
  EXPECT_EQ(tabs.replace("ann", "buy", "m2"), std::nullopt) << "both runs were called at once";
  tabs.leave("m2", true);
  EXPECT_EQ(tabs.replace("ann", "buy", "m3"), "m2");
  tabs.leave("m3", false);
  EXPECT_EQ(tabs.replace("ann", "buy", "m4"), std::nullopt) << "its agent carries on there";
}

TEST_F(Trails, RememberWhereKeysLed) {
  struct Case {
    const char *key, *role, *label;
    std::optional<std::string> focused, chosen;
  };
  const Case cases[] = {{"down", "AXCell", "Ann Lee", {}, "Ann Lee"},
                        {"tab", "AXTextField", "Last name", "Last name", {}},
                        {"end", "AXTextField", "Last name", {}, {}},
                        {"tab", "AXCell", "B3", {}, {}}};
  saved = true;
  for (const Case& each : cases) {
    std::filesystem::remove_all(folder);
    fake.observer.focus = PlimCore::AXFocus{"Editor", "org.editor", {}, element(5, each.role, each.label), 1, {}};
    fake.call("key", R"({"app":"org.editor","observe":false,"key":")" + std::string(each.key) + "\"}");
    ASSERT_THAT(keep("", 1), StartsWith(R"({"kept")"));
    const PlimTrails::TrailAfter after = shelf.trail("save")->steps.at(0).after.value_or(PlimTrails::TrailAfter());
    EXPECT_EQ(after.focusedRole, each.role);
    EXPECT_EQ(after.focused, each.focused) << each.label;
    EXPECT_EQ(after.chosen, each.chosen) << each.label;
  }
}

TEST_F(Trails, InTheBrowserOpenTheirOwnTab) {
  std::filesystem::remove_all(folder);
  fake.observer.onOutline = [this](const Observer::OutlineWish& wish) {
    seen.push_back(wish.app.value_or(""));
    return window("b" + std::to_string(++reads), wish.app.value_or("plim.browser/m1"),
                  {element(3, "AXButton", "Buy"), element(4, "AXStaticText", saved ? "Saved" : "Cart")});
  };
  fake.session.sink.onPerform = [this](const Action& action) {
    saved = action.as<Action::Click>();
    auto* open = action.as<Action::OpenURL>();
    if (open) fake.observer.focus = PlimCore::AXFocus{"plim", open->bundleID, {}, {}, 1, {}};
  };
  fake.call("open_url", R"({"url":"https://a.example","bundle_id":"plim.browser","observe":false})");
  fake.call("observe", R"({"app":"plim.browser/m1"})");
  fake.call("click", R"({"element":"b1.e3","observe":false})");
  EXPECT_THAT(keep("", 1), StartsWith("cannot_keep: a trail in the plim browser starts with its open_url"));
  ASSERT_THAT(keep(), StartsWith(R"({"kept")"));

  seen.clear();
  saved = false;
  fake.call("trails", R"({"name":"save","run":true})");
  const std::string tab = *fake.observer.focus->bundleID;
  EXPECT_THAT(tab, StartsWith("plim.browser/m"));
  ASSERT_GE(seen.size(), 2);
  EXPECT_EQ(seen[0], "org.editor") << "whether the check shows already";
  EXPECT_EQ(seen[1], tab);
}

TEST_F(Trails, WriteIntoNoDocumentThatHoldsSomething) {
  std::filesystem::remove_all(folder);
  fake.observer.emptyText = true;
  work();
  ASSERT_THAT(keep(), StartsWith(R"({"kept")"));
  saved = false;
  fake.observer.emptyText = false;
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor", .window = "Diary"}};
  };
  const size_t before = fake.session.sink.performed().size();
  const JSON stop = fake.call("trails", R"({"name":"save","run":true})").structured;
  EXPECT_EQ(*stop["why"], JSON("not_empty"));
  EXPECT_THAT(stop["message"]->string()->c_str(), HasSubstr("\"Diary\""));
  EXPECT_EQ(fake.session.sink.performed().size(), before) << "nothing was typed";

  fake.observer.emptyText = true;
  EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"), StartsWith(R"({"done":true)"));
}

TEST_F(Trails, HoldNoTextThatMayBeAPassword) {
  std::filesystem::remove_all(folder);
  using PlimCore::FieldFocus;
  bool asksPassword = true;
  fake.observer.onOutline = [&](const Observer::OutlineWish&) {
    return window(
        "s" + std::to_string(++reads), "plim.browser/m1",
        {element(2, asksPassword ? "AXSecureTextField" : "AXTextField", "Code"), element(3, "AXStaticText", "Saved")});
  };
  struct Case {
    const char* text;
    std::optional<FieldFocus> field;
    bool asksPassword, isKept;
  };
  const Case cases[] = {
      {"birch", FieldFocus::password, true, false},
      {"birch", FieldFocus::text, true, true},
      {"birch", {}, true, false},
      {"birch", {}, false, true},
      {"ann\\tbirch\\n", FieldFocus::text, true, false},
      {"ann\\tbirch", FieldFocus::text, false, true},
      {"ann\\n", FieldFocus::text, true, true},
      {"{{vault:mail}}\\n", FieldFocus::text, true, true},
  };
  for (const Case& each : cases) {
    asksPassword = each.asksPassword;
    fake.observer.input.reset();
    if (each.field) fake.observer.input = PlimCore::FocusedInput{*each.field, 0};
    fake.call("open_url", R"({"url":"https://a.example","bundle_id":"plim.browser","observe":false})");
    fake.call("type", std::string(R"({"app":"plim.browser/m1","observe":false,"text":")") + each.text + "\"}");
    const std::string said = keep(R"(,"replace":true)");
    EXPECT_EQ(said.starts_with(R"({"kept")"), each.isKept) << each.text << ": " << said;
  }
}

TEST_F(Trails, GiveTheCallThatThePersonIsStillAskedAbout) {
  std::filesystem::remove_all(folder);
  saved = true;
  fake.call("key", R"({"key":"ctrl+q","app":"org.editor","observe":false})");
  ASSERT_THAT(keep("", 1), StartsWith(R"({"kept")"));
  saved = false;
  fake.session.person.answer = [](const Action&) { return PlimCore::Confirmation::stillAsking; };
  const JSON stop = fake.call("trails", R"({"name":"save","run":true})").structured;
  EXPECT_EQ(*stop["why"], JSON("asked"));
  EXPECT_EQ(stop["call"]->encoded(),
            R"({"arguments":{"app":"org.editor","key":"ctrl+q","observe":false,"summary":"save 1"},"tool":"key"})");
}

/// The focus of a page comes with its news, which are told once: to the agent.
TEST_F(Trails, TakeNoNewsOfPages) {
  struct Page : FakeObserver {
    std::optional<PlimCore::AXFocus> settledFocus(const App& app, const std::optional<Seen>&) override {
      looks++;
      return PlimCore::AXFocus{"plim browser", app, {}, element(5, "AXTextField", "Name"), 1, {}};
    }
    std::optional<PlimCore::AXNode> inPage(const std::string&, const App&) override {
      return element(5, "AXTextField", "Name");
    }
    int looks = 0;
  } page;
  fake.services.observer = &page;
  for (const char* each : {R"("text":"Ann")", R"("key":"return")", R"("key":"tab")"}) {
    page.looks = 0;
    const std::string tool = std::string(each).starts_with("\"key") ? "key" : "type";
    fake.call(tool, std::string(R"({"app":"plim.browser/m1","observe":false,)") + each + "}");
    EXPECT_EQ(page.looks, 1) << each << ": for the answer";
  }
}

/// The element with the keyboard.
PlimCore::AXNode withKeyboard(PlimCore::AXNode node) {
  node.focused = true;
  return node;
}

TEST_F(Trails, SendNoKeysToOthersThanWhenTheyWereKept) {
  fake.session.policy.trailFindWait = 0.1;
  fake.observer.focus = PlimCore::AXFocus{"Editor", "org.editor", {}, {}, 1, {}};
  const PlimCore::AXNode inDialog = element(8, "AXWindow", "", {withKeyboard(element(9, "AXButton", "Delete"))});
  const PlimCore::AXNode first = withKeyboard(element(2, "AXTextField", "First name"));
  const PlimCore::AXNode last = element(4, "AXTextField", "Last name");
  struct Case {
    const char *tool, *arguments;
    std::vector<PlimCore::AXNode> before, now;
  };
  const Case cases[] = {
      {"key",
       R"("key":"return")",
       {element(3, "AXButton", "Delete"), inDialog},
       {withKeyboard(element(3, "AXButton", "Delete"))}},
      {"type", R"("text":"Ann\tLee\n")", {first, last}, {first, element(3, "AXTextField", "Middle name"), last}},
      {"type", R"("text":"Ann")", {first}, {withKeyboard(element(3, "AXTextField", "Search"))}},
  };
  std::vector<PlimCore::AXNode> shown;
  fake.observer.onOutline = [&](const Observer::OutlineWish&) {
    std::vector<PlimCore::AXNode> elements = shown;
    if (saved) elements.push_back(element(20, "AXStaticText", "Saved"));
    return window("s" + std::to_string(++reads), "org.editor", elements);
  };
  fake.observer.onGlance = [&](const auto&) {
    const PlimCore::AXNode& last = shown.back();
    const PlimCore::AXNode& focused = last.role == "AXWindow" ? last.children.front() : shown.front();
    return PlimCore::Glance{.focus = {"Editor", "org.editor", {}, focused, 1, {}}};
  };
  fake.session.sink.onPerform = [this](const Action&) { saved = true; };
  for (const Case& each : cases) {
    std::filesystem::remove_all(folder);
    shown = each.before;
    fake.call(each.tool, std::string(R"({"app":"org.editor","observe":false,)") + each.arguments + "}");
    ASSERT_THAT(keep("", 1), StartsWith(R"({"kept")"));
    shown = each.now;
    saved = false;
    EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"), HasSubstr("keys would go to something else"))
        << each.tool;
    EXPECT_FALSE(saved) << "nothing was sent";
    shown = each.before;
    EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"), StartsWith(R"({"done":true)")) << each.tool;
  }
}

TEST_F(Trails, RenameNothingElseThanTheyWereToldTo) {
  fake.session.policy.trailFindWait = 0.2;
  fake.session.policy.trailReadStep = 0.05;
  PlimCore::AXNode name;
  bool isArea = false;  // as under an icon, with the name selected but for its ending
  const auto holding = [&](const std::string& text) {
    name = withValue(withKeyboard(element(3, isArea ? "AXTextArea" : "AXTextField", "")), text.c_str());
    const size_t ending = std::min(text.find('.'), text.size());
    fake.observer.cursor = PlimCore::TextCursor{"", text.substr(0, ending), text.substr(ending)};
  };
  fake.observer.onOutline = [&](const Observer::OutlineWish&) {
    std::vector<PlimCore::AXNode> elements = {element(2, "AXCell", "a.txt"), element(5, "AXCell", "notes.txt"), name};
    if (saved) elements.push_back(element(20, "AXStaticText", "Saved"));
    return window("s" + std::to_string(++reads), "org.files", elements);
  };
  fake.observer.onGlance = [&](const auto&) {
    return PlimCore::Glance{.focus = {"Files", "org.files", {}, name, 1, {}}};
  };
  fake.observer.focus = fake.observer.around = PlimCore::AXFocus{"Files", "org.files", {}, {}, 1, {}};
  fake.observer.input = PlimCore::FocusedInput{PlimCore::FieldFocus::text, 5};
  fake.observer.emptyText = false;
  fake.session.sink.onPerform = [this](const Action& action) { saved = !action.as<Action::Click>(); };
  for (const auto& [types, inArea] : {std::pair(true, false), {false, false}, {true, true}}) {
    SCOPED_TRACE(std::string(types ? "type" : "set_value") + (inArea ? " in an area" : ""));
    std::filesystem::remove_all(folder);
    isArea = inArea;
    if (isArea) fake.observer.input->held.reset();
    holding("a.txt");
    saved = false;
    fake.call("observe", "{}");
    fake.call("click", R"({"observe":false,"element":"s)" + std::to_string(reads) + R"(.e2"})");
    const std::string call = types ? R"("text":"b.txt")" : R"("element":"focused","value":"b.txt")";
    fake.call(types ? "type" : "set_value", R"({"app":"org.files","observe":false,)" + call + "}");
    ASSERT_THAT(fake.say("trails", R"({"keep":{"name":"save","about":"renames","steps":2,"check":{"app":"org.files",)"
                                   R"("text":"saved"},"params":{"old":"a.txt","new":"b.txt"}}})"),
                StartsWith(R"({"kept")"));
    const auto run = [&] {
      saved = false;
      return fake.say("trails", R"({"name":"save","run":true,"params":{"old":"notes.txt","new":"c.txt"}})");
    };
    holding("b.txt");
    EXPECT_THAT(run(), HasSubstr(R"(the field does not hold "notes.txt")"));
    EXPECT_FALSE(saved);
    holding("notes.txt");
    EXPECT_THAT(run(), StartsWith(R"({"done":true)"));
  }
}

TEST_F(Trails, PressNothingInAWindowToWhichThePersonWentBack) {
  std::filesystem::remove_all(folder);
  fake.caller.identity = "a";
  auto& sink = fake.session.sink;
  sink.windows = {{1, PlimCore::AppWindows::never}, {2, PlimCore::AppWindows::never}};
  sink.window = 2;
  sink.aimed = 2;
  work();
  ASSERT_THAT(keep(), StartsWith(R"({"kept")"));
  for (const uint32_t front : {1, 2}) {
    saved = false;
    sink.onPerform = [&](const Action& action) {
      saved = action.as<Action::Click>();
      sink.aimed = front;
    };
    sink.aimed = 2;
    EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"),
                HasSubstr(front == 2 ? R"("done":true)" : "another window of org.editor"));
    EXPECT_EQ(saved, front == 2);
  }
}

TEST_F(Trails, BringUpTheWindowWhereAMenuLedToAField) {
  std::filesystem::remove_all(folder);
  saved = true;
  std::string front = "org.editor";
  fake.observer.focus = PlimCore::AXFocus{"Editor", "org.editor", {}, element(2, "AXTextField", "Name"), 1, {}};
  fake.observer.onGlance = [&](const auto&) { return PlimCore::Glance{.focus = {.app = front, .bundleID = front}}; };
  fake.call("menu", R"({"app":"org.editor","path":["File","New Folder"],"observe":false})");
  fake.call("type", R"({"app":"org.editor","text":"Letters","observe":false})");
  ASSERT_THAT(keep(), StartsWith(R"({"kept")"));
  for (const bool isBehind : {false, true}) {
    saved = false;
    front = isBehind ? "org.persons" : "org.editor";
    std::vector<std::string> did;
    fake.session.sink.onPerform = [&](const Action& action) {
      did.emplace_back(Base::textOf(action.name()));
      saved = action.as<Action::Type>();
    };
    EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"), StartsWith(R"({"done":true)"));
    EXPECT_EQ(did.front(), isBehind ? "focusApp" : "menu");
  }
}

TEST_F(Trails, SaveIntoNoOtherFolderThanWhenTheyWereKept) {
  fake.session.policy.trailFindWait = 0.2;
  fake.session.policy.trailReadStep = 0.05;
  fake.observer.focus = PlimCore::AXFocus{"Editor", "org.editor", {}, {}, 1, {}};
  const PlimCore::AXNode name = withKeyboard(element(2, "AXTextField", "Name:"));
  std::string folder = "Home";
  fake.observer.onOutline = [&](const Observer::OutlineWish&) {
    std::vector<PlimCore::AXNode> elements = {name, element(4, "AXTable", "Files"), element(5, "AXButton", "Save")};
    for (const char* each : {"Home", "Work"}) {
      elements.push_back(withValue(element(10 + std::ssize(elements), "AXButton", each), folder == each ? "1" : "0"));
    }
    if (saved) elements.push_back(element(20, "AXStaticText", "Saved"));
    return window("s" + std::to_string(++reads), "org.editor", elements);
  };
  fake.observer.onGlance = [&](const auto&) {
    return PlimCore::Glance{.focus = {"Editor", "org.editor", {}, name, 2, {}}};
  };
  fake.session.sink.onPerform = [&](const Action& action) {
    const auto* type = action.as<Action::Type>();
    saved = !type || type->text.ends_with('\n');
  };
  for (const bool types : {true, false}) {
    SCOPED_TRACE(types ? "with Return" : "with a click");
    std::filesystem::remove_all(this->folder);
    folder = "Home";
    saved = false;
    fake.call("observe", "{}");
    const std::string seen = std::to_string(reads);
    fake.call("type", R"({"app":"org.editor","observe":false,"text":"a.txt)" + std::string(types ? "\\n" : "") + "\"}");
    if (!types) fake.call("click", R"({"observe":false,"element":"s)" + seen + R"(.e5"})");
    ASSERT_THAT(keep(R"(,"params":{"file":"a.txt"})", types ? 1 : 2), StartsWith(R"({"kept")"));
    const auto run = [&](const std::string& file) {
      saved = false;
      return fake.say("trails", R"({"name":"save","run":true,"params":{"file":")" + file + "\"}}");
    };
    EXPECT_THAT(run("b.txt"), StartsWith(R"({"done":true)"));
    folder = "Work";
    EXPECT_THAT(run("b.txt"), HasSubstr("Work"));
    EXPECT_FALSE(saved);
    EXPECT_THAT(run("/home/ann/b.txt"), StartsWith(R"({"done":true)")) << "it names its folder";
  }
}

TEST_F(Trails, LeaveAMenusSwitchAloneThatStandsAsWanted) {
  std::filesystem::remove_all(folder);
  bool isOn = false;
  const auto show = [&] { fake.observer.menu = {{.path = {"View", "Hidden Files"}, .on = isOn}}; };
  show();
  fake.session.sink.onPerform = [&](const Action& action) {
    saved = true;
    if (!action.as<Action::Menu>()) return;
    isOn = !isOn;
    show();
  };
  fake.call("menu", R"({"app":"org.editor","path":["View","Hidden Files"],"observe":false})");
  fake.call("type", R"({"app":"org.editor","text":"a","observe":false})");
  ASSERT_THAT(keep(), StartsWith(R"({"kept")"));
  for (const bool before : {true, false}) {
    isOn = before;
    show();
    saved = false;
    EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"), StartsWith(R"({"done":true)"));
    EXPECT_TRUE(isOn);
  }
}

TEST_F(Trails, OrderNoMoreThanWhenTheyWereKept) {
  std::filesystem::remove_all(folder);
  std::vector<std::string> cart = {"Tea € 4.50"};
  fake.observer.onOutline = [&](const Observer::OutlineWish&) {
    std::vector<PlimCore::AXNode> elements = {element(2, "AXButton", "Place order")};
    for (const std::string& each : cart) elements.push_back(element(10 + std::ssize(elements), "AXRow", each));
    if (saved) elements.push_back(element(9, "AXStaticText", "Saved"));
    return window("s" + std::to_string(++reads), "org.editor", elements);
  };
  fake.call("observe", "{}");
  fake.call("click", R"({"observe":false,"element":"s1.e2"})");
  ASSERT_THAT(keep("", 1), StartsWith(R"({"kept")"));
  const auto run = [&] {
    saved = false;
    return fake.say("trails", R"({"name":"save","run":true})");
  };
  cart = {"Coffee € 12.90"};
  EXPECT_THAT(run(), StartsWith(R"({"done":true)"));
  cart.push_back("Jam € 3.30");
  EXPECT_THAT(run(), HasSubstr("the page lists more articles than in the kept run"));
  EXPECT_FALSE(saved) << "nothing was ordered";
}

TEST_F(Trails, WriteNowhereElseInATextThanWhenTheyWereKept) {
  fake.session.policy.trailFindWait = 0.1;
  fake.observer.focus = PlimCore::AXFocus{"Editor", "org.editor", {}, {}, 1, {}};
  PlimCore::AXNode text = withKeyboard(element(2, "AXTextArea", ""));
  fake.observer.onOutline = [&](const Observer::OutlineWish&) {
    std::vector<PlimCore::AXNode> elements = {text};
    if (saved) elements.push_back(element(20, "AXStaticText", "Saved"));
    return window("s" + std::to_string(++reads), "org.editor", elements);
  };
  std::string title;
  fake.observer.onGlance = [&](const auto&) {
    return PlimCore::Glance{.focus = {"Editor", "org.editor", title, text, 1, {}}};
  };
  fake.session.sink.onPerform = [this](const Action&) { saved = true; };
  using Cursor = PlimCore::TextCursor;
  struct Case {
    const char *tool, *arguments;
    Cursor kept, now;
    bool runs;
    const char* title = "*list.txt - Editor";  // in the run
    const char* cell = "";
    const char* first = "list.txt - Editor";  // when it was kept
  };
  const Cursor tea{"Milk\n", "Tea", "\nBread"}, milk{"Eggs\n", "Milk", "\nTea\nBread"};
  const Case cases[] = {
      {"key", R"("key":"delete")", tea, milk, false},
      {"key", R"("key":"delete")", tea, {"Eggs\nMilk\n", "Tea", "\nBread"}, true},
      {"key", R"("key":"ctrl+x")", tea, milk, false},
      {"key", R"("key":"return")", {"Milk", "", "\nTea"}, {"Tea", "", "\nMilk"}, false},
      {"key", R"("key":"ctrl+s")", tea, milk, true},
      {"type", R"("text":"2")", {"Milk\nTea ", "", "\nBread"}, {"Eggs\nMilk ", "", "\nTea\nBread"}, false},
      {"type", R"("text":"2")", {"Milk\nTea", "", ""}, {"Eggs\nMilk", "", ""}, true},
      {"type", R"("text":"2")", {"Milk\nTea", "", ""}, {"Eggs", "", "\nMilk"}, false},
      {"type", R"("text":"2")", {"", "", "Tea"}, {"", "", "Milk\nTea"}, true},
      {"type", R"("text":"2")", {"", "Tea", ""}, {"", "Milk", ""}, true},
      {"type", R"("text":"2")", {"", "Tea", ""}, {"", "Dear Ann", ""}, false, "letter.txt - Editor"},
      {"type", R"("text":"2")", {"Tea", "", ""}, {"Dear Ann", "", ""}, false, "letter.txt - Editor"},
      {"type", R"("text":"2")", {}, {}, true, "letter.txt - Editor"},
      {"type", R"("text":"2")", tea, tea, true, "list.txt - Editor", "A1"},
      {"type", R"("text":"2")", tea, tea, false, "budget.ods - Editor", "A1"},
      {"type", R"("text":"2")", {}, {}, false, "budget.ods - Editor", "A1"},
      {"type", R"("text":"2")", {}, {}, true, "New 2 - Editor", "A1", "New 1 - Editor"},
      {"type", R"("text":"2")", {.sheet = "May"}, {.sheet = "May"}, true, "list.txt - Editor", "A1"},
      {"type", R"("text":"2")", {.sheet = "May"}, {.sheet = "Towns"}, false, "list.txt - Editor", "A1"},
      {"type", R"("text":"2")", {"Tea\n", "", ""}, {"Milk\nEggs\n", "", ""}, true},
      {"type", R"("text":"2")", {"Tea\n", "", ""}, {"Tea\n2", "", ""}, false},
      {"type", R"("text":"\n2")", {"Tea", "", ""}, {"Tea\n", "", ""}, false},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.arguments + (" in " + each.kept.before + each.kept.behind));
    std::filesystem::remove_all(folder);
    fake.observer.cursor = each.kept;
    fake.observer.emptyText = each.kept.before.empty() && each.kept.behind.empty();
    title = each.first;
    text = withKeyboard(element(2, *each.cell ? "AXCell" : "AXTextArea", each.cell));
    fake.call(each.tool, std::string(R"({"app":"org.editor","observe":false,)") + each.arguments + "}");
    ASSERT_THAT(keep("", 1), StartsWith(R"({"kept")"));
    fake.observer.cursor = each.now;
    title = each.title;
    saved = false;
    EXPECT_THAT(fake.say("trails", R"({"name":"save","run":true})"),
                HasSubstr(each.runs ? R"("done":true)" : "keys would go to something else"));
    EXPECT_EQ(saved, each.runs);
  }
}

TEST_F(Trails, SendNoOtherChoicesThanWhenTheyWereKept) {
  std::filesystem::remove_all(folder);
  std::string page = "Home", way = "standard", size = "small";
  fake.observer.onOutline = [&](const Observer::OutlineWish&) {
    std::vector<PlimCore::AXNode> elements;
    for (const char* each : {"Home", "Work"}) {
      elements.push_back(element(static_cast<int64_t>(elements.size()) + 2, "AXTab", each));
      elements.back().selected = page == each;
    }
    elements.push_back(withValue(element(4, "AXPopUpButton", "Language"), size));
    elements.push_back(element(5, "AXTextField", "Name"));
    elements.push_back(withValue(element(6, "AXPopUpButton", "Shipping"), way));
    elements.push_back(withValue(element(7, "AXPopUpButton", "Size"), size));
    elements.push_back(element(8, "AXButton", "Save"));
    if (saved) elements.push_back(element(9, "AXStaticText", "Saved"));
    return window("s" + std::to_string(++reads), "org.editor", elements);
  };
  fake.session.sink.onPerform = [&](const Action& action) {
    const auto* click = action.as<Action::Click>();
    saved = click && click->at.element() && click->at.element()->id.ends_with("e8");
  };
  fake.call("observe", "{}");
  for (const char* each : {"s1.e5", "s1.e7", "s1.e8"}) {
    fake.call("click", std::string(R"({"observe":false,"element":")") + each + "\"}");
  }
  ASSERT_THAT(keep("", 3), StartsWith(R"({"kept")"));
  const auto run = [&] {
    saved = false;
    return fake.say("trails", R"({"name":"save","run":true})");
  };
  size = "large";
  EXPECT_THAT(run(), StartsWith(R"({"done":true)")) << "the steps choose it themselves";
  way = "express";
  EXPECT_THAT(run(), HasSubstr("Shipping"));
  EXPECT_FALSE(saved);
  way = "standard";
  page = "Work";
  EXPECT_THAT(run(), HasSubstr("nothing was done with click AXTextField \"Name\"")) << "it is another page's";
}

}  // namespace
