#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/PersonStepRunner.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimMCP/Keys/ShelfRoles.h"

using namespace PlimMCP;
using PlimCore::Action;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct HandOverInput : testing::Test, PersonStepRunner<> {
  HandOverInput() {
    session.sink.landing = PlimCore::SignInPlace::page(*PlimCore::WebOrigin::of("https://shop.example"));
  }

  std::string ask(const std::string& more, std::string_view app = "org.browser") {
    return call("hand_over", R"({"kind":"input","app":")" + std::string(app) + "\"," + more + "}");
  }
  /// The person types a text and presses the button.
  void give(std::string text, int64_t button) { desk.answer = {Picked::tapped(button), std::move(text)}; }
  void keep(PlimCore::VaultItem item) { vault->keep("old", item); }
};

TEST_F(HandOverInput, ThePersonsValueGoesInAndTheAgentNeverSeesIt) {
  give(" ann@mail.example ", 2);
  std::string answer = ask(R"("what":"email","why":"for the receipt")");
  EXPECT_THAT(answer, HasSubstr(R"("entered":"email")"));
  EXPECT_THAT(answer, testing::Not(HasSubstr("ann@")));
  EXPECT_THAT(answer, testing::Not(HasSubstr("kept")));
  EXPECT_EQ(session.sink.performed().at(0).action.as<Action::Type>()->text, "ann@mail.example");
  EXPECT_THAT(desk.buttons(), testing::ElementsAre("Decline", "I'll do it", "Just enter", "Enter and save to vault"));
  EXPECT_EQ(say(desk.asked[0].text, PlimWords::Lang::en), "The agent asks for the email to enter on shop.example.");
  EXPECT_EQ(desk.asked[0].said, "for the receipt");
  EXPECT_EQ(desk.asked[0].primary, 2);
  // The reference that the typing was granted with stands for nothing any more.
  ASSERT_EQ(desk.granted.size(), 1);
  EXPECT_THROW(filter.resolve(desk.granted[0],
                              PlimCore::SecretUse::agent(session.sink.landing, PlimCore::AgentDoor::local, {}, false)),
               PlimCore::SecretUnknown);
  EXPECT_TRUE(vault->items().empty());
}

