#include "Base/Text/Text.h"
#include "Fakes/BrowserBench.h"
#include "Fakes/Eventually.h"
#include "PlimCore/Outline/AXOutline.h"

using namespace PlimBrowserEngine;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

class PageReadingTest : public BrowserBench::PrivateBrowserTest {
 protected:
  std::string words() {
    const PlimCore::AXSnapshot page = browser->read("m1");
    const auto view = PlimCore::OutlineView::text;
    return PlimCore::AXOutline::text(
        PlimCore::AXOutline::rows(page.root,
                                  {.policy = policy, .filter = filter, .at = page.place(), .view = view, .fold = true}),
        view);
  }
};

TEST_F(PageReadingTest, JoinsTheWordsOfALineAsTheyStand) {
  show(R"html(<p>Only <b>$</b><span>12</span><sup>.99</sup> a month</p><p>오늘 <mark>밤</mark>에는 비</p>
    <p>I agree to the <a href="/t">Terms </a>and <a href="/p">Privacy</a>.</p>
    <button><b>Pay</b> <i>now</i></button><button style="display:flex"><span>Add</span><span>item</span></button>
    <p><span style="display:inline-block;margin-right:8px">New</span><span style="display:inline-block">Sale</span></p>
    <p><a href="/a">Home</a> | <a href="/b">Cart</a></p><p>Main St 1<br>Berlin</p><p>call&nbsp;<b>030</b></p><a href="/x"></a>
    <button>Inbox<span style="display:inline-block;margin-left:6px">3</span></button>
    <label><input type=radio style="position:absolute;width:1px;height:1px;overflow:hidden">Slow</label>
    <div><label><input type=checkbox>Send me <a href="/n">news</a></label></div>)html");
  const std::string page = outline();
  for (const char* line :
       {"\"Only $12.99 a month\"", "\"오늘 밤에는 비\"", "I agree to the e6 \"Terms\" and e7 \"Privacy\".",
        "AXButton \"Pay now\"", "AXButton \"Add item\"", "\"New Sale\"", "AXLink \"Home\"", "\"Main St 1 Berlin\"",
        "\"call 030\"", "AXButton \"Inbox 3\"", "AXRadioButton \"Slow\" off", "AXCheckBox \"Send me news\" off",
        "AXLink \"news\""}) {
    EXPECT_THAT(page, HasSubstr(line));
  }
  EXPECT_THAT(page,
              AllOf(Not(HasSubstr("Home |")), Not(HasSubstr("AXLink\n")), Not(HasSubstr("AXStaticText \"Send me"))));
  find("to the Terms and");
  find("Main St 1 Berlin");
  EXPECT_THAT(words(), HasSubstr("I agree to the Terms and Privacy.\nPay now\nAdd item"));
}

TEST_F(PageReadingTest, LeavesOutWhatNothingScrollsIntoSight) {
  show(R"html(<style>html { overflow: auto }</style><p>Seen</p><p style="position:absolute;top:4000px">Below</p>
    <div style="position:absolute;left:-9999px"><button>Smile</button></div>)html");
  EXPECT_THAT(outline(), AllOf(HasSubstr("Seen"), HasSubstr("Below"), Not(HasSubstr("Smile"))));
}

TEST_F(PageReadingTest, TellsNoStateThatAPageDoesNotTell) {
  show(R"html(<div role=checkbox aria-pressed=true>Mine</div><div role=checkbox aria-checked=false>Late</div>
    <div role=checkbox>Any</div>)html");
  const std::string page = outline() + "\n";
  for (const char* each : {"\"Mine\" on\n", "\"Late\" off\n", "\"Any\"\n"}) EXPECT_THAT(page, HasSubstr(each));
}

