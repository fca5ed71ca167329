#include "PlimMCP/Observe/ActionOutcome.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "Fakes/FakeWindow.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Shared/StillOpen.h"

using namespace PlimMCP;
using PlimCore::StepResult;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct ActionOutcome : testing::Test {
  ActionOutcome() { fake.observer.snapshot = window("s1", "org.editor", {element(2, "AXButton", "Save")}); }

  /// What shows in the focused field once an action is over.
  void focus(std::optional<std::string> value, std::string role = "AXTextField") {
    PlimCore::AXNode field = element(5, std::move(role), "Name");
    field.value = std::move(value);
    fake.observer.focus = PlimCore::AXFocus{"Editor", "org.editor", "Letter", field, 1, {}};
  }
  std::string type(const std::string& text) {
    JSON arguments = {{"text", text}, {"app", "org.editor"}};
    return fake.say("type", arguments.encoded());
  }

  FakeRunner fake;
};

TEST_F(ActionOutcome, TellsWhenAClickChoseAnotherCell) {
  fake.observer.snapshot = window("s1", "org.sheets", {element(2, "AXCell", "B4"), element(3, "AXCell", "Rent")});
  fake.call("observe", "{}");
  PlimCore::AXNode chosen = element(2, "AXCell", "B3");
  int looks = 0;
  fake.observer.onGlance = [&](const auto&) {
    if (looks > 0 && --looks == 0) chosen.label = "B4";
    return PlimCore::Glance{.focus = {"Sheets", "org.sheets", {}, chosen, 1, {}}};
  };
  fake.observer.focus = PlimCore::AXFocus{"Sheets", "org.sheets", {}, chosen, 1, {}};
  const auto click = [&](int cell) { return fake.say("click", fmt::format(R"({{"element":"s1.e{}"}})", cell)); };
  EXPECT_THAT(click(2), StartsWith("not_landed: the click chose cell B3, not B4"));
  EXPECT_THAT(click(3), StartsWith("{")) << "it has a name of its own";
  looks = 3;
  EXPECT_THAT(click(2), StartsWith("{")) << "the program needed a moment";
}

