#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "PlimCore/Settings/Policy.h"
#include "PlimTrails/TrailPorts.h"

using namespace PlimTrails;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

const std::string app = "com.example.Reports";
TrailPolicy runPolicy = TrailPolicy::of(PlimCore::Policy::standard());

TrailNode part(int64_t handle, std::string role, std::string label, std::vector<TrailNode> children = {}) {
  return {handle, std::move(role), std::move(label), {}, {}, std::move(children)};
}

class MemoryShelf : public TrailShelf {
 public:
  Listing all() const override { return {}; }
  std::optional<Trail> trail(const std::string& name) const override {
    if (unreadable) throw std::runtime_error("torn");
    return kept && kept->name == name ? kept : std::nullopt;
  }
  void put(const Trail& trail) override {
    EXPECT_FALSE(holder.expired()) << "somebody else could have put another one since it was read";
    kept = trail;
  }
  Hold hold() override {
    auto held = std::make_shared<int>();
    holder = held;
    return held;
  }

  std::weak_ptr<int> holder;

  std::optional<Trail> kept;
  bool unreadable = false;
};

/// An application whose Save button brings up "Saved".
class Reports : public TrailScreen, public TrailHands {
 public:
  TrailScreenRead read(const std::string&) override {
    reads++;
    if (onRead) onRead(*this);
    if (gone) return {};
    std::vector<TrailNode> inside;
    for (int i = 0; i < buttons; i++) {
      inside.push_back(part(10 + i, role, "Save"));
      inside.back().value = value;
    }
    for (int i = 0; i < others; i++) inside.push_back(part(50 + i, "AXGroup", ""));
    if (saved) inside.push_back(part(100, "AXStaticText", "Saved"));
    return {part(1, "AXWindow", "Report", inside), {}};
  }
  std::optional<TrailAfter> look(const std::string&) override {
    looks++;
    if (onLook) onLook(*this);
    return after;
  }
  TrailOutcome perform(const TrailCall& call) override {
    calls.push_back(call);
    if (failure) return {*failure};
    saved = saved || call.tool == "click";
    return {TrailOutcome::Ok{after}};
  }

  std::string role = "AXButton";
  std::optional<std::string> value;
  int buttons = 1, others = 0, reads = 0, looks = 0;
  TrailAfter after{app, {}, "AXButton"};
  bool saved = false, gone = false;
  std::optional<TrailOutcome::Failed> failure;
  std::function<void(Reports&)> onRead, onLook;
  std::vector<TrailCall> calls;
};

class Run : public testing::Test {
 protected:
  Run() {
    TrailLocator save{"AXButton", "Save", {}, {}, {}, {}};
    shelf.kept = Trail{.name = "save",
                       .about = "saves",
                       .params = {"file"},
                       .start = {app, {}},
                       .steps = {{"type", {{"text", "{{param:file}}"}}, {}, app, {}},
                                 {"click", {}, TrailTarget{"target", save}, app, TrailAfter{app, {}, {}}}},
                       .check = {app, "Saved", {}, false},
                       .kept = {100}};
  }

  TrailResult run(const std::string& name = "save", const TrailParameters& params = {{"file", "a.pdf"}}) {
    return TrailDrive::run(name, params, runPolicy,
                           {shelf, screen, screen, [this] { return now; },
                            [this](double seconds) {
                              now.since1970 += seconds;
                              return !stopped;
                            }});
  }
  TrailStop stop() {
    TrailResult result = run();
    const TrailStop* stop = std::get_if<TrailStop>(&result.value);
    EXPECT_TRUE(stop);
    return stop ? *stop : TrailStop();
  }
  std::string refusal(const std::string& name, const TrailParameters& params) {
    TrailResult result = run(name, params);
    const TrailRefusal* refusal = std::get_if<TrailRefusal>(&result.value);
    return refusal ? refusal->code + ": " + refusal->message : "none";
  }

  MemoryShelf shelf;
  Reports screen;
  Base::Date now{1000};
  bool stopped = false;
};

TEST_F(Run, PlaysTheStepsAndRemembersHowItWent) {
  TrailResult result = run();
  EXPECT_EQ(result, (TrailResult{TrailEnd{2, {R"(type text="{{param:file}}")", R"(click AXButton "Save")"}}}));
  ASSERT_EQ(screen.calls.size(), 2);
  EXPECT_EQ(screen.calls[0].arguments.at("text"), Base::JSON("a.pdf"));
  EXPECT_EQ(screen.calls[1].element, (TrailElement{"target", 10}));
  EXPECT_EQ(shelf.kept->runs, (TrailRuns{now, "done", 0}));
}

TEST_F(Run, RefusesWhatCannotBePlayed) {
  EXPECT_EQ(refusal("other", {}), "not_found: no trail other; trails lists them");
  EXPECT_EQ(refusal("save", {{"file", ""}, {"x", "1"}}), "bad_arguments: params missing: file");
  EXPECT_EQ(refusal("save", {{"file", "a"}, {"y", "1"}, {"x", "1"}}),
            "bad_arguments: save takes no param x, y; it takes: file");
  shelf.kept->rules = 2;
  EXPECT_THAT(refusal("save", {}), HasSubstr("stale: trail save was kept under other rules"));
  shelf.unreadable = true;
  EXPECT_EQ(refusal("save", {}), "failed: trail save could not be read: torn");
  EXPECT_EQ(shelf.kept->runs, TrailRuns());
  EXPECT_THAT(screen.calls, IsEmpty());
}