/// What frameworks draw in place of the browser's own controls.
TEST_F(PageReadingTest, ReadsControlsThatAPageDrawsItself) {
  const std::string small =
      "<span style='position:absolute;width:1px;height:1px;overflow:hidden;clip-path:inset(50%)'>";
  show("<label>" + small + "<input type=checkbox checked></span>Terms</label><label>" + small +
       "<input type=checkbox></span>Wifi</label><label>Express<input type=checkbox role=switch aria-checked=true "
       "style='width:0;height:0;margin:0;position:absolute;opacity:0'></label><div>" +
       small +
       "<input type=range aria-label=Least value=20></span></div><input role=combobox autocomplete=new-password "
       "aria-label=Guest value=Ann><table><tr><td><svg role=img width=9 height=9><title>yes</title></svg><td id=cross "
       "onclick='remove()'><svg "
       "width=9 height=9><path d='M0 0L9 9'/></svg></table><body "
       "style='margin:0'><label style='position:absolute;left:0'>"
       "<input type=checkbox role=switch "
       "style='position:absolute;width:1px;height:1px;margin:-1px;clip:rect(0,0,0,0)'>Public</label>");
  const std::string page = outline();
  for (const char* line :
       {"AXCheckBox \"Terms\" on", "AXCheckBox \"Wifi\" off", "AXCheckBox \"Express\" on", "AXButton #cross",
        "AXCheckBox \"Public\" off", "AXSlider \"Least\" = \"20\"", "AXComboBox \"Guest\" = \"Ann\"", "\"yes\""}) {
    EXPECT_THAT(page, HasSubstr(line));
  }
}

TEST_F(PageReadingTest, ReadsTheWordsOfDrawingsAndOfPagesThatAViewerPaints) {
  show(R"html(<svg width=300 height=60><g><rect width=90 height=20 /><text y=15>Dig the <tspan>ground</tspan></text></g>
      <g opacity=0><text y=40>unseen</text></g><path d='M0 0L9 9'/></svg>
    <div style="position:relative"><canvas width=300 height=60></canvas><div style="position:absolute;inset:0">
      <span style="position:absolute;color:transparent">Travel claim</span></div></div>
    <p style="color:transparent">beside</p>
    <button id=gear><svg><style>path { fill: none }</style><path d='M0 0L9 9'/></svg></button>
    <div id=chart tabindex=0><svg width=300 height=300><text y=20>Step</text></svg></div>)html");
  EXPECT_THAT(outline(), AllOf(HasSubstr("AXStaticText \"Dig the ground\""), HasSubstr("AXStaticText \"Travel claim\""),
                               HasSubstr("AXGroup #chart"), HasSubstr("AXButton #gear"), Not(HasSubstr("unseen")),
                               Not(HasSubstr("beside"))));
}

TEST_F(PageReadingTest, TellsWordsApartThatArePressedOneByOne) {
  show(
      R"html(<title>-</title><p><span>Edit</span> <span>Remove</span></p><p><a>Open</a> <a>Close</a></p><div>See <a>More</a></div>
    <div role=textbox aria-label=Note contenteditable>So <span>it</span> <a>is</a></div>
    <script>for (const each of document.querySelectorAll('p > *')) each.onclick = () => { document.title = each.innerText }</script>)html");
  EXPECT_THAT(outline(), AllOf(HasSubstr("\"Note\" = \"So it is\""), HasSubstr("See e10 \"More\"")));
  for (const char* word : {"Remove", "Edit", "Close", "Open"}) {
    click(word);
    EXPECT_EQ(browser->focus("m1")->window, word);
  }
}

/// An answer of limited length would end before the dialog, which pages keep at their end.
TEST_F(PageReadingTest, KeepsApartWhatLiesBehindAnOpenDialog) {
  for (const char* opens : {"ask.showModal()", "ask.show(); page.inert = true"}) {
    show(R"html(<div><div id=page><h1>Orders</h1><p>One <button>Remove</button></div><p inert>Two</div>
      <dialog id=ask aria-label="Remove it?"><button>Yes</button></dialog></div><script>)html" +
         std::string(opens) + "</script>");
    const std::vector<PlimCore::AXNode> parts = browser->read("m1").root.children.front().children;
    ASSERT_EQ(parts.size(), 2U) << outline();
    EXPECT_EQ(parts[0].role, "AXBackground");
    EXPECT_EQ(parts[1].label, "Remove it?");
    click("Yes");
  }
}

/// Or its menu would be left out of what is shown after a press in it.
TEST_F(PageReadingTest, TellsOfAWordThatHasTheKeyboard) {
  show("<nav><table><tr><td><div tabindex=-1>Products</div></td><td>Sales</td></tr></table></nav>");
  click("Products");
  EXPECT_THAT(outline(), HasSubstr("\"Products\" focused"));
}

