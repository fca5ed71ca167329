#include "Fakes/BrowserBench.h"

#include <signal.h>

#include "Base/Text/Coding.h"
#include "Fakes/Eventually.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "System/Crypto/P256.h"

using namespace PlimBrowserEngine;
using BrowserBench::PrivateBrowserTest;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

TEST_F(PrivateBrowserTest, ShowsWhatAPersonSeesAndNothingElse) {
  show(R"(<title>Shop</title><h2>Hello</h2><p>One
    <b>line</b>.</p><p style="opacity:0">clear</p><p style="position:absolute;left:-4000px">beside</p>
    <p style="font-size:0">tiny</p><label>Name <input value=Ann></label><input type=password value=hunter2 placeholder=PIN>
    <select aria-label=Color><option>Red<option selected>Green</select><div id=host></div>
    <iframe srcdoc="<button>Framed</button>"></iframe>
    <script>host.attachShadow({mode:'closed'}).innerHTML = '<button>Shadowed</button>'</script>)");
  const std::string page = outline();
  for (const char* line : {"AXHeading \"Hello\" level 2", "AXStaticText \"One line.\"",
                           "AXTextField \"Name\" = \"Ann\"", "AXSecureTextField \"PIN\" filled",
                           "AXPopUpButton \"Color\" = \"Green\"", "AXButton \"Framed\"", "AXButton \"Shadowed\""}) {
    EXPECT_THAT(page, HasSubstr(line));
  }
  for (const char* hidden : {"clear", "beside", "tiny", "hunter2"}) EXPECT_THAT(page, Not(HasSubstr(hidden)));
}

TEST_F(PrivateBrowserTest, ReadsAPageWhoseBodyHasNoHeight) {
  show(R"(<!doctype html><body style="overflow:hidden;margin:0"><div style="position:absolute;top:20px">Words</div>)");
  EXPECT_THAT(outline(), HasSubstr("AXStaticText \"Words\""));
}

TEST_F(PrivateBrowserTest, TakesPicturesOfTabsThatLieBehind) {
  const std::string page =
      "<input id=p type=password value=hunter2 aria-label=Secret><a href=/page target=_blank>More</a>";
  show(page);
  show(page, "m2");
  Base::pause(Base::monotonicClock(), 1);  // the browser goes on to draw a tab behind for half a second
  for (const char* tab : {"m1", "m2", "m1"}) EXPECT_EQ(browser->screenshot(tab, filter).hidden, 1) << tab;
  click("More", "m2");
  Base::pause(Base::monotonicClock(), 1);
  for (const char* tab : {"m1", "m2"}) EXPECT_EQ(browser->screenshot(tab, filter).hidden, 1) << tab;
}

TEST_F(PrivateBrowserTest, HidesAPasswordThatItsPageShows) {
  show("<input id=p type=password value=hunter2 aria-label=Secret><button onclick=\"p.type='text'\">Show</button>");
  click("Show");
  EXPECT_THAT(outline(), Not(HasSubstr("hunter2")));
  EXPECT_EQ(browser->screenshot("m1", filter).hidden, 1);
}

TEST_F(PrivateBrowserTest, FillsFields) {
  show(R"(<input aria-label=Name><select aria-label=Color><option>Red<option>Green</select>
    <input type=date aria-label=Day><textarea aria-label=Notes>old</textarea>)");
  click("Name");
  browser->type("Ann Lee", "m1");
  browser->setValue(find("Color"), "green", {});
  browser->setValue(find("Day"), "2027-01-31", {});
  browser->setValue(find("Notes"), "new", {});
  const std::string page = outline();
  for (const char* line :
       {"\"Name\" = \"Ann Lee\"", "\"Color\" = \"Green\"", "\"Day\" = \"2027-01-31\"", "\"Notes\" = \"new\""}) {
    EXPECT_THAT(page, HasSubstr(line));
  }
  EXPECT_THROW(browser->setValue(find("Color"), "Blue", {}), PlimCore::BrowserRefused);
  EXPECT_EQ(browser->focus("m1")->element->label, "Notes");
}

TEST_F(PrivateBrowserTest, FindsAnElementThatItsPageHasDrawnAnew) {
  show(R"(<div id=box></div><button onclick="draw(); document.title = 'drawn'">Draw</button><script>
    const draw = () => { box.innerHTML = '<button onclick="document.title=`paid`">Pay</button>' }
    draw()</script>)");
  const std::string pay = find("Pay");
  click("Draw");
  ASSERT_EQ(browser->focus("m1")->window, "drawn");
  browser->click(pay, PlimCore::MouseButton::left, 1);
  EXPECT_EQ(browser->focus("m1")->window, "paid");
  EXPECT_THROW(browser->click("b0.e1", PlimCore::MouseButton::left, 1), PlimCore::TargetError);
}

TEST_F(PrivateBrowserTest, AsksForThePasswordAloneOnlyWhereTheAccountIsKnown) {
  const auto focused = [this] { return browser->focus("m1")->element->label; };
  const std::string search = "<input aria-label=Search>", password = "<input type=password aria-label=Password>";
  show(search + "<form><input type=email aria-label=Email>" + password + "</form>");
  EXPECT_FALSE(browser->focusLonePassword("m1"));
  EXPECT_EQ(focused(), "Email");
  click("Search");
  EXPECT_FALSE(browser->focusLonePassword("m1"));
  EXPECT_EQ(focused(), "Search") << "the agent's own choice stays";
  for (const char* known : {"", "<input type=email value=ann@example.org>", "<input type=hidden>"}) {
    show(search + "<form>" + known + password + "</form>");
    EXPECT_TRUE(browser->focusLonePassword("m1")) << known;
    EXPECT_EQ(focused(), "Password");
  }
  show(password + password);
  EXPECT_FALSE(browser->focusLonePassword("m1"));
}