TEST_F(Run, PressesNothingItIsNotSureOf) {
  screen.buttons = 2;
  TrailStop ambiguous = stop();
  EXPECT_EQ(ambiguous.why, "ambiguous");
  EXPECT_EQ(ambiguous.detail, R"(2 elements fit click AXButton "Save"; none was pressed)");
  EXPECT_EQ(ambiguous.step, 2);
  EXPECT_THAT(ambiguous.done, ElementsAre(R"(type text="{{param:file}}")"));
  EXPECT_THAT(ambiguous.left, ElementsAre(R"(click AXButton "Save")", R"(check: "Saved" in com.example.Reports)"));

  screen.buttons = 0;
  double began = now.since1970;
  EXPECT_EQ(stop().detail, R"(no element fits click AXButton "Save" after 3 s)");
  EXPECT_NEAR(now.since1970 - began, 3, 0.31);

  screen.buttons = 1;
  screen.onRead = [](Reports& each) { each.others++; };
  EXPECT_EQ(stop().why, "unsteady");
  EXPECT_EQ(shelf.kept->runs.stopsInARow, 3);
  EXPECT_EQ(shelf.kept->runs.lastOutcome, "unsteady");
}

TEST_F(Run, StopsWhereTheScreenNoLongerFits) {
  shelf.kept->start.route = "https://a.example/";
  EXPECT_EQ(stop().detail, "the page is not a page; the trail starts on https://a.example/");
  shelf.kept->start.route.reset();

  shelf.kept->steps[1].after->focusedRole = "AXSheet";
  TrailStop changed = stop();
  EXPECT_EQ(changed.detail, "after the step the screen differs from the kept run in: focused");
  EXPECT_EQ(changed.done.size(), 2);
  shelf.kept->steps[1].after.reset();

  EXPECT_THAT(stop().detail, HasSubstr("already showed before the steps ran"));

  screen.saved = false;
  screen.failure = TrailOutcome::Failed{"person_only", "a prompt"};
  TrailStop failed = stop();
  EXPECT_EQ(failed.why, "person_only");
  EXPECT_THAT(failed.done, IsEmpty());

  screen.gone = true;
  EXPECT_EQ(stop().detail, "com.example.Reports could not be read");
}

TEST_F(Run, WaitsForTheScreenToFollowAStep) {
  shelf.kept->steps[1].after = TrailAfter{app, {}, "AXSheet"};
  screen.onRead = [](Reports& each) { each.after.focusedRole = each.saved ? "AXSheet" : "AXButton"; };
  TrailStop changed = stop();
  EXPECT_EQ(changed.detail, "after the step the screen differs from the kept run in: focused");
  EXPECT_GE(screen.looks, 9);

  screen.calls.clear();
  screen.saved = false;
  screen.onLook = [](Reports& each) { each.after.focusedRole = "AXSheet"; };
  EXPECT_TRUE(std::holds_alternative<TrailEnd>(run().value));
  EXPECT_EQ(screen.calls.size(), 2) << "nothing is pressed twice";
}

TEST_F(Run, LooksForTheCheckBehindWhatOpensSomething) {
  shelf.kept->steps = {{"open_app", {}, {}, app, {}}, {"type", {{"text", "a"}}, {}, app, {}}};
  screen.saved = true;
  EXPECT_EQ(stop().why, "unproven");
  shelf.kept->steps.pop_back();
  EXPECT_TRUE(std::holds_alternative<TrailEnd>(run().value)) << "what it opens is its result";
}

TEST_F(Run, GoesStaleByWhatTheScreenDidAlone) {
  for (const char* why : {"asked", "screen_busy", "not_approved", "not_empty", "not_found"}) {
    screen.failure = TrailOutcome::Failed{why, ""};
    EXPECT_EQ(stop().why, why);
    EXPECT_EQ(shelf.kept->runs.lastOutcome, why);
  }
  EXPECT_EQ(shelf.kept->runs.stopsInARow, 1);
}

TEST_F(Run, ATextThatWasKeptInAnEmptyOneGoesIntoNoOther) {
  run();
  EXPECT_NE(screen.calls[0].into.empty, true);
  shelf.kept->steps[0].into = TrailInto{PlimCore::FieldFocus::text, true};
  shelf.kept = Base::fromJSON<Trail>(Base::toJSON(*shelf.kept));
  run();
  EXPECT_EQ(screen.calls.at(2).into.empty, true);
}

TEST_F(Run, ATextReplacesWhatIsInACellThatTheTrailChose) {
  std::vector<TrailStep>& steps = shelf.kept->steps;
  std::swap(steps[0], steps[1]);
  steps[1].into = TrailInto{PlimCore::FieldFocus::other, true};
  steps.push_back(steps[1]);
  for (const char* role : {"AXCell", "AXButton"}) {
    screen.role = steps[0].target->locator.role = role;
    screen.calls.clear();
    run();
    ASSERT_EQ(screen.calls.size(), 3u);
    EXPECT_EQ(screen.calls[1].into.empty == true, screen.role != "AXCell");
    EXPECT_EQ(screen.calls[2].into.empty, true) << "the keyboard may be in another cell by now";
  }
}

TEST_F(Run, ATextThatWentBehindAnotherGoesBehindAsMuch) {
  shelf.kept->steps[0].into = TrailInto{PlimCore::FieldFocus::text, false, 4};
  shelf.kept = Base::fromJSON<Trail>(Base::toJSON(*shelf.kept));
  run();
  EXPECT_EQ(screen.calls.at(0).into.held, 4);
}

TEST_F(Run, ALineTakesNoBreaks) {
  const std::string broken = "param file is typed into a field of one line";
  shelf.kept->steps[0].after = TrailAfter{app, {}, "AXTextField"};
  for (const char* text : {"a\nb", "a\tb"}) EXPECT_THAT(refusal("save", {{"file", text}}), HasSubstr(broken));
  EXPECT_THAT(screen.calls, IsEmpty()) << "it would have sent half a form";
  shelf.kept->steps[0].after->focusedRole = "AXTextArea";
  EXPECT_EQ(refusal("save", {{"file", "a\nb"}}), "none");
}

