#include "PlimCore/Outline/AXOutline.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "Base/Text/Text.h"
#include "Fakes/PlainFilter.h"
#include "PlimCore/Outline/OutlineDelta.h"
#include "PlimCore/Outline/OutlineSection.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

AXNode node(std::string role, std::string label = {}, std::vector<AXNode> children = {}) {
  return {.role = std::move(role), .label = std::move(label), .children = std::move(children)};
}

AXNode valued(std::string role, std::string label, std::string value) {
  return {.role = std::move(role), .label = std::move(label), .value = std::move(value)};
}

AXNode text(std::string words) { return node("AXStaticText", std::move(words)); }

/// Numbers the nodes in reading order, as readers do.
AXNode numbered(AXNode root, int64_t first = 0) {
  struct Count {
    int64_t next;
    void over(AXNode& each) {
      each.handle = next++;
      for (AXNode& child : each.children) over(child);
    }
  };
  Count{first}.over(root);
  return root;
}

class Outline : public testing::Test {
 protected:
  std::vector<AXRow> rows(const AXNode& root, OutlineView view = OutlineView::all, bool fold = true) {
    return AXOutline::rows(root, {policy, filter, {"com.example.Mail", {}, {}}, view, fold});
  }
  std::string write(const AXNode& root, OutlineView view = OutlineView::all, bool fold = true) {
    return AXOutline::text(rows(root, view, fold), view);
  }

  Policy policy;
  PlainFilter filter{{{"hunter2hunter2", "{{secret:0a1b2c3d}}"}}};
};

AXNode mailWindow() {
  AXNode save = node("AXButton", "Save", {text("Save")});
  save.enabled = false;
  AXNode to = valued("AXTextField", "To", "ann@example.com");
  to.focused = true;
  return numbered(node(
      "AXApplication", "Mail",
      {node(
          "AXWindow", "New message",
          {node("AXGroup", "", {node("AXGroup", "", {to}), valued("AXSecureTextField", "Password", "hunter2hunter2")}),
           node("AXTable", "",
                {node("AXRow", "", {node("AXCell", "", {text("Inbox")})}),
                 node("AXRow", "", {node("AXCell", "", {text("a.txt")}), node("AXCell", "", {text("12 KB")})})}),
           valued("AXCheckBox", "Urgent", "1"), save, node("AXImage")})}));
}

/// A row as a table of comments has it.
AXNode commentRow(const std::string& name, const std::string& words) {
  AXNode box = valued("AXCheckBox", "Select " + words, "0");
  return node(
      "AXRow", {},
      {node("AXCell", {}, {box}), node("AXCell", {}, {text(name), node("AXLink", name + "@example.com")}),
       node("AXCell", {}, {text(words), node("AXLink", "Edit this comment"), node("AXButton", "Move to trash")})});
}

TEST_F(Outline, LeavesOutTheListOfAPageAroundASingleLink) {
  AXNode row = node("AXRow", {}, {node("AXLink", "History")});
  row.identifier = "ca-history";
  const auto rows = AXOutline::rows(numbered(node("AXList", {}, {row})), {policy, filter, {"plim.browser/m1", {}, {}}});
  EXPECT_EQ(AXOutline::text(rows, OutlineView::all), "e2 AXLink \"History\"");
}

TEST_F(Outline, KeepsThePlaceOfAnEmptyCell) {
  const auto cell = [](const char* words) { return node("AXCell", words); };
  const AXNode row = node("AXRow", {}, {cell(""), cell("5"), cell("Mug"), cell(""), cell("blue"), cell("")});
  const AXNode table = numbered(node("AXTable", {}, {row}));
  const auto rows = AXOutline::rows(table, {policy, filter, {"plim.browser/m1", {}, {}}});
  EXPECT_EQ(rows.back().text, "AXRow: | 5 | Mug | | blue");
}