TEST_F(PrivateBrowserTest, SeesHowASignInWent) {
  show(R"(<input type=password hidden aria-invalid=true><p role=alert> Wrong password </p><p role=alert></p>
    <iframe srcdoc="<form><input aria-invalid=true><input type=password></form><p role=alert>Wrong password</p>"></iframe>)");
  EXPECT_EQ(browser->signInLook("m1", 8), (PlimCore::SignInLook{true, true, {"Wrong password"}}));
  EXPECT_EQ(browser->signInLook("m1", 0), (PlimCore::SignInLook{false, false, {"Wrong password"}}));
  EXPECT_EQ(browser->signInLook("m9", 8), std::nullopt);
}

TEST_F(PrivateBrowserTest, MeetsDialogsAsThePersonSays) {
  show("<button onclick=\"document.title = prompt('Name?', 'Joe')\">Ask</button>");
  EXPECT_THROW(click("Ask"), PlimCore::BrowserBlocked) << "nobody answered";
  says = PlimCore::AskChoice::answering(PlimCore::PageAnswer::accept);
  browser->read("m1");
  const auto focus = browser->focus("m1");
  EXPECT_EQ(focus->window, "Joe");
  EXPECT_THAT(focus->notes, ElementsAre("dialog \"Name?\" accepted (the person)"));
  letters = "Max";
  click("Ask");
  EXPECT_EQ(browser->focus("m1")->window, "Max");
}

TEST_F(PrivateBrowserTest, StaysOnAPageThatNobodySaysToLeave) {
  serve("/next", "Next page");
  show(
      "<textarea aria-label=Draft></textarea><a href=/next>Next</a><script>onbeforeunload = e => "
      "e.preventDefault()</script>");
  click("Draft");
  browser->type("Dear", "m1");
  EXPECT_THROW(click("Next"), PlimCore::BrowserBlocked);
  click("Draft");
  browser->type(" Ann", "m1");
  EXPECT_THAT(outline(), HasSubstr("Dear Ann"));
  says = PlimCore::AskChoice::answering(PlimCore::PageAnswer::accept);
  click("Next");
  EXPECT_THAT(outline(), HasSubstr("Next page"));
}

/// It would come up on the person's desktop.
TEST_F(PrivateBrowserTest, OpensNoOtherProgramForAPage) {
  const Base::Path found = Base::homeFolder() / "openers", program = Base::homeFolder() / "browser-program";
  Base::writeFile(program,
                  "#!/bin/sh\nreadlink $(command -v xdg-open) $(command -v xdg-email) > " + found.string() + "\nexec " +
                      host.program + " \"$@\"\n",
                  mode_t{0700});
  host.program = program.string();
  show("<a href=mailto:ann@example.org>Write</a>");
  click("Write");
  EXPECT_THAT(browser->focus("m1")->notes, ElementsAre(HasSubstr("mailto address for another program")));
  EXPECT_EQ(Base::readFile(found), "/bin/false\n/bin/false\n") << "what the browser would start";
}

TEST_F(PrivateBrowserTest, SavesDownloadsBesideThoseOfTheSameName) {
  rules.download = PlimCore::DownloadRule::save;
  serve("/file.bin", "bytes");
  show("<a href=/file.bin download>Get</a>");
  const Base::Path saved = Base::homeFolder() / policy.browserDownloads;
  click("Get");
  EXPECT_TRUE(eventually([&] { return Base::readFile(saved / "file.bin") == "bytes"; }));
  click("Get");
  EXPECT_TRUE(eventually([&] { return Base::readFile(saved / "file (2).bin") == "bytes"; }));
}

/// Steps after the one that began them are done all the same.
TEST_F(PrivateBrowserTest, GoesOnWithoutDownloadsThatAreRefused) {
  rules.download = PlimCore::DownloadRule::refuse;
  for (const char* each : {"/1.bin", "/2.bin", "/3.bin"}) serve(each, "bytes");
  show(R"html(<title>0</title><a href=/1.bin download></a><a href=/2.bin download></a><a href=/3.bin download></a>
    <button onclick="document.querySelectorAll('a').forEach(each => each.click())">Get all</button>
    <button onclick="document.title++">Go on</button>)html");
  std::vector<std::string> notes;
  const auto title = [&] {
    const auto focus = browser->focus("m1");
    notes.insert(notes.end(), focus->notes.begin(), focus->notes.end());
    return focus->window;
  };
  click("Get all");
  for (int i = 0; i < 3; i++) click("Go on");
  EXPECT_EQ(title(), "3");
  EXPECT_TRUE(eventually([&] { return title() == "3" && notes.size() == 3; }));
  EXPECT_THAT(notes,
              testing::UnorderedElementsAre(HasSubstr("\"1.bin\""), HasSubstr("\"2.bin\""), HasSubstr("\"3.bin\"")));
}

TEST_F(PrivateBrowserTest, GivesThePageTheFileThatItWaitsFor) {
  show("<input type=file aria-label=Photo onchange=\"document.title = this.files[0].name\">");
  const Base::Path file = folder / "cat.png";
  Base::writeFile(file, "cat");
  EXPECT_THROW(browser->attach({file}, {}, {}), PlimCore::BrowserRefused) << "nothing waits yet";
  EXPECT_THROW(browser->checkTakesFiles(1, {}, {}), PlimCore::BrowserRefused) << "nor is the person asked for it";
  EXPECT_THROW(click("Photo"), PlimCore::BrowserBlocked);
  browser->checkTakesFiles(1, {}, {});
  browser->attach({file}, {}, {});
  EXPECT_EQ(browser->focus("m1")->window, "cat.png");
}

