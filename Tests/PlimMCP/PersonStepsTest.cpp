#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/PersonStepRunner.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimMCP/Keys/ShelfRoles.h"

using namespace PlimMCP;
using PlimCore::Action;
using PlimCore::FieldFocus;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

/// A page whose second field is for the password: Tab goes there.
struct Page : FakeObserver {
  std::optional<PlimCore::FocusedInput> focusedInput(const std::string&) override {
    const auto done = sink->performed();
    const bool tabbed = std::ranges::any_of(done, [](const auto& each) {
      const auto* key = each.action.template as<Action::Key>();
      return key && key->combo.key == "tab";
    });
    return tabbed ? afterTab : first;
  }
  std::optional<PlimCore::SignInLook> signInLook(const std::string&) override { return look; }
  /// The focus goes on with each look.
  std::optional<PlimCore::AXNode> inPage(const std::string&, const App&) override {
    if (focused.empty()) return std::nullopt;
    PlimCore::AXNode field{.role = "AXTextField", .label = focused.front()};
    if (focused.size() > 1) focused.erase(focused.begin());
    return field;
  }
  PlimCore::AccountShown accountShown(const std::string&, const std::string&) override { return account; }

  FakeSink* sink = nullptr;
  std::vector<std::string> focused;
  std::optional<PlimCore::FocusedInput> first{{FieldFocus::text, 0}}, afterTab{{FieldFocus::password, 3}};
  std::optional<PlimCore::SignInLook> look;
  PlimCore::AccountShown account = PlimCore::AccountShown::fits;
};

struct PersonSteps : testing::Test, PersonStepRunner<Page> {
  PersonSteps() {
    session.sink.landing = page("https://shop.example");
    observer.sink = &session.sink;
  }
  static PlimCore::SignInPlace page(const char* address) {
    return PlimCore::SignInPlace::page(*PlimCore::WebOrigin::of(address));
  }

  void press(int64_t button, std::optional<std::string> text = {}) {
    desk.answer = {Picked::tapped(button), std::move(text)};
  }
  void keepLogin(const std::string& name, const char* address = "https://shop.example",
                 PlimCore::VaultAgents agents = PlimCore::VaultAgents::all) {
    PlimCore::VaultItem item{.name = name, .kind = PlimCore::VaultKind::login("ann"), .agents = agents};
    item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(address), PlimCore::VaultSite::Match::site)};
    vault->keep("pass-" + name, item);
  }
  /// What was typed and pressed, with the values in place.
  std::vector<std::string> typed() const {
    std::vector<std::string> all;
    for (const auto& each : session.sink.performed()) {
      if (auto* it = each.action.as<Action::Type>()) all.push_back(it->text);
      if (auto* it = each.action.as<Action::SetValue>()) all.push_back(it->element + "=" + it->value);
      if (auto* it = each.action.as<Action::Key>()) {
        std::string keys;
        for (const std::string& modifier : it->combo.modifiers) keys += modifier + "+";
        all.push_back(keys + it->combo.key);
      }
    }
    return all;
  }
};

TEST_F(PersonSteps, ALoginGoesInUnseen) {
  keepLogin("other", "https://else.example");
  keepLogin("hidden", "https://shop.example", PlimCore::VaultAgents::none);
  keepLogin("shop");
  press(2);
  const std::string answer = call("sign_in", R"({"app":"org.app"})");
  EXPECT_THAT(answer, AllOf(HasSubstr(R"("signed_in":"shop")"), HasSubstr(R"("part":"account")"),
                            HasSubstr(R"("part":"password")"), HasSubstr(R"("held_before":3)"),
                            HasSubstr("\"matched\":\"shop goes with shop.example by ")));
  EXPECT_THAT(answer, AllOf(Not(HasSubstr("pass-shop")), Not(HasSubstr("\"ann"))));
  EXPECT_THAT(typed(), ElementsAre("ann", "tab", "cmd+a", "pass-shop")) << "what the field held is replaced";
  const PersonDesk::Pick& card = desk.picks.at(0);
  EXPECT_THAT(desk.buttons(), ElementsAre("Decline", "I'll do it", "shop · ann"));
  EXPECT_EQ(say(card.text, PlimWords::Lang::en),
            "The agent wants to sign in on shop.example. Pick the login to enter.");
  EXPECT_THAT(card.vault, ElementsAre(2));
  EXPECT_EQ(card.auto_, (PlimCore::AutoAnswer{PlimCore::CardNeed::yes, 2}));
}