TEST_F(Run, KeysChooseWhatTheyChoseOrTheRunStops) {
  shelf.kept->steps[0] = {"key", {{"key", "return"}}, {}, app, TrailAfter{app, {}, "AXComboBox", {}, "{{param:file}}"}};
  screen.after = {app, {}, "AXComboBox", {}, "b.pdf"};
  EXPECT_EQ(stop().detail, "after the step the screen differs from the kept run in: chosen");
  EXPECT_EQ(screen.calls.size(), 1) << "nothing is sent";
  screen.after.chosen = "a.pdf";
  EXPECT_TRUE(std::holds_alternative<TrailEnd>(run().value));
}

TEST_F(Run, KeysHandTheKeyboardToTheSameFieldOrTheRunStops) {
  shelf.kept->steps[0] = {"key", {{"key", "tab"}}, {}, app, TrailAfter{app, {}, "AXTextField", "Last name"}};
  shelf.kept->params.clear();
  shelf.kept = Base::fromJSON<Trail>(Base::toJSON(*shelf.kept));
  screen.after = {app, {}, "AXTextField", "Middle name"};
  const TrailResult other = run("save", {});
  EXPECT_EQ(std::get<TrailStop>(other.value).detail, "after the step the screen differs from the kept run in: focused");
  screen.after.focused = "Last name";
  EXPECT_TRUE(std::holds_alternative<TrailEnd>(run("save", {}).value));
}

TEST_F(Run, ASwitchEndsAsInTheKeptRun) {
  for (bool turnsOn : {true, false}) {
    for (const char* value : {"0", "1"}) {
      shelf.kept->steps[1].target->turnsOn = turnsOn;
      screen = {};
      screen.value = value;
      run();
      const bool isSo = turnsOn == (value == std::string("1"));
      EXPECT_EQ(screen.calls.size(), isSo ? 1 : 2) << "turns on: " << turnsOn << ", was " << value;
    }
  }
}

TEST_F(Run, ASwitchLeftAloneHasNoKeyboard) {
  std::vector<TrailStep>& steps = shelf.kept->steps;
  steps[1].target->turnsOn = true;
  steps.push_back(steps[1]);
  steps[2].target->turnsOn.reset();
  steps[2].after->focusedRole = "AXCheckBox";
  screen.value = "1";
  EXPECT_TRUE(std::holds_alternative<TrailEnd>(run().value)) << "the next one need not find it there";

  steps[2] = steps[0];
  screen.saved = false;
  screen.calls.clear();
  EXPECT_EQ(stop().why, "changed");
  EXPECT_EQ(screen.calls.size(), 1) << "what is typed would go somewhere else";
}

TEST_F(Run, BringsUpItsWindowAgainWhereThePersonWritesInAnother) {
  shelf.kept->steps[1].after->app = app;
  screen.onLook = [](Reports& each) {
    const bool isUp = each.calls.back().tool == "focus_app";
    each.after.app = isUp ? app : "org.mail";
    each.after.isWithPerson = !isUp;
  };
  screen.after.app = "org.mail";
  EXPECT_TRUE(std::holds_alternative<TrailEnd>(run().value));
  EXPECT_EQ(screen.calls.back().arguments.at("bundle_id"), Base::JSON(app));

  screen.saved = false;
  screen.after.app = "org.mail";
  screen.onLook = [](Reports& each) { each.after = {.app = "org.mail", .isWithPerson = true}; };
  EXPECT_EQ(stop().why, "paused_for_human");
  EXPECT_EQ(shelf.kept->runs.stopsInARow, 0) << "the trail is as good as before";
}

TEST_F(Run, AStoppedCallEndsSoon) {
  screen.buttons = 0;
  stopped = true;
  EXPECT_EQ(stop().why, "cancelled");
  EXPECT_LE(screen.reads, 3);
  EXPECT_EQ(shelf.kept->runs.stopsInARow, 0);
}

TEST_F(Run, WritesOverNoTrailThatWasKeptMeanwhile) {
  screen.onRead = [this](Reports&) { shelf.kept->kept = {200}, shelf.kept->about = "new"; };
  run();
  EXPECT_EQ(shelf.kept->about, "new");
  EXPECT_EQ(shelf.kept->runs, TrailRuns());

  screen.onRead = [this](Reports&) { shelf.kept.reset(); };
  run();
  EXPECT_EQ(shelf.kept, std::nullopt);
}

TEST_F(Run, AnOpenerStartsWithoutALook) {
  Trail trail = *shelf.kept;
  trail.steps = {{"open_app", {}, {}, {}, {}}};
  TrailPlayer player(trail, {}, runPolicy);
  EXPECT_TRUE(std::holds_alternative<TrailCall>(player.begin(now).value));
  EXPECT_EQ(player.performed({TrailOutcome::Ok{}}, now), (TrailNeed{TrailNeed::Read{app, now}}));
  EXPECT_EQ(player.performed({TrailOutcome::Ok{}}, now),
            (TrailNeed{TrailStop{2, "failed", "the trail was driven out of order", {}, {}}}));
}

TEST_F(Run, AFileThatIsGivenWithItsFolderShowsByItsName) {
  Trail trail = *shelf.kept;
  trail.steps.clear();
  trail.check = {.app = app, .text = "{{param:file}}", .whole = true};
  TrailPlayer player(trail, {{"file", "/home/ann/b.txt"}}, runPolicy);
  player.begin(now);
  player.read({part(1, "AXWindow", "a.txt"), {}}, now);
  EXPECT_TRUE(std::holds_alternative<TrailEnd>(player.read({part(1, "AXWindow", "b.txt"), {}}, now).value));
}

