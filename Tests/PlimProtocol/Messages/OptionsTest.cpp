#include "PlimProtocol/Messages/Options.h"

#include <gmock/gmock.h>

#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/OptionPages.h"

using namespace PlimProtocol;
using PlimWords::Lang;
using testing::ElementsAre;

namespace {

using Change = HostOption::Change;
using Kind = HostOption::Control::Kind;

std::vector<HostOption::Choice> choices(std::initializer_list<const char*> ids, bool detailed = false) {
  std::vector<HostOption::Choice> choices;
  for (const char* id : ids) {
    choices.push_back(
        {id, std::string("title of ") + id, detailed ? std::optional<std::string>("detail") : std::nullopt, {}, {}});
  }
  return choices;
}

HostOption row(std::string id, const char* group, std::string value = "", std::vector<HostOption::Choice> from = {}) {
  return {.id = id, .group = group, .title = "T" + id, .value = std::move(value), .choices = std::move(from)};
}

TEST(HostOption, IsDrawnByWhatItHolds) {
  auto control = [](HostOption row) { return row.control(); };
  EXPECT_EQ(control({.choices = choices({"on", "off"})}).kind, Kind::toggle);
  EXPECT_FALSE(control({.choices = choices({"off", "on"})}).menu);
  EXPECT_EQ(control({.choices = choices({"off", "on"})}).kind, Kind::pick);
  EXPECT_TRUE(control({.choices = choices({"1", "2", "3", "4"})}).menu);
  EXPECT_EQ(control({.choices = choices({"1", "2", "3", "4"}, true)}).kind, Kind::cards);
  EXPECT_EQ(control({.choices = choices({"1"}), .change = Change::elsewhere}).kind, Kind::shown);
  EXPECT_EQ(control({.change = Change::elsewhere, .action = choices({"go"})[0]}).kind, Kind::button);
  EXPECT_EQ(control({.input = HostOption::Input::number}).input, HostOption::Input::number);
  EXPECT_EQ(control({}).kind, Kind::shown);
}

TEST(HostOptions, TakeOnlyWhatTheyOffer) {
  std::vector<HostOption> rows = {row("level", "p", "a", choices({"a", "b"})), row("port", "p", "1"), row("read", "p"),
                                  row("far", "p")};
  rows[0].next = "b";
  rows[1].input = HostOption::Input::number;
  rows[1].opensNote = true;
  rows[3].change = Change::elsewhere;
  rows[3].how = "so";
  rows[3].action = choices({"go"})[0];
  const HostOptions book{.options = rows};

  struct Case {
    ChangeOption change;
    std::optional<std::string> refusal;
    bool accepted;
  };
  for (const Case& each :
       std::vector<Case>{{{"level", "a"}, {}, true},
                         {{"level", "b"}, {}, false},
                         {{"level", "c"},
                          "This computer doesn't know that value for 'Tlevel'. Bring the phone app and plim-host to "
                          "the same version.",
                          false},
                         {{"port", "x"}, {}, true},
                         {{"port", "open"}, {}, true},
                         {{"port", "1"}, {}, false},
                         {{"read", "gone"}, {}, false},
                         {{"far", "x"}, "'Tfar' is changed on the computer: so", false},
                         {{"far", "go"}, {}, true},
                         {{"none", "x"},
                          "plim on this computer doesn't know that option. Start a newer plim-host on the computer.",
                          false}}) {
    EXPECT_EQ(book.refusal(each.change, Lang::en), each.refusal) << each.change.id << each.change.value;
    EXPECT_EQ(book.accepts(each.change), each.accepted) << each.change.id << each.change.value;
  }
}

TEST(HostOptions, AreThisText) {
  HostOptions book;
  book.options = {
      {.id = "a", .group = "g", .title = "t", .value = "v", .choices = choices({"x"}), .waits = onlyTrue(false)}};
  book.historyPage = true;
  std::string text = R"({"historyPage":true,"options":[{"change":"live","choices":[{"id":"x","title":"title of x"}],)"
                     R"("group":"g","id":"a","title":"t","value":"v"}]})";
  EXPECT_EQ(JSONWire::encode(book), text);
  EXPECT_EQ(JSONWire::decode<HostOptions>(text), book);
  EXPECT_FALSE(JSONWire::decode<HostOptions>(
      R"({"options":[{"change":"later","choices":[],"group":"g","id":"a","title":"t","value":"v"}]})"));
}

TEST(OptionPages, StandInTheirOrderInTheReadersLanguage) {
  HostOptions book = HostOptions::of(
      {row("x", OptionPages::advanced), row("quality", OptionPages::screen, "a", choices({"a"})), row("y", "Vault")},
      Lang::en);
  EXPECT_THAT(*book.pages, ElementsAre(OptionPage{"Screen", "display", "title of a", "screen"},
                                       OptionPage{"Advanced", "slider.horizontal.3", "", "advanced"},
                                       OptionPage{"Vault", "gearshape", "", {}}));
  EXPECT_EQ(book.row("quality")->group, "Screen");
  EXPECT_EQ(OptionPages::of(book.pages->front())->title, OptionPages::screen);
  EXPECT_EQ(OptionPages::ofTitle("Vault"), nullptr);
  for (const OptionPages::Page& page : OptionPages::all()) {
    EXPECT_NE(page.titleIn(Lang::en), page.title);
    EXPECT_NE(page.aboutIn(Lang::en), page.about);
  }
}

TEST(OptionPages, TellTheirState) {
  auto summary = [](const char* title, std::vector<HostOption> rows, Lang lang = Lang::ko) {
    return OptionPages::summary(*OptionPages::ofTitle(title), rows, lang);
  };
  const char* any = "";
  HostOption waits = row("permission.screen", any);
  waits.waits = true;
  HostOption outside = row("flag.rendezvous", any, "on");
  outside.next = "off";
  HostOption keeps = row("add", any, "3");
  keeps.keeps = choices({"add"})[0];
  EXPECT_EQ(summary(OptionPages::agent, {row("agents", any, "off"), row("signIns.a", any), row("signIns.b", any)}),
            "멈춤 · 로그인 2개");
  EXPECT_EQ(summary(OptionPages::agent, {row("agents", any, "on"), row("signIns", any, "none")}, Lang::en),
            "Allow · Sign-ins: none");
  EXPECT_EQ(summary(OptionPages::mac, {waits, row("permission.input", any)}, Lang::en), "Permissions off: 1");
  EXPECT_EQ(summary(OptionPages::mac, {row("permission.input", any)}, Lang::en), "All permissions on");
  EXPECT_EQ(summary(OptionPages::connection, {outside}, Lang::en), "Open from outside") << "until the next start";
  outside.value = "off";
  outside.next = "on";
  EXPECT_EQ(summary(OptionPages::connection, {outside}, Lang::en), "Same network only");
  EXPECT_EQ(summary(OptionPages::connection, {}), "");
  EXPECT_EQ(summary(OptionPages::vault, {row("vaultPlace", any, "here"), keeps}), "here · 3");
}

TEST(HostOptions, HaveSections) {
  std::vector<HostOption> rows;
  for (const char* section : {"A", "", "A", "B"}) {
    rows.push_back(row("r" + std::to_string(rows.size()), "p"));
    if (*section) rows.back().section = section;
  }
  rows.push_back(row("other", "q"));
  HostOptions book{.options = rows};
  std::string shape;
  for (const OptionSection& each : book.sections("p")) {
    shape += each.title.value_or("-");
    for (const HostOption& row : each.rows) shape += " " + row.id;
    shape += "; ";
  }
  EXPECT_EQ(shape, "A r0 r2; - r1; B r3; ");
  EXPECT_THAT(book.kept(rows[4]), ElementsAre());
  EXPECT_EQ(book.shownPages().size(), 2u);
  book.pages.emplace();
  EXPECT_TRUE(book.shownPages().empty());
}

}  // namespace
