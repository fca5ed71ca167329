#include "Fakes/BrowserBench.h"
#include "Fakes/Eventually.h"

using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {

/// What an agent reads of a tab beside its page.
class AnswersTest : public BrowserBench::PrivateBrowserTest {
 protected:
  std::vector<std::string> notes(const std::string& tab = "m1") { return browser->focus(tab)->notes; }
};

TEST_F(AnswersTest, SayWhyAFormIsNotSent) {
  show(R"html(<form><input aria-label=Mail type=email required><button>Send</button></form>)html");
  click("Mail");
  EXPECT_TRUE(notes().empty()) << "nobody has sent it yet";
  click("Send");
  EXPECT_THAT(notes(), Contains(HasSubstr("did not take this field")));
}

TEST_F(AnswersTest, TellWhereATabIsWithoutItsKeys) {
  serve("/list?page=2&code=s3cret", "<title>Shoes</title>");
  browser->open(server.address() + "/list?page=2&code=s3cret", "m1");
  const auto tabs = browser->list();
  ASSERT_EQ(tabs.size(), 1U);
  EXPECT_EQ(tabs[0].page, server.address() + "/list?page=2&code=…");
  EXPECT_TRUE(eventually([&] { return browser->list()[0].title == "Shoes"; }));
}

TEST_F(AnswersTest, GiveEachAgentItsOwnClipboard) {
  show(R"html(<button onclick="const r = document.createRange(); r.selectNode(code); getSelection().removeAllRanges();
    getSelection().addRange(r); document.execCommand('copy')">Copy</button><b id=code>4711-x</b><input aria-label=Into>
    <input type=password value=hunter2 aria-label=PIN>)html");
  const auto as = [&](const char* agent, const std::function<void()>& work) {
    const auto bound = PlimCore::Actor::current.with(PlimCore::Actor::agent(PlimCore::AgentDoor::local, {}, agent));
    work();
  };
  const PlimCore::KeyCombo paste{.key = "v", .modifiers = {"ctrl"}}, copy{.key = "c", .modifiers = {"ctrl"}};
  as("ann", [&] { click("Copy"); });
  EXPECT_THAT(notes(), Contains(HasSubstr("4711-x")));
  as("bob", [&] {
    click("Into");
    EXPECT_THROW(browser->key(paste, "m1"), PlimCore::BrowserRefused);
    browser->giveClipboard("bob's");
    browser->key(paste, "m1");
  });
  EXPECT_THAT(outline(), HasSubstr("\"Into\" = \"bob's\""));
  as("ann", [&] { browser->key(paste, "m1"); });
  EXPECT_THAT(outline(), HasSubstr("\"Into\" = \"bob's4711-x\""));
  click("PIN");
  EXPECT_THROW(browser->key(copy, "m1"), PlimCore::BrowserRefused);
}

/// With a letter less it would be known as none.
TEST_F(AnswersTest, TellNothingOfAValueThatAnAgentHasChanged) {
  filter.know("Tide-q7w2x9", "{{secret:1}}");
  const PlimCore::KeyCombo home{.key = "home", .modifiers = {"ctrl"}}, undo{.key = "z", .modifiers = {"ctrl"}};
  for (const char* field : {"<textarea aria-label=Notes>Tide-q7w2x9 opens it</textarea>",
                            "<div contenteditable role=textbox aria-label=Notes>Tide-q7w2x9 opens it</div>"}) {
    show(field);
    click("Notes");
    browser->key({.key = "end", .modifiers = {"ctrl"}}, "m1");
    browser->type(" now", "m1");
    EXPECT_THAT(outline(), HasSubstr("{{secret:1}} opens it now")) << "who changes other places reads on";
    browser->key(home, "m1");
    browser->key({.key = "forwarddelete"}, "m1");
    EXPECT_THAT(outline(), AllOf(Not(HasSubstr("ide-")), Not(HasSubstr("opens")), HasSubstr("(hidden from you)")));
    for (int i = 0; i < 3; i++) browser->key(undo, "m1");
    EXPECT_THAT(outline(), Not(HasSubstr("opens")));
  }
}

/// The page would show what was saved as a text of its own.
TEST_F(AnswersTest, SaveNoValueThatAnAgentLeftOpen) {
  filter.know("Tide-q7w2x9", "{{secret:1}}");
  show(R"(<textarea aria-label=Notes id=t>Tide-q7w2x9 opens it</textarea><p id=p>none</p>
    <button onclick='p.textContent = t.value'>Save</button>)");
  click("Notes");
  browser->key({.key = "home", .modifiers = {"ctrl"}}, "m1");
  browser->key({.key = "right"}, "m1");
  browser->type(" ", "m1");
  EXPECT_THROW(click("Save"), PlimCore::BrowserRefused);
  EXPECT_THROW(browser->key({.key = "s", .modifiers = {"ctrl"}}, "m1"), PlimCore::BrowserRefused);
  browser->key({.key = "tab"}, "m1");
  EXPECT_THROW(browser->key({.key = "space"}, "m1"), PlimCore::BrowserRefused) << "it would press the button";
  click("Notes");
  browser->key({.key = "z", .modifiers = {"ctrl"}}, "m1");
  click("Save");
  EXPECT_THAT(outline(), HasSubstr("{{secret:1}} opens it")) << "undone, work goes on";
}

TEST_F(AnswersTest, TellNoPartOfAValueThatIsCopied) {
  filter.know("Tide-q7w2x9", "{{secret:1}}");
  show("<input aria-label=Key value=Tide-q7w2x9><p>Tide-q7w2x9 opens it</p>");
  click("Key");
  browser->key({.key = "home"}, "m1");
  for (int i = 0; i < 3; i++) browser->key({.key = "right", .modifiers = {"shift"}}, "m1");
  browser->key({.key = "c", .modifiers = {"ctrl"}}, "m1");
  EXPECT_THAT(notes(), Contains(HasSubstr("copied that you do not get")));
  browser->key({.key = "a", .modifiers = {"ctrl"}}, "m1");
  browser->key({.key = "c", .modifiers = {"ctrl"}}, "m1");
  EXPECT_THAT(notes(), Contains(HasSubstr("copied, for you to paste here"))) << "all of it is known, and hidden";
}

/// That site's scripts could take it apart, and its server has it.
TEST_F(AnswersTest, PasteNoValueIntoAnotherSite) {
  filter.know("Tide-q7w2x9", "{{secret:1}}");
  serve("/key", "<p>Tide-q7w2x9 opens it</p><input aria-label=Into>");
  const auto open = [&](const std::string& host) {
    browser->open("http://" + host + ":" + std::to_string(server.port()) + "/key", "m1");
    EXPECT_TRUE(eventually([&] { return outline().find("Into") != std::string::npos; }));
  };
  open("localhost");
  browser->key({.key = "a", .modifiers = {"ctrl"}}, "m1");
  browser->key({.key = "c", .modifiers = {"ctrl"}}, "m1");
  open("127.0.0.1");
  click("Into");
  EXPECT_THROW(browser->key({.key = "v", .modifiers = {"ctrl"}}, "m1"), PlimCore::BrowserRefused);
  open("localhost");
  click("Into");
  browser->key({.key = "v", .modifiers = {"ctrl"}}, "m1");
  EXPECT_THAT(outline(), HasSubstr("\"Into\" = \"{{secret:1}} opens it"));
}

TEST_F(AnswersTest, TellWhatAPageSaidForAMoment) {
  show(R"html(<button onclick="setTimeout(() => { box.textContent = 'Only managers may do that' }, 2000);
    setTimeout(() => { box.textContent = '' }, 2600)">Close all</button><div id=box role=status></div>
    <p aria-live=polite id=left>Held for 900 s</p><script>let s = 900;
    setInterval(() => { left.textContent = `Held for ${--s} s` }, 100)</script>)html");
  click("Close all");
  EXPECT_THAT(notes(), Not(Contains(HasSubstr("for a moment"))));
  Base::pause(Base::monotonicClock(), 3.5);
  EXPECT_THAT(notes(), Contains(HasSubstr("said for a moment: \"Only managers may do that\"")));
  EXPECT_TRUE(notes().empty()) << "told once, and a clock is no message";
}

/// Whoever is told of nothing presses again.
TEST_F(AnswersTest, HoldWhatAServerSaysToAStep) {
  const auto answers = [](double seconds) {
    return std::make_unique<WebServer>([seconds](const auto&) {
      Base::pause(Base::monotonicClock(), seconds);
      return WebServer::Answer{.body = "No seats left", .headers = {{"Access-Control-Allow-Origin", "*"}}};
    });
  };
  const auto page = [](const WebServer& to) {
    return "<button onclick=\"fetch('" + to.address() + R"html(/book', {method: 'POST'}).then(it => it.text())
      .then(it => { box.textContent = it })">Book</button><p id=box></p>)html";
  };
  const auto soon = answers(1.2), late = answers(9);
  show(page(*soon));
  click("Book");
  EXPECT_THAT(outline(), HasSubstr("No seats left"));
  EXPECT_TRUE(notes().empty());
  show(page(*late));
  click("Book");
  EXPECT_THAT(notes(), Contains(HasSubstr("has no answer yet")));
  // A list that has not come is not an empty one, however often its server takes so long.
  show(Base::replaced(page(*late), "{method: 'POST'}", "{}"));
  for (int i = 0; i < 2; i++) {
    click("Book");
    EXPECT_THAT(notes(), Contains(HasSubstr("still waits for something that it asked")));
  }
}

/// What a page asks all the time is no answer to a step.
TEST_F(AnswersTest, WaitNotForWhatAPageAsksAllTheTime) {
  const WebServer ticker([](const auto&) {
    Base::pause(Base::monotonicClock(), 0.4);
    return WebServer::Answer{.body = "1", .headers = {{"Access-Control-Allow-Origin", "*"}}};
  });
  show("<button>Save</button><script>let i = 0; setInterval(() => fetch('" + ticker.address() +
       "/tick/' + ++i), 150)</script>");
  const double begun = Base::monotonicClock().now();
  for (int i = 0; i < 4; i++) click("Save");
  EXPECT_LT(Base::monotonicClock().now() - begun, 20) << "each one took 8 s";
}

TEST_F(AnswersTest, TellATitleOfAnyLengthInAFewWords) {
  show("<script>document.title = 'much to say '.repeat(1e5)</script>");
  EXPECT_TRUE(eventually([&] { return browser->focus("m1")->window->starts_with("much"); }));
  EXPECT_LT(browser->focus("m1")->window->size(), 5000U);
}

TEST_F(AnswersTest, TellAnEmptyEditorFromOneWithText) {
  show("<div contenteditable role=textbox aria-label=Note><p><br></p></div>");
  EXPECT_EQ(browser->element(find("Note"), {})->value, "");
}

TEST_F(AnswersTest, KeepAFormFromBeingSentTwice) {
  std::atomic<int> sent = 0;
  const WebServer shop([&](const WebServer::Request& request) -> WebServer::Answer {
    if (request.method == "POST") sent++;
    if (request.path == "/moved") return {.status = 303, .headers = {{"Location", "/"}}};
    return {.body =
                "<title>x</title><a href=/>Home</a><button onclick='location.reload()'>Refresh</button>"
                "<form method=post action=/pay><button>Pay</button></form>"
                "<form method=post action=/moved><button>Add</button></form>",
            .headers = {{"Content-Type", "text/html"}}};
  });
  const PlimCore::KeyCombo reload{.key = "f5"}, back{.key = "left", .modifiers = {"option"}};
  browser->open(shop.address() + "/", "m1");
  click("Add");
  browser->key(reload, "m1");
  EXPECT_EQ(sent, 1) << "what came instead can be loaded again";
  click("Pay");
  EXPECT_THROW(browser->key(reload, "m1"), PlimCore::BrowserRefused);
  click("Refresh");
  EXPECT_THAT(notes(), Contains(HasSubstr("once more; that was kept")));
  EXPECT_EQ(sent, 2);
  click("Pay");
  EXPECT_EQ(sent, 3) << "who sends it anew may";
  click("Home");
  browser->key(back, "m1");
  EXPECT_THROW(browser->key(reload, "m1"), PlimCore::BrowserRefused) << "as it was before";
  EXPECT_EQ(sent, 3);
}

TEST_F(AnswersTest, TellThatAButtonTakesNoPress) {
  show(R"html(<button disabled>Close all</button><button disabled id=soon onclick="document.title='sent'">Send</button>
    <button onclick="setTimeout(() => { soon.disabled = false }, 300)">Check</button>)html");
  EXPECT_THROW(click("Close all"), PlimCore::BrowserRefused);
  click("Check");
  click("Send");
  EXPECT_EQ(browser->focus("m1")->window, "sent");
}

TEST_F(AnswersTest, TellThatAPagePrints) {
  show("<button onclick='print()'>Print</button>");
  click("Print");
  EXPECT_THAT(notes(), Contains(HasSubstr("wants to be printed")));
  EXPECT_TRUE(notes().empty());
}

TEST_F(AnswersTest, LeaveNoTabOfAnAddressThatFailed) {
  EXPECT_THROW(browser->open("http://127.0.0.1:1/", "m1"), PlimCore::AgentError);
  EXPECT_TRUE(browser->list().empty());
  WebServer closed([](const auto&) {
    return WebServer::Answer{.status = 401, .headers = {{"WWW-Authenticate", "Basic realm=x"}}};
  });
  try {
    browser->open(closed.address() + "/", "m2");
    ADD_FAILURE();
  } catch (const PlimCore::AgentError& error) {
    EXPECT_THAT(error.what(), AllOf(HasSubstr("the person's own browser"), Not(HasSubstr("hand_over"))));
  }
  EXPECT_TRUE(browser->list().empty());
  show("<a href='" + closed.address() + "/'>Intranet</a>");
  click("Intranet");
  EXPECT_THAT(notes(), Contains(HasSubstr("the person's own browser")));
}

TEST_F(AnswersTest, TellThatAPageLoadedItselfAgain) {
  show(R"html(<script>if (!sessionStorage.again) setTimeout(() => { sessionStorage.again = 1; location.reload() }, 300)
    </script>)html");
  std::vector<std::string> all;
  EXPECT_TRUE(eventually([&] {
    for (const std::string& each : notes()) all.push_back(each);
    return !all.empty();
  }));
  EXPECT_THAT(all, Contains(HasSubstr("loaded itself again")));
}

TEST_F(AnswersTest, TellHowToReadAPDF) {
  serve("/all.pdf", R"html(%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]>>endobj trailer<</Root 1 0 R>>)html");
  browser->open(server.address() + "/all.pdf", "m1");
  EXPECT_TRUE(eventually([&] { return outline().find("Download") != std::string::npos; })) << "the viewer comes late";
  EXPECT_THAT(notes(), Contains(HasSubstr("this is a PDF")));
}

TEST_F(AnswersTest, TellAWindowThatItsOwnButtonCloses) {
  serve("/w", "<button onclick='window.close()'>Done</button>");
  show("<button onclick=\"window.open('/w')\">Open</button>");
  for (int i = 0; i < 5; i++) {
    click("Open");
    std::string window;
    ASSERT_TRUE(eventually([&] {
      for (const auto& each : browser->list()) {
        if (each.app.starts_with("plim.browser/w")) window = each.app.substr(13);
      }
      return !window.empty() && outline(window).find("Done") != std::string::npos;
    }));
    click("Done", window);
    EXPECT_TRUE(eventually([&] { return browser->list().size() == 1; }));
  }
}

TEST_F(AnswersTest, HideWhatAPersonGaveInItsField) {
  show(R"html(<input aria-label=Code value=4821><input aria-label=Other value=17><textarea aria-label=Note></textarea>
    )html");
  browser->conceal(find("Code"), {});
  EXPECT_THAT(outline(), AllOf(HasSubstr("\"Code\" filled"), Not(HasSubstr("4821")), HasSubstr("17")));
  click("Code");
  browser->type("9", "m1");
  EXPECT_THAT(browser->focus("m1")->element->value, Not(testing::Optional(HasSubstr("4821"))));
  EXPECT_EQ(browser->screenshot("m1", filter).hidden, 1);
}

/// Who reads the picture alone sees no value in a text that is cut or faint.
TEST_F(AnswersTest, CoverHiddenTextsInPicturesWhereverThePageSaysTheyStand) {
  filter.know("Tide-q7w2x9k4-pier", "{{secret:1}}");
  const auto covered = [&](const std::string& page) {
    show(page);
    return browser->screenshot("m1", filter).hidden;
  };
  EXPECT_EQ(covered("<p>Nothing</p><input value=plain>"), 0);
  EXPECT_EQ(covered("<input style='width:60px' value=Tide-q7w2x9k4-pier><input value=plain>"), 1);
  EXPECT_EQ(covered("<div style='width:60px;overflow:hidden;text-overflow:ellipsis;white-space:nowrap'>"
                    "Tide-q7w2x9k4-pier</div>"),
            1);
  EXPECT_EQ(covered("<p>One</p><p style='color:#eee'>Tide-<b>q7w2</b>x9k4-pier</p>"), 3);  // a piece for each element
  EXPECT_EQ(covered("<pre>first\nTide-q7w2x9k4-pier\nlast</pre>"), 1);
  EXPECT_EQ(covered("<iframe srcdoc='<p>Tide-q7w2x9k4-pier'></iframe>"), 1);
  EXPECT_EQ(covered("<div style='height:900px'></div><p>Tide-q7w2x9k4-pier"), 0);  // out of sight
  EXPECT_EQ(covered("<div style='height:400px'></div><p style='font:30px serif'>Tide-q7w2x9k4-pier"
                    "<div style='height:3000px'></div><script>scrollTo(0, 445)</script>"),
            1);
}

/// An editor in a page reaches the agent by a selection, a drag, the page's own buttons, and by going back.
TEST_F(AnswersTest, GiveNothingOfWhatAFieldHides) {
  serve("/next", "<p>Next page</p>");
  show(R"html(<p>Beside</p><div contenteditable role=textbox aria-label=Letter>key 4821</div>
    <input aria-label=Pin value=4821><input aria-label=Other>
    <button onclick="navigator.clipboard.writeText('4821')">Copy</button><a href=/next>Next</a>)html");
  const std::string letter = find("Letter"), pin = find("Pin");
  for (const std::string& each : {letter, pin}) browser->conceal(each, {});
  EXPECT_THAT(outline(), AllOf(HasSubstr("\"Letter\" filled"), HasSubstr("\"Pin\" filled"), Not(HasSubstr("4821"))));
  EXPECT_THROW(browser->drag(letter, find("Other")), PlimCore::BrowserRefused);
  notes();
  browser->key({"a", {"ctrl"}}, "m1");
  browser->key({"c", {"ctrl"}}, "m1");
  click("Copy");
  EXPECT_THAT(notes(), testing::Each(Not(HasSubstr("4821"))));

  click("Next");
  ASSERT_TRUE(eventually([&] { return outline().find("Next page") != std::string::npos; }));
  browser->key({"left", {"alt"}}, "m1");
  ASSERT_TRUE(eventually([&] { return outline().find("Beside") != std::string::npos; }));
  EXPECT_THAT(outline(), Not(HasSubstr("4821")));
}

TEST_F(AnswersTest, KnowWhoseAccountStandsBesideAPassword) {
  using enum PlimCore::AccountShown;
  for (const auto& [html, shown] : std::initializer_list<std::pair<const char*, PlimCore::AccountShown>>{
           {"<input type=email value=Bob@a.example>", other},
           {"<input type=email value='Ann@a.example '>", fits},
           {"<input type=email>", other},
           {"<input type=email readonly value=bob@a.example>", fixed},
           {"", fits}}) {
    show(std::string("<form>") + html + "<input type=password aria-label=Password></form>");
    click("Password");
    EXPECT_EQ(browser->accountShown("ann@a.example", "m1"), shown) << html;
  }
}

TEST_F(AnswersTest, FillACodeWithABoxForEachDigit) {
  show(R"html(<form></form><script>for (let i = 0; i < 4; i++) document.forms[0].insertAdjacentHTML('beforeend',
    `<input maxlength=1 aria-label="Digit ${i}" oninput="this.nextSibling && this.nextSibling.focus()">`)</script>)html");
  click("Digit 0");
  browser->conceal("focused", "m1");
  browser->type("4821", "m1");
  const std::string page = outline();
  EXPECT_THAT(page, AllOf(HasSubstr("\"Digit 3\" filled"), Not(HasSubstr("= \"4\""))));
}

}  // namespace
