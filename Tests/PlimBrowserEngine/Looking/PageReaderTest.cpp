#include "Fakes/BrowserBench.h"
#include "Fakes/Eventually.h"
#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Secrets/HiddenInput.h"

using namespace PlimBrowserEngine;
using PlimCore::TargetError;

namespace {

class PageReaderTest : public BrowserBench::PrivateBrowserTest {
 protected:
  /// The ids of all that is called so, in one reading.
  std::vector<std::string> all(const std::string& text) {
    const PlimCore::AXSnapshot page = browser->read("m1");
    std::vector<std::string> ids;
    for (const auto* each : PlimCore::AXOutline::find(page.root, {.text = text}, 99, page.place(), filter)) {
      ids.push_back(PlimCore::ElementID{page.id, each->handle}.text());
    }
    return ids;
  }
  void press(const std::string& id) { browser->click(id, PlimCore::MouseButton::left, 1); }
  std::string title() { return *browser->focus("m1")->window; }
  std::string other(const std::string& path) { return "http://127.0.0.1:" + std::to_string(server.port()) + path; }
};

/// A list of people that `draw` brings up to date. Pressing a button of a row tells its person in the title.
std::string peopleDrawnBy(const std::string& draw) {
  return R"html(<title>-</title><button onclick="people.shift(); draw()">First leaves</button>
    <button onclick="people = ['Fay 2', 'Gus 2', 'Hal 2', 'Ida 2', 'Jon 2']; draw()">Next page</button>
    <div id=list></div><script>
    let people = ['Ann 1', 'Ben 1', 'Cid 1', 'Dan 1', 'Eve 1'], idle = {}
    const row = p => `<b>${p}</b> <i>${idle[p] ? 'idle' : 'busy'}</i> <time>${Date.now()}</time>
      <button onclick="idle['${p}'] = !idle['${p}']; draw()">Switch</button>
      <button onclick="document.title = 'deleted ${p}'">Delete</button>`
    const draw = )html" +
         draw + "\ndraw()</script>";
}

/// As a framework without keys does: the nodes stay, and say other things.
constexpr const char* usedAgain = R"html(() => {
  while (list.children.length > people.length) list.lastChild.remove()
  while (list.children.length < people.length) list.insertAdjacentHTML('beforeend', '<div>' + row('-') + '</div>')
  people.forEach((p, i) => {
    const next = document.createElement('div'), now = [...list.children[i].children]
    next.innerHTML = row(p)
    now.forEach((old, j) => {
      old.firstChild.data = next.children[j].firstChild.data
      old.onclick = next.children[j].onclick
    })
  })
})html";
constexpr const char* drawnAnew = "() => { list.innerHTML = people.map(p => `<div>${row(p)}</div>`).join('') }";

TEST_F(PageReaderTest, PressesTheRowThatWasMeantHoweverItsListChanged) {
  for (const char* draw : {usedAgain, drawnAnew}) {
    show(peopleDrawnBy(draw));
    const std::vector<std::string> remove = all("Delete"), change = all("Switch");
    ASSERT_EQ(remove.size(), 5U);
    click("First leaves");
    press(remove[1]);
    EXPECT_EQ(title(), "deleted Ben 1");
    EXPECT_THROW(press(remove[0]), TargetError);
    // What the agent did in the row itself makes none of its ids useless.
    press(change[2]);
    press(remove[2]);
    EXPECT_EQ(title(), "deleted Cid 1");
    click("Next page");
    for (const std::string& each : remove) EXPECT_THROW(press(each), TargetError);
    EXPECT_EQ(title(), "deleted Cid 1");
  }
}

TEST_F(PageReaderTest, TellsRowsByTheirNumbersWhereNoWordDoes) {
  show(R"html(<title>-</title><button onclick="draw(2001)">Next page</button><button onclick="draw(1002)">Later</button>
    <table id=list></table><script>const draw = first => { list.innerHTML = [0, 1, 2].map(i =>
    `<tr><td>Order ${first + i}<td>${Math.random() * 60 | 0} min ago<td><button onclick="document.title = ${first + i}">Refund`).join('') }
    draw(1001)</script>)html");
  const std::vector<std::string> refund = all("Refund");
  click("Later");
  press(refund[1]);
  EXPECT_EQ(title(), "1002");
  click("Next page");
  EXPECT_THROW(press(refund[1]), TargetError);
}

TEST_F(PageReaderTest, ReadsThePageToWhichAnEmptyOneLeads) {
  serve("/next", "<button>Arrived</button>");
  show("<script>setTimeout(() => location.replace('/next'), 1500)</script>");
  EXPECT_EQ(all("Arrived").size(), 1U);
}

