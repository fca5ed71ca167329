#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

using testing::ElementsAre;
using Refusal = TypedItem::Refusal;
using Values = std::map<std::string, std::string>;

VaultItem login(std::string name, std::string account = "ann") {
  VaultItem item;
  item.name = std::move(name);
  item.kind = VaultKind::login(std::move(account));
  return item;
}

const std::string header("\0plim-value:1\n", 14);

TEST(VaultValue, IsBareUntilThereIsMoreToKeep) {
  EXPECT_EQ(VaultValue{.main = "a/b"}.stored(), "a/b");
  VaultValue rich{"a/b", "SEED", {"old"}, 12.5, {{"\x01\x02", "\x03"}}};
  EXPECT_EQ(rich.stored(),
            header + R"({"changed":12.5,"keys":{"AQI=":"Aw=="},"main":"a\/b","oneTime":"SEED","previous":["old"]})");
  EXPECT_EQ(VaultValue::of(rich.stored()), rich);
  EXPECT_EQ(VaultValue::of(header + R"({"main":"x"})").stored(), "x");
  EXPECT_EQ(VaultValue::of(header + R"({"main":"x","keys":{"!":"Aw=="}})").keys.size(), 0u);
  EXPECT_EQ(VaultValue::of(header + "{").main, header + "{");
}

TEST(VaultValue, RemembersEarlierPasswords) {
  VaultValue value{.main = "f", .previous = {"e", "d", "c", "b", "a"}};
  EXPECT_EQ(value.changing("f", 5, 9), value);
  VaultValue back = value.changing("c", 5, 9);
  EXPECT_THAT(back.previous, ElementsAre("f", "e", "d", "b", "a"));
  EXPECT_EQ(back.changed, 9);
  EXPECT_THAT(value.changing("g", 5, 9).previous, ElementsAre("f", "e", "d", "c", "b"));
  EXPECT_TRUE(value.changing("g", 0, 9).previous.empty());
}

TEST(SecretStore, ChangesALogin) {
  Policy policy;
  MemoryStore store;
  VaultItem item = login("mail");
  item.refused = RefusedSignIn{"example.com", 1, RefusedSignIn::Teller::page};
  store.keep("one", item);
  change(store, item, "two", "SEED", policy, 9);
  VaultItem kept = store.items().front().item;
  EXPECT_TRUE(kept.hasOneTime && kept.hasPassword && !kept.refused);
  EXPECT_THAT(VaultValue::of(*store.value("mail")).previous, ElementsAre("one"));
  change(store, kept, {}, "", policy, 10);
  EXPECT_FALSE(store.items().front().item.hasOneTime);
  EXPECT_EQ(VaultValue::of(*store.value("mail")).main, "two");

  policy.vaultStoredMax = 60;  // room for no earlier password
  change(store, kept, "three", {}, policy, 11);
  EXPECT_TRUE(VaultValue::of(*store.value("mail")).previous.empty());
  EXPECT_THROW(change(store, login("other"), "x", {}, policy, 0), SecretUnknown);
}

TEST(SecretStore, KeepsAPlainValueInPlaceOfALogin) {
  MemoryStore store;
  VaultItem item = login("work-mail");
  item.hold = true;
  item.agents = VaultAgents::local;
  item.collections = {"Work", "Mail"};
  item.places = {VaultPlace::app("org.example.Mail")};
  store.keep("x", item);
  keepValue(store, "y", "work-mail", {});
  VaultItem now = store.items().front().item;
  EXPECT_TRUE(now.kind.isValue() && now.hold && now.places.empty());
  EXPECT_EQ(now.agents, VaultAgents::local);
  EXPECT_THAT(now.collections, ElementsAre("Work", "Mail"));

  keepValue(store, "z", "work-api", {});  // goes where its like are
  EXPECT_EQ(named(store.items(), "work-api")->item.collection(), "Work");
}

TEST(SecretStore, RenamesAndRemembersTheOldName) {
  MemoryStore store(Values{{"c", "1"}, {"d", "2"}});
  VaultItem item = store.items().front().item;
  item.formerNames = {"a", "b"};
  store.describe(item);
  EXPECT_EQ(rename(store, "c", "a"), std::nullopt);
  EXPECT_THAT(named(store.items(), "c")->item.formerNames, ElementsAre("b", "c"));
  EXPECT_EQ(store.value("a"), "1");
  EXPECT_EQ(rename(store, "a", "Big"), (Refusal{Refusal::Kind::badName, {}}));
  EXPECT_EQ(rename(store, "a", "d"), (Refusal{Refusal::Kind::taken, "d"}));
  EXPECT_EQ(rename(store, "x", "y"), (Refusal{Refusal::Kind::missing, "x"}));
  EXPECT_EQ(rename(store, "d", "b"), std::nullopt);  // a former name is free
  EXPECT_EQ(named(store.items(), "b")->item.formerNames.front(), "d");
  EXPECT_THROW(store.rename("a", named(store.items(), "a")->item), SecretNameTaken);
}