TEST_F(Outline, GivesARowOfAPageOneLine) {
  const auto written = [&](const AXNode& table, int64_t first) {
    return AXOutline::rows(numbered(table, first), {policy, filter, {"plim.browser/m1", {}, {}}});
  };
  const AXNode ann = commentRow("Ann", "Could you say more?"), ben = commentRow("Ben", "hunter2hunter2");
  const std::vector<AXRow> rows = written(node("AXTable", "Comments", {ann, ben, commentRow("Cleo", "Yes")}), 0);
  EXPECT_EQ(AXOutline::text(rows, OutlineView::all),
            "e0 AXTable \"Comments\"\n"
            " e1 AXRow: e3 AXCheckBox \"Select…\" off | Ann e6 \"Ann@example.com\" | "
            "Could you say more? | e9 \"Edit this comment\" | e10 \"Move to trash\"\n"
            " e11 AXRow: e13 AXCheckBox \"Select…\" off | Ben e16 \"Ben@example.com\" | "
            "{{secret:0a1b2c3d}} | e19 \"Edit this comment\" | e20 \"Move to trash\"\n"
            " e21 AXRow: e23 AXCheckBox \"Select Yes\" off | Cleo e26 \"Cleo@example.com\" | Yes | e29 \"Edit…\" | "
            "e30 \"Move…\"");
  std::vector<AXNode> all;
  for (const char* each : {"Dan", "Eve", "Fay", "Gus", "Hal", "Ida"}) all.push_back(commentRow(each, "Yes"));
  const auto before = written(node("AXTable", "Comments", all), 0);
  all.insert(all.begin(), ann);
  all.pop_back();
  EXPECT_EQ(OutlineDelta::lines(before, written(node("AXTable", "Comments", all), 0), OutlineView::all, policy).value(),
            "  e0 AXTable \"Comments\"\n"
            "+  e1 AXRow: e3 AXCheckBox \"Select…\" off | Ann e6 \"Ann@example.com\" | "
            "Could you say more? | e9 \"Edit this comment\" | e10 \"Move to trash\"\n"
            "   e11 AXRow: e13 AXCheckBox \"Select Yes\" off | Dan e16 \"Dan@example.com\" | Yes | e19 \"Edit this "
            "comment\" | …\n"
            "   e51 AXRow: e53 AXCheckBox \"Select…\" off | Hal e56 \"Hal@example.com\" | Yes | e59 \"Edit…\" | …\n"
            "-  AXRow: AXCheckBox \"Select Yes\" off | Ida \"Ida@example.com\" | Yes | \"Edit this comment\" | …")
      << "one more on top changes no other";
}

/// What joins lines must lose nothing that can be read or pressed.
TEST_F(Outline, GivesTextsWithTheirLinksAndShortListsOfAPageOneLine) {
  const auto written = [&](const AXNode& page) {
    const OutlineStyle style{policy, filter, {"plim.browser/m1", {}, {}}};
    return AXOutline::text(AXOutline::rows(numbered(page, 0), style), OutlineView::all);
  };
  const auto linked = [](const char* words, std::vector<AXNode> links) {
    AXNode line = text(words);
    line.children = std::move(links);
    return line;
  };
  const AXNode art = node("AXLink", "art"), go = node("AXButton", "Go");
  AXNode all = node("AXLink", "All (46)"), coded = node("AXRow", {}, {text("Ann"), go});
  all.selected = true;
  coded.identifier = "user-1";
  const std::string longest(policy.agentLabelChars, 'a');
  const std::pair<AXNode, std::string> cases[] = {
      {linked("See art of part 2.", {art}), "e0 AXStaticText: See e1 \"art\" of part 2."},
      {linked("The party of art", {art}), "e0 AXStaticText: The party of e1 \"art\""},
      {linked((longest + " and art").c_str(), {art}), "e0 AXStaticText: " + longest.substr(1) + "… e1 \"art\""},
      {linked("My hunter2hunter2 art", {node("AXLink", "hunter2hunter2"), art}),
       "e0 AXStaticText: My e1 \"{{secret:0a1b2c3d}}\" e2 \"art\""},
      {node("AXList", {}, {all, node("AXLink", "Mine (5)")}), "e0 AXList: e1 \"All (46)\" selected | e2 \"Mine (5)\""},
      {node("AXRow", {}, {linked("By Ann, art", {art})}), "e0 AXRow \"By Ann, art\": e2 \"art\""},
      {coded, "e0 AXRow \"Ann\": e2 \"Go\""},
      {node("AXRow", {}, {text("Tagline"), text("In a few words"), node("AXTextField", "Tagline")}),
       "e0 AXRow: In a few words | e3 AXTextField \"Tagline\""},
      {node("AXRow", {}, {node("AXCell", {}, {art, go}), text("3")}), "e0 AXRow \"3\": e2 \"art\" | e3 \"Go\""},
  };
  for (const auto& [page, line] : cases) EXPECT_EQ(written(page), line);
}