class Recorder : public testing::Test {
 protected:
  void click(std::string role, std::string label, std::optional<int64_t> ordinal = {}, std::optional<int64_t> of = {}) {
    TrailLocator locator{std::move(role), std::move(label), {}, {}, ordinal, of};
    recorder.note({"click", {}, TrailTarget{"target", locator}, app, {}}, TrailStart{app, {}});
  }
  std::string keep(int64_t from, TrailParameters params = {}, std::string about = "saves") {
    auto result =
        recorder.keep({"save", std::move(about), from, {app, "Saved", {}, false}, std::move(params)}, screen, {5});
    const TrailRefusal* refusal = std::get_if<TrailRefusal>(&result);
    if (!refusal) kept = std::get<Trail>(result);
    return refusal ? refusal->code + ": " + refusal->message : "kept";
  }

  TrailRecorder recorder{runPolicy};
  std::optional<TrailNode> screen = part(1, "AXStaticText", "Saved");
  Trail kept;
};

TEST_F(Recorder, KeepsTheLastActionsWithTheirParameters) {
  recorder.noteUnkept("click", "a point");
  recorder.note({"type", {{"text", "a.pdf"}}, {}, {}, {}}, {});
  click("AXButton", "Save");
  EXPECT_EQ(keep(2, {{"file", "a.pdf"}}), "kept");
  EXPECT_EQ(kept.steps[0].arguments.at("text"), Base::JSON("{{param:file}}"));
  EXPECT_THAT(kept.params, ElementsAre("file"));
  EXPECT_EQ(kept.start, (TrailStart{app, {}})) << "the first step knows no application, so the check's counts";
  EXPECT_EQ(keep(1), "cannot_keep: step 1 (click: a point); keep from after it, or do that step another way");
  EXPECT_EQ(keep(2, {{"file", "pdf"}}), "bad_arguments: param file: no step used the text \"pdf\" as a whole argument");
}

TEST_F(Recorder, KeepsWhatHasTheKeyboardWhereTheNextStepGoesByIt) {
  const TrailTarget button{"target", {"AXButton", "Close", {}, {}, {}, {}}};
  const TrailAfter front{.app = app, .focusedRole = "AXTextArea"}, behind{.app = app};
  recorder.note({"focus_app", {}, {}, app, front}, {});
  recorder.note({"click", {}, button, app, behind}, {});
  recorder.note({"menu", {}, {}, app, front}, {});
  recorder.note({"key", {}, {}, app, front}, {});
  recorder.note({"click", {}, button, app, front}, {});
  recorder.note({"click", {}, button, app, front}, {});
  ASSERT_EQ(keep(1), "kept");
  EXPECT_EQ(kept.steps[0].after, behind) << "that it is in front";
  EXPECT_EQ(kept.steps[1].after, std::nullopt) << "a menu follows, whatever window is in front";
  EXPECT_EQ(kept.steps[2].after, front) << "a key follows";
  EXPECT_EQ(kept.steps[4].after, std::nullopt);
  EXPECT_EQ(kept.steps[5].after, front) << "it tells how the work ended";
}

TEST_F(Recorder, KeepsNoFolderOfADocumentThatIsAnotherOneEachTime) {
  const std::string document = "file:///home/ann/Letters/a.odt";
  const auto folderAfter = [&](const std::string& name, TrailParameters params) {
    const int64_t from = recorder.note({"open_url", {{"url", document}}, {}, {}, {}}, {});
    TrailInto into;
    into.folder = "Letters";
    recorder.note({"type", {{"text", name + "\n"}}, {}, {}, {}, into}, {});
    EXPECT_EQ(keep(from, std::move(params)), "kept");
    return kept.steps.at(1).into->folder;
  };
  EXPECT_EQ(folderAfter("b.odt", {}), "Letters");
  EXPECT_EQ(folderAfter("b.odt", {{"file", document}}), std::nullopt);
  EXPECT_EQ(folderAfter("/home/ann/b.odt", {}), std::nullopt);
}

TEST_F(Recorder, TakesNoQuestionAboutAFileForItsResult) {
  const auto question = [&] {
    TrailNode asked = part(1, "AXWindow", "Question");
    asked.children = {part(2, "AXStaticText", "Saved.txt is there already. Replace it?"), part(3, "AXButton", "No")};
    return asked;
  }();
  screen = part(1, "AXWindow", "Saved.txt - Editor");
  click("AXButton", "Save");
  ASSERT_EQ(keep(1), "kept");
  EXPECT_TRUE(kept.check.passes(*screen));
  EXPECT_FALSE(kept.check.passes(question));
  screen = question;
  ASSERT_EQ(keep(1), "kept");
  EXPECT_TRUE(kept.check.passes(question)) << "it was one when the trail was kept";
  screen = part(4, "AXApplication", "Editor");
  screen->children = {part(5, "AXWindow", "Editor"), question};
  ASSERT_EQ(keep(1), "kept");
  EXPECT_TRUE(kept.check.passes(question)) << "it was one beside its window";
}

TEST_F(Recorder, ACountThatWentIntoTwoFieldsTellsNeither) {
  for (const char* text : {"2", "2", "Room 2"}) recorder.note({"type", {{"text", text}}, {}, {}, {}}, {});
  EXPECT_THAT(keep(1, {{"nights", "2"}}), HasSubstr("param nights: 2 steps used the text \"2\""));
  EXPECT_THAT(keep(2, {{"nights", "2"}}), HasSubstr("step 2 wrote \"Room 2\", and every run would say 2 there"));
  EXPECT_EQ(keep(2, {{"nights", "2"}, {"wish", "Room 2"}}), "kept");
  EXPECT_EQ(kept.steps[1].arguments.at("text"), Base::JSON("{{param:wish}}"));
}