TEST(SecretStore, SaysThatAValueIsNoSecret) {
  MemoryStore store(Values{{"id", "1"}});
  store.keep("x", login("mail"));
  EXPECT_EQ(setPlain(store, "id", true), std::nullopt);
  EXPECT_TRUE(store.items().front().item.isOpen());
  EXPECT_EQ(setPlain(store, "mail", true), (Refusal{Refusal::Kind::noValue, "mail"}));
  EXPECT_EQ(setPlain(store, "none", true), (Refusal{Refusal::Kind::missing, "none"}));
}

TEST(SecretStore, FindsAFormerNameThatIsNotShared) {
  std::vector<KeptSecret> items = {KeptSecret::value("a"), KeptSecret::value("b")};
  items[0].item.formerNames = {"old", "b"};
  EXPECT_EQ(named(items, "old"), &items[0]);
  EXPECT_EQ(named(items, "b"), &items[1]);
  items[1].item.formerNames = {"old"};
  EXPECT_EQ(named(items, "old"), nullptr);
}

TEST(ReadOnceStore, StaysAsItWas) {
  MemoryStore store(Values{{"a", "1"}});
  ReadOnceStore copy(store);
  store.remove("a");
  EXPECT_EQ(copy.value("a"), "1");
  EXPECT_EQ(storedItems(copy).size(), 1u);
  EXPECT_THROW(copy.remove("a"), ReadOnceStore::ReadOnly);
}

TEST(TypedItem, SaysRefusalsInBothLanguages) {
  EXPECT_EQ(say(Refusal{Refusal::Kind::longValue, int64_t{16384}}.phrase(), PlimWords::Lang::en),
            "The value is longer than 16384 characters");
  EXPECT_EQ(say(Refusal{Refusal::Kind::badName, {}}.phrase(), PlimWords::Lang::en),
            "A name is up to 64 lowercase letters, digits, - _ and ., starting with a letter or digit");
  for (int kind = 0; kind <= static_cast<int>(Refusal::Kind::badOneTime); kind++) {
    const PlimWords::Phrase phrase = Refusal{static_cast<Refusal::Kind>(kind), "x"}.phrase();
    EXPECT_NE(say(phrase, PlimWords::Lang::en), say(phrase, PlimWords::Lang::ko)) << kind;
  }
}

TEST(SecretStore, MovesItemsBetweenCollections) {
  MemoryStore store({{"a", "1"}, {"b", "2"}, {"c", "3"}});
  auto collections = [&](const std::string& name) { return named(store.items(), name)->item.collections; };
  regroup(store, {"a", "b"}, {" Work  place ", "Bank"}, {});
  regroup(store, {"a"}, {"Work place", "Mail"}, {"Work place"});
  EXPECT_THAT(collections("a"), ElementsAre("Bank", "Work place", "Mail"));
  EXPECT_THAT(collections("b"), ElementsAre("Work place", "Bank"));
  EXPECT_TRUE(collections("c").empty());
  EXPECT_THROW(regroup(store, {"c", "none"}, {"Work"}, {}), SecretUnknown);
  EXPECT_TRUE(collections("c").empty()) << "one unknown name changes nothing";
}

TEST(TypedItem, TellsAgentsWhatTheyMayNotKeep) {
  Policy policy;
  policy.vaultTypedValueMax = 2;
  auto refusal = [&](const std::string& name, const std::string& secret) {
    return TypedItem::agentKeepRefusal(name, secret, policy).value_or("");
  };
  EXPECT_EQ(refusal("a.b-1", "가나"), "");
  EXPECT_EQ(refusal("Mail", "x"),
            "A name is up to 64 lowercase letters, digits, - _ and ., starting with a letter or digit");
  EXPECT_EQ(refusal("mail", ""), "The value is empty");
  EXPECT_EQ(refusal("mail", "abc"), "The value is longer than 2 characters");
  EXPECT_EQ((Refusal{Refusal::Kind::missing, "mail"}.text()), "missing(\"mail\")");
  EXPECT_EQ((Refusal{Refusal::Kind::longValue, 5}.text()), "longValue(5)");
  EXPECT_EQ((Refusal{Refusal::Kind::badName, {}}.text()), "badName");
}

}  // namespace
}  // namespace PlimCore
