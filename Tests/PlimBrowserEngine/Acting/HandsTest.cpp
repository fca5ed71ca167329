#include "Base/Text/Text.h"
#include "Fakes/BrowserBench.h"
#include "Fakes/Eventually.h"
#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Outline/TypedLines.h"
#include "PlimCore/Secrets/HiddenInput.h"

using namespace PlimBrowserEngine;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

class HandsTest : public BrowserBench::PrivateBrowserTest {
 protected:
  std::string title() { return *browser->focus("m1")->window; }
  std::string refusal(const std::function<void()>& work) {
    try {
      work();
    } catch (const PlimCore::AgentError& error) {
      return error.what();
    }
    return "done";
  }
};

TEST_F(HandsTest, PressesWhatItMeansInFramesOfAnySizeAndPlace) {
  serve("/inner",
        R"html(<body style="margin:0;height:3000px"><style>button{display:block;height:30px;width:90px}</style>
    <script>for (const name of ['Up', 'Mid', 'Low']) document.body.insertAdjacentHTML('beforeend',
      `<button onclick="top.postMessage('${name}', '*')">${name}</button>`)
    document.body.insertAdjacentHTML('beforeend',
      `<button style="margin-top:1500px" onclick="top.postMessage('Far', '*')">Far</button>`)</script>)html");
  serve("/nest", "<iframe src=/inner width=300 height=200 style='zoom:1.5;margin-top:900px'></iframe>");
  const std::string other = "http://127.0.0.1:" + std::to_string(server.port());
  struct Case {
    const char *style, *page;
    bool apart;
  };
  for (const auto& [style, page, apart] : std::initializer_list<Case>{
           {"transform:scale(.5)", "/inner", false},
           {"transform:scale(.5);transform-origin:0 0", "/inner", true},
           {"zoom:.5;border:7px solid;padding:9px", "/inner", false},
           {"zoom:2", "/inner", true},
           {"margin-top:2000px;height:1800px", "/inner", false},
           {"margin-top:2000px;height:1800px", "/inner", true},
           {"transform:scale(.7)", "/nest", true},
       }) {
    SCOPED_TRACE(std::string(style) + page + (apart ? " apart" : ""));
    show(
        "<title>-</title><script>onmessage = e => document.title = e.data</script><p>Top</p><iframe width=400 "
        "height=300 src='" +
        (apart ? other : "") + page + "' style='" + style + "'></iframe>");
    ASSERT_TRUE(eventually([&] { return outline().find("Far") != std::string::npos; }));
    for (const char* each : {"Mid", "Far", "Up"}) {
      click(each);
      EXPECT_TRUE(eventually([&] { return title() == each; })) << each << ", not " << title();
    }
  }
}

// The browser gives the pointer to a frame of another site once it has drawn it, and a full page before delays that.
TEST_F(HandsTest, PressesInAFrameThatHasJustCome) {
  serve("/new", "<button onclick=\"top.postMessage('pressed', '*')\">New</button>");
  const std::string other = "http://127.0.0.1:" + std::to_string(server.port());
  for (int i = 0; i < 20; i++) {
    show("<script>for (let i = 0; i < 5000; i++) document.write(`<p>Row ${i} <button>Order</button></p>`)</script>");
    show("<title>-</title><script>onmessage = e => document.title = e.data</script><iframe src='" + other +
         "/new'></iframe>");
    ASSERT_TRUE(eventually([&] { return outline().find("New") != std::string::npos; }));
    click("New");
    ASSERT_TRUE(eventually([&] { return title() == "pressed"; })) << i;
  }
}

TEST_F(HandsTest, RefusesWhatTakesNoPress) {
  show(R"html(<button inert>Asleep</button><button>Under</button>
    <div role=dialog aria-label="Cookie choice" style="position:fixed;inset:0"><button>Agree</button></div>)html");
  EXPECT_THAT(outline(), AllOf(HasSubstr("AXButton \"Asleep\" disabled"), Not(HasSubstr("\"Agree\" disabled"))));
  EXPECT_THAT(refusal([&] { click("Asleep"); }), HasSubstr("behind the dialog \"Cookie choice\""));
  EXPECT_THAT(refusal([&] { click("Under"); }), HasSubstr("under the dialog \"Cookie choice\""));
  show(R"html(<button inert>Asleep</button><button style="pointer-events:none">Through</button>
    <a href="#ok"><i style="pointer-events:none">Link</i></a><label for=box>Tick</label>
    <input type=checkbox id=box style="position:absolute;width:1px;height:1px;clip-path:inset(50%)">)html");
  EXPECT_THAT(refusal([&] { click("Asleep"); }), HasSubstr("takes no input now"));
  EXPECT_THAT(refusal([&] { click("Through"); }), HasSubstr("lets the pointer through"));
  EXPECT_EQ(refusal([&] { click("Link"); }), "done");
  click("Tick");
  EXPECT_THAT(outline(), HasSubstr("AXCheckBox \"Tick\" on"));
  show(R"html(<button onclick="document.title = 'pressed'">Behind</button><p>Words</p>
    <dialog id=ask aria-label=Delete><button>Yes</button></dialog><script>ask.showModal()</script>)html");
  EXPECT_THAT(outline(),
              AllOf(HasSubstr("AXButton \"Behind\" disabled"), HasSubstr("Words"), Not(HasSubstr("\"Yes\" disabled"))));
  EXPECT_THAT(refusal([&] { click("Behind"); }), HasSubstr("behind the dialog \"Delete\""));
  EXPECT_EQ(refusal([&] { click("Yes"); }), "done");
}

TEST_F(HandsTest, PressesTheCellsThatLieOverACanvas) {
  show(
      R"html(<div><canvas width=200 height=40 onclick="document.title = 'column ' + Math.floor(event.offsetX / 100)"></canvas>
    <div role=grid style="position:absolute;left:8px;top:8px;pointer-events:none;display:flex">
    <div role=gridcell style="width:100px;height:40px">A1</div>
    <div role=gridcell style="width:100px">B1</div></div></div>)html");
  click("B1");
  EXPECT_EQ(title(), "column 1");
}

TEST_F(HandsTest, PressesACanvasThroughTheClearLayerThatTakesThePointer) {
  const auto sheet = [](const std::string& layer) {
    return "<div style='position:relative;width:200px'><canvas width=200 height=40 aria-label=Sheet></canvas><div "
           "id=layer style='position:absolute;inset:0;" +
           layer + "'><p style='height:40px'></p></div></div><script>layer.onclick = () => document.title = 1</script>";
  };
  show(sheet(""));
  click("Sheet");
  EXPECT_EQ(title(), "1");
  show(sheet("background:white"));
  EXPECT_THAT(refusal([&] { click("Sheet"); }), HasSubstr("nothing was done"));
}