TEST_F(Recorder, WhatKeysChoseByAParameterIsNotExpectedAgain) {
  const auto chosen = [&](const char* typed) {
    recorder.note({"type", {{"text", typed}}, {}, {}, {}}, {});
    recorder.note({"key", {{"key", "return"}}, {}, {}, TrailAfter{app, {}, "AXComboBox", {}, "Ann Lee"}}, {});
    keep(recorder.deeds().back().number - 1, {{"who", "Ann Lee"}, {"short", "An"}});
    keep(recorder.deeds().back().number - 1,
         typed == std::string("Ann") ? TrailParameters() : TrailParameters{{"who", typed}});
    return kept.steps[1].after->chosen.value_or("nothing");
  };
  EXPECT_EQ(chosen("Ann"), "Ann Lee");
  EXPECT_EQ(chosen("Ann Lee"), "{{param:who}}");
  EXPECT_EQ(chosen("An"), "nothing");
}

TEST_F(Recorder, ATextThatTookAParametersPlaceTakesNoOther) {
  struct Case {
    const char *held, *old, *typed;
    bool isFound;  // by its name, before
    std::optional<std::string> text;
  };
  const Case cases[] = {
      {"tax.ods", "tax.ods", "2026", true, "{{param:old}}"},
      {"tax.ods", "tax", "2026", false, "{{param:old}}"},
      {"taxes.ods", "tax", "2026", false, {}},
      {"2025", "2025", "2026", true, "{{param:old}}"},
      {"2025", "2025", "2026", false, {}},
      {"tax", "tax", "tax", false, {}},
      {"tax", "tax", "tax\tMay", false, {}},
      {"tax.ods", "tax.ods", "old tax.ods", true, "{{param:old}}"},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(std::string(each.held) + ", " + each.old);
    if (each.isFound) click("AXCell", each.old);
    if (!each.isFound) recorder.note({"type", {{"text", each.old}}, {}, {}, {}}, {});
    const TrailInto into{PlimCore::FieldFocus::text, false, 9};
    recorder.note({"type", {{"text", each.typed}}, {}, {}, {}, into}, {}, {.held = each.held});
    ASSERT_EQ(keep(recorder.deeds().back().number - 1, {{"old", each.old}}), "kept");
    EXPECT_EQ(kept.steps[1].into->text, each.text);
    EXPECT_EQ(kept.steps[1].into->held.has_value(), !each.text) << "names differ in length";
  }
}

TEST_F(Recorder, ANameThatWasChosenIsTheOneThatChanges) {
  click("AXCell", "draft.txt");
  recorder.note({"type", {{"text", "letter"}}, {}, {}, {}, TrailInto()}, {}, {.held = "draft.txt"});
  ASSERT_EQ(keep(1, {{"new", "letter"}}), "kept");
  EXPECT_EQ(kept.steps[1].into->text, "draft.txt");
}

TEST_F(Recorder, TheDocumentOfAnAddressIsTheOneOfThatRun) {
  const TrailInto into{.keys = {{"in /home/ann/my list.txt - Editor"}}};
  const std::pair<const char*, const char*> files[] = {{"file:///home/ann/my%20list.txt", "file:///home/ann/b.txt"},
                                                       {"/home/ann/my list.txt", "/home/ann/b.txt"}};
  for (const auto& [file, other] : files) {
    recorder.note({"open_url", {{"url", file}}, {}, {}, {}}, {});
    recorder.note({"type", {{"text", "Tea"}}, {}, {}, {}, into}, {});
    ASSERT_EQ(keep(recorder.deeds().back().number - 1, {{"file", file}}), "kept");
    TrailPlayer player(kept, {{"file", other}}, runPolicy);
    player.begin({10});
    player.performed({TrailOutcome::Ok{}}, {10});
    const TrailNeed need = player.read({part(1, "AXWindow", ""), {}}, {10});
    ASSERT_TRUE(std::holds_alternative<TrailCall>(need.value));
    EXPECT_THAT(*std::get<TrailCall>(need.value).into.keys, ElementsAre("in /home/ann/b.txt - Editor"));
  }
}

/// A run gives what it likes, and a trail that knows no text for a mark would write the mark.
TEST_F(Recorder, TheNameOfAFileIsThatOfEachRun) {
  recorder.note({"open_url", {{"url", "/home/ann/list.txt"}}, {}, {}, {}}, {});
  recorder.note({"type", {{"text", "list.txt"}}, {}, {}, {}}, {});
  const std::pair<const char*, const char*> runs[] = {
      {"file:///home/ann/b.txt", "b.txt"}, {"/home/ann/7", "7"}, {"~/b.txt", "b.txt"}, {"b.txt", "b.txt"}};
  ASSERT_EQ(keep(1, {{"file", "/home/ann/list.txt"}}), "kept");
  for (const auto& [file, name] : runs) {
    TrailPlayer player(kept, {{"file", file}}, runPolicy);
    player.begin({10});
    player.performed({TrailOutcome::Ok{}}, {10});
    const TrailNeed need = player.read({part(1, "AXWindow", ""), {}}, {10});
    ASSERT_TRUE(std::holds_alternative<TrailCall>(need.value));
    EXPECT_EQ(std::get<TrailCall>(need.value).arguments.at("text"), TrailValue(name));
  }
  ASSERT_EQ(keep(1, {{"file", "/home/ann/list.txt"}, {"name", "list.txt"}}), "kept") << "named by the agent itself";
  EXPECT_EQ(kept.steps[1].arguments.at("text"), TrailValue("{{param:name}}"));
}