TEST_F(Outline, SaysWhatAnElementIsAndShows) {
  EXPECT_EQ(write(mailWindow()), R"(e1 AXWindow "New message"
 e4 AXTextField "To" = "ann@example.com" focused
 e5 AXSecureTextField "Password" filled
 e6 AXTable
  e7 AXRow "Inbox"
  e10 AXRow
   e11 AXCell "a.txt"
   e13 AXCell "12 KB"
 e15 AXCheckBox "Urgent" on
 e16 AXButton "Save" disabled)");
}

TEST_F(Outline, ControlsAreCalledByTheWordsInThem) {
  EXPECT_EQ(write(mailWindow(), OutlineView::controls), R"(e4 AXTextField "To" = "ann@example.com" focused
e5 AXSecureTextField "Password" filled
e7 AXRow "Inbox"
e10 AXRow
 e11 AXCell "a.txt"
 e13 AXCell "12 KB"
e15 AXCheckBox "Urgent" on
e16 AXButton "Save" disabled)");
}

TEST_F(Outline, WordsOfAPageFlowInLines) {
  AXNode page = numbered(node(
      "AXWebArea", "Docs",
      {node("AXHeading", "Start here", {text("Start here")}),
       node("AXGroup", "", {text("See"), node("AXLink", "", {text("the guide")}), text("."), node("AXButton", "Copy")}),
       node("AXGroup", "", {text("Next")})}));
  EXPECT_EQ(write(page, OutlineView::text), "Docs\nStart here\nSee the guide.\nCopy\nNext");
  EXPECT_EQ(write(mailWindow(), OutlineView::text),
            "New message\nTo: ann@example.com\nPassword\nInbox\na.txt\n12 KB\nUrgent\nSave");
}

TEST_F(Outline, KeepsWordsThatAreMarkedInALine) {
  AXNode line = node("AXGroup", "", {text("Run "), node("AXStaticText", "", {text("npm install")}), text(" first.")});
  AXNode alone = node("AXGroup", "", {node("AXStaticText", "", {text("Only this")})});
  AXNode page = numbered(node("AXWebArea", "Docs", {line, alone}), 1);
  EXPECT_EQ(write(page), R"(e1 AXWebArea "Docs"
 e3 AXStaticText "Run npm install first."
 e9 AXStaticText "Only this")");
  EXPECT_EQ(write(page, OutlineView::text), "Docs\nRun npm install first.\nOnly this");
}

TEST_F(Outline, SaysNothingTwice) {
  AXNode amount = node("AXTextField", "Amount", {text("2")});
  amount.value = "2";
  AXNode page =
      numbered(node("AXWebArea", "Chairs",
                    {node("AXRow", "", {text("• "), node("AXLink", "", {text("Home")})}),
                     node("AXGroup", "", {text("Delivery takes "), text("3 days"), text(".")}),
                     node("AXRow", "", {node("AXCell", "Oak"), node("AXCell", "Add", {node("AXButton", "Add")})}),
                     node("AXGroup", "", {text("Amount "), amount})}));
  EXPECT_EQ(write(page), R"(e0 AXWebArea "Chairs"
 e3 AXLink "Home"
 e6 AXStaticText "Delivery takes 3 days."
 e9 AXRow
  e10 AXCell "Oak"
  e12 AXButton "Add"
 e15 AXTextField "Amount" = "2")");
  EXPECT_EQ(write(page, OutlineView::text), "Chairs\n• Home\nDelivery takes 3 days.\nOak\nAdd\nAmount: 2");
  const AXNode captionBehind = numbered(node("AXGroup", "", {node("AXTextField", "Mail"), text("Mail"), text("Next")}));
  EXPECT_EQ(write(captionBehind), "e1 AXTextField \"Mail\"\ne3 AXStaticText \"Next\"");
}