TEST_F(PersonSteps, ThePasswordStaysOutOfOtherFields) {
  keepLogin("shop");
  press(2);
  observer.afterTab = {{FieldFocus::text, 0}};
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"), StartsWith("no_password_field: the account of shop went in"));
  EXPECT_THAT(typed(), ElementsAre("ann", "tab", "shift+tab"));
  EXPECT_THAT(call("type", R"({"app":"org.app","text":"my {{vault:shop}}"})"),
              StartsWith("no_password_field: a login's password is typed on its own"));
}

TEST_F(PersonSteps, APageThatAsksAgainGetsThePasswordAlone) {
  keepLogin("shop");
  press(2);
  observer.first = {{FieldFocus::password, 0}};
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"), HasSubstr("the password is in; press the page's button"));
  EXPECT_THAT(typed(), ElementsAre("pass-shop"));
  EXPECT_THAT(say(desk.picks.at(0).text, PlimWords::Lang::en), HasSubstr("enter your password again"));
}

TEST_F(PersonSteps, NothingGoesInWithoutThePersonsPick) {
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"),
              AllOf(StartsWith("no_login: the vault keeps no login for shop.example"), HasSubstr("{{vault:name}}")));
  keepLogin("shop");
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"), StartsWith("asked: the person has the card and has not picked"));
  desk.answer = {Picked::unanswered()};
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"), StartsWith("not_answered: "));
  for (const int64_t button : {-1, 0, 3}) {
    press(button);
    EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"), StartsWith("not_approved: "));
  }
  press(1);
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"), HasSubstr(R"("by_person":"shop.example")"));
  caller.roles = std::make_shared<ShelfRoles>();
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"), StartsWith("no_login: ")) << "this key may not use it";
  EXPECT_THAT(typed(), ElementsAre());

  const std::string first = desk.picks.back().key;
  caller = {.credential = "agent key 2", .subject = "b"};
  call("sign_in", R"({"app":"org.app"})");
  EXPECT_NE(desk.picks.back().key, first) << "another agent's card is its own";
}

TEST_F(PersonSteps, ALoginOfAnotherSiteGoesInOnceThePersonAddsThisOne) {
  keepLogin("work", "https://work.example");
  const char* also = R"({"app":"org.app","also":"work"})";
  for (const int64_t button : {0, 3}) {
    press(button);
    EXPECT_THAT(call("sign_in", also), StartsWith("not_approved: the person did not want work used on shop.example"));
  }
  EXPECT_EQ(vault->items().at(0).item.places.size(), 1);
  press(2);
  EXPECT_THAT(call("sign_in", also),
              AllOf(HasSubstr(R"("added_site":"shop.example")"), HasSubstr(R"("signed_in":"work")")));
  EXPECT_EQ(vault->items().at(0).item.places.size(), 2);
  session.sink.landing = page("http://plain.example");
  EXPECT_THAT(call("sign_in", also), StartsWith("not_https: "));
}

TEST_F(PersonSteps, ARefusedPasswordIsMarked) {
  keepLogin("shop");
  const char* report = R"({"app":"org.app","refused":true})";
  const auto refusal = [&] { return vault->items().at(0).item.refused; };
  EXPECT_THAT(call("sign_in", report), StartsWith("no_sign_in: "));
  observer.first = {{FieldFocus::password, 0}};
  const char* type = R"({"app":"org.app","text":"{{vault:shop}}"})";
  call("type", type);
  EXPECT_THAT(call("sign_in", report), HasSubstr(R"("marked":"shop")"));
  ASSERT_TRUE(refusal());
  EXPECT_EQ(refusal()->by, PlimCore::RefusedSignIn::Teller::agent);
  EXPECT_THAT(call("sign_in", report), HasSubstr(R"("already":true)"));

  observer.look = {{.passwordShown = true}};
  call("type", type);
  observer.look = PlimCore::SignInLook();  // the next page
  EXPECT_THAT(call("key", R"({"app":"org.app","key":"down"})"), Not(HasSubstr("sign_in")));
  EXPECT_FALSE(refusal());

  observer.look = {{.passwordShown = true}};
  call("type", type);
  observer.look->alerts = {"Wrong password"};
  EXPECT_THAT(call("key", R"({"app":"org.app","key":"down"})"),
              HasSubstr("shop.example refused the password of shop; the vault now shows the person a warning"));
  EXPECT_EQ(refusal()->by, PlimCore::RefusedSignIn::Teller::page);
  EXPECT_THAT(call("sign_in", report), AllOf(HasSubstr(R"("marked":"shop")"), HasSubstr(R"("already":true)")));
}