TEST_F(Recorder, AParameterIsNoWordOfOurs) {
  const std::vector<std::string> keys = {"AXTextField new text", "the text at \"a new text|\"", "on a new line",
                                         "the end of the text", "in new.txt - Editor in text"};
  recorder.note({"type", {{"text", "new"}}, {}, {}, {}, TrailInto{.keys = keys}}, {});
  recorder.note({"type", {{"text", "text"}}, {}, {}, {}}, {});
  recorder.note({"type", {{"text", "in"}}, {}, {}, {}}, {});
  ASSERT_EQ(keep(1, {{"a", "new"}, {"b", "text"}, {"c", "in"}}), "kept");
  EXPECT_THAT(*kept.steps[0].into->keys,
              ElementsAre("AXTextField {{param:a}} {{param:b}}", "the text at \"a {{param:a}} {{param:b}}|\"",
                          "on a new line", "the end of the text", "in new.txt - Editor {{param:c}} {{param:b}}"));
}

TEST_F(Recorder, APasswordIsKeptOnlyAsAParameter) {
  recorder.note({"type", {{"text", "birchwood"}}, {}, {}, {}}, {}, {TrailSecret::all});
  EXPECT_EQ(keep(1),
            "cannot_keep: step 1 (type) puts a text into what is or may be a password field, and every agent could "
            "read it in the trail; make it a param or {{vault:name}}");
  EXPECT_EQ(keep(1, {{"password", "birchwood"}}), "kept");
}

TEST_F(Recorder, OnlyParametersStandWhereAPasswordMayBe) {
  auto type = [&](const char* text, TrailSecret secret) {
    recorder.note({"type", {{"text", text}}, {}, {}, {}}, {}, {secret});
    return keep(recorder.deeds().back().number, {{"who", "ann"}, {"word", "birch"}});
  };
  EXPECT_THAT(type("ann\tbirchwood", TrailSecret::behindTab), HasSubstr("cannot_keep"));
  EXPECT_EQ(type("ann\tbirch\n", TrailSecret::all), "kept");
  EXPECT_THAT(type("ann lee\tbirch", TrailSecret::all), HasSubstr("cannot_keep"));
  EXPECT_EQ(type("ann lee\tbirch", TrailSecret::behindTab), "kept");
  EXPECT_EQ(kept.steps[0].arguments.at("text"), Base::JSON("{{param:who}} lee\t{{param:word}}"));
}

TEST_F(Recorder, ASwitchPressedTwiceAfterOneLookGoesBack) {
  const TrailLocator bold{"AXCheckBox", "Bold", {}, {}, {}, {}};
  for (const char* id : {"s1.e4", "s1.e4", "s2.e4"}) {
    recorder.note({"click", {}, TrailTarget{"target", bold, true}, app, {}}, {}, {.element = id});
  }
  EXPECT_EQ(keep(1), "kept");
  EXPECT_EQ(kept.steps[0].target->turnsOn, true);
  EXPECT_EQ(kept.steps[1].target->turnsOn, std::nullopt);
  EXPECT_EQ(kept.steps[2].target->turnsOn, true);
}

TEST_F(Recorder, AParameterIsNoIdentifier) {
  TrailLocator icon{"AXButton", "", "remove", {{"AXGroup", "Ann", "c"}}, {}, {}};
  recorder.note({"click", {}, TrailTarget{"target", icon}, app, {}}, {});
  EXPECT_EQ(keep(1), "kept");
  EXPECT_THAT(keep(1, {{"who", "Ann"}}), HasSubstr("knows its element by an identifier alone"));
}

TEST_F(Recorder, TheCheckOfATrailFollowsItsParameters) {
  recorder.note({"type", {{"text", "a.pdf"}}, {}, {}, {}}, {});
  for (std::string text : {"a.pdf", "{{param:file}}"}) {
    screen = part(1, "AXStaticText", "Saved a.pdf");
    auto kept = recorder.keep({"save", "saves", 1, {app, text, {}, false}, {{"file", "a.pdf"}}}, screen, {5});
    ASSERT_TRUE(std::holds_alternative<Trail>(kept)) << std::get<TrailRefusal>(kept).message;

    TrailPlayer player(std::get<Trail>(kept), {{"file", "b.pdf"}}, runPolicy);
    player.begin({10});
    player.read({part(1, "AXWindow", "New"), {}}, {10});
    player.performed({TrailOutcome::Ok{}}, {10});
    TrailNeed end = player.read({part(1, "AXStaticText", "Saved b.pdf"), {}}, {10});
    EXPECT_TRUE(std::holds_alternative<TrailEnd>(end.value)) << text;
  }
}

TEST_F(Recorder, ACheckThatWasAllThatShowedShowsInNoLongerText) {
  click("AXButton", "Save");
  const auto passes = [&](const char* now) { return kept.check.passes(part(1, "AXStaticText", now)); };
  ASSERT_EQ(keep(1), "kept");
  EXPECT_TRUE(passes("saved"));
  EXPECT_FALSE(passes("Not saved"));
  screen = part(1, "AXStaticText", "Saved at 9:30");
  ASSERT_EQ(keep(1), "kept");
  EXPECT_TRUE(passes("Saved at 9:45"));
}