TEST_F(ActionOutcome, TellsWhenTypedTextIsNotInTheField) {
  focus("hello world");
  EXPECT_THAT(type("hello"), StartsWith(R"({"after":{"app":"Editor","bundle_id":"org.editor","focused":"AXTextField)"));
  EXPECT_THAT(type(std::string(30, 'x') + "hello world"), StartsWith("not_landed: "));
  for (const char* more : {"letter.txt.txt", "letter.txt5"}) {
    focus(more);
    EXPECT_THAT(type("letter.txt"), StartsWith("not_landed: ")) << more;
  }
  for (const char* fine : {"about letter.txt", "letter.txt %", "letter.txt.old"}) {
    focus(fine);
    EXPECT_THAT(type("letter.txt"), StartsWith("{")) << fine;
  }
  focus("4111 1111 1111 1111");
  EXPECT_THAT(type("4111111111111111"), StartsWith("{")) << "a form writes it in groups";
  EXPECT_THAT(type("4111111111111112"), StartsWith("not_landed: "));
  focus("");
  EXPECT_EQ(type("hello"),
            "not_landed: the keys were sent, but the focused AXTextField holds \"\", not the text; check it before "
            "typing again (status shows a prompt holding the keyboard), or set_value with element \"focused\" sets it "
            "directly");
  EXPECT_THAT(type("hello\n"), HasSubstr("not checked (a Return or Tab may have moved on)"));
  focus({});
  EXPECT_THAT(type("hello"), HasSubstr("not checked (the focused element shows no value)"));
  focus("", "AXSecureTextField");
  EXPECT_THAT(type("hello"), testing::Not(HasSubstr("check")));
  focus("1", "AXHeading");  // its level
  EXPECT_THAT(type("Name"), testing::Not(HasSubstr("check")));
  focus("well\u00A0\u00A0then\u00A0");  // as editors of web pages keep spaces at an end or in a row
  EXPECT_THAT(type("well  then "), StartsWith("{"));
  focus("각");  // the same syllable, written in parts
  EXPECT_THAT(type("각"), StartsWith("{"));
}

/// Whoever hears of a failure does it again.
TEST_F(ActionOutcome, IsNoFailureWhereOnlyTheTabIsUnknown) {
  int looks = 0;
  fake.observer.onGlance = [&](const auto&) {
    if (++looks > 1) throw PlimCore::BrowserTabUnnamed(2);
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor"}};
  };
  const JSON answer = fake.call("key", R"({"key":"a","app":"org.editor"})").structured;
  EXPECT_EQ(*answer["ok"], JSON(true));
  EXPECT_THAT(answer.textAt("check").value_or(""), HasSubstr("several tabs are open"));
  EXPECT_GT(looks, 1);
}

TEST_F(ActionOutcome, TakesWhatAProgramMadeOfATextForNoError) {
  std::string before = "0";
  fake.observer.onGlance = [&](const auto&) {
    PlimCore::AXNode field = element(5, "AXTextField", "Name");
    field.value = before;
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor", .element = field}};
  };
  focus("48");
  const std::string sum = R"({"text":"12*4=","app":"org.editor"})";
  const JSON answer = fake.call("type", sum).structured;
  EXPECT_EQ(*answer["ok"], JSON(true));
  EXPECT_EQ(answer.textAt("holds"), "48");
  // What was planned to follow rests on the text.
  const std::string step = R"({"tool":"type","arguments":)" + sum + "}";
  EXPECT_THAT(fake.say("batch", R"({"steps":[)" + step + "," + step + "]}"), StartsWith("differs: step 1 (type): "));
  EXPECT_THAT(fake.say("batch", R"({"steps":[)" + step + "]}"), StartsWith("{"));
  before = "48";
  EXPECT_THAT(fake.say("type", sum), StartsWith("not_landed: "));
}

/// Programs write amounts with a currency, a sign and separators of their own.
TEST_F(ActionOutcome, TakesAnAmountInWhateverForm) {
  struct Case {
    const char *typed, *holds;
    bool taken;
  };
  for (const auto& [typed, holds, taken] :
       {Case{"1200.5", "€ 1,200.50", true}, Case{"45", "-45.00", true}, Case{"1.234,5", "1 234,50 kr", true},
        Case{"45", "450.00", false}, Case{"-45", "45.00", false}, Case{"45", "45.99", false},
        Case{"a1", "b1", false}}) {
    focus(holds);
    const ToolResult answer = fake.call("type", JSON{{"text", typed}, {"app", "org.editor"}}.encoded());
    EXPECT_EQ(answer.isError, !taken) << typed << " -> " << holds;
    EXPECT_EQ(answer.structured.textAt("holds"), taken ? std::optional<std::string>(holds) : std::nullopt);
    EXPECT_FALSE(answer.structured["check"]);
  }
}

/// Editors indent by themselves, and nobody sees that in a text that looks right at a glance.
TEST_F(ActionOutcome, ComparesATextOfSeveralLinesSignForSign) {
  const auto in = [](const char* text, uint64_t field) {
    PlimCore::AXNode area = element(5, "AXTextArea", "");
    area.value = text;
    return PlimCore::AXFocus{.app = "Editor", .bundleID = "org.editor", .element = area, .text = field};
  };
  struct Case {
    const char *before, *after;
    uint64_t field;
    const char* answer;
  };
  for (const Case& each :
       {Case{"x\n", "x\nif a:\n    b", 7, R"("ok":true)"},
        Case{"x\n", "x\nif a:\n        b", 7, R"("holds":"        b")"}, Case{"", "", 7, "not checked"}}) {
    fake.observer.onGlance = [&](const auto&) { return PlimCore::Glance{.focus = in(each.before, 7)}; };
    fake.observer.focus = in(each.after, each.field);
    const std::string said = type("if a:\n    b");
    EXPECT_THAT(said, HasSubstr(each.answer));
    EXPECT_EQ(said.find("check") == said.npos, each.answer == std::string_view(R"("ok":true)")) << said;
  }
}

TEST_F(ActionOutcome, ComparesNoSumWithItsResult) {
  const auto in = [](const char* text) {
    PlimCore::AXNode area = element(5, "AXTextArea", "");
    area.value = text;
    return PlimCore::AXFocus{.app = "Calculator", .bundleID = "org.editor", .element = area, .text = 7};
  };
  fake.observer.onGlance = [&](const auto&) { return PlimCore::Glance{.focus = in("")}; };
  fake.observer.focus = in("48");
  fake.session.sink.onPerform = [](const PlimCore::Action&) { StepResult::note(&StepResult::landed); };
  EXPECT_THAT(type("12*4\n"), testing::Not(HasSubstr("check")));
}

TEST_F(ActionOutcome, WaitsForTheWindowThatAMenuOpens) {
  int looks = 0;
  fake.observer.onGlance = [&](const auto&) {
    return PlimCore::Glance{
        .focus = {.app = "Editor", .bundleID = "org.editor", .window = ++looks < 6 ? "a" : "Export"}};
  };
  fake.say("menu", R"({"path":["File","Overwrite"],"app":"org.editor"})");
  EXPECT_EQ(looks, 6);
}

TEST_F(ActionOutcome, TellsThatAKeyEndedTheApplication) {
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor"}};
  };
  fake.observer.focus = PlimCore::AXFocus{.app = "Files", .bundleID = "org.files"};
  const char* quit = R"({"key":"cmd+q","app":"org.editor"})";
  EXPECT_EQ(fake.call("key", quit).structured.textAt("ended"),
            "org.editor has no window any more; its program still runs");
  fake.observer.gone = "org.editor";
  EXPECT_EQ(fake.call("key", quit).structured.textAt("ended"), "org.editor has ended");
  fake.observer.running = {{.bundleID = "org.editor", .name = "Editor", .pid = 1}};
  EXPECT_FALSE(fake.call("key", quit).structured["ended"]) << "it has another window";
}

