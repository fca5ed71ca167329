#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "Fakes/FakeWindow.h"
#include "Fakes/MemoryRecords.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultHealth.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimMCP/Approval/PersonDesk.h"
#include "PlimMCP/Keys/ShelfRoles.h"
#include "PlimMCP/SignIn/KeyRequest.h"

using namespace PlimMCP;
using AgentKeys::Key;
using AgentKeys::Reach;
using PlimCore::Action;
using PlimCore::VaultItem;
using PlimCore::VaultKind;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// Notes what the person is taken to have allowed.
struct Grants : PersonDesk {
  Picked pick(const Pick&) override { return Picked::unanswered(); }
  Answer ask(const Question&) override { return {Picked::unanswered()}; }
  void grant(const std::vector<Action>& actions, const PlimCore::Actor&) override { granted = actions; }
  std::vector<Action> granted;
};

/// An agent whose key opens the collection Work and, of its own, the item "mail". The vault has "api" in Work and
/// "bank" in Home, a login "git" in Work, and a note.
struct VaultToolsTest : testing::Test {
  VaultToolsTest() {
    keep("api", {}, {"Work"});
    keep("bank", {}, {"Home"});
    keep("git", VaultKind::login("ann"), {"Work"});
    keep("mail", {}, {});
    keep("note", VaultKind::note(), {"Work"});
    keys.set({Key{.id = "k1", .agent = "Ann", .hash = "k1"}.reaching(Reach{{"Work"}, {"mail"}, true})});
    fake.services.vault = &vault;
    fake.services.agentKeys = &book;
    fake.services.desk = &desk;
    useKey();
  }

  void keep(const std::string& name, VaultKind kind, std::vector<std::string> collections) {
    VaultItem item{.name = name, .kind = std::move(kind), .places = {}, .collections = std::move(collections)};
    vault.keep("value", item);
  }
  /// Each call is admitted by what the key opens at that moment.
  void useKey() {
    fake.caller = {.credential = "agent key k1", .subject = "k1", .way = Caller::Way::agentKey, .keyID = "k1"};
    fake.caller.roles = std::make_shared<ShelfRoles>(ShelfRoles::declared(keys.load()[0]));
  }
  std::string say(const std::string& tool, std::string_view arguments) {
    useKey();
    return fake.say(tool, arguments);
  }
  std::vector<std::string> own() { return keys.load()[0].reach.items; }
  Action last() { return fake.session.sink.performed().back().action; }

  PlimCore::MemoryStore vault;
  MemoryKeys keys;
  Grants desk;
  FakeRunner fake;
  KeyBook book{fake.session.clock, keys};
};

TEST_F(VaultToolsTest, TellOnlyOfTheCallersItemsWhatToFix) {
  using PlimCore::VaultFinding;
  struct Report : PlimCore::VaultHealthSource {
    std::optional<PlimCore::VaultHealthReport> lastHealth() const override {
      using Names = std::vector<std::string>;
      return PlimCore::VaultHealthReport{
          {{"git", {{VaultFinding::Reused{Names{"api", "bank", "git"}}}, {VaultFinding::Old{0}}}},
           {"bank", {{VaultFinding::Weak{}}}},
           {"mail", {{VaultFinding::SameAccount{Names{"bank", "mail"}}}}}},
          "offline"};
    }
  } report;
  fake.services.health = &report;
  const std::string said = say("vault_health", "{}");
  EXPECT_THAT(said,
              HasSubstr(R"({"name":"git","reused_with":["api"],"reused_with_others":1,"set":"1970-01-01T00:00:00Z"})"));
  EXPECT_THAT(said, HasSubstr(R"({"name":"mail","same_account":[]})"));
  EXPECT_THAT(said, HasSubstr("not looked up at the last check"));
  EXPECT_THAT(said, testing::Not(HasSubstr(R"("weak")")));
}

}  // namespace