TEST_F(PrivateBrowserTest, GivesAFileWhereOneIsTaken) {
  const std::string page =
      "<input type=file accept=.pdf aria-label=Bill onchange='document.title = files[0].name'><p>Drop";
  const Base::Path file = folder / "cat.png";
  Base::writeFile(file, "cat");
  for (const char* tab : {"m1", "m2"}) show(page, tab);
  EXPECT_THROW(browser->checkTakesFiles(1, {}, {}), PlimCore::BrowserRefused) << "no tab can be named there";
  for (const char* tab : {"m1", "m2"}) EXPECT_THROW(click("Bill", tab), PlimCore::BrowserBlocked);
  EXPECT_EQ(browser->waitingForFile(), "m2") << "used last";
  EXPECT_THROW(browser->checkTakesFiles(1, find("Drop"), {}), PlimCore::BrowserRefused);
  EXPECT_THROW(browser->checkTakesFiles(2, find("Bill"), {}), PlimCore::BrowserRefused);
  browser->attach({file}, find("Bill"), {});
  EXPECT_THAT(browser->focus("m1")->notes, testing::Contains(HasSubstr("asks for .pdf")));
  EXPECT_THAT(outline(), HasSubstr("AXButton \"Bill\" = \"cat.png\""));
}

TEST_F(PrivateBrowserTest, FollowsTheWindowOfASignInUntilItCloses) {
  serve("/sign?code=s3cret", "<button onclick=\"opener.document.title = 'signed in'; window.close()\">Allow</button>");
  show("<button onclick=\"open('/sign?code=s3cret', 'w', 'width=300')\">Sign in</button>");
  click("Sign in");
  std::string window;
  ASSERT_TRUE(eventually([&] {
    for (const auto& each : browser->list()) {
      if (each.app.starts_with("plim.browser/w")) window = each.app.substr(13);
    }
    return !window.empty() && outline(window).find("Allow") != std::string::npos;
  }));
  browser->focus("m1");
  click("Allow", window);
  ASSERT_TRUE(eventually([&] { return browser->list().size() == 1; }));
  const auto focus = browser->focus(window);
  EXPECT_EQ(focus->bundleID, "plim.browser/m1");
  EXPECT_EQ(focus->window, "signed in");
  ASSERT_EQ(focus->notes.size(), 1U);
  EXPECT_THAT(focus->notes[0], testing::AllOf(HasSubstr("closed itself at"), Not(HasSubstr("s3cret"))));
}

TEST_F(PrivateBrowserTest, TellsWhatItsHandsDo) {
  show(R"(<body style="margin:0;height:3000px"><div id=box role=button aria-label=Box
    style="position:absolute;left:0;top:0;width:640px;height:400px" onmouseover="document.title = 'over'"
    onclick="document.title = 'clicked'" oncontextmenu="document.title = 'menu'"></div>)");
  browser->hover(find("Box"));
  EXPECT_EQ(browser->focus("m1")->window, "over");
  browser->click(find("Box"), PlimCore::MouseButton::right, 1);
  EXPECT_EQ(browser->focus("m1")->window, "menu");
  browser->scroll(find("Box"), 0, 400);
  browser->key(PlimCore::KeyCombo{.key = "end"}, "m1");
  using Pointer = PlimProtocol::BrowserPointer;
  using Kind = Pointer::Kind;
  EXPECT_THAT(steps, ElementsAre(Pointer{.tab = "m1", .kind = Kind::hover, .x = 0.25, .y = 0.25},
                                 Pointer{.tab = "m1", .kind = Kind::rightClick, .x = 0.25, .y = 0.25},
                                 Pointer{.tab = "m1", .kind = Kind::scroll, .x = 0.25, .y = 0.25, .dx = 0, .dy = 0.5},
                                 Pointer{.tab = "m1", .kind = Kind::key, .count = 1}));
}

TEST_F(PrivateBrowserTest, ShowsAFileWithThoseOfItsFolderAlone) {
  const Base::Path reports = folder / "my reports";
  Base::writeFile(folder / "secret.txt", "s3cret");
  Base::writeFile(reports / "chart.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='30' height='20'/>");
  serve("/leak", "leaked");
  Base::writeFile(reports / "a b.html", R"(<title>Report</title><img src=chart.svg onload="this.alt = 'Chart'">
    <iframe src=/../secret.txt></iframe><iframe src=")" +
                                            (folder / "secret.txt").string() +
                                            R"("></iframe><p id=p>none</p><script>
    fetch('chart.svg').then(() => p.textContent = 'read', () => p.textContent = 'kept')
    new Image().src = ')" + server.address() +
                                            R"(/leak'</script>)");
  browser->open("file://" + reports.string() + "/a%20b.html", "m1");
  EXPECT_TRUE(eventually([&] { return outline().find("kept") != std::string::npos; }));
  EXPECT_THAT(outline(), testing::AllOf(HasSubstr("Chart"), Not(HasSubstr("s3cret"))));
  EXPECT_EQ(browser->list()[0].page, "file://" + reports.string() + "/a%20b.html");
  EXPECT_TRUE(server.requests().empty());
}

TEST_F(PrivateBrowserTest, ALocalPageTakesNoSecretApart) {
  filter.know("Tide-q7w2x9", "{{secret:2}}");
  Base::writeFile(folder / "page.html", R"(<p id=p>none</p><script src=keys.js></script>
    <script>p.textContent = [...key, ...' and ', ...'Tide-q7w2x9'].join('.')</script>)");
  for (const char* word : {"key", "cl\xe9"}) {  // the second as older editors write it
    Base::writeFile(folder / "keys.js", "const key = 'Tide-q7w2x9' // " + std::string(word));
    browser->open("file://" + (folder / "page.html").string(), "m1");
    EXPECT_TRUE(eventually([&] { return outline().find(". .a.n.d. .") != std::string::npos; })) << outline();
    EXPECT_THAT(outline(), Not(HasSubstr("T.i.d.e")));
  }
}