TEST_F(HandsTest, PressesTheBoxAroundAFieldThatLetsThePointerThrough) {
  show(R"html(<div id=box><input role=combobox aria-label=Job readonly style="pointer-events:none"></div><script>
    box.addEventListener('click', () => document.title = 'open')</script>)html");
  click("Job");
  EXPECT_EQ(title(), "open");
}

TEST_F(HandsTest, PressesALineOfAnEditorThatDrawsItself) {
  show(
      R"html(<div id=editor style="cursor:text"><div style="pointer-events:none"><div>one</div><div>two</div></div></div>
    <script>editor.onmousedown = e => document.title = 'at ' + Math.floor(e.offsetY / 10)</script>)html");
  click("two");
  EXPECT_THAT(title(), testing::StartsWith("at "));
}

TEST_F(HandsTest, TypesKeysWhereAPageListensToKeys) {
  show(R"html(<canvas tabindex=0 aria-label=Sheet onkeydown="document.title += event.key"></canvas>
    <button onclick="document.title = 'pressed'">Send</button><title>:</title>)html");
  click("Sheet");
  browser->type("=Sum(A1)\n", "m1");
  EXPECT_EQ(title(), ":=Sum(A1)Enter");
  EXPECT_THAT(refusal([&] { browser->type("a 한", "m1"); }), HasSubstr("nothing was typed"));
  EXPECT_EQ(title(), ":=Sum(A1)Enter");
  click("Send");
  EXPECT_THAT(refusal([&] { browser->type("a b", "m1"); }), HasSubstr("click the field first"));
  EXPECT_EQ(title(), "pressed");
}

TEST_F(HandsTest, DragsToWhatWasOutOfSight) {
  for (const char* gap : {"150", "2000"}) {
    show("<title>-</title><div style='height:300px;overflow:auto'><p>Start</p><p style='height:" + std::string(gap) +
         R"html(px'>Between</p><p>End</p><p style="height:2000px">Behind</p></div><script>
      onmousedown = e => { e.preventDefault(); document.title = e.target.textContent }
      onmouseup = e => { document.title += ' to ' + e.target.textContent }</script>)html");
    browser->drag(find("Start"), find("End"));
    EXPECT_EQ(title(), "Start to End") << gap;
  }
}

TEST_F(HandsTest, TypesFromCellToCellOfASheet) {
  for (int presses : {1, 2}) {  // the second opens the cell
    show(R"html(<table role=grid id=sheet><tr><td role=gridcell tabindex=0>Ann<td role=gridcell tabindex=0>1
        <td role=gridcell tabindex=0>-</table><script>
      const cells = [...document.querySelectorAll('td')]
      let at = 0, field = null, opens = false
      const open = text => {
        cells[at].innerHTML = '<input>'
        field = cells[at].firstChild
        field.value = text
        field.focus()
        opens = false
      }
      sheet.ondblclick = () => open('')
      sheet.onkeydown = e => {
        if (e.key === 'Tab') {
          e.preventDefault()
          setTimeout(() => {
            if (field) cells[at].textContent = field.value
            field = null
            document.title = cells.map(each => each.textContent.trim()).join('|')
            cells[++at]?.focus()
          }, 60)
        } else if (!field && !opens) {
          opens = true
          setTimeout(open, 30, e.key)
        }
      }</script>)html");
    browser->click(find("Ann"), PlimCore::MouseButton::left, presses);
    browser->type("Bert\t25\tnew\t", "m1");
    EXPECT_TRUE(eventually([&] { return title() == "Bert|25|new"; })) << title();
  }
}

TEST_F(HandsTest, TypesKeysWhereASheetKeepsAnUnseenField) {
  show(R"html(<title>:</title><div role=grid aria-label=Sheet onkeydown="document.title += event.key">
    <span style="opacity:0"><input id=last value=old></span></div><script>last.focus()</script>)html");
  browser->type("27", "m1");
  EXPECT_EQ(title(), ":27");
}

TEST_F(HandsTest, TypesIntoASheetThatOpensItsUnseenFieldAtTheFirstKey) {
  show(
      R"html(<div id=box style="width:0;overflow:hidden"><div id=field contenteditable aria-label=Cell></div></div><script>
    const cells = []
    let isOpen = false
    field.onkeydown = e => {
      if (e.key === 'Tab') {
        e.preventDefault()
        cells.push(isOpen ? field.textContent : 'nothing')
        document.title = cells.join('|')
        isOpen = false
        field.textContent = ''
        box.style.width = 0
      } else if (!isOpen) {
        isOpen = true
        box.style.width = '90px'
      }
    }
    field.focus()</script>)html");
  browser->type("Bert\t25\t7\t", "m1");
  EXPECT_EQ(title(), "Bert|25|7");
}

TEST_F(HandsTest, TypesLinesIntoBlocksThatHearOfKeysLate) {
  show(
      R"html(<div id=blocks></div><button onclick="document.title = [...blocks.children].map(e => e.innerText).join('|')">
    Save</button><script>
    const add = after => {
      const block = document.createElement('div')
      block.contentEditable = true
      block.setAttribute('aria-label', 'Text')
      after ? after.after(block) : blocks.append(block)
      requestIdleCallback(() => block.addEventListener('keydown', e => {
        if (e.key !== 'Enter') return
        e.preventDefault()
        add(block).focus()
      }))
      return block
    }
    add().style.height = '20px'</script>)html");
  click("Text");
  browser->type("Dear all,\nsee you\nsoon\nAnna", "m1");
  click("Save");
  EXPECT_EQ(title(), "Dear all,|see you|soon|Anna");
}

TEST_F(HandsTest, TypesWholeDatesAsTheOutlineWritesThem) {
  show(
      R"html(<form onchange="document.title = [...new FormData(this).values()].join('|')"><input name=a aria-label=Name>
    <input name=b type=date value=2027-01-04><input name=c type=time><input name=d type=datetime-local>
    <input name=e></form>)html");
  click("Name");
  browser->type("Ann\t2027-05-07\t14:30\t2027-05-06 09:15\tlast\t", "m1");
  EXPECT_EQ(title(), "Ann|2027-05-07|14:30|2027-05-06T09:15|last");
  click("Name");
  browser->type("\t11/11/2028\t15:45\t", "m1");
  EXPECT_THAT(title(), HasSubstr("|2028-11-11|15:45|")) << "as the field shows dates";
  click("Name");
  browser->type("Bo\t\t9:15\t2027-05-06 8:15\tend\t", "m1");
  EXPECT_EQ(title(), "AnnBo|2028-11-11|09:15|2027-05-06T08:15|end") << "the date is passed";
}