TEST_F(VaultToolsTest, RefusesBeforeThePersonIsAsked) {
  struct Case {
    std::string tool, arguments, refusal;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"keep_secret", R"({"secret":"{{secret:a}}","name":"bank","replace":true})",
            "not_in_your_list: not in your list: bank is kept already and your key does not open it, so it is not "
            "replaced. Choose another name, or take_secrets to have the person make it your key's"},
           {"keep_secret", R"({"file":"/key","name":"note","replace":true})",
            "name_taken: the vault uses the name note for something else; choose another name"},
           {"make_password", R"({"name":"mail"})",
            "would_replace: the vault already keeps mail; pass replace: true to put the new value in its place, or "
            "choose another name"},
           {"make_password", R"({"name":"new","length":7})", "bad_arguments: length is 8 to 64"},
           {"group_secrets", R"({"groups":{"A":["api","bank"]},"leaving":{"Work":["none"]}})",
            "unknown_name: not in your list: bank, none; secrets lists the names. Nothing was changed"},
           {"set_plain", R"({"names":["api","git"]})",
            "not_a_value: git is a login or another kind: only a plain value can be no secret. Nothing was changed"},
           {"forget_secret", R"({"name":"bank"})",
            "not_in_your_list: not in your list: bank; secrets lists the names your key may use (take_secrets asks the "
            "person to make a kept name your key's). Nothing was deleted"},
           {"take_secrets", R"({"names":["none","api","note"]})",
            "unknown_name: not in your list: none, note; `names` in secrets lists what is kept. Nothing was "
            "changed"}}) {
    EXPECT_EQ(say(c.tool, c.arguments), c.refusal);
  }
  EXPECT_EQ(fake.session.person.cards, 0);
  EXPECT_TRUE(fake.session.sink.performed().empty());
}

TEST_F(VaultToolsTest, WhatAnAgentKeepsIsItsKeys) {
  EXPECT_THAT(say("keep_secret", R"({"secret":"{{secret:a}}","name":"new"})"),
              HasSubstr(R"("your_key_opens":"new only, not the group it is in: use, replace and delete it )"));
  EXPECT_THAT(own(), ElementsAre("mail", "new"));
  EXPECT_THAT(say("keep_secret", R"({"secret":"{{secret:a}}","name":"other","collection":"Work"})"),
              Not(HasSubstr("yours")));
  EXPECT_EQ(say("keep_secret", R"({"file":"~/key.pem","name":"key","remove":true,"collection":"Work"})"),
            R"({"kept":"key","next":"write {{vault:key}} where the key goes (a shell gets it as an environment )"
            R"(variable); you never see the file's content","removed":"~/key.pem","use":"{{vault:key}}"})");
  EXPECT_EQ(say("forget_secret", R"({"name":"mail"})"), R"({"forgotten":"mail"})");
  EXPECT_THAT(own(), ElementsAre("new"));
}

TEST_F(VaultToolsTest, AMadePasswordCanBeTypedIntoItsTwoFields) {
  EXPECT_EQ(
      say("make_password",
          R"({"name":"git","replace":true,"account":"ann","site":"https://git.example","collection":"Work"})"),
      R"({"kept":"git","length":20,"next":"type {{vault:git}} into the new-password field, then into its confirm )"
      R"(field; no new card for 300 s. It goes in only on https://git.example. If the site refuses it, make_password )"
      R"(with name git and previous: true puts the one before back. You never see the password",)"
      R"("use":"{{vault:git}}"})");
  const Action typing{Action::Type{"{{vault:git}}"}};
  EXPECT_THAT(desk.granted, ElementsAre(typing, typing));
}

TEST_F(VaultToolsTest, ARefusedPasswordGivesWayToTheOneBefore) {
  EXPECT_EQ(say("make_password", R"({"name":"git","previous":true})"),
            "no_previous: the vault keeps no earlier password of git; nothing was changed");
  EXPECT_THAT(say("make_password", R"({"name":"bank","previous":true})"), HasSubstr("not in your list: bank"));
  EXPECT_THAT(say("make_password", R"({"name":"git","previous":true,"length":16})"), HasSubstr("with name alone"));
  EXPECT_EQ(fake.session.person.cards, 0);
  keep("git", VaultKind::login("ann"), {"Work"});
  vault.keep(PlimCore::VaultValue{"new", {}, {"old"}}.stored(), vault.items()[2].item);
  EXPECT_THAT(say("make_password", R"({"name":"git","previous":true})"), HasSubstr(R"("previous":true)"));
  EXPECT_TRUE(last().as<Action::MakePassword>()->previous);
  EXPECT_THAT(desk.granted, testing::IsEmpty()) << "the old one is typed with a card";
}