TEST_F(PrivateBrowserTest, ALocalPageGoesNowhereByItself) {
  const Base::Path file = folder / "going.html";
  serve("/leak", "leaked");
  serve("/next", "<h1>Next</h1>");
  Base::writeFile(file, "<h1>Going</h1><script>setTimeout(() => location = '" + server.address() +
                            "/leak?' + document.body.innerText, 50)</script>");
  browser->open("file://" + file.string(), "m1");
  EXPECT_TRUE(eventually([&] { return browser->list()[0].page.find("/leak") != std::string::npos; }));
  EXPECT_TRUE(server.requests().empty());
  // The browser itself tries it again a moment later.
  EXPECT_FALSE(eventually([&] { return !server.requests().empty(); }, std::chrono::seconds(3)));
  // Where its agent goes instead may lead on.
  Base::writeFile(file, "<h1>Staying</h1><script>onbeforeunload = () => { setTimeout(() => location = '" +
                            server.address() + "/leak?late', 0) }</script>");
  serve("/begin", "<script>location = '/next'</script>");
  for (int i = 0; i < 20; i++) {
    browser->open("file://" + file.string(), "m1");
    browser->open(server.address() + (i % 2 ? "/next#part" : "/begin"), "m1");
    EXPECT_TRUE(eventually([&] { return outline().find("Next") != std::string::npos; })) << "its agent may";
  }
  EXPECT_THROW(browser->key({"left", {"option"}}, "m1"), PlimCore::BrowserRefused) << "it would be shown unguarded";
  for (const auto& each : server.requests()) EXPECT_THAT(each.path, Not(HasSubstr("leak")));
}

TEST_F(PrivateBrowserTest, AsksForNoPageOfANewWindowBeforeThePersonAgrees) {
  using PlimCore::AskChoice;
  rules.popup = PlimCore::PopupRule::ask;
  serve("/in", "<h1>Sign in</h1>");
  const auto wasAskedFor = [&] {
    return std::ranges::any_of(server.requests(), [](const auto& each) { return each.path == "/in"; });
  };
  for (const char* opens :
       {"window.open('/in?code=x1')", "const its = window.open(''); setTimeout(() => its.location = '/in', 50)"}) {
    SCOPED_TRACE(opens);
    says = AskChoice{AskChoice::Kind::decline, {}};
    const std::string page =
        "<title>-</title><button onclick=\"" + std::string(opens) + "; document.title = 'went on'\">Open</button>";
    show(page);
    click("Open");
    EXPECT_EQ(*browser->focus("m1")->window, "went on");
    EXPECT_THAT(question, HasSubstr(server.address() + "/in"));
    EXPECT_FALSE(wasAskedFor());
    EXPECT_EQ(browser->list().size(), 1);
  }
  says = AskChoice::answering(PlimCore::PageAnswer::follow);
  click("Open");
  ASSERT_EQ(browser->list().size(), 2);
  const std::string window = PlimCore::PlimBrowser::tab(browser->list()[1].app).value();
  EXPECT_TRUE(eventually([&] { return outline(window).find("Sign in") != std::string::npos; }));
  rules.popup = PlimCore::PopupRule::follow;
  click("Open");
  EXPECT_EQ(browser->list().size(), 3);
}

TEST_F(PrivateBrowserTest, KnowsAFormThatSignsIn) {
  serve("/other", "<input type=password aria-label=Framed>");
  show("<input aria-label=Account value=ann><input type=password aria-label=Secret>");
  EXPECT_TRUE(browser->focusLonePassword("m1"));
  EXPECT_EQ(browser->focus("m1")->element->label, "Secret");
  browser->type("wrong", "m1");
  EXPECT_EQ(browser->focusedInput("m1"), PlimCore::FocusedInput::of("password 5"));
  EXPECT_EQ(browser->place({PlimCore::Action::Type{""}}, "m1")->text(), server.address());

  show("<input type=password aria-invalid=true><p role=alert>Wrong password</p><iframe src=" +
       std::string("http://127.0.0.1:") + std::to_string(server.port()) + "/other></iframe>");
  EXPECT_TRUE(eventually([&] { return outline().find("Framed") != std::string::npos; }));
  EXPECT_FALSE(browser->focusLonePassword("m1")) << "there are two";
  const auto look = browser->signInLook("m1", 4);
  EXPECT_TRUE(look->passwordShown && look->invalid);
  EXPECT_THAT(look->alerts, ElementsAre("Wrong password"));
}

TEST_F(PrivateBrowserTest, HidesWhatTheListSays) {
  styles = ".ad{display:none!important}";
  show("<p class=ad>Buy</p><p>Read</p>");
  EXPECT_THAT(outline(), testing::AllOf(HasSubstr("Read"), Not(HasSubstr("Buy"))));
}

TEST_F(PrivateBrowserTest, HoldsAPrivateKeyThatAPageGives) {
  rules.download = PlimCore::DownloadRule::save;
  serve("/id.bin", "KEY");
  show("<a href=/id.bin download>Get</a>");
  click("Get");
  std::vector<std::string> notes;
  EXPECT_TRUE(eventually([&] {
    const auto focus = browser->focus("m1");
    notes.insert(notes.end(), focus->notes.begin(), focus->notes.end());
    return notes.size() == 2;
  }));
  EXPECT_THAT(notes.back(), HasSubstr("{{secret:1}}"));
}

/// Where a page may use passkeys: a host with a name.
constexpr std::string_view passkeyPage = R"html(<button onclick="sign()">Sign in</button>
  <button onclick="make()">Make</button><script>
  const bytes = text => new TextEncoder().encode(text)
  const count = it => new DataView(it.response.authenticatorData || it.response.getAuthenticatorData()).getUint32(33)
  const tell = call => call.then(it => document.title = it.id + ' ' + count(it), error => document.title = error.name)
  const sign = () => tell(navigator.credentials.get({publicKey: {challenge: bytes('c'), rpId: 'localhost', timeout: 500}}))
  const make = () => tell(navigator.credentials.create({publicKey: {challenge: bytes('c'), rp: {name: 'Shop'},
    user: {id: bytes('7'), name: 'ann', displayName: 'Ann'}, pubKeyCredParams: [-8, -7, -257].map(alg => ({type: 'public-key', alg})),
    authenticatorSelection: {residentKey: 'required'}}}))
  </script>)html";