TEST_F(Outline, SaysOnceThatManyHaveNoName) {
  const AXNode palette = numbered(node("AXTable", "Colours", std::vector<AXNode>(40, node("AXRow", ""))), 1);
  const std::string text = write(palette);
  EXPECT_EQ(std::ranges::count(text, '\n'), 12);
  EXPECT_TRUE(text.ends_with(" e13 AXRow and 28 more without a name, up to e41")) << text;
  AXNode off = palette;
  for (AXNode& each : off.children) each.enabled = false;
  off.children.back().enabled = true;
  EXPECT_TRUE(write(off).ends_with(" e13 AXRow disabled and 27 more without a name, up to e40\n e41 AXRow"));
}

TEST_F(Outline, LeavesOutTheEmptyCellsOfASheet) {
  AXNode chosen = valued("AXCell", "B2", "");
  chosen.focused = true;
  AXNode sheet =
      numbered(node("AXTable", "Sheet", {valued("AXCell", "A1", "Name"), valued("AXCell", "B1", ""), chosen}), 1);
  EXPECT_EQ(write(sheet), R"(e1 AXTable "Sheet"
 e2 AXCell "A1" = "Name"
 e4 AXCell "B2" focused)");
  AXNode list = node("AXWebArea", "", {node("AXRow", "plain", {text("• "), text("plain")})});
  EXPECT_EQ(write(numbered(list, 1)), "e1 AXWebArea\n e2 AXRow \"plain\"");
}

TEST_F(Outline, HidesASecretBeforeItCutsTheText) {
  policy.agentLabelChars = 20;
  AXNode field = valued("AXTextField", "Key", "the key is hunter2hunter2");
  EXPECT_EQ(AXOutline::describe(field, {}, policy, filter), "AXTextField \"Key\" = \"the key is {{secret…\"");
  EXPECT_EQ(AXOutline::cut("one\r\ntwo\nthree", 9, TextSource::result, filter), "one two …");
}

TEST_F(Outline, TellsWhetherAButtonThatStaysPressedIsOn) {
  AXNode bar = node("AXToolbar", "", {valued("AXButton", "Bold", "1"), valued("AXButton", "Italic", "0")});
  EXPECT_EQ(write(numbered(bar, 1)), "e1 AXToolbar\n e2 AXButton \"Bold\" on\n e3 AXButton \"Italic\" off");
  EXPECT_EQ(write(bar, OutlineView::text), "Bold\nItalic");
}

TEST_F(Outline, TellsNothingOfWhatAPasswordFieldHolds) {
  for (std::optional<std::string> value : {std::optional<std::string>(), std::optional<std::string>("open sesame")}) {
    AXNode field = node("AXSecureTextField", "", {text("open sesame")});
    field.value = value;
    AXNode window = numbered(node("AXWindow", "Sign in", {node("AXRow", "", {field})}));
    for (OutlineView view : {OutlineView::all, OutlineView::controls, OutlineView::text}) {
      EXPECT_THAT(write(window, view), testing::Not(HasSubstr("sesame")));
    }
    EXPECT_THAT(AXOutline::find(window, {"sesame"}, 5, {}, filter), testing::IsEmpty());
  }
}

TEST_F(Outline, FoldsThePartsOfAPageAroundItsContent) {
  AXNode menu = node("AXLandmarkNavigation", "Main");
  for (const char* each : {"Home", "About", "Jobs", "Press"}) {
    menu.children.push_back(node("AXRow", "", {node("AXLink", each)}));
  }
  AXNode page = numbered(node("AXWebArea", "", {menu, node("AXLandmarkMain", "", {node("AXHeading", "News")})}), 1);
  EXPECT_THAT(write(page), HasSubstr(" e2 AXLandmarkNavigation \"Main\" (4 lines, root opens it)\n e11"));
  EXPECT_THAT(write(page, OutlineView::text), HasSubstr("(menu Main: 4 lines, shown with fold false)\nNews"));
  EXPECT_THAT(write(page, OutlineView::all, false), HasSubstr("  e4 AXLink \"Home\"\n  e6 AXLink \"About\""));

  page.children[0].children[1].children[0].focused = true;
  EXPECT_THAT(write(page), HasSubstr("e6 AXLink \"About\" focused"));
}