TEST_F(PersonSteps, APasswordGoesInForItsOwnAccount) {
  keepLogin("shop");
  press(2);
  observer.first = {{FieldFocus::password, 0}};
  observer.account = PlimCore::AccountShown::fixed;
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"),
              AllOf(StartsWith("other_account: "), HasSubstr("ask the person to sign in")));
  EXPECT_THAT(typed(), ElementsAre());
  observer.account = PlimCore::AccountShown::other;
  call("sign_in", R"({"app":"org.app"})");
  EXPECT_THAT(typed(), ElementsAre("ann", "tab", "cmd+a", "pass-shop"));
}

TEST_F(PersonSteps, ALoginWithoutAnAccountLeavesThatField) {
  keepLogin("shop");
  PlimCore::VaultItem item = vault->items().at(0).item;
  item.kind = PlimCore::VaultKind::login("");
  vault->describe(item);
  press(2);
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"),
              AllOf(HasSubstr(R"("signed_in":"shop")"), HasSubstr("kept without an account")));
  EXPECT_THAT(typed(), ElementsAre("tab", "cmd+a", "pass-shop"));
  EXPECT_THAT(desk.buttons(), ElementsAre("Decline", "I'll do it", "shop"));
  observer.first = {{FieldFocus::password, 0}};
  observer.afterTab = observer.first;
  observer.account = PlimCore::AccountShown::fixed;
  call("sign_in", R"({"app":"org.app"})");
  EXPECT_EQ(typed().size(), 4u);
  EXPECT_EQ(typed().back(), "pass-shop");
}

/// The person is asked once a site refused what the vault has, and what they keep then is that login's.
TEST_F(PersonSteps, ARefusedLoginStandsInNobodysWay) {
  keepLogin("shop");
  const char *tab = R"({"app":"plim.browser/m1","kind":"sign_in"})", *code = R"({"app":"org.app","kind":"code"})",
             *input = R"({"app":"org.app","kind":"input","what":"password"})";
  PlimCore::VaultItem item = vault->items().at(0).item;
  item.hasOneTime = true;
  vault->describe(item);
  observer.first = {{FieldFocus::password, 0}};
  EXPECT_THAT(call("hand_over", tab), StartsWith("use_sign_in: "));
  EXPECT_THAT(call("hand_over", input), StartsWith("use_sign_in: "));
  EXPECT_THAT(call("hand_over", code), StartsWith("use_totp: "));
  item.refused = PlimCore::RefusedSignIn{"shop.example", 5};
  vault->describe(item);
  press(2);
  call("sign_in", R"({"app":"org.app"})");
  EXPECT_THAT(desk.buttons(), ElementsAre("Decline", "I'll do it", "shop · ann · refused last time"));
  EXPECT_THAT(call("hand_over", tab), Not(StartsWith("use_sign_in: ")));
  press(3, "123456");
  EXPECT_THAT(call("hand_over", code), Not(StartsWith("use_totp: ")));
  press(3, "right");
  EXPECT_THAT(call("hand_over", input), HasSubstr(R"("kept":"{{vault:shop}}")"));
  ASSERT_EQ(vault->items().size(), 1u);
  EXPECT_FALSE(vault->items()[0].item.refused);
  const auto value = PlimCore::VaultValue::of(*vault->value("shop"));
  EXPECT_EQ(value.main, "right");
  EXPECT_THAT(value.previous, ElementsAre("pass-shop"));
}

/// A security key, or a number on a phone.
TEST_F(PersonSteps, WhatASiteWantsBesideTheKeptLoginIsHandedOver) {
  keepLogin("shop");
  keepLogin("mail", "https://mail.example");
  const char *handOver = R"({"app":"plim.browser/m1","kind":"sign_in"})", *signIn = R"({"app":"plim.browser/m1"})";
  EXPECT_THAT(call("hand_over", handOver), StartsWith("use_sign_in: "));
  observer.first = {{FieldFocus::other, {}}};
  EXPECT_THAT(call("sign_in", signIn), AllOf(StartsWith("no_field: "), HasSubstr("hand_over with kind sign_in")));
  EXPECT_THAT(call("hand_over", handOver), Not(StartsWith("use_sign_in: ")));

  session.sink.landing = page("https://mail.example");
  EXPECT_THAT(call("hand_over", handOver), StartsWith("use_sign_in: "));
  observer.first = {{FieldFocus::text, 0}};
  press(2);
  EXPECT_THAT(call("sign_in", signIn), HasSubstr(R"("signed_in":"mail")"));
  EXPECT_THAT(call("hand_over", handOver), Not(StartsWith("use_sign_in: ")));
}

