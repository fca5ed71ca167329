#include "PlimMCP/Vault/KeyNamesTool.h"

#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "Fakes/MemoryRecords.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/Keys/ShelfRoles.h"

using namespace PlimMCP;
using AgentKeys::Key;
using AgentKeys::Reach;

namespace {

struct KeyNamesToolTest : testing::Test {
  KeyNamesToolTest() {
    for (auto [id, agent, names] : {std::tuple("k1", "Ann", false), {"k2", "Bob", true}, {"k3", "Bob", false}}) {
      store.change([&](std::vector<Key>& keys) {
        keys.push_back(Key{.id = id, .agent = agent, .hash = id}.reaching(Reach{.names = names}));
      });
    }
    fake.services.agentKeys = &book;
  }

  FakeRunner fake;
  MemoryKeys store;
  KeyBook book{fake.session.clock, store};

  std::string ask(std::string_view arguments) { return fake.say("set_key_names", arguments); }
};

}  // namespace

TEST_F(KeyNamesToolTest, SwitchesTheKeyThatThePersonApproved) {
  PlimCore::Action asked;
  fake.session.person.answer = [&](const PlimCore::Action& action) {
    asked = action;
    return PlimCore::Confirmation::yes;
  };
  EXPECT_EQ(ask(R"({"key":"Ann","on":true})"),
            R"({"agent":"Ann","changed":true,"key":"k1","names":true,)"
            R"("note":"the key's next call sees it; it reads the switch on every call"})");
  EXPECT_EQ(asked, (PlimCore::Action{PlimCore::Action::SetKeyNames{"k1", "Ann", true}}));
  EXPECT_TRUE(store.load()[0].reach.names);
  EXPECT_EQ(ask(R"({"key":"k1","on":true})"), R"({"agent":"Ann","changed":false,"key":"k1","names":true})");
  EXPECT_EQ(fake.session.person.cards, 1);
}

TEST_F(KeyNamesToolTest, AsksNobodyAboutAKeyThatIsNotClear) {
  constexpr std::string_view own =
      "not_allowed: your own key's switches (and those of a key with your agent's name) are the person's to change in "
      "the vault window; this changes another agent's. Nothing was changed";
  EXPECT_EQ(ask(R"({"key":"Cid","on":true})"),
            "unknown_key: no key Cid; the keys are: k1 (Ann), k2 (Bob), k3 (Bob). Nothing was changed");
  EXPECT_EQ(ask(R"({"key":"Bob","on":true})"),
            "ambiguous_key: 2 keys are called Bob; give the id: k2, k3. Nothing was changed");
  fake.caller.keyID = "k2";
  EXPECT_EQ(ask(R"({"key":"k2","on":true})"), own);
  EXPECT_EQ(ask(R"({"key":"k3","on":true})"), own);
  EXPECT_EQ(ask(R"({"key":"Bob","on":true})"), own);
  EXPECT_EQ(fake.session.person.cards, 0);
}

TEST_F(KeyNamesToolTest, DoesNotClaimAChangeThatWasNotMade) {
  fake.session.person.answer = [&](const PlimCore::Action&) {
    store.change([](std::vector<Key>& keys) { keys.erase(keys.begin()); });
    return PlimCore::Confirmation::yes;
  };
  EXPECT_EQ(ask(R"({"key":"k1","on":true})"),
            "unknown_key: no key k1; the keys are: k2 (Bob), k3 (Bob). Nothing was changed");
  fake.session.person.answer = [&](const PlimCore::Action&) {
    store.broken = true;
    return PlimCore::Confirmation::yes;
  };
  EXPECT_EQ(ask(R"({"key":"k2","on":false})"), "failed: the keys could not be stored. Nothing was changed");
  EXPECT_TRUE(store.load()[0].reach.names);
}

TEST_F(KeyNamesToolTest, KeepsAKeyToTheItemsItReaches) {
  fake.caller.subject = "k1";
  fake.caller.roles = std::make_shared<ShelfRoles>(ShelfRoles::declared("k1", {{}, {"mail"}, false}));
  constexpr std::string_view refused =
      "not_in_your_list: not in your list: bank, git; secrets lists the names your key may use";
  EXPECT_EQ(fake.say("type", R"({"app":"org.x","text":"{{vault:bank}} {{totp:git}} {{vault:bank}} {{vault:mail}}"})"),
            refused);
  EXPECT_EQ(fake.say("batch", R"({"steps":[{"tool":"type","arguments":{"text":"{{vault:bank}}{{account:git}}"}}]})"),
            refused);
  EXPECT_FALSE(fake.call("type", R"({"app":"org.x","text":"{{vault:mail}} {{secret:bank}}"})").isError);
  EXPECT_EQ(fake.session.sink.performed().size(), 1);
  EXPECT_EQ(fake.calls[0].code, "not_in_your_list");
}

TEST_F(KeyNamesToolTest, AnItemTakenOffTheKeyWhileTheCallWaitsStaysOut) {
  book.setItems(true, {"mail", "bank"}, "k1");
  fake.caller.subject = "k1";
  fake.caller.keyID = "k1";
  fake.caller.roles = std::make_shared<ShelfRoles>(ShelfRoles::declared(store.load()[0]));
  fake.session.person.answer = [&](const PlimCore::Action&) {
    book.setItems(false, {"bank"}, "k1");
    return PlimCore::Confirmation::yes;
  };
  EXPECT_EQ(fake.say("type", R"({"app":"org.x","text":"{{vault:bank}}"})"),
            "denied: the person took back what you came in with; nothing was done");
  EXPECT_FALSE(fake.call("type", R"({"app":"org.x","text":"{{vault:mail}}"})").isError);
}