TEST_F(Outline, ShowsTheEndOfATerminalAndTheBeginningOfOtherLongTexts) {
  policy.agentFoldLines = 2;
  AXNode area = valued("AXTextArea", "", "one\ntwo\n\nthree\nfour\n");
  EXPECT_EQ(write(area, OutlineView::text), "one\ntwo\n(… 2 more lines)");
  EXPECT_EQ(write(area, OutlineView::text, false), "one\ntwo\nthree\nfour");
  std::vector<AXRow> terminal =
      AXOutline::rows(area, {policy, filter, {"com.apple.Terminal", {}, {}}, OutlineView::text});
  EXPECT_EQ(AXOutline::text(terminal, OutlineView::text), "(… 2 earlier lines)\nthree\nfour");

  policy.agentLabelChars = 10;
  EXPECT_EQ(AXOutline::describe(area, {}, policy, filter), "AXTextArea = \"one two  …\"");
  EXPECT_EQ(AXOutline::describe(area, {"com.apple.Terminal", {}, {}}, policy, filter), "AXTextArea = \"…three four\"");
}

TEST_F(Outline, EndsALargeWindowWithWhereToLookNext) {
  policy.agentOutlineMaxRows = 50;
  std::vector<AXNode> lines(100, node("AXButton", "Line"));
  AXNode window = numbered(node(
      "AXWindow", "Files", {node("AXList", "First", lines), node("AXList", "Second", lines), node("AXButton", "OK")}));
  std::vector<AXRow> shown = rows(window);
  ASSERT_EQ(shown.size(), 50);
  EXPECT_EQ(shown.back().text, "AXButton \"Line\" … 154 more lines, root opens e102 AXList \"Second\" (101)");
  EXPECT_EQ(shown.back().handle, 49);

  // Where no part holds much of it, none is worth opening.
  lines.push_back(node("AXLandmarkContentInfo", "Footer", {node("AXLink", "Imprint")}));
  shown = rows(numbered(node("AXWebArea", "Log", lines)));
  EXPECT_THAT(shown.back().text, testing::EndsWith("more lines, find looks through them"));
  lines[60].role = "AXHeading";
  shown = rows(numbered(node("AXWebArea", "Log", lines)));
  EXPECT_THAT(shown.back().text, testing::EndsWith("root opens e61 AXHeading \"Line\" (40)"));
}

TEST_F(Outline, CutsTheTextAtAWholeLine) {
  for (auto [count, expected] : std::vector<std::pair<size_t, std::string>>{{100, "one\ntwo\nthree"},
                                                                            {13, "one\ntwo\nthree"},
                                                                            {12, "one\ntwo"},
                                                                            {7, "one\ntwo"},
                                                                            {6, "one"},
                                                                            {2, "on"}}) {
    EXPECT_EQ(AXOutline::head("one\ntwo\nthree", count), expected) << count;
  }
  std::vector<AXRow> shown = rows(mailWindow());
  std::string text = AXOutline::text(shown, OutlineView::all);
  for (size_t budget : {10, 100, 200, 1000}) {
    EXPECT_LE(AXOutline::head(text, budget).size(), budget);
  }
}

TEST_F(Outline, FindsByLabelValueAndRole) {
  AXNode window = mailWindow();
  auto found = [&](std::optional<std::string> text, std::optional<std::string> role, bool exact = false) {
    std::vector<int64_t> handles;
    for (const AXNode* each : AXOutline::find(window, {text, role, exact}, 3, {}, filter))
      handles.push_back(each->handle);
    return handles;
  };
  EXPECT_THAT(found("ANN@", {}), ElementsAre(4));
  EXPECT_THAT(found("sav", "AXButton"), ElementsAre(16));
  EXPECT_THAT(found("sav", {}, true), ElementsAre());
  EXPECT_THAT(found("save", {}, true), ElementsAre(16, 17));
  EXPECT_THAT(found({}, "AXStaticText"), ElementsAre(9, 12, 14));
  EXPECT_THAT(found("mail", {}), ElementsAre()) << "the application itself has no element id";
}