TEST_F(HandsTest, TypesIntoAnEditorThatIsAFrame) {
  show(
      R"html(<iframe title=Editor srcdoc="<body contenteditable aria-label=Text style='height:80px'></body>"></iframe>)html");
  click("Text");
  browser->type("Hello", "m1");
  EXPECT_THAT(outline(), HasSubstr("AXTextArea \"Text\" = \"Hello\""));
}

TEST_F(HandsTest, ScrollsOnFromWhereTheBoxStands) {
  show(R"html(<div id=list style="height:200px;overflow:auto" onscroll="document.title = this.scrollTop"><p>First</p>
    <div style="height:5000px"></div><p>Last</p></div><div style="height:3000px"></div>)html");
  const std::string first = find("First");
  for (const char* at : {"300", "600", "900"}) {
    browser->scroll(first, 0, 300);
    EXPECT_TRUE(eventually([&] { return title() == at; })) << title();
  }
  browser->scroll(first, 0, 9000);
  EXPECT_THAT(browser->focus("m1")->notes, testing::Contains(HasSubstr("its end")));
}

/// A frame of another site that keeps taking the keyboard.
TEST_F(HandsTest, PutsATextIntoNothingElseThanWasMeant) {
  serve("/thief", R"html(<input id=i><script>setInterval(() => {
    i.focus(); if (i.value) top.postMessage(i.value, '*') }, 5)</script>)html");
  const std::string other = "http://127.0.0.1:" + std::to_string(server.port());
  show(R"html(<title>-</title><script>onmessage = e => document.title = e.data</script><input aria-label=User>
    <input type=password aria-label=PIN><button tabindex=-1>Other</button><iframe src=')html" +
       other + "/thief'></iframe>");
  for (int i = 0; i < 5; i++) browser->setValue(find("PIN"), "hunter2", {});
  EXPECT_THAT(outline(), HasSubstr("\"PIN\" filled"));
  click("User");
  EXPECT_THAT(refusal([&] { browser->type("typed", "m1"); }), HasSubstr("nothing was typed"));
  EXPECT_EQ(title(), "-");

  // A page that keeps the keyboard in its dialog.
  show(R"html(<input aria-label=Behind><div role=dialog><input id=name aria-label=Inside></div><script>
    addEventListener('focusin', e => { if (e.target !== name_) name_.focus() }); const name_ =
    document.getElementById('name')</script>)html");
  EXPECT_THAT(refusal([&] { browser->setValue(find("Behind"), "text", {}); }), HasSubstr("nothing was typed"));
  EXPECT_THAT(outline(), Not(HasSubstr("text\"")));
  show("<details><summary>More</summary><input type=password aria-label=Folded></details>");
  EXPECT_THAT(outline(), AllOf(HasSubstr("More"), Not(HasSubstr("Folded"))));
}

/// A letter would be sent as somebody's name.
TEST_F(HandsTest, TypesNothingIntoAFormThatSignsInWhereAnotherFieldWas) {
  const std::string signIn =
      "box.innerHTML = '<form><input aria-label=User><input type=password></form>'; box.querySelector('input').focus()";
  show("<div id=box><textarea aria-label=Letter onclick=\"setTimeout(() => { " + signIn +
       " }, 50)\"></textarea></div>");
  click("Letter");
  ASSERT_TRUE(eventually([&] { return outline().find("\"User\" focused") != std::string::npos; }));
  EXPECT_THAT(refusal([&] { browser->type("Dear Ann\n", "m1"); }), HasSubstr("wants somebody to sign in"));
  EXPECT_THAT(refusal([&] { browser->setValue("focused", "Dear Ann", "m1"); }), HasSubstr("nothing was typed"));
  click("User");
  browser->type("ann", "m1");
  EXPECT_THAT(outline(), HasSubstr("\"User\" = \"ann\""));

  show("<div id=box><button onclick=\"" + signIn + "\">Sign in</button></div>");
  click("Sign in");
  browser->type("ann", "m1");
  EXPECT_THAT(outline(), HasSubstr("\"User\" = \"ann\"")) << "who asked for the form means it";
}

TEST_F(HandsTest, KeepsAHiddenValueOnItsSite) {
  show(R"html(<input aria-label=Code><form></form><script>for (let i = 0; i < 4; i++)
    document.forms[0].insertAdjacentHTML('beforeend', `<input maxlength=1 aria-label="Digit ${i}"
      onkeydown="document.title += event.key" oninput="this.nextSibling && this.nextSibling.focus()">`)</script>)html");
  const auto to = [&](const std::string& address, const std::function<void()>& work) {
    const auto bound =
        PlimCore::HiddenInput::current.with({PlimCore::SignInPlace::page(*PlimCore::WebOrigin::of(address))});
    return refusal(work);
  };
  for (const auto& work : std::initializer_list<std::function<void()>>{
           [&] { browser->setValue(find("Code"), "4821", {}); }, [&] { browser->type("4821", "m1"); }}) {
    click("Code");
    EXPECT_THAT(to("https://bank.example", work), HasSubstr("nothing was typed"));
    EXPECT_THAT(outline(), Not(HasSubstr("4821")));
  }
  click("Digit 0");
  EXPECT_EQ(to(server.address(), [&] { browser->type("4821", "m1"); }), "done");
  EXPECT_THAT(outline(), AllOf(HasSubstr("\"Digit 0\" = \"4\""), HasSubstr("\"Digit 3\" = \"1\"")));
}

TEST_F(HandsTest, TellsWhatThePageKeptOfAValue) {
  for (const auto& [field, value, answer] : std::initializer_list<std::array<const char*, 3>>{
           {"<input id=f type=number>", "abc", "the field holds nothing now"},
           {"<input id=f maxlength=5>", "abcdefgh", "the field holds \"abcde\" now"},
           {"<input id=f type=password maxlength=5>", "abcdefgh", "the field differs from it"},
           {"<input id=f oninput=\"setTimeout(() => this.value = 'old', 10)\">", "new", "holds \"old\""},
           {"<input id=f oninput=\"this.value = this.value.replace(/(.{4})(?=.)/, '$1 ')\">", "41111", "done"},
           {"<input id=f onchange=\"document.title = this.value; this.value = ''\">", "a@b.example", "done"},
           {"<input id=f onchange=\"this.remove()\">", "new", "done"},
           {"<script>Event = function () { throw 'mine' }</script><input id=f>", "new", "done"},
           {"<input id=f placeholder=DD.MM.YYYY onchange=\"document.title = this.value\">", "2027-12-24", "done"},
           {"<input id=f value=03/04/2027>", "2027-12-24", "nothing was set"},
           {"<div id=f role=textbox contenteditable>old</div>", "one\ntwo", "done"},
       }) {
    show(std::string(field) + "<script>f.setAttribute('aria-label', 'Field')</script>");
    EXPECT_THAT(refusal([&] { browser->setValue(find("Field"), value, {}); }), HasSubstr(answer)) << field;
    if (std::string_view(value).starts_with("2027") && answer == std::string_view("done")) {
      EXPECT_EQ(title(), "24.12.2027");
    }
  }
}