TEST_F(PrivateBrowserTest, LendsAPasskeyForOneSignIn) {
  serve("/login", passkeyPage);
  browser->open(server.address() + "/login", "m1");
  const std::string key = *Base::fromBase64(
      "MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgmzKSlqpEOsrIW6YqF5HbRE8s/"
      "Aha+Q5xeEmCWCaCckGhRANCAAREr3QLiaryejAryK2ZVntdp23TXzPXvT4/aD/"
      "NRsJQ69yIYJ2LHdOhnXW0mwnIMoiC9GwhWKGsuZFSXLextpH4");
  browser->lend({"localhost", "ann", {"credential-1"}, {"7"}}, key, "m1");
  click("Sign in");
  EXPECT_TRUE(eventually([&] { return browser->focus("m1")->window == Base::base64URL("credential-1") + " 0"; }))
      << "sites that count take more for a copied key";
  auto isLogged = [&](const std::string& line) {
    std::lock_guard hold(lock);
    return std::ranges::count(log, line) == 1;
  };
  EXPECT_TRUE(eventually([&] { return isLogged("passkey taken back from tab m1: it signed in on localhost"); }));
  click("Sign in");
  EXPECT_TRUE(eventually([&] { return browser->focus("m1")->window == "NotAllowedError"; }));

  // A second loan of the same passkey ends too.
  policy.agentApprovalHold = 0.3;
  for (int i = 0; i < 2; i++) browser->lend({"localhost", "ann", {"credential-1"}, {"7"}}, key, "m1");
  EXPECT_TRUE(eventually([&] { return isLogged("passkey taken back from tab m1: its 0 s passed"); }));
  browser->open(server.address() + "/login", "m1");
  click("Sign in");
  EXPECT_TRUE(eventually([&] { return browser->focus("m1")->window == "NotAllowedError"; }));

  click("Make");
  EXPECT_TRUE(eventually([&] { return isLogged("passkey localhost made in tab m1: kept in the vault"); }));
  ASSERT_EQ(made.size(), 1U);
  EXPECT_EQ(made[0].first.user, "ann");
  EXPECT_NO_THROW(System::P256Key::fromPKCS8(made[0].second)) << "the vault keeps no other kind";
  EXPECT_EQ(made[0].first.userHandle.bytes, "7");
  EXPECT_EQ(browser->focus("m1")->window, Base::base64URL(made[0].first.credential.bytes) + " 0");
}

/// The person sees the tab, and works in it while an agent waits.
class PersonsTurnTest : public PrivateBrowserTest {
 protected:
  using Hand = PlimProtocol::BrowserHand;

  PersonsTurnTest() {
    policy.browserFocusEvery = 0.1;
    policy.browserCaptchaSettle = 0.3;
    browser->watch({{.view = [this](const auto& view) { views.put(view); },
                     .pointer = [this](const auto& step) { pointed.put(step); }}});
  }
  ~PersonsTurnTest() override {
    browser.reset();
    if (HasFailure())
      for (const std::string& each : log) std::cerr << each << "\n";
  }

  void begins(const std::string& kind) {
    const auto turn = turns.take();
    EXPECT_EQ(turn->tab, "m1");
    EXPECT_EQ(turn->kind, kind);
    EXPECT_TRUE(views.take()) << "it is seen before it is tapped";
  }
  bool isLogged(const std::string& line) {
    std::lock_guard hold(lock);
    return std::ranges::any_of(log, [&](const std::string& each) { return each.find(line) != each.npos; });
  }
  void hand(Hand hand) { browser->hand(std::move(hand), "Ann's phone"); }
  void tap(double x, double y) { hand({.tab = "m1", .kind = Hand::Kind::tap, .x = x, .y = y, .held = 0}); }

  Base::Mailbox<PlimProtocol::BrowserView> views;
  Base::Mailbox<PlimProtocol::BrowserPointer> pointed;
};

TEST_F(PersonsTurnTest, SignsInAndSaysDone) {
  show(R"(<body style="margin:0"><input id=name style="position:absolute;left:0;top:0;width:640px;height:400px"
    onkeydown="if (event.key === 'Enter') { alert('Welcome'); document.title = this.value }">)");
  std::optional<std::string> agent;
  Base::Task waiting("agent", [&] { agent = browser->reported({.kind = PlimCore::BlockKind::signIn}, "m1"); });
  begins("sign_in");
  EXPECT_THROW(browser->read("m1"), PlimCore::BrowserBlocked) << "what the person types is not for agents";
  says = PlimCore::AskChoice::answering(PlimCore::PageAnswer::accept);
  tap(0.25, 0.25);
  hand({.tab = "m1", .kind = Hand::Kind::text, .text = "ann"});
  hand({.tab = "m1", .kind = Hand::Kind::key, .text = "return"});
  EXPECT_TRUE(eventually([&] { return isLogged("the person chose"); }));
  hand({.tab = "m1", .kind = Hand::Kind::done});
  waiting.join();
  EXPECT_EQ(agent, server.address() + "/m1");
  EXPECT_EQ(turns.take()->tab, std::nullopt);
  const auto focus = browser->focus("m1");
  EXPECT_EQ(focus->window, "ann");
  EXPECT_THAT(focus->notes, testing::Contains(HasSubstr("the person did the sign_in on localhost in this tab")));
  EXPECT_THAT(ends, ElementsAre("Done on Ann's phone"));
  browser->reported({.kind = PlimCore::BlockKind::signIn}, "m1");
  EXPECT_THAT(browser->focus("m1")->notes, ElementsAre(HasSubstr("moments ago"))) << "and is not asked twice";
  Base::Task again("agent", [&] { browser->reported({.kind = PlimCore::BlockKind::signIn}, "m1"); });
  EXPECT_EQ(turns.take()->tab, "m1") << "but is as soon as the agent says that it still blocks";
  hand({.tab = "m1", .kind = Hand::Kind::done});
  again.join();
}