/// The agent reads the question at once, and a batch does not go on as if the application were gone.
TEST_F(ActionOutcome, ShowsWhatAnApplicationAsksBeforeItEnds) {
  const char* quit = R"({"bundle_id":"org.editor"})";
  EXPECT_EQ(fake.call("quit_app", quit).structured.textAt("ended"), "org.editor has ended");
  fake.session.sink.onPerform = [](const PlimCore::Action&) {
    throw PlimCore::StillOpen("org.editor is still open", "org.editor", 7);
  };
  const ToolResult answer = fake.call("quit_app", quit);
  EXPECT_TRUE(answer.isError);
  EXPECT_EQ(answer.structured.textAt("code"), "still_open");
  EXPECT_THAT(answer.structured.textAt("outline").value_or(""), HasSubstr("Save"));
  EXPECT_EQ(fake.observer.wishes.back().window, 7u);
  const std::string steps = R"({"steps":[{"tool":"quit_app","arguments":)" + std::string(quit) +
                            R"(},{"tool":"open_app","arguments":{"bundle_id":"org.other"}}]})";
  EXPECT_THAT(fake.say("batch", steps), StartsWith("still_open: step 1 (quit_app): org.editor is still open"));
  fake.session.sink.onPerform = [](const PlimCore::Action&) { StepResult::note(&StepResult::stays); };
  EXPECT_THAT(fake.say("quit_app", quit), HasSubstr("still runs"));
}