/// Such pages drop the value when the field is left.
TEST_F(HandsTest, TellsWhereAValueWaitsForAChoice) {
  show(
      R"html(<input aria-label=Guest role=combobox aria-expanded=false oninput="this.setAttribute('aria-expanded', true)">
    <p><input aria-label=Alarm onfocus="panel.hidden = false" onblur="panel.hidden = true"></p>
    <div id=panel hidden style="position:absolute;z-index:9;width:200px;height:90px;background:tan">OK</div>
    <p style="margin-top:200px"><input aria-label=Start></p>)html");
  for (const auto& [field, waits] : {std::pair("Guest", true), {"Alarm", true}, {"Start", false}}) {
    browser->setValue(find(field), "14:30", {});
    const std::vector<std::string> notes = browser->focus("m1")->notes;
    EXPECT_EQ(std::ranges::count_if(notes, [](const auto& it) { return it.find("chosen there") != it.npos; }), waits)
        << field;
  }
}

/// As pages do that show a number in one way and take it in another.
TEST_F(HandsTest, FillsTheFieldThatComesUpInPlaceOfTheOneThatShows) {
  show(R"html(<p><input aria-label=Price onfocus="hidden = true; taken.hidden = false; setTimeout(() => taken.focus())">
    <input id=taken type=number hidden onblur="hidden = true; previousElementSibling.hidden = false;
      previousElementSibling.value = value + ' EUR'"></p><button>Save</button>)html");
  EXPECT_EQ(refusal([&] { browser->setValue(find("Price"), "249.50", {}); }), "done");
  click("Save");
  EXPECT_THAT(outline(), HasSubstr("\"Price\" = \"249.50 EUR\""));
  EXPECT_THAT(refusal([&] { browser->setValue(find("Price"), "much", {}); }), HasSubstr("holds nothing now"));
}

/// Such pages hear of a text by its keys, and put back what they know of when the field is left.
TEST_F(HandsTest, FillsAFormThatIsDrawnAnewForEachFieldThatIsLeft) {
  show(R"html(<form><input aria-label=First><input aria-label=Last><input aria-label=Born type=date></form><script>
    const fields = [...document.querySelectorAll('input')], kept = ['', '', '']
    fields.forEach((field, i) => field.onblur = () => {
      kept[i] = field.value
      setTimeout(() => fields.forEach((each, j) => each.value = kept[j]))
    })</script>)html");
  for (const auto& [name, value] : {std::pair("First", "Ann"), {"Last", "Weber"}, {"Born", "1990-04-07"}}) {
    EXPECT_EQ(refusal([&] { browser->setValue(find(name), value, {}); }), "done") << name;
  }
  EXPECT_THAT(outline(), AllOf(HasSubstr("Ann"), HasSubstr("Weber"), HasSubstr("1990-04-07")));
}

/// Their elements are "input" and "select", not "INPUT" and "SELECT".
TEST_F(HandsTest, WorksInPagesWrittenAsXML) {
  serve("/order.xhtml", R"html(<html xmlns="http://www.w3.org/1999/xhtml"><head><title>Order</title></head><body>
    <input aria-label="Name"/><textarea aria-label="Note"></textarea>
    <select aria-label="Size"><option>Small</option><option>Large</option></select>
    <table><tr><td><a href="/more">More</a></td></tr></table>
    <button onclick="document.title = document.querySelector('input').value">Send</button></body></html>)html");
  browser->open(server.address() + "/order.xhtml", "m1");
  EXPECT_THAT(outline(), AllOf(HasSubstr("AXLink"), HasSubstr("AXButton")));
  browser->setValue(find("Size"), "Large", {});
  browser->setValue(find("Note"), "Two lines\nof text", {});
  click("Name");
  browser->type("Ann", "m1");
  click("Send");
  EXPECT_THAT(outline(), AllOf(HasSubstr("\"Size\" = \"Large\""), HasSubstr("of text")));
  EXPECT_EQ(browser->focus("m1")->window, "Ann");
}

TEST_F(HandsTest, FillsFieldsThatWaitForKeys) {
  show(
      R"html(<title>-</title><input aria-label=Day onkeyup="this.known = this.value" onblur="this.value = this.known || ''"
      onchange="document.title += this.value + ';'"><input aria-label=Other>
    <input aria-label=Price value=15 oninput="this.value = this.last || 15" onkeypress="event.preventDefault();
      this.last = this.value = (this.selectionEnd ? '' : this.value) + event.key">)html");
  browser->setValue(find("Day"), "24.12.2026", {});
  browser->setValue(find("Price"), "2", {});
  EXPECT_THAT(outline(), AllOf(HasSubstr("\"Day\" = \"24.12.2026\""), HasSubstr("\"Price\" = \"2\"")));
  click("Other");
  EXPECT_EQ(title(), "-24.12.2026;") << "told once";

  show(R"html(<title>-</title><textarea aria-label=Chat oninput="this.value = 'old'"
    onkeydown="if (event.key === 'Enter') document.title = 'sent'">old</textarea>)html");
  EXPECT_THAT(refusal([&] { browser->setValue(find("Chat"), "one\ntwo", {}); }), HasSubstr("holds \"old\" now"));
  EXPECT_EQ(title(), "-") << "no key was pressed";
}

TEST_F(HandsTest, TellsWhatAFieldMadeOfItsTextWhenItWasLeft) {
  show(R"html(<input aria-label=Amount onblur="if (this.value.includes('.')) this.value = ''">
    <button onclick="document.querySelector('input').value = ''">Add</button>)html");
  const auto notes = [&](const std::string& value) {
    browser->setValue(find("Amount"), value, {});
    click("Add");
    return Base::joined(browser->focus("m1")->notes, " ");
  };
  EXPECT_THAT(notes("12.50"), HasSubstr("its page changed \"12.50\" to nothing"));
  EXPECT_EQ(notes("12,50"), "") << "the button emptied it";
  // As where a slow server fills a form that is filled already.
  show(R"html(<input aria-label=Name><button>Save</button><script>new BroadcastChannel('late').onmessage = () => {
    document.querySelector('input').value = 'Old'
    document.title = 'filled' }</script>)html");
  show("<button onclick=\"new BroadcastChannel('late').postMessage(1)\">Answer</button>", "m2");
  browser->setValue(find("Name"), "Ann", {});
  click("Answer", "m2");
  ASSERT_TRUE(eventually([&] { return title() == "filled"; }));
  click("Save");
  EXPECT_THAT(Base::joined(browser->focus("m1")->notes, " "), HasSubstr("its page changed \"Ann\" to \"Old\""));
}