TEST_F(PersonSteps, WhatIsGivenReplacesWhatTheFieldHolds) {
  observer.first = {{FieldFocus::text, 6}};
  press(3, "222837");
  EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"code","via":"sms"})"), HasSubstr(R"("field_holds":6)"));
  EXPECT_THAT(typed(), ElementsAre("cmd+a", "222837"));
  EXPECT_GT(session.sink.concealed, 0);
  observer.first = {{FieldFocus::text, {}}};  // a terminal
  call("hand_over", R"({"app":"org.app","kind":"code","via":"sms"})");
  EXPECT_EQ(typed().size(), 3);
  const size_t asked = desk.picks.size();
  const int cards = session.person.cards;
  keepLogin("shop");
  observer.first = {{FieldFocus::other, {}}};
  EXPECT_THAT(call("sign_in", R"({"app":"org.app"})"), StartsWith("no_field: "));
  EXPECT_THAT(call("type", R"({"app":"plim.browser/m1","text":"{{account:shop}}"})"), StartsWith("no_field: "));
  EXPECT_EQ(session.person.cards, cards);
  EXPECT_EQ(desk.picks.size(), asked);
}

TEST_F(PersonSteps, WhatThePersonGivesGoesIntoNoFieldThatTookTheFocusMeanwhile) {
  for (const char* asked : {R"({"app":"plim.browser/m1","kind":"code","via":"app"})",
                            R"({"app":"plim.browser/m1","kind":"input","what":"name"})"}) {
    press(1, "123456");
    observer.focused = {"Code", "Account"};
    EXPECT_THAT(call("hand_over", asked), StartsWith("no_field: the focus left the field"));
    EXPECT_THAT(typed(), testing::IsEmpty());
  }
  observer.focused = {"Code"};
  EXPECT_THAT(call("hand_over", R"({"app":"plim.browser/m1","kind":"code","via":"app"})"),
              HasSubstr(R"("entered":"code")"));
}

TEST_F(PersonSteps, TheApplicationIsInFrontAgainAfterTheCard) {
  observer.first = {{FieldFocus::text, 6}};
  for (const char* front : {"org.plim", "org.app"}) {
    observer.focus = PlimCore::AXFocus{.app = front, .bundleID = front};
    const size_t before = session.sink.performed().size();
    press(3, "123456");
    EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"code","via":"sms"})"), HasSubstr(R"("entered":"code")"));
    const auto done = session.sink.performed();
    ASSERT_GT(done.size(), before);
    EXPECT_EQ(done[before].action.as<Action::FocusApp>() != nullptr, front == std::string("org.plim"));
  }
}

TEST_F(PersonSteps, ACodeGoesInUnseen) {
  const char* code = R"({"app":"org.app","kind":"code","via":"sms"})";
  press(3, " 12 34 ");
  EXPECT_THAT(call("hand_over", code), AllOf(HasSubstr(R"("entered":"code")"), Not(HasSubstr("1234"))));
  EXPECT_THAT(typed(), ElementsAre("1234"));
  EXPECT_THAT(desk.buttons(), ElementsAre("Decline", "I'll do it", "Get a new code", "Enter"));
  press(2);
  EXPECT_THAT(call("hand_over", code), HasSubstr(R"("resend":true)"));
  press(3, "12");
  EXPECT_THAT(call("hand_over", code), StartsWith("bad_code: "));
  press(4, "1234");
  EXPECT_THAT(call("hand_over", code), StartsWith("not_approved: "));
  EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"code","via":"SMS"})"),
              "bad_arguments: via is one of app, sms, email, device");

  keepLogin("shop");
  PlimCore::VaultItem item = vault->items().at(0).item;
  item.hasOneTime = true;
  vault->describe(item);
  EXPECT_THAT(call("hand_over", code), AllOf(StartsWith("use_totp: "), HasSubstr("{{totp:shop}}")));
}