/// A page may take a text and pass the focus on.
TEST_F(ActionOutcome, LooksAtTheFieldOfAPageThatWasTypedInto) {
  using Typed = PlimCore::AXFocus::Typed;
  const auto field = [](const char* value, const char* role) {
    PlimCore::AXNode node = element(5, role, "Name");
    node.value = value;
    return node;
  };
  for (const auto& [typed, answer] : std::initializer_list<std::pair<Typed, const char*>>{
           {{field("hello", "AXTextField"), true}, R"("ok":true)"},
           {{field("one hello two", "AXTextArea"), true}, R"("ok":true)"},
           {{field("", "AXTextField"), false}, "not checked"},
           {{std::nullopt, false}, "not checked"},
           {{field("hell", "AXTextField"), true}, R"("holds":"hell")"},
           {{field("other", "AXTextField"), false}, "not_landed: "},
           {{field("one\nhello\ntwo", "AXTextArea"), true, "one\n\ntwo"}, R"("ok":true)"},
           {{field("one\n* he-llo", "AXTextArea"), true, "one\n"}, R"("holds":"* he-llo")"},
       }) {
    focus("");
    fake.observer.focus->typed = typed;
    const std::string said = type("hello");
    EXPECT_THAT(said, HasSubstr(answer));
    if (answer == std::string_view(R"("ok":true)")) EXPECT_THAT(said, testing::Not(HasSubstr("check")));
  }
  // The first letter opens the cell of a table, and the field that took it stays as it was.
  focus("");
  fake.observer.focus->element = element(6, "AXCell", "");
  fake.observer.focus->element->children = {element(7, "AXStaticText", "hello")};
  fake.observer.focus->typed = Typed{field("-", "AXTextArea"), false};
  EXPECT_THAT(type("hello"), HasSubstr(R"("ok":true)"));
  EXPECT_THAT(type("other"), HasSubstr("not_landed: "));
  // A tab leads from one field to the next.
  for (const char* city : {"Bonn", "Cologne"}) {
    focus(city);
    fake.observer.focus->typed = Typed{field("Main Street 1", "AXTextField"), true};
    EXPECT_EQ(type("Main Street 1\tBonn").find("not checked") == std::string::npos, city == std::string_view("Bonn"));
  }
}

TEST_F(ActionOutcome, TellsWhenAKeptValueDidNotGoIn) {
  focus("");
  fake.observer.input = PlimCore::FocusedInput{PlimCore::FieldFocus::text, 0};
  EXPECT_THAT(type("{{vault:mail}}"), StartsWith("not_landed: the kept value was sent, but the focused field still"));
  fake.observer.input->held = 4;
  EXPECT_THAT(type("{{vault:mail}}"), StartsWith("{"));
}

TEST_F(ActionOutcome, LooksForNoTextInFrontWhenItWentBehind) {
  focus("something else");
  fake.session.policy.callStepsKept = 1;
  fake.session.sink.onPerform = [](const PlimCore::Action&) { StepResult::note(&StepResult::behind); };
  JSON answer = fake.call("type", R"({"text":"hello","app":"org.mail","observe":true})").structured;
  EXPECT_EQ(*answer["via"], JSON("ax_behind"));
  EXPECT_FALSE(answer["check"]);
  EXPECT_FALSE(answer["after"]);
  EXPECT_EQ(fake.observer.wishes.back().app, "org.mail");
  // The same where the person went to another window only just before.
  fake.observer.onGlance = [&](auto&) { return PlimCore::Glance{.focus = *fake.observer.focus}; };
  fake.call("type", R"({"text":"hello","app":"org.editor","observe":true})");
  EXPECT_EQ(fake.observer.wishes.back().app, "org.editor");
  fake.observer.onGlance = nullptr;
  // In a batch as well, where more happens than the call's record keeps.
  std::string step = R"({"tool":"type","arguments":{"text":"hello","app":"org.mail"}})";
  EXPECT_THAT(fake.say("batch", R"({"steps":[)" + step + "," + step + "," + step + "]}"),
              HasSubstr(R"(["type via ax_behind","type via ax_behind","type via ax_behind"])"));
  fake.session.sink.onPerform = [](const PlimCore::Action&) {
    StepResult::note(&StepResult::behind);
    StepResult::note(&StepResult::brokenLine);
  };
  EXPECT_THAT(fake.say("type", R"({"text":"1+7\n","app":"org.mail"})"), HasSubstr("Return went in as a line break"));
}