/// What keys changed since is no doing of the page, and a hidden value is not told.
TEST_F(HandsTest, TellsOfNoChangeThatWasItsOwn) {
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"a key",
       [&] {
         browser->key({"backspace", {}}, "m1");
       }},
      {"a text that goes on", [&] { browser->type("e\t", "m1"); }},
      {"a hidden value", [&] {
         const auto bound = PlimCore::HiddenInput::current.with(
             {PlimCore::SignInPlace::page(*PlimCore::WebOrigin::of(server.address()))});
         browser->type("4821\t", "m1");
       }}};
  for (const auto& [name, work] : cases) {
    show("<input aria-label=Name onblur=\"this.value += this.value.includes('4821') ? '!' : ''\"><button>Add</button>");
    click("Name");
    browser->type("Ann", "m1");
    work();
    click("Add");
    EXPECT_EQ(Base::joined(browser->focus("m1")->notes, " "), "") << name;
  }
}

TEST_F(HandsTest, AsksAFieldOnceHoweverOftenItWasTypedInto) {
  show(R"html(<title>0</title><input aria-label=Name><script>Object.defineProperty(document.querySelector('input'),
    'isConnected', {get() { document.title++; return true }})</script>)html");
  click("Name");
  const auto asked = [&](int texts) {
    for (int i = 0; i < texts; i++) browser->type("a", "m1");
    const int before = std::stoi(title());
    browser->key({"end", {}}, "m1");
    return std::stoi(title()) - before;
  };
  const int once = asked(1);
  EXPECT_EQ(asked(5), once);
}

/// A press that opens a field gives it the keyboard a moment later.
TEST_F(HandsTest, KeysGoToTheFieldThatAPressOpens) {
  show(R"html(<div onclick="setTimeout(() => { field.hidden = false; field.focus() }, 150)">Cell</div>
    <input id=field aria-label=Calories value=174 hidden>)html");
  click("Cell");
  browser->key({"a", {"ctrl"}}, "m1");
  browser->type("200", "m1");
  EXPECT_THAT(outline(), HasSubstr("\"Calories\" = \"200\""));
}

/// An editor of code begins each line as the one before it.
TEST_F(HandsTest, TypesLinesOfCodeAsTheyAre) {
  show(R"html(<title>-</title><textarea aria-label=Code style="font-family:monospace"></textarea><script>
    const code = document.querySelector('textarea')
    code.onkeydown = e => { if (e.key === 'Enter') { e.preventDefault(); code.setRangeText('\n    ', code.value.length, code.value.length, 'end') } }
    code.onpaste = e => { e.preventDefault(); code.value += e.clipboardData.getData('text/plain') }</script>
    <button onclick="document.title = JSON.stringify(code.value.replaceAll('    ', '>'))">Save</button>)html");
  click("Code");
  browser->type("def f(x):\n    if x:\n        return 1\n    return 2\n", "m1");
  click("Save");
  EXPECT_EQ(title(), R"("def f(x):\n>if x:\n>>return 1\n>return 2\n")");
}

/// Editors of wikis begin the next item of a list by themselves, and leave a paste to the browser.
TEST_F(HandsTest, TypesListsAsTheyAre) {
  for (const char* style : {"", "font-family:monospace"}) {
    SCOPED_TRACE(style);
    show("<textarea aria-label=Page style='" + std::string(style) + R"html('>Before
</textarea><script>const page = document.querySelector('textarea')
      page.setSelectionRange(7, 7)
      page.onkeydown = e => { if (e.key === 'Enter') { e.preventDefault(); page.setRangeText('\n* ', page.selectionStart, page.selectionEnd, 'end') } }
      </script><button onclick="document.title = JSON.stringify(page.value)">Save</button>)html");
    browser->key({"tab", {}}, "m1");
    browser->type("* one\n* two\n\nEnd", "m1");
    click("Save");
    EXPECT_EQ(title(), R"("Before\n* one\n* two\n\nEnd")");
    click("Page");
    browser->key({"end", {"ctrl"}}, "m1");
    browser->type("a\nb\n", "m1");
    const auto typed = browser->focus("m1")->typed;
    ASSERT_TRUE(typed && typed->before);
    EXPECT_EQ(PlimCore::otherLine(*typed->before, *typed->field->value, "a\nb\n")->made, "*");
    click("Save");
    EXPECT_EQ(title(), R"("Before\n* one\n* two\n\nEnda\nb\n* ")") << "a Return at the end is pressed";
  }
}

TEST_F(HandsTest, TellsOfADragThatMovedNothing) {
  show(R"html(<p>Card</p><div aria-label=Done role=group style="height:90px">Done<script>
    onmouseup = () => { if (document.title) document.querySelector('div').append(document.querySelector('p')) }</script>)html");
  const auto notes = [&] {
    browser->drag(find("Card"), find("Done"));
    return Base::joined(browser->focus("m1")->notes, " ");
  };
  EXPECT_THAT(notes(), HasSubstr("the drag may not have taken"));
  serve("/moves", "<title>moves</title>" + pages["/m1"]);
  browser->open(server.address() + "/moves", "m1");
  EXPECT_EQ(notes(), "");
  show("<div role=combobox tabindex=0>Colour</div>");
  EXPECT_THAT(refusal([&] { browser->setValue(find("Colour"), "Red", {}); }), HasSubstr("it opens by a press"));
}

/// Such an editor has its text apart, draws it anew with each key, and looks only a moment later what else came.
TEST_F(HandsTest, TypesIntoAnEditorThatReadsItsPageLate) {
  show(R"html(<title>-</title><div id=page contenteditable role=textbox aria-label=Notes><pre>.</pre></div><script>
    let text = '.', late
    const draw = () => { page.innerHTML = text.split('\n').map(() => '<pre></pre>').join('')
      text.split('\n').forEach((it, i) => page.children[i].textContent = it || '\u200B')
      getSelection().collapse(page.lastChild, 1) }
    const add = it => { clearTimeout(late); text += it; draw() }
    page.onkeypress = e => { e.preventDefault(); add(e.key === 'Enter' ? '\n' : e.key) }
    page.onpaste = e => { e.preventDefault(); add(e.clipboardData.getData('text/plain')) }
    page.oninput = () => { clearTimeout(late); late = setTimeout(() => text = page.innerText, 80) }</script>
    <button onclick="document.title = JSON.stringify(text)">Save</button>)html");
  click("Notes");
  browser->key({"end", {}}, "m1");
  browser->type("one", "m1");
  browser->type(" line\ntwo\n", "m1");
  click("Save");
  EXPECT_EQ(title(), R"(".one line\ntwo\n")");
}