TEST_F(PageReadingTest, WaitsForWhatAPageDrawsByItself) {
  for (const std::string draw :
       {"app.textContent = 'Orders'", "app.attachShadow({mode: 'closed'}).innerHTML = '<p>Orders</p>'"}) {
    show("<div id=app></div><script>setTimeout(() => { " + draw + " }, 700)</script>");
    EXPECT_THAT(outline(), HasSubstr("Orders")) << draw;
  }
}

TEST_F(PageReadingTest, KeepsTheLinesOfPlainText) {
  std::string log;
  for (int i = 1; i <= 1000; i++) log += "line " + std::to_string(i) + (i == 700 ? " ERROR" : "") + "\n";
  show("<pre>" + log + "</pre>");
  const PlimCore::AXSnapshot page = browser->read("m1");
  const auto found = PlimCore::AXOutline::find(page.root, {.text = "ERROR"}, 9, page.place(), filter);
  ASSERT_EQ(found.size(), 1U);
  EXPECT_EQ(found[0]->label, "line 700 ERROR");
  EXPECT_THAT(words(), AllOf(HasSubstr("line 3\nline 4\n"), HasSubstr("line 350")));
  EXPECT_THAT(outline(), HasSubstr("AXGroup \"lines 601 to 900\""));
  show("<pre>  <b>if</b> x:\n    return\n</pre>");
  EXPECT_EQ(words(), "  if x:\n    return");
}