TEST_F(PersonSteps, EachTabHasCardsOfItsOwn) {
  for (const std::string step : {R"("kind":"approve"})", R"("kind":"input","what":"name"})"}) {
    std::set<std::string> keys;
    for (const std::string tab : {"m1", "m2", "m1"}) {
      press(0);
      call("hand_over", R"({"app":"plim.browser/)" + tab + "\"," + step);
      ASSERT_FALSE(desk.asked.empty());
      keys.insert(desk.asked.back().key);
    }
    EXPECT_EQ(keys.size(), 2) << step << ": another account may sign in there";
  }
}

TEST_F(PersonSteps, WhatThePersonDoesElsewhereIsWaitedFor) {
  press(1);
  EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"approve","shown":"42"})"), HasSubstr(R"("approved":true)"));
  EXPECT_EQ(desk.asked.back().shown, "42");
  EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"approve","shown":"4a"})"), StartsWith("bad_arguments: "));

  EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"captcha"})"), HasSubstr(R"("done":"captcha")"));
  EXPECT_THAT(call("hand_over", R"({"app":"plim.browser","kind":"captcha"})"),
              StartsWith("bad_arguments: app takes your tab's app id"))
      << "it has no window there";
  EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"action"})"),
              StartsWith("bad_arguments: kind action needs"));
  call("hand_over", R"({"app":"org.app","kind":"action","why":"Agree"})");
  const std::string first = desk.asked.back().key;
  call("hand_over", R"({"app":"org.app","kind":"action","why":"Pay"})");
  EXPECT_NE(desk.asked.back().key, first) << "another step is not answered with the first one's";
  press(2);
  EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"captcha"})"), StartsWith("not_approved: "));

  press(0);
  EXPECT_EQ(call("hand_over", R"({"app":"plim.test-card","kind":"code","why":"face-id"})"),
            R"({"card":"face-id","tapped":0})");
  EXPECT_THAT(desk.picks.back().owner, ElementsAre(1));
}

TEST_F(PersonSteps, APasskeyIsLentToATab) {
  PlimCore::VaultItem item{.name = "key", .kind = PlimCore::VaultKind::login("ann")};
  item.places = {
      PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("https://shop.example"), PlimCore::VaultSite::Match::site)};
  item.passkeys = {{"shop.example", "ann", {"id"}, {"user"}}};
  vault->keep("pass-key", item);
  const char* ask = R"({"app":"plim.browser/m1","kind":"passkey"})";
  press(1);
  EXPECT_THAT(call("hand_over", ask), HasSubstr(R"("passkey":"key")"));
  EXPECT_THAT(lender.lent, ElementsAre("key"));
  EXPECT_THAT(desk.picks.back().owner, ElementsAre(1));
  press(2);
  EXPECT_THAT(call("hand_over", ask), StartsWith("not_approved: "));
  EXPECT_THAT(call("hand_over", R"({"app":"org.app","kind":"passkey"})"), StartsWith("not_in_browser: "));
  EXPECT_THAT(call("hand_over", R"({"app":"plim.browser/m1","kind":"sign_in"})"), StartsWith("use_sign_in: "));
  caller.roles = std::make_shared<ShelfRoles>();
  EXPECT_THAT(call("hand_over", ask), StartsWith("no_passkey: ")) << "this key may not use it";
}

TEST_F(PersonSteps, AHiddenValueIsShownWhenThePersonSaysSo) {
  const std::string value = "sk-x7Qm2Lp9Rt4Vw8Yz1Bn6Kd3Hf5Jg0";
  const std::string shown = filter.hide("token: " + value, PlimCore::TextSource::element("text", {}));
  const auto refs = PlimCore::SecretRef::all(shown);
  ASSERT_EQ(refs.size(), 1) << shown;
  const std::string ref = refs[0].second.description();
  const std::string ask = R"({"secret":")" + ref + R"(","reason":"to name it"})";
  press(0);
  EXPECT_THAT(call("reveal", ask), StartsWith("not_approved: the person kept it hidden"));
  press(1);
  EXPECT_THAT(call("reveal", ask), AllOf(HasSubstr("\"value\":\"" + value), HasSubstr(R"("shown":"once")")));
  EXPECT_EQ(desk.picks.back().value, value);
  EXPECT_THAT(call("reveal", R"({"secret":"{{vault:a}}","reason":"x"})"), StartsWith("bad_arguments: secret is one"));
  EXPECT_THAT(call("reveal", R"({"secret":")" + ref + R"(","reason":" "})"), StartsWith("bad_arguments: reason says"));
  EXPECT_THAT(call("reveal", R"({"secret":"{{secret:zzzz}}","reason":"x"})"), StartsWith("unknown_secret: "));
}

}  // namespace