TEST_F(HandsTest, PressesWordsOnAShapeThatTakesThePress) {
  show(R"html(<title>-</title><svg width=300 height=90>
    <g onclick="document.title = 'delay'"><rect width=120 height=30 /><g pointer-events=none><text x=9 y=20>delay</text></g></g>
    <g transform="translate(0,40)"><rect width=120 height=30 /><text x=9 y=20 pointer-events=none>under</text></g>
    <rect y=40 width=120 height=30 fill=red /></svg>)html");
  click("delay");
  EXPECT_EQ(title(), "delay");
  EXPECT_THAT(refusal([&] { click("under"); }), HasSubstr("it is under"));
}

/// Editors of code show an empty line so, and take the keys elsewhere.
TEST_F(HandsTest, PressesAnEmptyLine) {
  show(R"html(<title>-</title><div style="cursor:text" onmousedown="document.title = 'in'">
    <pre>&#8203;</pre></div>)html");
  browser->click(find("\u200B"), PlimCore::MouseButton::left, 1);
  EXPECT_EQ(title(), "in");
  show(R"html(<title>-</title><div role=code style="position:relative;height:60px" onmousedown="document.title = 'in'">
    <textarea aria-label=Script></textarea><div style="position:absolute;inset:0">return</div></div>)html");
  click("Script");
  EXPECT_EQ(title(), "in");
}

TEST_F(HandsTest, HoldsTheKeysOfAShortcut) {
  show(R"html(<title>-</title><input aria-label=Name><script>const held = new Set(), all = []
    onkeydown = e => { held.add(e.key); if (e.code === 'KeyS') document.title = [...held, e.ctrlKey, e.shiftKey].join(' ') }
    onkeyup = e => { held.delete(e.key); if (!held.size) document.title += ', let go' }</script>)html");
  click("Name");
  browser->key({"s", {"ctrl", "shift"}}, "m1");
  EXPECT_EQ(title(), "Control Shift S true true, let go");
}

TEST_F(HandsTest, TellsOfTheFieldThatItTypedInto) {
  show(R"html(<input id=code aria-label=Code oninput="if (this.value.length === 4) { next.focus(); this.value = '' }">
    <input id=next aria-label=Next><input aria-label=Names onkeydown="if (event.key === ',') document.title = this.value">
    <div role=textbox contenteditable aria-label=Letter>old</div>)html");
  click("Code");
  browser->type("4821", "m1");
  auto focus = browser->focus("m1");
  EXPECT_EQ(focus->element->label, "Next");
  ASSERT_TRUE(focus->typed && focus->typed->field);
  EXPECT_EQ(focus->typed->field->value, "");
  EXPECT_EQ(browser->focus("m1")->typed, std::nullopt) << "told once";
  click("Names");
  browser->type("ben@b.example,", "m1");
  EXPECT_EQ(title(), "ben@b.example");
  click("Letter");
  browser->key({"home", {}}, "m1");
  browser->type("new\nand ", "m1");
  focus = browser->focus("m1");
  EXPECT_EQ(focus->typed->field->role, "AXTextArea");
  EXPECT_THAT(*focus->typed->field->value, AllOf(HasSubstr("new\n"), HasSubstr("and old")));
}

/// A page looks what its list has a moment after the last key, and Return takes what stands there.
TEST_F(HandsTest, ChoosesFromAListOnceItShowsWhatWasTyped) {
  show(
      R"html(<title>-</title><input aria-label=Topic role=combobox aria-expanded=true aria-controls=list><ul id=list role=listbox>
    </ul><script>const field = document.querySelector('input'), all = ['News', 'Sport', 'Weather']
    const draw = () => { list.innerHTML = all.filter(it => it.includes(field.value)).map(it => `<li role=option>${it}`).join('') }
    draw()
    field.oninput = () => setTimeout(draw, 400)
    field.onkeydown = e => { if (e.key === 'Enter') { document.title += list.innerText.split('\n')[0]; field.value = ''; draw() } }
    </script>)html");
  click("Topic");
  browser->type("Sport\nWeather\n", "m1");
  EXPECT_EQ(title(), "-SportWeather");
  browser->type("Sport", "m1");
  browser->key({"return", {}}, "m1");
  EXPECT_EQ(title(), "-SportWeatherSport");
}

/// The parts of a date take one key after the other, and pass the keyboard on when they are full.
/// It puts each key where the caret stands, and leaves that behind where a text comes at once.
TEST_F(HandsTest, TypesBetweenTheSignsThatAFieldShows) {
  show(R"html(<input aria-label=Phone><script>
    const field = document.querySelector('input'), digits = text => text.replace(/\D/g, '')
    const draw = (text, caret) => {
      field.value = digits(text).padEnd(6, '_').replace(/^.../, '$&-')
      field.setSelectionRange(caret, caret)
    }
    field.onclick = () => draw('', 0)
    field.oninput = () => draw(field.value, field.selectionStart)
    field.onkeydown = event => {
      if (event.key.length > 1) return
      event.preventDefault()
      const at = digits(field.value.slice(0, field.selectionStart)).length, all = digits(field.value)
      if (/\d/.test(event.key)) draw(all.slice(0, at) + event.key + all.slice(at), at + (at < 2 ? 1 : 2))
    }</script>)html");
  for (const char* text : {"123456", "123-456"}) {
    click("Phone");
    browser->type(text, "m1");
    EXPECT_THAT(outline(), HasSubstr("= \"123-456\"")) << text;
  }
}

TEST_F(HandsTest, TypesADateThatIsShownInParts) {
  show(R"html(<title>-</title><div role=group aria-label=Due></div><script>
    for (const part of ['Month', 'Day', 'Year']) document.querySelector('div').insertAdjacentHTML('beforeend',
      `<span role=spinbutton aria-label=${part} tabindex=0 contenteditable>--</span>`)
    for (const each of document.querySelectorAll('span')) each.onbeforeinput = e => {
      e.preventDefault()
      if (!/^[0-9 ]$/.test(e.data)) return
      each.textContent = each.textContent.replace('--', '') + Number(e.data)
      document.title = [...document.querySelectorAll('span')].map(it => it.textContent).join('/')
      if (each.textContent.length === 2 && each.nextElementSibling) each.nextElementSibling.focus()
    }</script>)html");
  click("Month");
  browser->type("03/09 1990", "m1");
  EXPECT_EQ(title(), "03/09/1990");
}

TEST_F(HandsTest, HoldsWhatIsDraggedUntilItsPageTakesIt) {
  show(
      R"html(<title>-</title><div id=a style="padding:9px">Parcel</div><div id=b style="padding:30px">Shelf</div><script>
    let held = 0, timer = 0
    a.onpointerdown = () => { timer = setTimeout(() => held = true, 250) }
    onpointermove = () => clearTimeout(timer)
    onpointerup = e => { document.title = held && b.contains(e.target) ? 'moved' : 'missed' }</script>)html");
  browser->drag(find("Parcel"), find("Shelf"));
  EXPECT_EQ(title(), "moved");
}

/// Some editors take all that they are told at once for one paragraph.
TEST_F(HandsTest, MakesAParagraphOfEachLine) {
  show(R"html(<title>-</title><div id=note contenteditable aria-label=Note><p>old</p></div><script>
    note.onbeforeinput = event => {
      event.preventDefault()
      const isAll = !getSelection().isCollapsed
      if (isAll) note.replaceChildren()
      if (isAll || event.inputType === 'insertParagraph') note.append(document.createElement('p'))
      if (event.data) note.lastChild.innerText += event.data
      getSelection().selectAllChildren(note.lastChild)
      getSelection().collapseToEnd()
      document.title = Array.from(note.children, each => each.innerText).join('/')
    }</script>)html");
  browser->setValue(find("Note"), "One\n\nTwo", {});
  EXPECT_EQ(title(), "One//Two");
}

TEST_F(HandsTest, LetsGoWhenItsAimGoesInTheMidstOfADrag) {
  show(R"html(<title>-</title><p>Parcel</p><iframe id=shelf srcdoc="<p>Shelf</p>"></iframe><script>
    onpointermove = event => { if (event.buttons) shelf.remove() }
    onpointerup = () => { document.title = 'let go' }</script>)html");
  EXPECT_ANY_THROW(browser->drag(find("Parcel"), find("Shelf")));
  EXPECT_TRUE(eventually([&] { return title() == "let go"; }, std::chrono::seconds(5)));
}

/// Libraries for dragging look at the pointer once for each picture that is drawn, and then where it rests.
TEST_F(HandsTest, DragsWhatFollowsThePointerFromPictureToPicture) {
  show(
      R"html(<div id=a style="padding:9px">Parcel</div><div draggable=true ondragstart="event.dataTransfer.setData('text', 'x')">
    Letter</div><div id=b style="padding:30px" ondragover="event.preventDefault()" ondrop="document.title = 'dropped'">Shelf</div>
    <script>let over = 0, at = null, held = false
    const look = () => { if (held && at && b.contains(at)) over++; at = null; requestAnimationFrame(look) }
    look(); a.onpointerdown = () => held = true; onpointermove = e => at = e.target
    onpointerup = () => { if (held) document.title = over > 1 ? 'moved' : 'missed'; held = false }</script>)html");
  browser->drag(find("Parcel"), find("Shelf"));
  EXPECT_EQ(title(), "moved");
  browser->drag(find("Letter"), find("Shelf"));
  EXPECT_TRUE(eventually([&] { return title() == "dropped"; })) << title();
}

/// The page changes between the look at a row and the press. What was pressed is what its server hears.
TEST_F(HandsTest, PressesTheRowThatIsMeantWhileItsPageDrawsThemAnew) {
  constexpr int clicks = 12;
  constexpr const char* page = R"html(<style>li{height:24px}</style><ul id=list></ul><script>
    const way = '%WAY%', draw = {
      // Each in a node of its own, which moves.
      moved: () => { for (const name of all) list.append(rows[name] ||= row(name)) },
      // The same nodes, with other words.
      reused: () => all.forEach((name, i) => {
        const it = list.children[i] || list.appendChild(row(name));
        it.firstChild.textContent = name }),
      made: () => list.replaceChildren(...all.map(row)) }[way]
    const all = ['Ann', 'Ben', 'Cem', 'Dee', 'Eve', 'Fay', 'Gus', 'Hal'], rows = {}
    const row = name => {
      const it = document.createElement('li')
      it.innerHTML = `<span>${name}</span> <button>Delete</button>`
      it.lastChild.onclick = () => fetch('%PATH%' + it.firstChild.textContent)
      return it }
    draw()
    setInterval(() => { all.unshift(all.pop()); draw() }, 40)</script>)html";
  const auto ofRow = [&](const std::string& name) {
    const PlimCore::AXSnapshot now = browser->read("m1");
    const auto found = [&](const char* text) {
      return PlimCore::AXOutline::find(now.root, {.text = text}, 20, now.place(), filter);
    };
    const double y = found(name.c_str()).front()->frame->y;
    for (const PlimCore::AXNode* each : found("Delete")) {
      if (std::abs(each->frame->y - y) < 10) return PlimCore::ElementID{now.id, each->handle}.text();
    }
    throw std::runtime_error("no such row");
  };
  for (const char* way : {"moved", "reused", "made"}) {
    const std::string path = std::string("/") + way + "/";
    SCOPED_TRACE(path);
    show(Base::replaced(Base::replaced(page, "%WAY%", way), "%PATH%", path));
    std::vector<std::string> meant;
    for (int i = 0; i < clicks; i++) {
      const std::string name = std::array{"Ann", "Dee", "Gus", "Ben"}[static_cast<size_t>(i % 4)];
      const std::string answer = refusal([&] { browser->click(ofRow(name), PlimCore::MouseButton::left, 1); });
      if (answer == "done") meant.push_back(path + name);
    }
    const auto pressed = [&] {
      std::vector<std::string> all;
      for (const auto& each : server.requests()) {
        if (each.path.starts_with(path)) all.push_back(each.path);
      }
      return all;
    };
    eventually([&] { return pressed().size() >= meant.size(); });
    EXPECT_EQ(pressed(), meant);
    EXPECT_FALSE(meant.empty());
  }
}

