#include "Base/Text/Text.h"
#include "Fakes/BrowserBench.h"
#include "Fakes/PersonStepRunner.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimHost/Browser/BrowserActs.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

/// The tab of a real browser as the tools see it.
struct TabObserver : FakeObserver {
  PlimBrowserEngine::AgentBrowser* browser = nullptr;

  PlimCore::AXSnapshot outline(const OutlineWish&) override { return browser->read("m1"); }
  std::optional<PlimCore::AXFocus> settledFocus(const App&, const std::optional<Seen>&) override {
    return browser->focus("m1");
  }
  std::optional<PlimCore::FocusedInput> focusedInput(const std::string&) override {
    return browser->focusedInput("m1");
  }
  bool focusLonePassword(const std::string&) override { return browser->focusLonePassword("m1"); }
  PlimCore::AccountShown accountShown(const std::string&, const std::string& account) override {
    return browser->accountShown(account, "m1");
  }
  std::optional<PlimCore::AXNode> inPage(const std::string& element, const App&) override {
    return browser->element(element, "m1");
  }
};

/// What a person lets an agent put into a page, from the card to the page.
class SignInPageTest : public BrowserBench::PrivateBrowserTest {
 protected:
  SignInPageTest() {
    steps.observer.browser = browser.get();
    steps.session.sink.onPerform = [this](const PlimCore::Action& action) {
      plim_host::act(*browser, action, "plim.browser/m1", steps.session.policy);
    };
    steps.session.sink.onConceal = [this] { browser->conceal("focused", "m1"); };
  }
  void open(const std::string& html) {
    show(html);
    steps.session.sink.landing = browser->place({PlimCore::Action::Type{""}}, "m1");
  }
  void keep(const std::string& account, const std::string& password) {
    PlimCore::VaultItem item{.name = account, .kind = PlimCore::VaultKind::login(account + "@a.example")};
    item.places = {
        PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(server.address()), PlimCore::VaultSite::Match::site)};
    steps.vault->keep(password, item);
  }
  std::string call(const std::string& tool, const std::string& more = "") {
    return steps.call(tool, R"({"app":"plim.browser/m1")" + more + "}");
  }
  PersonStepRunner<TabObserver> steps;
};

constexpr std::string_view form = R"html(<form onsubmit="event.preventDefault(); document.title =
  [...this.elements].map(it => it.value).join('/')"><input type=email aria-label=Email value=bob@a.example>
  <input type=password aria-label=Password value=old><button>Go</button></form>)html";

TEST_F(SignInPageTest, ThePickedLoginReplacesTheOneThatStoodThere) {
  keep("ann", "pass-ann");
  keep("bob", "pass-bob");
  open(std::string(form));
  steps.desk.answer = {PlimMCP::Picked::tapped(2), {}};
  EXPECT_THAT(call("sign_in"), AllOf(HasSubstr(R"("signed_in":"ann")"), Not(HasSubstr("pass-ann"))));
  click("Go");
  EXPECT_EQ(browser->focus("m1")->window, "ann@a.example/pass-ann/");
}

/// Whatever stands in the account's field, also what nobody can change.
TEST_F(SignInPageTest, ALoginWithoutAnAccountBringsItsPasswordAlone) {
  keep("ann", "pass-ann");
  PlimCore::VaultItem item = steps.vault->items().at(0).item;
  item.kind = PlimCore::VaultKind::login("");
  steps.vault->describe(item);
  steps.desk.answer = {PlimMCP::Picked::tapped(2), {}};
  for (const char* account : {"value=bob@a.example", "value=bob@a.example readonly", "value=''"}) {
    open(Base::replaced(form, "value=bob@a.example", account));
    EXPECT_THAT(call("sign_in"), HasSubstr(R"("signed_in":"ann")")) << account;
    click("Go");
    const std::string its = std::string(account).find("bob") == std::string::npos ? "" : "bob@a.example";
    EXPECT_EQ(browser->focus("m1")->window, its + "/pass-ann/");
  }
}

TEST_F(SignInPageTest, ASecondCodeReplacesTheFirstAndStaysUnseen) {
  open(R"html(<input aria-label=Code onkeydown="if (event.key == 'Enter') document.title = 'got ' + this.value">
    <button>Other</button>)html");
  click("Other");
  EXPECT_THAT(call("hand_over", R"(,"kind":"code")"), HasSubstr("no_field"));
  EXPECT_TRUE(steps.desk.asked.empty()) << "nobody is asked for what would go nowhere";
  click("Code");
  for (const char* code : {"1112", "4821"}) {
    steps.desk.answer = {PlimMCP::Picked::tapped(2), code};
    EXPECT_THAT(call("hand_over", R"(,"kind":"code")"), AllOf(HasSubstr(R"("field_holds":4)"), Not(HasSubstr(code))));
    EXPECT_THAT(outline(), Not(HasSubstr(code)));
  }
  browser->key(PlimCore::KeyCombo{.key = "return"}, "m1");
  EXPECT_EQ(browser->focus("m1")->window, "got 4821");
}

}  // namespace