/// As when their phone is forgotten meanwhile.
TEST_F(PersonsTurnTest, WhatComesAfterAStopIsLeft) {
  show(
      R"(<body style="margin:0"><button style="width:640px;height:400px" onclick="document.title += '+'">Pay</button>)");
  Base::Task waiting("agent", [&] { browser->reported({.kind = PlimCore::BlockKind::action}, "m1"); });
  begins("action");
  std::stop_source forgotten;
  {
    const auto scope = Base::stoppingWith(forgotten.get_token());
    for (int i = 0; i < 5; i++) hand({.tab = "m1", .kind = Hand::Kind::tap, .x = 0.25, .y = 0.25, .held = 1});
  }
  EXPECT_TRUE(eventually([&] { return isLogged("tap at"); }));
  forgotten.request_stop();
  hand({.tab = "m1", .kind = Hand::Kind::done});
  waiting.join();
  EXPECT_EQ(browser->focus("m1")->window, "+");
}

TEST_F(PersonsTurnTest, HearsThatAFileIsAskedForAfterwards) {
  show(R"(<body style="margin:0"><input type=file style="position:absolute;left:0;top:0;width:640px;height:400px">)");
  says = PlimCore::AskChoice::answering(PlimCore::PageAnswer::accept);
  Base::Task waiting("agent", [&] {
    EXPECT_THROW(browser->reported({.kind = PlimCore::BlockKind::signIn}, "m1"), PlimCore::BrowserBlocked)
        << "the agent brings the file";
  });
  begins("sign_in");
  EXPECT_TRUE(eventually([&] { return asked == 1; }));
  tap(0.02, 0.02);
  EXPECT_TRUE(eventually([&] { return asked == 2; }));
  EXPECT_THAT(question, HasSubstr("pick the file"));
  hand({.tab = "m1", .kind = Hand::Kind::done});
  waiting.join();
}

TEST_F(PersonsTurnTest, EachStepIsAskedForItself) {
  show("<p>a</p>");
  for (const char* why : {"Pay", "Pay", "Confirm the address"}) {
    Base::Task waiting("agent", [&] { browser->reported({PlimCore::BlockKind::action, {}, why}, "m1"); });
    EXPECT_EQ(turns.take()->tab, "m1");
    hand({.tab = "m1", .kind = Hand::Kind::done});
    waiting.join();
    EXPECT_EQ(turns.take()->tab, std::nullopt);
  }
  EXPECT_THAT(ends, SizeIs(3)) << "the second payment is another one";
}

TEST_F(PersonsTurnTest, ChoosesFromListsAndTypesDates) {
  show(
      R"(<body style="margin:0"><select aria-label=Color style="position:absolute;left:0;top:0;width:640px;height:80px">
    <option>Red<option style="height:200px">Green</select>
    <input type=date aria-label=Day style="position:absolute;left:0;top:600px;width:640px;height:80px"
      onchange="document.title = this.value">)");
  Base::Task waiting("agent", [&] { browser->reported({.kind = PlimCore::BlockKind::action}, "m1"); });
  begins("action");
  tap(0.25, 0.05);
  tap(0.25, 0.25);
  tap(0.01, 0.8);
  hand({.tab = "m1", .kind = Hand::Kind::text, .text = "01312027"});
  hand({.tab = "m1", .kind = Hand::Kind::done});
  waiting.join();
  EXPECT_THAT(outline(), HasSubstr("\"Color\" = \"Green\""));
  EXPECT_EQ(browser->focus("m1")->window, "2027-01-31");
}

/// What they typed is for the page alone: its fields hide it, and passwords are known wherever a page repeats them.
TEST_F(PersonsTurnTest, TypesWhatNoAgentReads) {
  const std::string at = "style='position:absolute;left:0;width:640px;height:80px;top:";
  serve("/in", "<p>Welcome</p>");
  show("<body style='margin:0'><input aria-label=Street " + at + "0'><input id=pw type=password aria-label=Word " + at +
       "200px' onkeydown=\"if (event.key === 'Enter') this.value === 'right horse 7' ? location = '/in' "
       ": this.value = ''\"><button onclick=\"pw.type = 'text'\" " +
       at + "400px'>Show</button>");
  Base::Task waiting("agent", [&] { browser->reported({.kind = PlimCore::BlockKind::signIn}, "m1"); });
  begins("sign_in");
  const auto type = [&](const std::string& text) {
    for (char each : text)
      browser->hand({.tab = "m1", .kind = Hand::Kind::text, .text = std::string(1, each)}, "Phone");
  };
  const auto press = [&](const char* key) {
    browser->hand({.tab = "m1", .kind = Hand::Kind::key, .text = key}, "Phone");
  };
  tap(0.1, 0.05);
  type("Elm Road 5");
  tap(0.1, 0.3);
  type("wrong horse");
  press("return");
  type("right horse");
  tap(0.1, 0.55);
  tap(0.45, 0.3);
  type(" 78");
  press("delete");
  EXPECT_THROW(browser->close("m1"), PlimCore::BrowserBlocked) << "while the person works there";
  browser->hand({.tab = "m1", .kind = Hand::Kind::done}, "Phone");
  waiting.join();
  EXPECT_THAT(outline(), testing::AllOf(testing::Not(HasSubstr("Elm")), testing::Not(HasSubstr("horse"))));
  std::lock_guard hold(lock);
  EXPECT_THAT(passwords, ElementsAre("wrong horse", "right horse 7"));
}