TEST_F(Outline, FindsNoPartOfAHiddenSecret) {
  AXNode window = numbered(node("AXWindow", "", {valued("AXTextField", "Key", "key: hunter2hunter2")}), 1);
  auto finds = [&](const char* text) { return !AXOutline::find(window, {text}, 1, {}, filter).empty(); };
  EXPECT_TRUE(finds("key:"));
  EXPECT_FALSE(finds("hunter2hunter2"));
  EXPECT_FALSE(finds("key: h"));
  EXPECT_FALSE(finds("unter"));
}

std::vector<AXRow> listed(std::vector<std::string> texts) {
  std::vector<AXRow> rows;
  for (std::string& text : texts) rows.push_back({static_cast<int64_t>(rows.size()), 0, std::move(text)});
  return rows;
}

TEST_F(Outline, TellsWhatChanged) {
  const std::vector<AXRow> before = listed({"a", "b", "c", "d", "e", "f", "g", "h"});
  auto changed = [&](std::vector<std::string> now) {
    return OutlineDelta::lines(before, listed(std::move(now)), OutlineView::all, policy);
  };
  EXPECT_EQ(changed({"a", "b", "c", "d", "e", "f", "g", "h"}), "");
  EXPECT_EQ(changed({"a", "new", "b", "c", "d", "e", "f", "g"}), "  e0 a\n+ e1 new\n  e2 b\n  e7 g\n- h");
  EXPECT_EQ(changed({"a", "b", "c", "D", "e", "f", "g", "h"}), "  e2 c\n- d\n+ e3 D\n  e4 e");
  EXPECT_EQ(changed({"a", "c", "e", "f", "g", "h"}), "  e0 a\n- b\n  e1 c\n- d\n  e2 e");
  EXPECT_EQ(changed({"x", "y", "z"}), std::nullopt);
  EXPECT_EQ(changed({}), std::nullopt);
}

TEST_F(Outline, AChangeLeadsFromOneReadingToTheOther) {
  policy.agentDeltaContext = 100;
  policy.agentDeltaMaxShare = 10;
  std::mt19937 random(7);
  for (int round = 0; round < 500; round++) {
    std::vector<std::string> before(random() % 9 + 1), after(random() % 9 + 1);
    for (std::string& each : before) each = "abcd"[random() % 4];
    for (std::string& each : after) each = "abcd"[random() % 4];
    auto delta = OutlineDelta::lines(listed(before), listed(after), OutlineView::all, policy);
    ASSERT_TRUE(delta);
    std::vector<std::string> from, to;
    for (std::string_view line : Base::split(*delta, '\n')) {
      if (line[0] != '+') from.emplace_back(1, line.back());
      if (line[0] != '-') to.emplace_back(1, line.back());
    }
    if (before != after) {
      EXPECT_EQ(from, before);
      EXPECT_EQ(to, after);
    }
  }
}

TEST_F(Outline, ASectionEndsWithTheNextHeadingOfItsLevel) {
  auto heading = [](std::string label, std::string level) {
    return valued("AXHeading", std::move(label), std::move(level));
  };
  AXNode page = numbered(node("AXWebArea", "",
                              {heading("Title", "1"), node("AXGroup", "", {heading("One", "2")}),
                               node("AXGroup", "", {text("first"), heading("Detail", "3"), text("second")}),
                               node("AXGroup", "", {text("third"), heading("Two", "2"), text("other")}),
                               node("AXLandmarkContentInfo", "", {text("Imprint"), text("Contact")})}));
  auto section = [&](int64_t handle) {
    auto rows = OutlineSection::rows(page, handle, {policy, filter, {}, OutlineView::text});
    return rows ? AXOutline::text(*rows, OutlineView::text) : "none";
  };
  EXPECT_EQ(section(3), "One\nfirst\nDetail\nsecond\nthird");
  EXPECT_EQ(section(6), "Detail\nsecond\nthird");
  EXPECT_EQ(section(10), "Two\nother");
  EXPECT_EQ(section(5), "none");
  EXPECT_EQ(section(99), "none");
}

}  // namespace