TEST_F(VaultToolsTest, TellsWhatWasMoved) {
  EXPECT_EQ(say("group_secrets", R"({"groups":{"A":["api","git"]}})"), R"({"added":{"A":2},"removed":{}})");
  EXPECT_EQ(say("set_plain", R"({"names":["api"],"on":false})"),
            R"({"names":["api"],"note":"hidden again, as every kept value is","plain":false})");
}

TEST_F(VaultToolsTest, TakesOnlyWhatTheKeyDoesNotOpenYet) {
  EXPECT_EQ(say("take_secrets", R"({"names":["mail","api"]})"), R"({"already_yours":["api","mail"],"taken":[]})");
  EXPECT_EQ(fake.session.person.cards, 0);
  EXPECT_THAT(say("take_secrets", R"({"names":["bank","api"]})"), HasSubstr(R"("taken":["bank"])"));
  EXPECT_EQ(last(), (Action{Action::TakeSecrets{{{"bank", {"Home"}}}}})) << "the person sees where it lies";
  EXPECT_THAT(own(), ElementsAre("mail", "bank"));

  EXPECT_THAT(say("give_back_secrets", R"({"names":["api"]})"), HasSubstr(R"("not_in_your_list_of_items":["api"])"));
  EXPECT_THAT(say("give_back_secrets", R"({"names":["api","bank"]})"), HasSubstr(R"("given_back":["bank"])"));
  EXPECT_THAT(own(), ElementsAre("mail"));

  keys.broken = true;
  EXPECT_EQ(say("take_secrets", R"({"names":["bank"]})"),
            "failed: your key's list could not be stored. Nothing was changed");
}

TEST_F(VaultToolsTest, TellsKeyRequestsWhatIsKept) {
  const VaultNames names = vaultNames(vault).value();
  EXPECT_THAT(names.collections, ElementsAre("Home", "Work"));
  EXPECT_THAT(names.items, ElementsAre("api", "bank", "git", "mail", "note"));
}

TEST_F(VaultToolsTest, ListsNamesAndNeverAValue) {
  VaultItem item{.name = "shop", .kind = VaultKind::login("ann"), .places = {}, .hasOneTime = true};
  item.places = {
      PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("https://shop.example"), PlimCore::VaultSite::Match::site),
      PlimCore::VaultPlace::app("org.shop")};
  item.collections = {"Work"};
  vault.keep("hunter2", item);
  useKey();
  const ToolResult all = fake.call("secrets", "{}");
  EXPECT_EQ(
      all.structured["secrets"]->encoded(),
      R"([{"kind":"value","name":"api","use":"{{vault:api}}"},{"kind":"login","name":"git","use":"{{vault:git}}"},)"
      R"({"kind":"value","name":"mail","use":"{{vault:mail}}"},)"
      R"({"code":"{{totp:shop}}","kind":"login","name":"shop","places":[{"covers":"shop.example and every )"
      R"(subdomain of it","site":"https://shop.example"},{"app":"org.shop"}],"use":"{{vault:shop}}"}])");
  EXPECT_EQ((*all.structured["names"]->array())[1].encoded(),
            R"({"collections":["Home"],"kind":"value","name":"bank","yours":false})");
  EXPECT_EQ(all.structured["names"]->array()->size(), 5u) << "all but the note";
  fake.caller = Caller::tokenFile();
  for (int i = 0; i < 40; i++) vault.keep("x", PlimCore::VaultItem{.name = "a" + std::to_string(i)});
  fake.observer.snapshot = window("s1", "org.shop", {});
  fake.call("observe", "{}");
  fake.session.sink.landing = PlimCore::SignInPlace::app("org.shop");
  const ToolResult much = fake.call("secrets", "{}");
  const JSON::Array& list = *much.structured["secrets"]->array();
  EXPECT_EQ(list.size(), 45u) << "none is left out";
  EXPECT_EQ(*list[0]["name"], JSON("shop")) << "it belongs where the agent is";
  EXPECT_TRUE(list[0]["places"]);
  EXPECT_EQ(list[1].object()->size(), 3u) << list[1].encoded();
  for (int i = 0; i < 40; i++) vault.remove("a" + std::to_string(i));
  const ToolResult plain = fake.call("secrets", "{}");
  EXPECT_EQ(plain.structured["secrets"]->array()->size(), 5u);
  EXPECT_FALSE(plain.structured["names"]);
}