/// Else one page keeps the machine busy for minutes.
TEST_F(PageReadingTest, TakesNoMoreWordsThanAnybodyReads) {
  show("<p id=end></p><script>document.title = 'word '.repeat(2e3); end.textContent = 'word '.repeat(7e5)</script>");
  const PlimCore::AXSnapshot page = browser->read("m1");
  EXPECT_TRUE(page.truncated);
  EXPECT_THAT(page.title.value_or(""), AllOf(testing::StartsWith("word word"), testing::SizeIs(testing::Lt(5'000U))));
  EXPECT_THAT(page.root.children.at(0).label, testing::SizeIs(testing::Lt(3'000'001U)));
}

TEST_F(PageReadingTest, ShowsPagesInObjects) {
  serve("/inner", "<button onclick=\"parent.document.title = 'pressed'\">Inside</button>");
  show("<object data=/inner width=300 height=100></object>");
  ASSERT_TRUE(eventually([&] { return outline().find("AXButton \"Inside\"") != std::string::npos; }));
  click("Inside");
  EXPECT_EQ(browser->focus("m1")->window, "pressed");
}

TEST_F(PageReadingTest, ShowsWhatAnEditorHolds) {
  show(R"html(<div contenteditable aria-label=To><span>Ann <button aria-label="Remove Ann">x</button></span></div>
    <div contenteditable aria-label=Body><p>One</p><p>Two</p></div>)html");
  EXPECT_THAT(outline(), AllOf(HasSubstr("AXButton \"Remove Ann\""), HasSubstr("AXTextArea \"Body\" = \"One Two\"")));
}

TEST_F(PageReadingTest, TellsGroupsMapsAndStates) {
  show(R"html(<fieldset><legend>Shipping address</legend><input aria-label=City required></fieldset>
    <fieldset><legend>Billing address</legend><input aria-label=City readonly></fieldset>
    <div role=application aria-label="Town map" tabindex=0 style="height:300px"></div><div id=board tabindex=0
      style="height:300px"></div><button aria-expanded=false>Menu</button><details open><summary>More</summary>x</details>
    <table><tr><th aria-sort=descending>Price</th><th aria-sort=ascending><button>Day</button></th><th>Name</th></tr></table><audio controls></audio>
    <span role=alert>Too short</span><label>PIN<input aria-invalid=true></label>
    <iframe src="http://127.0.0.1:1/"></iframe>)html");
  const std::string page = outline();
  for (const char* line :
       {"AXGroup \"Shipping address\"", "AXTextField \"City\" required", "AXGroup \"Billing address\"",
        "AXTextField \"City\" read-only", "AXGroup \"Town map\"", "AXGroup #board", "AXButton \"Menu\" collapsed",
        "AXButton \"More\" expanded", "\"Price\" sorted descending", "AXCell sorted ascending",
        "AXStaticText \"Too short\"", "AXTextField \"PIN\" invalid", "\"audio\"", "did not load"}) {
    EXPECT_THAT(page, HasSubstr(line));
  }
}

TEST_F(PageReadingTest, AsksTheBrowserWhatPagesTellItAlone) {
  show(R"html(<my-tick>Weekly</my-tick><script>customElements.define('my-tick', class extends HTMLElement {
    constructor() {
      super();
      const its = this.attachInternals();
      its.role = 'checkbox'; its.ariaLabel = 'Weekly mail'; its.ariaChecked = 'false';
      this.addEventListener('click', () => its.ariaChecked = 'true');
    }})</script>)html");
  EXPECT_THAT(outline(), HasSubstr("AXCheckBox \"Weekly mail\" off"));
  click("Weekly mail");
  EXPECT_THAT(outline(), HasSubstr("AXCheckBox \"Weekly mail\" on"));
}

TEST_F(PageReadingTest, NamesFieldsOfComponentsByTheirOwnLabels) {
  show(
      R"html(<label for=input>Outside</label><input id=input><my-field name="First name"></my-field><my-field name="Last name"></my-field>
    <my-box><my-field name=City></my-field><label for=z>Zip</label><input id=z></my-box><script>
    customElements.define('my-field', class extends HTMLElement { constructor() { super();
      this.attachShadow({mode: 'open'}).innerHTML = `<label for=input>${this.getAttribute('name')}</label><input id=input>` }})
    customElements.define('my-box', class extends HTMLElement { constructor() { super();
      this.attachShadow({mode: 'open'}).innerHTML = `<input id=z aria-labelledby=q><b id=q>Inside</b><slot></slot>` }})</script>)html");
  const std::string page = outline();
  for (const char* name : {"Outside", "First name", "Last name", "City", "Zip", "Inside"}) {
    EXPECT_THAT(page, HasSubstr("AXTextField \"" + std::string(name) + "\"")) << page;
  }
}

TEST_F(PageReadingTest, ShowsAFieldWhoseBoxIsClearUntilItIsFilled) {
  show(R"html(<div style="opacity:0"><input aria-label=City> km</div>
    <div style="opacity:0;pointer-events:none"><input aria-label=Later></div>)html");
  EXPECT_THAT(outline(), AllOf(HasSubstr("AXTextField \"City\""), Not(HasSubstr("km")), Not(HasSubstr("Later"))));
}

TEST_F(PageReadingTest, ReadsAllBlanksAndTheWordsBehindSigns) {
  const std::string unseen = "<i style='position:absolute;width:1px;height:1px;overflow:hidden'>";
  show("<label for=n>Full name&thinsp;*</label><input id=n><label for=s>\u2605" + unseen +
       "4 stars</i></label><input type=radio id=s><label for=w><svg width=9 height=9></svg>" + unseen +
       "Dark mode</i></label><input type=checkbox role=switch id=w>");
  EXPECT_THAT(outline(),
              AllOf(HasSubstr("AXTextField \"Full name *\""), HasSubstr("4 stars\" off"), HasSubstr("\"Dark mode\"")));
  find("full name *");
  find("Full name\u2009*");
}

TEST_F(PageReadingTest, PlacesWhatLiesInAScaledFrame) {
  show(
      R"html(<body style="margin:0"><iframe style="border:0;transform:scale(.5);transform-origin:0 0" width=400 height=400
    srcdoc="<body style='margin:0'><input type=password value=hunter2 style='position:absolute;left:200px;top:100px'>">)html");
  const PlimCore::AXSnapshot page = browser->read("m1");
  const auto found = PlimCore::AXOutline::find(page.root, {.role = "AXSecureTextField"}, 1, page.place(), filter);
  ASSERT_EQ(found.size(), 1U);
  EXPECT_NEAR(found[0]->frame->x, 100, 2);
  EXPECT_NEAR(found[0]->frame->y, 50, 2);
}

}  // namespace