TEST_F(ActionOutcome, TellsOfAMenuBehindThatBroughtUpNoDialog) {
  fake.session.sink.onPerform = [](const PlimCore::Action& action) {
    StepResult::note(&StepResult::behind);
    if (action.as<PlimCore::Action::Menu>()) StepResult::note(&StepResult::noDialog);
  };
  const std::string menu = R"({"path":["File","Open..."],"app":"org.mail"})";
  EXPECT_THAT(fake.say("menu", menu), HasSubstr("no window has come up"));
  // What was meant for the dialog goes nowhere else.
  const std::string steps = R"({"steps":[{"tool":"menu","arguments":)" + menu +
                            R"(},{"tool":"type","arguments":{"text":"a.txt\n","app":"org.mail"}}]})";
  EXPECT_THAT(fake.say("batch", steps), StartsWith("differs: step 1 (menu): no window has come up"));
}

TEST_F(ActionOutcome, SaysWhenAValueWasTyped) {
  EXPECT_THAT(fake.say("set_value", R"({"element":"focused","value":"a"})"), HasSubstr(R"("via":"ax")"));
  fake.session.sink.onPerform = [](const PlimCore::Action&) { StepResult::note(&StepResult::typed); };
  EXPECT_THAT(fake.say("set_value", R"({"element":"focused","value":"a"})"), HasSubstr(R"("via":"keyboard")"));
}

TEST_F(ActionOutcome, DoubtsNoTextThatWasSeenToGoInBeforeReturn) {
  focus("");
  fake.session.sink.onPerform = [](const PlimCore::Action&) { StepResult::note(&StepResult::landed); };
  EXPECT_THAT(type("hello\n"), testing::Not(HasSubstr("check")));
}

TEST_F(ActionOutcome, TellsOfTheWindowThatIsReadNotOfOneThatIsGoing) {
  focus("", "AXButton");
  fake.observer.focus->window = "Export";
  fake.observer.onOutline = [&](const auto&) {
    fake.observer.focus->window = fake.observer.snapshot.root.label;
    return fake.observer.snapshot;
  };
  fake.call("observe", "{}");
  fake.observer.snapshot = window("s2", "org.editor", {element(2, "AXButton", "Undo")});
  fake.observer.focus->window = "Export";
  const JSON answer = fake.call("click", R"({"element":"s1.e2"})").structured;
  EXPECT_EQ(*(*answer["after"])["window"], JSON("Letter")) << answer.encoded();
}

TEST_F(ActionOutcome, ShowsNothingOfAWindowThatThePersonWentTo) {
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor"}};
  };
  fake.observer.focus =
      PlimCore::AXFocus{"Diary", "org.diary", "Today", withValue(element(5, "AXTextArea", ""), "I"), 1};
  const std::string call = R"({"element":"s1.e2","observe":true})";
  fake.call("observe", "{}");
  EXPECT_THAT(fake.say("click", call), HasSubstr("Today")) << "the click may have brought it up";
  fake.session.sink.onPerform = [&](const PlimCore::Action&) { fake.session.core.noteHumanInput(); };
  EXPECT_THAT(fake.say("click", call), testing::Not(HasSubstr("Today")));
  EXPECT_EQ(fake.observer.wishes.back().app, "org.editor");
}

TEST_F(ActionOutcome, DoubtsNoTextThatTheOutlineShows) {
  const auto show = [&](std::string id, std::string a, std::string b) {
    std::vector<PlimCore::AXNode> cells = {withValue(element(5, "AXCell", "A1"), std::move(a)),
                                           withValue(element(6, "AXCell", "B1"), std::move(b))};
    for (int64_t i = 7; i < 20; i++) cells.push_back(element(i, "AXButton", "Key " + std::to_string(i)));
    fake.observer.snapshot = window(std::move(id), "org.editor", std::move(cells));
  };
  focus(std::nullopt, "AXTable");
  show("s1", "", "");
  fake.call("observe", "{}");
  show("s2", "Chairs", "4");
  EXPECT_THAT(type("Chairs\t4\n"), testing::Not(HasSubstr("not checked")));
  show("s3", "Chairs", "6");
  EXPECT_THAT(type("=2*3\n"), HasSubstr("not checked"));
}