TEST_F(Recorder, SaysWhyItKeepsNothing) {
  EXPECT_EQ(keep(1), "not_found: no recent action 1; the recent ones are none yet");
  recorder.note({"scroll", {}, {}, {}, {}}, {});
  click("AXButton", "", 0, 3);
  EXPECT_THAT(keep(1), HasSubstr("step 1 (scroll is not kept in trails)"));
  EXPECT_THAT(keep(2), HasSubstr("(click on an unnamed AXButton among 3 alike, with nothing named around it)"));
  for (int i = 0; i < 41; i++) click("AXButton", "Save");
  EXPECT_EQ(keep(3), "not_found: no recent action 3; the recent ones are 4…43");
  EXPECT_EQ(keep(23), "too_long: 21 steps; a trail holds at most 20");
  EXPECT_EQ(keep(24), "kept");
  EXPECT_THAT(keep(24, {}, std::string(201, 'a')), HasSubstr("about is one line of at most 200 characters"));
  EXPECT_THAT(keep(24, {{"File", "a"}}), HasSubstr("param File: a name of a-z"));
  screen.reset();
  EXPECT_THAT(keep(24), HasSubstr("check_failed"));
}

TEST_F(Recorder, ThePageTellsWhichContinueIsMeant) {
  const TrailLocator next{"AXButton", "Continue", {}, {}, {}, {}};
  for (const char* page : {"Address", "Shipping to Ann"}) {
    recorder.note({"click", {}, TrailTarget{"target", next}, app, {}}, {},
                  {.fields = {{std::string(TrailForm::heading), "", page}}});
  }
  EXPECT_EQ(keep(1, {{"who", "Ann"}}), "bad_arguments: param who: no step used the text \"Ann\" as a whole argument");
  EXPECT_EQ(keep(1), "kept");
  EXPECT_EQ(kept.steps[0].target->choices, std::nullopt) << "a page may be called otherwise by then";
  EXPECT_EQ(kept.steps[1].target->choices, (TrailChoices{{"AXHeading", "Shipping to Ann"}}));
}

/// Plays a trail on one page, which stays as it is. Gives how that ended, and the elements that were acted on.
std::pair<TrailStop, std::vector<int64_t>> playOn(const TrailNode& page, const Trail& trail,
                                                  const TrailParameters& params = {}) {
  TrailPlayer player(trail, params, runPolicy);
  std::vector<int64_t> acted;
  TrailNeed need = player.begin({0});
  for (double at = 0;; at += 0.3) {
    if (const auto* call = std::get_if<TrailCall>(&need.value)) {
      acted.push_back(call->element ? call->element->handle : 0);
      need = player.performed({TrailOutcome::Ok{}}, {at});
    } else if (std::holds_alternative<TrailNeed::Read>(need.value)) {
      need = player.read({page, {}}, {at});
    } else {
      return {std::get<TrailStop>(need.value), acted};
    }
  }
}

TrailNode choice(int64_t handle, std::string role, std::string label, std::string value) {
  TrailNode made = part(handle, std::move(role), std::move(label));
  made.value = std::move(value);
  return made;
}

TEST_F(Recorder, AnOrderTakesAlongNoChoiceThatIsNew) {
  const auto page = [](const char* button, const std::vector<TrailNode>& more) {
    TrailNode page = part(1, "AXWebArea", "", {choice(2, "AXRadioButton", "Standard", "1")});
    page.children.insert(page.children.end(), more.begin(), more.end());
    for (TrailNode each : {part(3, "AXTextField", "Name"), choice(4, "AXCheckBox", "Gift", "0"),
                           part(5, "AXStaticText", "Total: € 20"), part(6, "AXButton", button)}) {
      page.children.push_back(each);
    }
    return page;
  };
  const auto keepOn = [&](const TrailNode& page) {
    const TrailLocator name{"AXTextField", "Name"}, button{"AXButton", page.children.back().label};
    recorder.note({"set_value", {{"value", "Ann"}}, TrailTarget{"element", name}, app, {}}, {});
    recorder.note({"click", {}, TrailTarget{"target", button}, app, {}}, {},
                  {.fields = TrailForm::before(page, 6), .offer = TrailForm::offerAt(page, 6)});
    ASSERT_EQ(keep(recorder.deeds().back().number - 1), "kept");
    kept = Base::fromJSON<Trail>(Base::toJSON(kept));
  };
  const TrailNode insurance = choice(7, "AXCheckBox", "Insurance, € 3", "1"),
                  express = part(8, "AXList", "", {choice(9, "AXRadioButton", "Express", "1")});
  const std::pair<std::vector<TrailNode>, const char*> cases[] = {
      {{}, nullptr},
      {{insurance}, "AXCheckBox \"Insurance, € 3\" is on, and was not there"},
      {{express}, "AXRadioButton \"Express\" is on"},
      {{choice(7, "AXPopUpButton", "Warranty", "3 years")}, "AXPopUpButton \"Warranty\" is \"3 years\""},
      {{choice(7, "AXCheckBox", "Insurance, € 3", "0")}, nullptr}};
  for (const char* button : {"Place order", "Weiter"}) {
    keepOn(page(button, {}));
    for (const auto& [more, problem] : cases) {
      const auto& [stop, acted] = playOn(page(button, more), kept);
      EXPECT_EQ(acted.size(), problem ? 1u : 2u) << button;
      if (problem) EXPECT_THAT(stop.detail, HasSubstr(problem));
    }
  }
  for (TrailStep& each : kept.steps) each.target->offered.reset();
  EXPECT_THAT(playOn(page("Weiter", {}), kept).first.detail, HasSubstr("keep the work anew"));
}