TEST_F(PersonsTurnTest, GoesOnInAWindowUntilItCloses) {
  const std::string button = "style='position:absolute;left:0;top:0;width:200px;height:200px'";
  serve("/sign", "<button " + button + " onclick=\"opener.document.title = 'in'; window.close()\">Allow</button>");
  show("<button " + button + " onclick=\"open('/sign', '', 'width=400,height=400')\">Sign in with</button>");
  Base::Task waiting("agent", [&] { browser->reported({.kind = PlimCore::BlockKind::signIn}, "m1"); });
  begins("sign_in");
  for (int times = 0; times < 2; times++) {
    tap(0.05, 0.05);
    const std::string window = *turns.take()->tab;
    EXPECT_TRUE(window.starts_with("w"));
    EXPECT_THROW(browser->read(window), PlimCore::BrowserBlocked);
    EXPECT_TRUE(eventually([&] { return views.take()->tab == window; }));
    if (times == 0) {
      hand({.tab = window, .kind = Hand::Kind::decline});  // back to the page that opened it
    } else {
      hand({.tab = window, .kind = Hand::Kind::tap, .x = 0.1, .y = 0.1});
    }
    EXPECT_EQ(turns.take()->tab, "m1");
    EXPECT_TRUE(eventually([&] { return views.take()->tab == "m1"; }));
  }
  hand({.tab = "m1", .kind = Hand::Kind::done});
  waiting.join();
  EXPECT_EQ(browser->focus("m1")->window, "in");
  EXPECT_EQ(browser->list().size(), 1U);
}

/// A form's "Terms" open a tab of their own. There the card has a button that leads back to the form.
TEST_F(PersonsTurnTest, LeadsBackFromATabThatALinkOpened) {
  says = PlimCore::AskChoice{PlimCore::AskChoice::Kind::back, {}};
  serve("/terms", "<p>Terms</p>");
  show("<a href=/terms target=_blank style='position:absolute;left:0;top:0;width:200px;height:200px'>Terms</a>");
  Base::Task waiting("agent", [&] { browser->reported({.kind = PlimCore::BlockKind::action}, "m1"); });
  begins("action");
  tap(0.05, 0.05);
  EXPECT_TRUE(turns.take()->tab->starts_with("w"));
  EXPECT_EQ(turns.take()->tab, "m1");
  hand({.tab = "m1", .kind = Hand::Kind::done});
  waiting.join();
  EXPECT_EQ(browser->list().size(), 1U);
}

TEST_F(PersonsTurnTest, TakesOneTabAfterTheOther) {
  for (const char* tab : {"m1", "m2"}) show("<p>a</p>", tab);
  std::map<std::string, std::string> ends;
  Base::Tasks agents("agents");
  for (const char* tab : {"m1", "m2"}) {
    agents.start([&, tab = std::string(tab)] {
      std::string end = "done";
      try {
        browser->reported({.kind = PlimCore::BlockKind::signIn}, tab);
      } catch (const PlimCore::BrowserBlocked& blocked) {
        end = blocked.end.word();
      }
      std::lock_guard hold(lock);
      ends[tab] = end;
    });
  }
  const std::string first = *turns.take()->tab, second = first == "m1" ? "m2" : "m1";
  hand({.tab = second, .kind = Hand::Kind::done});
  hand({.tab = first, .kind = Hand::Kind::decline});
  EXPECT_EQ(turns.take()->tab, std::nullopt);
  EXPECT_EQ(turns.take()->tab, second);
  browser->unseen(second);
  EXPECT_TRUE(eventually([&] {
    std::lock_guard hold(lock);
    return ends.size() == 2;
  }));
  EXPECT_EQ(ends[first], "declined");
  EXPECT_EQ(browser->list().size(), 2U);
}

TEST_F(PersonsTurnTest, ShowsTheTabUsedLast) {
  const std::string moving = "<p id=p></p><script>setInterval(() => p.textContent = Date.now(), 50)</script>";
  for (const char* tab : {"m1", "m2"}) show(moving, tab);
  for (const char* tab : {"m1", "m2"}) {
    browser->read(tab);
    EXPECT_TRUE(eventually([&] {
      const auto view = views.take();
      return view->tab == tab && view->url == server.address() + "/" + tab && view->jpeg.starts_with("\xff\xd8");
    }));
  }
  browser->key(PlimCore::KeyCombo{.key = "end"}, "m1");
  EXPECT_EQ(pointed.take()->tab, "m1");
  browser->watch({});
  EXPECT_TRUE(eventually([&] { return !views.takeNow(); }));
}

TEST_F(PersonsTurnTest, PassesACaptchaWithTaps) {
  serve("/recaptcha/anchor", "");
  show(R"(<body style="margin:0"><button>Next</button><iframe id=box src="/recaptcha/anchor"
    style="position:absolute;left:640px;top:400px;width:300px;height:80px"></iframe>
    <script>onclick = () => box.remove()</script>)");
  EXPECT_TRUE(eventually([&] { return isLogged("captcha on"); }));
  says = PlimCore::AskChoice{PlimCore::AskChoice::Kind::live, {}};
  const std::string next = find("Next");
  Base::Task waiting("agent", [&] { browser->click(next, PlimCore::MouseButton::left, 1); });
  const auto turn = turns.take();
  ASSERT_TRUE(turn->focus);
  EXPECT_LT((*turn->focus)[0], 0.5);
  EXPECT_GT((*turn->focus)[0] + (*turn->focus)[2], 0.73);
  EXPECT_TRUE(eventually([&] {
    tap(0.1, 0.9);
    return isLogged("let the tab through");
  }));
  waiting.join();
}