TEST_F(ActionOutcome, DoubtsNothingThatTheOutlineShows) {
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor"}};
  };
  fake.call("observe", "{}");
  fake.observer.snapshot = window("s2", "org.editor", {element(2, "AXButton", "Save")});
  EXPECT_THAT(fake.say("click", R"({"element":"s1.e2"})"), HasSubstr("nothing the check reads changed"));
  fake.observer.snapshot = window("s3", "org.editor", {element(3, "AXMenuItem", "Move Here")});
  fake.observer.snapshot.root.role = "AXMenu";
  EXPECT_THAT(fake.say("click", R"({"element":"s1.e2"})"), testing::Not(HasSubstr("nothing the check reads changed")));
}

TEST_F(ActionOutcome, SaysThatNothingChangedOnlyOfWhatItSaw) {
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor"}};
  };
  EXPECT_THAT(fake.say("key", R"({"key":"return","app":"org.editor"})"), HasSubstr("nothing the check reads changed"));
  EXPECT_THAT(fake.say("key", R"({"key":"return","app":"org.mail"})"), testing::Not(HasSubstr("check")));
}

TEST_F(ActionOutcome, ReplacesNoValueThatNobodyCouldRead) {
  fake.observer.onGlance = [](const auto&) {
    PlimCore::AXNode field = element(2, "AXTextArea", "Letter");
    field.answered = false;
    return PlimCore::Glance{.focus = {.app = "Editor"}, .target = field};
  };
  EXPECT_THAT(fake.say("set_value", R"({"element":"s1.e2","value":"a"})"), StartsWith("uncertain: the app was busy"));
  EXPECT_THAT(fake.say("set_value", R"({"element":"s1.e2","value":"a","replace":true})"), StartsWith("{"));
  EXPECT_THAT(fake.say("click", R"({"element":"s1.e2"})"), StartsWith("{"));
}

TEST_F(ActionOutcome, TellsNothingOfAnOldPassword) {
  fake.observer.onGlance = [](const auto&) {
    PlimCore::AXNode field = element(2, "AXSecureTextField", "Password");
    field.value = std::string(300, '*');
    return PlimCore::Glance{.focus = {.app = "Editor"}, .target = field};
  };
  const ToolResult set = fake.call("set_value", R"({"element":"s1.e2","value":"a"})");
  EXPECT_FALSE(set.isError || set.structured["replaced"]) << set.structured.encoded();
}

TEST_F(ActionOutcome, DescribesTheWindowThatTheActionWasIn) {
  focus("");
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor"}, .behind = true};
  };
  fake.observer.around = PlimCore::AXFocus{.app = "Mail", .bundleID = "org.mail", .window = "Inbox"};
  const JSON answer = fake.call("click", R"({"element":"s1.e2"})").structured;
  EXPECT_EQ(*(*answer["after"])["window"], JSON("Inbox"));
  EXPECT_FALSE(answer["check"]) << "what did not change is another window";
  const JSON resized = fake.call("window", R"({"window":7,"command":"resize","width":5,"height":5})").structured;
  EXPECT_EQ(*(*resized["after"])["window"], JSON("Inbox"));
}

TEST_F(ActionOutcome, BringsAnOutlineOfWhereTheActionWas) {
  fake.call("observe", "{}");
  fake.observer.snapshot.id = "s2";
  ToolResult clicked = fake.call("click", R"({"element":"s1.e2"})");
  EXPECT_EQ(*clicked.structured["changes"], JSON("")) << clicked.structured.encoded();
  EXPECT_EQ(fake.observer.wishes.back().app, "org.editor");

  fake.call("type", R"({"text":"a","app":"org.mail","observe":true})");
  EXPECT_EQ(fake.observer.wishes.back().app, "org.mail");

  // An application that was in front may have opened another one, which is then worth seeing.
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Editor", .bundleID = "org.editor"}};
  };
  fake.call("click", R"({"element":"s1.e2"})");
  EXPECT_EQ(fake.observer.wishes.back().app, std::nullopt);

  size_t reads = fake.observer.wishes.size();
  fake.call("click", R"({"element":"s1.e2","observe":false})");
  fake.call("type", R"({"text":"a","app":"org.mail"})");
  fake.call("click", R"({"element":"s1.e2","observe":"false"})");
  EXPECT_EQ(fake.observer.wishes.size(), reads);
  fake.call("click", R"({"element":"s1.e2","observe":"true"})");
  EXPECT_EQ(fake.observer.wishes.size(), ++reads);
  const size_t done = fake.session.sink.performed().size();
  for (const char* call : {R"({"element":"s1.e2","observe":"changes"})", R"({"element":"s1.e2","observe":1})"}) {
    EXPECT_EQ(fake.say("click", call), "bad_arguments: observe is true, false or delta");
  }
  EXPECT_EQ(fake.session.sink.performed().size(), done);

  fake.observer.onOutline = [](const auto&) -> PlimCore::AXSnapshot { throw PlimCore::PermissionMissing("It"); };
  ToolResult opened = fake.call("open_app", R"({"bundle_id":"org.mail"})");
  EXPECT_FALSE(opened.isError);
  EXPECT_EQ(*(*opened.structured["observe_error"])["code"], JSON("permission_missing"));
}