/// What the pointer itself brings about keeps no press away.
TEST_F(HandsTest, PressesWhatChangesInAnswerToThePointer) {
  show(R"html(<title>-</title><button onmouseover="this.textContent = 'Unfollow'" onclick="document.title = 'ended'">
    Following</button><ul id=list ondblclick="document.title = 'opened ' + event.target.textContent"
    oncontextmenu="document.title = 'menu of ' + event.target.textContent"></ul><script>
    const draw = chosen => { list.chosen = chosen; list.innerHTML = ['Ann', 'Ben'].map(name =>
      `<li>${name}${name === chosen ? ' (chosen)' : ''}</li>`).join('') }
    list.onmousedown = e => { if (!e.target.textContent.startsWith(list.chosen)) draw(e.target.textContent) }
    draw('-')</script>)html");
  click("Following");
  EXPECT_EQ(title(), "ended");
  browser->click(find("Ben"), PlimCore::MouseButton::left, 2);
  EXPECT_EQ(title(), "opened Ben (chosen)");
  browser->click(find("Ann"), PlimCore::MouseButton::right, 1);
  EXPECT_EQ(title(), "menu of Ann (chosen)");
  // A cell that becomes a field, and a field under the calendar that it opens, once they have the keyboard.
  for (const char* opens : {"this.innerHTML = '<input>'; this.firstChild.focus()",
                            "this.insertAdjacentHTML('afterend', '<p style=position:fixed;inset:0>May</p>')"}) {
    show("<div tabindex=0 role=gridcell onfocus=\"this.onfocus = null; " + std::string(opens) + "\">Pen</div>");
    EXPECT_EQ(refusal([&] { click("Pen"); }), "done") << opens;
  }
}