TEST_F(PersonsTurnTest, TypesTheLettersOfACaptcha) {
  show(R"(<img alt=captcha width=100 height=30 src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>">
    <input name=captcha aria-label=Letters><input aria-label=Other><button>Next</button>)");
  EXPECT_TRUE(eventually([&] { return isLogged("captcha on"); }));
  letters = " aB3 ";
  click("Next");
  EXPECT_THAT(outline(), HasSubstr("\"Letters\" = \"aB3\""));
  EXPECT_THAT(browser->focus("m1")->notes, testing::Contains(HasSubstr("the form is not sent yet")));
}

TEST_F(PrivateBrowserTest, StartsAgainAfterItWasKilledAndTellsWhatIsLost) {
  show("<p>here</p>");
  kill(process(), SIGKILL);
  ASSERT_TRUE(eventually([&] { return browser->list().empty(); }));
  try {
    browser->read("m1");
    ADD_FAILURE() << "a lost tab was read";
  } catch (const PlimCore::BrowserTabLost& lost) {
    EXPECT_EQ(lost.page, server.address() + "/m1");
  }
  show("<p>here again</p>");
  EXPECT_THAT(outline(), HasSubstr("here again"));
}

/// It has no tab yet, and counts as used.
TEST_F(PrivateBrowserTest, StaysWhileItsFirstPageOpens) {
  browser.reset();
  policy.browserIdleLook = 0.01;
  browser = start();
  for (int i = 0; i < 4; i++) {
    show("<p>here</p>");
    browser->close("m1");
  }
  EXPECT_TRUE(eventually([&] { return kill(process(), 0) != 0; })) << "and quits afterwards";
}

TEST_F(PrivateBrowserTest, KeepsSignInsAndNoProcess) {
  show("<script>document.cookie = 'who=ann; max-age=9999'</script>");
  const pid_t first = process();
  browser.reset();
  EXPECT_NE(kill(first, 0), 0);
  browser = start();
  show("<p id=p></p><script>p.textContent = document.cookie</script>");
  EXPECT_THAT(outline(), HasSubstr("who=ann"));
}

TEST_F(PrivateBrowserTest, LeavesNothingThatWasSentInTheClear) {
  constexpr std::string_view value = "Vm3kQz8LpR2xYt6N";
  const auto read = [&](const Base::Path& file) { return Base::readFile(file).value_or(""); };
  const Base::Path sessions = folder / "browser/Default/Sessions", tabs = folder / "browser-tabs.json";
  for (const char* way : {"post", "get"}) {
    show("<form action=/sent method=" + std::string(way) + "><input name=code aria-label=Code></form>");
    click("Code");
    browser->type(std::string(value) + "\n", "m1");
    EXPECT_TRUE(eventually([&] { return browser->list().front().page.find("/sent") != std::string::npos; })) << way;
  }
  EXPECT_TRUE(eventually([&] { return read(tabs).find("/sent?code=") != std::string::npos; }));
  EXPECT_EQ(read(tabs).find(value), std::string::npos);
  EXPECT_TRUE(eventually([&] { return std::filesystem::exists(sessions); }));
  browser.reset();
  EXPECT_FALSE(std::filesystem::exists(sessions));
}

TEST_F(PrivateBrowserTest, ClosesTheTabUsedLongestAgo) {
  policy.browserTabsMax = 2;
  for (const char* tab : {"m1", "m2"}) show("<p>a</p>", tab);
  browser->read("m1");
  show("<p>a</p>", "m3");
  EXPECT_THROW(browser->read("m2"), PlimCore::BrowserTabLost);
  EXPECT_EQ(browser->list().size(), 2U);
  EXPECT_THROW(browser->read({}), PlimCore::BrowserTabUnnamed);
  EXPECT_THROW(browser->open("chrome://settings", "m3"), PlimCore::BrowserUnavailable);
}

TEST_F(PrivateBrowserTest, ClosesTabsWithUnsentInputLast) {
  policy.browserTabsMax = 3;
  const auto fill = [&](const char* tab) { browser->setValue(find("Name", tab), "Ann", {}); };
  const auto showForm = [&](const char* tab) {
    show("<input aria-label=Name>", tab);
    return browser->focus(tab)->notes;
  };
  showForm("m1");
  fill("m1");
  showForm("m2");
  fill("m2");
  showForm("m2");  // what was typed there has gone with its page
  showForm("m3");
  fill("m3");
  EXPECT_THAT(showForm("m4"), ElementsAre(testing::AllOf(HasSubstr("plim.browser/m2"), Not(HasSubstr("lost")))));
  EXPECT_THAT(outline("m3"), HasSubstr("Ann"));
  EXPECT_THAT(outline("m4"), Not(HasSubstr("Ann")));
  // The one in use stays, too.
  EXPECT_THAT(showForm("m5"), ElementsAre(testing::AllOf(HasSubstr("plim.browser/m1"), HasSubstr("lost"))));
}

TEST_F(PrivateBrowserTest, LeavesEachAgentItsShareOfTheTabs) {
  policy.browserTabsMax = 3;
  auto showFor = [&](const char* agent, const char* tab) {
    auto bound = PlimCore::Actor::current.with(PlimCore::Actor::agent(PlimCore::AgentDoor::local, agent, agent));
    show("<p>a</p>", tab);
  };
  showFor("ann", "m1");
  for (const char* tab : {"m2", "m3", "m4", "m5"}) showFor("bob", tab);
  EXPECT_NO_THROW(browser->read("m1")) << "used longest ago, but her only one";
  EXPECT_THROW(browser->read("m3"), PlimCore::BrowserTabLost);
  showFor("ann", "m6");
  EXPECT_NO_THROW(browser->read("m1"));
  EXPECT_THROW(browser->read("m4"), PlimCore::BrowserTabLost);
}

}  // namespace