/// An agent pays for each byte that it reads.
TEST_F(ActionOutcome, TellsOnlyWhatTheAgentDoesNotKnow) {
  const auto show = [&](std::string id, std::string button) {
    std::vector<PlimCore::AXNode> elements = {withValue(element(5, "AXTextField", "Name"), id == "s1" ? "" : "Ann"),
                                              element(6, "AXButton", std::move(button))};
    for (int64_t i = 7; i < 20; i++) elements.push_back(element(i, "AXButton", "Key " + std::to_string(i)));
    elements.front().focused = id != "s1";
    fake.observer.snapshot = window(std::move(id), "org.editor", std::move(elements));
  };
  show("s1", "Next");
  fake.call("observe", "{}");
  focus("Ann");
  fake.observer.focus->element->focused = true;
  show("s2", "Next");
  const std::string typed = type("Ann");
  EXPECT_EQ(typed, R"({"after":{"app":"Editor","bundle_id":"org.editor","focused":"AXTextField \"Name\" = \"Ann\" )"
                   R"(focused","window":"Letter","windows":1},"ok":true,"via":"keyboard"})");
  show("s3", "Send");
  const JSON clicked = fake.call("click", R"({"element":"s1.e6"})").structured;
  EXPECT_THAT(*clicked["changes"]->string(), HasSubstr("+  e6 AXButton \"Send\""));
  EXPECT_THAT(*clicked["changes"]->string(), testing::Not(HasSubstr("+  e5"))) << "that came before";
  EXPECT_EQ(*clicked["snapshot"], JSON("s3"));
  show("s4", "Other");
  fake.observer.snapshot.root.children.clear();
  fake.call("click", R"({"element":"s1.e6"})");
  show("s5", "Send");
  EXPECT_TRUE(fake.call("click", R"({"element":"s1.e6"})").structured["outline"]) << "it is as before, but not since";
  for (const char* again : {"app", "bundle_id", "since", "note", "ids", "truncated"})
    EXPECT_FALSE(clicked[again]) << again;
}

TEST_F(ActionOutcome, TellsChangesAlsoWhenTheAgentLookedInAnotherView) {
  const auto show = [&](std::string id, std::string text) {
    std::vector<PlimCore::AXNode> elements = {element(5, "AXStaticText", std::move(text))};
    for (int64_t i = 6; i < 20; i++) elements.push_back(element(i, "AXButton", "Key " + std::to_string(i)));
    fake.observer.snapshot = window(std::move(id), "org.editor", std::move(elements));
  };
  for (const char* view : {"controls", "text"}) {
    show("s1", "0 found");
    fake.call("observe", fmt::format(R"({{"view":"{}"}})", view));
    show("s2", "3 found");
    const JSON clicked = fake.call("click", R"({"element":"s1.e6"})").structured;
    ASSERT_TRUE(clicked["changes"]) << view << clicked.encoded();
    EXPECT_THAT(*clicked["changes"]->string(), HasSubstr("+  e5 AXStaticText \"3 found\"")) << view;
    EXPECT_THAT(*clicked["changes"]->string(), testing::Not(HasSubstr("Key 19"))) << view;
  }
}