TEST_F(HandOverInput, IsKeptWhereThePersonSaysSo) {
  give(" pass word ", 3);
  EXPECT_THAT(ask(R"("what":"password","element":"s1.e2","account":"ann")"),
              HasSubstr(R"("kept":"{{vault:shop.example}}")"));
  EXPECT_EQ(session.sink.performed().at(0).action.as<Action::SetValue>()->value, " pass word ");
  auto items = vault->items();
  ASSERT_EQ(items.size(), 1);
  EXPECT_EQ(items[0].item.kind.login()->account, "ann");
  EXPECT_EQ(PlimCore::VaultValue::of(*vault->value("shop.example")).main, " pass word ");

  EXPECT_EQ(
      ask(R"("what":"password","element":"s1.e2")"),
      "use_sign_in: the vault keeps a login for shop.example (shop.example): call sign_in with the password field "
      "focused; the person picks it and only the password goes in");
  give("x", 3);
  EXPECT_THAT(ask(R"("what":"name","account":"{{vault:a}}{{vault:b}}")"),
              HasSubstr(R"("not_kept":"the value went in, but the vault did not keep it: )"));
}

TEST_F(HandOverInput, UsesWhatTheVaultHas) {
  keep({.name = "email"});
  EXPECT_EQ(ask(R"("what":"email")"), "use_vault: the vault keeps email: type {{vault:email}} into the field instead");
  caller.roles = std::make_shared<ShelfRoles>();
  EXPECT_THAT(ask(R"("what":"email")"), StartsWith("asked: ")) << "this key may not use it";
  caller.roles.reset();
  keep({.name = "email", .agents = PlimCore::VaultAgents::none});
  give("a@b.example", 3);
  EXPECT_THAT(ask(R"("what":"email")"), HasSubstr(R"("kept":"{{vault:email-2}}")"));
}

TEST_F(HandOverInput, ReplacesNothingThatWasKeptWhileThePersonTyped) {
  give("555 01", 3);
  desk.meanwhile = [&] { keep({.name = "phone"}); };
  EXPECT_THAT(ask(R"("what":"phone")"), HasSubstr(R"("kept":"{{vault:phone-2}}")"));
  EXPECT_EQ(vault->value("phone"), "old");
}

TEST_F(HandOverInput, AsksNobodyForNothing) {
  const std::pair<const char*, const char*> wrong[] = {
      {R"("what":"Password")", "bad_arguments: what is one of account, password, email, phone, name, text"},
      {R"("what":"text")", "bad_arguments: what text needs label: what the field asks, for the person's card"},
      {R"("what":"email","element":"e2")",
       R"(bad_arguments: element is an id from observe, like s3.e17, or "focused")"},
      {R"("what":"email","keep_as":"A b")",
       "bad_arguments: keep_as is a vault name: lower-case letters, digits, '.', '_' and '-'"},
  };
  for (auto [arguments, message] : wrong) EXPECT_EQ(ask(arguments), message);
  observer.input = PlimCore::FocusedInput{PlimCore::FieldFocus::other, {}};
  EXPECT_THAT(ask(R"("what":"email")"),
              StartsWith("no_field: nothing that takes text has the focus, so the value would"));
  EXPECT_THAT(ask(R"("what":"password")"), StartsWith("no_password_field: "));
  session.sink.landing.reset();
  EXPECT_THAT(ask(R"("what":"email")"), StartsWith("no_place: plim could not tell"));
  EXPECT_THAT(ask(R"("what":"email")", "pid 812"), StartsWith("no_place: pid 812 is not an installed"));
  observer.onOutline = [](const auto&) -> PlimCore::AXSnapshot {
    throw PlimCore::BrowserTabLost("m1", PlimCore::BrowserTabLost::Why::restarted, "https://shop.example/");
  };
  EXPECT_THAT(call("sign_in", R"({"app":"plim.browser/m1"})"), StartsWith("stale_snapshot: tab m1 is gone"));
  EXPECT_TRUE(desk.asked.empty());
}

TEST_F(HandOverInput, AsksNobodyForWhatMayNotGoIn) {
  EXPECT_THAT(ask(R"("what":"password")", "org.terminal"), StartsWith("denied: this is a terminal"));
  EXPECT_THAT(call("hand_over", R"({"kind":"code","via":"sms","app":"org.terminal"})"), StartsWith("denied: "));
  EXPECT_THAT(call("sign_in", R"({"app":"org.terminal"})"), StartsWith("denied: "));
  core.stopAgents(true);
  EXPECT_THAT(ask(R"("what":"email")"), StartsWith("denied: "));
  EXPECT_TRUE(desk.asked.empty());
}

TEST(HandOverFromElsewhere, KeepsOutOfTheAgentsBrowserLikeAllElse) {
  PersonStepRunner<> remote(PlimCore::AgentDoor::remote);
  remote.session.sink.landing = PlimCore::SignInPlace::page(*PlimCore::WebOrigin::of("https://shop.example"));
  const std::pair<const char*, const char*> calls[] = {
      {"hand_over", R"({"app":"plim.browser/m1","kind":"input","what":"email"})"},
      {"hand_over", R"({"app":"plim.browser/m1","kind":"code","via":"sms"})"},
      {"hand_over", R"({"app":"plim.browser/m1","kind":"approve"})"},
      {"hand_over", R"({"app":"plim.browser/m1","kind":"passkey"})"},
      {"hand_over", R"({"app":"plim.browser/m1","kind":"sign_in"})"},
      {"sign_in", R"({"app":"plim.browser/m1"})"},
      {"sign_in", R"({"app":"plim.browser/m1","refused":true})"},
  };
  for (auto [tool, arguments] : calls) {
    EXPECT_THAT(remote.call(tool, arguments), StartsWith("browser_unavailable: the plim browser is off for remote"))
        << arguments;
  }
  EXPECT_TRUE(remote.desk.asked.empty() && remote.desk.picks.empty());
}

TEST_F(HandOverInput, TellsHowThePersonAnswered) {
  const std::string email = R"("what":"email")";
  EXPECT_THAT(ask(email), StartsWith("asked: the person has the card"));
  ask(R"("what":"text","label":"","why":"for the form")");
  EXPECT_EQ(desk.asked.back().said, "for the form");
  desk.answer = {Picked::unanswered()};
  EXPECT_EQ(ask(email), "not_answered: the person did not answer in 300 s; nothing went in");
  desk.answer = {Picked::tapped(0)};
  EXPECT_EQ(ask(email), "not_approved: the person declined");
  desk.answer = {Picked::tapped(1)};
  EXPECT_THAT(ask(email), HasSubstr(R"("with_person":"code")"));
  for (const std::string& bad : {std::string(" "), std::string("a\nb"), std::string(201, 'a')}) {
    give(bad, 2);
    EXPECT_THAT(ask(email), StartsWith("bad_value: "));
  }
  EXPECT_TRUE(session.sink.performed().empty());
  give("a", 1);
  ask(email, "plim.browser/m1");
  EXPECT_THAT(desk.buttons(), testing::ElementsAre("Decline", "Just enter", "Enter and save to vault"));
}

}  // namespace