/// What is rare on one page of a list, as "void" or a date, is there on the next one too, in another row.
TEST_F(PageReaderTest, TellsRowsByTheSmallNumbersThatNameThem) {
  for (const char* row : {"<div role=row><i role=cell>${n}</i> <i role=cell>2027-03-0${n % 5 + 1}</i> ${rest(n)}</div>",
                          "<div><b>Room <!-- -->${n}</b> ${rest(n)}</div>"}) {
    show(std::string(R"html(<title>-</title><button onclick="draw(6)">Next page</button><div id=list></div><script>
      const rest = n => `<i>${n % 5 == 2 ? 'void' : 'open'}</i> <button onclick="document.title += ${n}">Delete</button>`
      const draw = first => { list.innerHTML = [0, 1, 2, 3, 4].map(i => first + i).map(n => `)html") +
         row + "`).join('') }\ndraw(1)</script>");
    const std::vector<std::string> remove = all("Delete");
    press(remove[1]);
    EXPECT_EQ(title(), "-2");
    click("Next page");
    for (const std::string& each : remove) EXPECT_THROW(press(each), TargetError) << row;
    EXPECT_EQ(title(), "-2") << row;
  }
}

/// Long tables draw the rows in sight alone, and what names one row stands in another column of the next.
TEST_F(PageReaderTest, TakesNoRowForAnotherThatSaysItsNameElsewhere) {
  for (const char* rows :
       {"[['Part 7', 18, 'Ann'], ['Part 8', 21, 'Ann']], [['Part 70', 7, 'Ann'], ['Part 71', 8, 'Ann']]",
        "[['Ann', 3, 'Eve'], ['Ben', 4, 'Eve']], [['Cid', 3, 'Ann'], ['Dan', 4, 'Ben']]"}) {
    show(std::string(R"html(<title>-</title><button onclick="draw(1)">Further</button><table id=list></table><script>
      const rows = [)html") +
         rows + R"html(], draw = at => { list.innerHTML = rows[at].map(row => `<tr>${row.map(each =>
        `<td onclick="document.title += '${row[0]}'">${each}</td>`).join('')}</tr>`).join('') }
      draw(0)</script>)html");
    const std::string first = std::string(rows).substr(3, std::string(rows).find('\'', 3) - 3);
    const std::string name = all(first).front();
    press(name);
    EXPECT_EQ(title(), "-" + first);
    click("Further");
    EXPECT_THROW(press(name), TargetError) << first;
    EXPECT_EQ(title(), "-" + first);
  }
}

TEST_F(PageReaderTest, TakesNoNodeThatSaysSomethingElseNow) {
  show(
      R"html(<title>-</title><button id=go onclick="document.title += this.textContent; this.textContent = 'Order'">Next</button>
    <a href="#in" onclick="this.textContent = 'Inbox 2 unread'; document.title += '!'">Inbox 3 unread</a>
    <label id=name>Card number</label><input aria-labelledby=name id=field>
    <button onclick="document.getElementById('name').textContent = 'Comment'">Other</button>)html");
  const std::string next = find("Next"), inbox = find("Inbox"), field = all("Card number").back();
  press(next);
  EXPECT_THROW(press(next), TargetError) << "it orders now";
  for (int i = 0; i < 2; i++) press(inbox);
  EXPECT_EQ(title(), "-Next!!");
  click("Other");
  EXPECT_THROW(browser->setValue(field, "4111", {}), TargetError);
}

TEST_F(PageReaderTest, TakesTheSameOfSeveralThatSayTheSame) {
  show(R"html(<title>-</title><div id=box></div><script>const draw = () => { box.innerHTML =
    [1, 2].map(i => `<button onclick="document.title = ${i}">Next</button>`).join('') }; draw(); setInterval(draw, 200)</script>)html");
  const std::vector<std::string> next = all("Next");
  press(next[1]);
  EXPECT_EQ(title(), "2");
}

/// Another site's page begins anew with the numbers of its nodes.
TEST_F(PageReaderTest, AnIdIsOfNoUseOnAnotherSite) {
  const std::string form =
      "<title>-</title><input aria-label=Name oninput=\"document.title = this.value\"><input type=file "
      "aria-label=File>";
  serve("/form", form);
  show(form);
  const std::string name = find("Name"), file = find("File");
  const PlimCore::Action fill{PlimCore::Action::SetValue{name, ""}};
  EXPECT_EQ(browser->place(fill, "m1")->text(), server.address());
  browser->open(other("/form"), "m1");
  EXPECT_EQ(browser->place(fill, "m1"), std::nullopt);
  EXPECT_THROW(browser->setValue(name, "Ann", {}), TargetError);
  EXPECT_THROW(browser->attach({"/etc/hostname"}, file, {}), TargetError);
  EXPECT_EQ(title(), "-");
  browser->open(server.address() + "/form", "m1");
  browser->setValue(name, "Ann", {});
  EXPECT_EQ(title(), "Ann") << "a page that loads itself again is the same";
}

TEST_F(PageReaderTest, PutsNothingIntoAnotherSiteThanItsCardNamed) {
  const std::string form = "<title>-</title><input autofocus aria-label=Name oninput=\"document.title = this.value\">";
  serve("/form", form);
  show(form);
  const auto meant = browser->place({PlimCore::Action::Type{""}}, "m1");
  ASSERT_TRUE(meant);
  browser->open(other("/form"), "m1");
  click("Name");
  const auto bound = PlimCore::HiddenInput::current.with({meant});
  EXPECT_THROW(browser->type("s3cret", "m1"), PlimCore::BrowserRefused);
  EXPECT_THROW(browser->setValue(find("Name"), "s3cret", {}), PlimCore::BrowserRefused);
  EXPECT_EQ(title(), "-");
}

}  // namespace