TEST_F(ActionOutcome, SaysThatAProgramIsStillStarting) {
  fake.observer.onOutline = [](const auto&) -> PlimCore::AXSnapshot {
    throw std::runtime_error("org.slow is not running");
  };
  fake.call("open_app", R"({"bundle_id":"org.slow","observe":false})");
  EXPECT_EQ(fake.say("observe", R"({"app":"org.slow"})"),
            "starting: org.slow is still starting; find with wait waits for what it is to show");
  fake.session.clock.advance(20);
  EXPECT_EQ(fake.say("observe", R"({"app":"org.slow"})"), "failed: org.slow is not running");

  // Its window is there before anything in it can be read.
  fake.observer.focus = PlimCore::AXFocus{.app = "Slow", .bundleID = "org.slow", .window = "Slow"};
  fake.call("open_app", R"({"bundle_id":"org.slow"})");
  EXPECT_THAT(fake.say("observe", R"({"app":"org.slow"})"), StartsWith("starting: "));
}

/// A program's start screen goes before the window comes that it makes way for.
TEST_F(ActionOutcome, WaitsForTheWindowThatFollowsAnother) {
  fake.observer.onGlance = [](const auto&) {
    return PlimCore::Glance{.focus = {.app = "Draw", .bundleID = "org.draw"}};
  };
  fake.observer.focus = PlimCore::AXFocus{.app = "Files", .bundleID = "org.files"};
  fake.observer.onOutline = [](const auto&) -> PlimCore::AXSnapshot {
    throw std::runtime_error("org.draw is not running");
  };
  const JSON pressed = fake.call("key", R"({"key":"return","app":"org.draw"})").structured;
  EXPECT_EQ(pressed.textAt("ended"), "org.draw has no window any more; its program still runs");
  EXPECT_THAT(fake.say("observe", R"({"app":"org.draw"})"), StartsWith("starting: "));
}

/// Editors add their own indentation to each line that is typed.
TEST_F(ActionOutcome, TellsHowIndentedLinesStayAsTheyAre) {
  fake.observer.focus = PlimCore::AXFocus{.app = "Editor", .bundleID = "org.editor", .window = "loop.py"};
  auto check = [&](const char* text) {
    const JSON typed = fake.call("type", JSON{{"text", text}, {"app", "org.editor"}}.encoded()).structured;
    return typed.textAt("check").value_or("");
  };
  EXPECT_THAT(check("for i in a:\n    print(i)\nend"), HasSubstr("set_clipboard and ctrl+v"));
  EXPECT_THAT(check("one\ntwo"), testing::Not(HasSubstr("set_clipboard")));
}

TEST_F(ActionOutcome, LooksAroundThePoint) {
  std::string shot = fake.runner().screenshots.add({0, 0, 1});
  fake.observer.shot = {.png = "PNG", .width = 4, .height = 4, .geometry = {}};
  JSON arguments = {
      {"app", "org.editor"}, {"look", true}, {"target", JSON{{"x", 300}, {"y", 250}, {"screenshot_id", shot}}}};
  ToolResult clicked = fake.call("hover", arguments.encoded());
  EXPECT_EQ(clicked.pngs.size(), 1);
  EXPECT_EQ(fake.observer.shots.at(0).region, (PlimCore::AXNode::Rect{100, 50, 400, 400}));
  fake.call("key", R"({"key":"f5","app":"org.editor","look":true})");
  EXPECT_EQ(fake.observer.shots.size(), 1);
}

TEST_F(ActionOutcome, GivesTheReplacedValueBackWithoutItsSecrets) {
  // The secret lies across the place where the text is cut.
  std::string old = std::string(495, 'a') + "secret-value";
  fake.session.filter.know("secret-value", "{{secret:1}}");
  fake.observer.onGlance = [&](const auto&) {
    PlimCore::Glance glance;
    glance.target = withValue(element(2, "AXTextField", ""), old);
    return glance;
  };
  JSON answer = fake.call("set_value", R"({"element":"s1.e2","value":"b","replace":true})").structured;
  EXPECT_EQ(*answer["replaced"]->string(), std::string(495, 'a') + "{{sec");
  EXPECT_EQ(*answer["replaced_cut"], JSON(true));
}

}  // namespace