TEST_F(Recorder, WhoIsSignedInAlreadyDoesNotSignInAgain) {
  const auto write = [&](const char* role, const char* label) {
    recorder.note({"set_value", {{"value", "{{vault:shop}}"}}, TrailTarget{"element", {role, label}}, app, {}}, {});
  };
  write("AXTextField", "Email");
  write("AXSecureTextField", "Password");
  click("AXButton", "Sign in");
  click("AXButton", "New entry");
  ASSERT_EQ(keep(1), "kept");
  const TrailNode entry = part(5, "AXButton", "New entry"), password = part(6, "AXSecureTextField", "Password");
  EXPECT_THAT(playOn(part(1, "AXWebArea", "", {entry}), kept).second, ElementsAre(5));
  EXPECT_EQ(playOn(part(1, "AXWebArea", "", {entry, password}), kept).first.why, "not_found") << "nobody is";
  EXPECT_EQ(playOn(part(1, "AXWebArea", "", {password}), kept).first.why, "not_found");
  write("AXSecureTextField", "Password");
  recorder.note({"key", {{"key", "Enter"}}, {}, app, {}}, {});
  click("AXButton", "New entry");
  ASSERT_EQ(keep(5), "kept");
  EXPECT_THAT(playOn(part(1, "AXWebArea", "", {entry}), kept).second, ElementsAre(5)) << "with a key it is one, too";
  write("AXTextField", "Search");
  click("AXButton", "New entry");
  ASSERT_EQ(keep(8), "kept");
  EXPECT_EQ(playOn(part(1, "AXWebArea", "", {entry}), kept).first.why, "not_found") << "that was no sign-in";
}

TEST_F(Recorder, ACheckThatNoLaterRunPassesIsRefused) {
  struct Case {
    const char *title, *check;
    bool isKept;
  };
  recorder.note(
      {"type", {{"text", "report-january.odt"}}, {}, app, {}}, {},
      {.window = std::make_shared<const TrailNode>(part(1, "AXWindow", "", {part(2, "AXButton", "Export")}))});
  for (const Case& each : std::initializer_list<Case>{{"report-january.odt - Writer", "report-january", false},
                                                      {"report-january - Writer", "report-january", false},
                                                      {"report-january.odt - Writer", "{{param:file}}", true},
                                                      {"report-january.odt, a report", "report", true},
                                                      {"Writer", "writer", true},
                                                      {"Export", "export", false}}) {
    const auto result =
        recorder.keep({"save", "saves", 1, {app, each.check, {}, false}, {{"file", "report-january.odt"}}},
                      part(1, "AXWindow", each.title), {5});
    EXPECT_EQ(std::holds_alternative<Trail>(result), each.isKept) << each.check << " in " << each.title;
  }
}

TEST(TrailForm, EndsWithTheElementThatSendsIt) {
  const auto page = [](const std::string& size) {
    TrailNode list = part(4, "AXList", "", {part(5, "AXRow", "", {part(6, "AXButton", "Buy")})});
    TrailNode screen = part(1, "AXWindow", "",
                            {part(2, "AXHeading", "Shop"), part(3, "AXComboBox", "Size"), list,
                             part(7, "AXCheckBox", "Gift"), part(8, "AXButton", "Save")});
    screen.children[1].value = size;
    return screen;
  };
  EXPECT_EQ(TrailForm::before(page("small"), 6).size(), 2) << "what stands behind its list is another form's";
  EXPECT_EQ(TrailForm::before(page("small"), 8).size(), 3);
  const TrailChoices small = {{"AXComboBox \"Size\"", "small"}, {"AXCheckBox \"Wrapped\"", "1"}};
  EXPECT_EQ(TrailForm::difference(page("small"), 8, small), std::nullopt);
  EXPECT_EQ(TrailForm::difference(page("large"), 8, small),
            "AXComboBox \"Size\" is \"large\", and was \"small\" in the kept run");
}

TEST(TrailForm, CountsTheArticlesThatAButtonBuys) {
  const TrailNode tea = part(10, "AXRow", "", {part(11, "AXStaticText", "Tea"), part(12, "AXStaticText", "4.50")});
  const TrailNode jam = part(20, "AXRow", "3 jars of jam, € 9");
  const TrailNode express = part(30, "AXRow", "", {part(31, "AXRadioButton", "Tomorrow, € 5")});
  const TrailNode linked = part(40, "AXRow", "", {part(41, "AXLink", "Honey € 7")});
  const TrailNode terms = part(50, "AXRow", "Terms of 02.01.2027"), remove = part(60, "AXButton", "Remove");
  struct Case {
    std::vector<TrailNode> before, behind;
    const char* articles;
    const char* button = "Place order";
  };
  const Case cases[] = {
      {{tea}, {}, "1"},
      {{tea, jam}, {}, "2"},
      {{tea}, {jam}, "2"},
      {{linked, express, terms}, {linked, express, terms}, "1"},
      {{remove}, {remove, remove}, "0"},
      {{remove, remove}, {}, "1"},
      {{part(61, "AXTextField", "Pieces"), part(62, "AXTextField", "Pieces")}, {}, "1"},
      {{tea, jam}, {}, "2", "Pay now"},
      {{tea, jam}, {}, "2", "Confirm payment"},
      {{tea, jam}, {}, "2", "주문하기"},
      {{tea, jam}, {}, nullptr, "Add to cart"},
      {{tea, jam}, {}, nullptr, "New order"},  // beside those before, one more each time
      {{tea, jam}, {}, nullptr, "Order history"},
      {{tea, jam}, {}, nullptr, "Orders"},
      {{tea, jam}, {}, nullptr, "Border"},
  };
  for (const Case& each : cases) {
    TrailNode page = part(1, "AXWebArea", "", each.before);
    page.children.push_back(part(2, "AXButton", each.button));
    page.children.insert(page.children.end(), each.behind.begin(), each.behind.end());
    const std::vector<TrailField> fields = TrailForm::before(page, 2);
    const auto its = std::ranges::find(fields, TrailForm::articles, &TrailField::role);
    ASSERT_EQ(its != fields.end(), each.articles != nullptr);
    if (each.articles) EXPECT_EQ(its->chosen, each.articles);
  }
}

}  // namespace