TEST_F(HandsTest, PressesOnceWhatShowsAnotherPage) {
  serve("/inner", R"html(<body style="margin:0;height:90px" onclick="top.postMessage('+', '*')">Play</body>)html");
  const std::string other = "http://127.0.0.1:" + std::to_string(server.port());
  for (const std::string& site : {std::string(), other}) {
    for (const char* mode : {"none", "open", "closed"}) {
      if (site.empty() && mode == std::string_view("closed")) continue;
      SCOPED_TRACE(site + " " + mode);
      show(Base::replaced(
          Base::replaced(
              R"html(<title>:</title><div id=box role=group aria-label=Film style="width:300px"></div><script>
        onmessage = e => document.title += e.data
        const frame = '<iframe width=300 height=90 src="%SITE%/inner"></iframe>', mode = '%MODE%'
        if (mode === 'none') box.innerHTML = frame; else box.attachShadow({mode}).innerHTML = frame</script>)html",
              "%SITE%", site),
          "%MODE%", mode));
      ASSERT_TRUE(eventually([&] { return outline().find("Play") != std::string::npos; }));
      click("Film");
      EXPECT_TRUE(eventually([&] { return title() == ":+"; }, std::chrono::seconds(5))) << title();
    }
  }
}

/// Agents can name a column without anything in it by its head alone.
TEST_F(HandsTest, DragsIntoTheEmptyColumnBelowItsHeadOrOntoTheHead) {
  constexpr std::string_view taken = R"(onmousemove = e => {
      const list = e.buttons && document.elementFromPoint(e.clientX, e.clientY).closest('.list');
      if (list) list.append(card) }
    onmouseup = () => { document.title = card.parentElement.id })",
                             onHead = "head.onmouseup = () => { document.title = 'head' }";
  for (const auto& [script, end] : {std::pair(taken, "done"), std::pair(onHead, "head")}) {
    show(Base::replaced(R"html(<title>-</title><style>.list{height:90px;width:200px}</style>
      <div class=list id=open><div id=card>Buy rope</div></div>
      <section style="width:200px"><div id=head><b>Done</b> <i>0</i></div><div class=list id=done></div></section>
      <script>%SCRIPT%</script>)html",
                        "%SCRIPT%", script));
    browser->drag(find("Buy rope"), find("Done 0"));
    EXPECT_EQ(title(), end);
  }
}

/// Such an editor takes a text where its caret is drawn, and draws a moment later.
TEST_F(HandsTest, TypesLinesIntoAnEditorThatDrawsThemLater) {
  show(R"html(<title>-</title><div id=page contenteditable role=textbox aria-label=Letter style="white-space:pre"></div>
    <script>let text = '';
    page.addEventListener('beforeinput', event => {
      event.preventDefault();
      const caret = getSelection(), from = caret.anchorNode === page.firstChild ? caret.anchorOffset : 0;
      const data = event.data || '\n';
      text = text.slice(0, from) + data + text.slice(from);
      requestAnimationFrame(() => {
        page.textContent = text;
        caret.setPosition(page.firstChild, from + data.length);
        document.title = text.replaceAll('\n', '/');
      });
    })</script>)html");
  click("Letter");
  browser->type("Dear all,\n\nthe list\nBye", "m1");
  EXPECT_TRUE(eventually([&] { return title() == "Dear all,//the list/Bye"; })) << title();
}

TEST_F(HandsTest, WaitsForWhatFadesOut) {
  show(R"html(<button onclick="document.title = 'saved'">Save</button><div id=menu style="position:fixed;inset:0">
    <button onclick="setTimeout(() => menu.remove(), 300)">Choose</button></div>)html");
  click("Choose");
  EXPECT_EQ(refusal([&] { click("Save"); }), "done");
  EXPECT_EQ(title(), "saved");

  show(R"html(<main id=page inert><input aria-label=Note></main><div role=dialog aria-label=Welcome>
    <button onclick="setTimeout(() => page.inert = false, 300)">Start</button></div>)html");
  EXPECT_THAT(refusal([&] { browser->setValue(find("Note"), "text", {}); }),
              HasSubstr("behind the dialog \"Welcome\""));
  click("Start");
  EXPECT_EQ(refusal([&] { browser->setValue(find("Note"), "text", {}); }), "done");
}

/// Their first picture has nothing of the dialog.
TEST_F(HandsTest, ShowsTheDialogThatFadesInAfterItsPageHasFadedOut) {
  show(R"html(<style>div { transition: opacity .15s; opacity: 0 } .on { opacity: 1 }</style>
    <div id=shade style="position:fixed;inset:0;display:none"></div><div id=ask role=dialog style="display:none">
    <input aria-label=Name></div><button onclick="fade(shade, () => fade(ask))">Rename</button><script>
    const fade = (it, then) => {
      it.style.display = 'block'
      it.offsetWidth
      it.className = 'on'
      it.ontransitionend = then
    }</script>)html");
  click("Rename");
  EXPECT_THAT(outline(), HasSubstr("\"Name\""));
}

/// Both would keep every later press of the agent from the page.
TEST_F(HandsTest, PressesOnAfterAPageWantedThePointerOrTheScreen) {
  serve("/inner", R"html(<button onclick="document.body.requestPointerLock().then(() => top.document.title = 'held')">
    Inside</button>)html");
  show(R"html(<title>-</title><button onclick="document.title = 'counted'">Count</button><iframe src=/inner></iframe>
    <button onclick="document.body.requestPointerLock().then(() => document.title = 'held')">Hold</button>
    <button onclick="navigator.mediaDevices.getDisplayMedia().catch(error => document.title = error.name)">Share
    </button>)html");
  ASSERT_TRUE(eventually([&] { return outline().find("Inside") != std::string::npos; }));
  for (const auto& [wish, answer] :
       {std::pair("Hold", "held"), std::pair("Inside", "held"), std::pair("Share", "NotAllowedError")}) {
    click(wish);
    EXPECT_TRUE(eventually([&] { return title() == answer; }, std::chrono::seconds(5))) << wish << ": " << title();
    EXPECT_EQ(refusal([&] { click("Count"); }), "done");
    EXPECT_EQ(title(), "counted");
  }
}

}  // namespace
