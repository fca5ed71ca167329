#include "PlimCore/Vault/TypedItem.h"

#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

using Mode = TypedItem::Mode;
using Refusal = TypedItem::Refusal;
using Site = TypedItem::Site;
using App = TypedItem::App;

const std::string seed = "JBSW Y3DP EHPK 3PXP";

std::string answer(const TypedItem& typed) {
  const auto checked = typed.checked(Policy::standard());
  const auto* refusal = std::get_if<Refusal>(&checked);
  return refusal ? refusal->text() : "kept";
}

TEST(TypedItem, IsChecked) {
  const VaultKind login = VaultKind::login(" ann "), note = VaultKind::note(), value;
  const std::vector<TypedItem::Place> many(17, Site{"example.com"});
  const std::pair<TypedItem, std::string> cases[] = {
      {{"a.b-c_1", value, {}, "x"}, "kept"},
      {{std::string(65, 'a'), value, {}, "x"}, "badName"},
      {{"-a", value, {}, "x"}, "badName"},
      {{"a", value, {}, ""}, "emptyValue"},
      {{"a", login, {}, "", {}, Mode::edit}, "kept"},
      {{"a", note, {}, "", {}, Mode::edit}, "emptyValue"},
      {{"a", value, {}, std::string(16384, 'x')}, "kept"},
      {{"a", value, {}, std::string(16385, 'x')}, "longValue(16384)"},
      {{"a", login, {}, "x", seed}, "kept"},
      {{"a", login, {}, "x", "1"}, "badOneTime"},
      {{"a", note, {}, "x", " "}, "kept"},
      {{"a", note, {}, "x", seed}, "oneTimeOffLogin"},
      {{"a", VaultKind::login("  "), {}, "x"}, "noAccount"},
      {{"a", VaultKind::login(std::string(257, 'x')), {}, "x"}, "longAccount(256)"},
      {{"a", login, many, "x"}, "manyPlaces(16)"},
      {{"a", login, {App{"editor"}, Site{"not a site"}}, "x"}, "badApp(\"editor\")"},
      {{"a", login, {Site{"not a site"}}, "x"}, "badSite(\"not a site\")"},
  };
  for (const auto& [typed, expected] : cases) EXPECT_EQ(answer(typed), expected) << typed.name << typed.secret.size();

  const auto item = std::get<VaultItem>(
      TypedItem{"a", login, {Site{"example.com"}, Site{"https://example.com"}, App{"org.x.y"}}, "x"}.checked(
          Policy::standard()));
  EXPECT_EQ(item.kind, VaultKind::login("ann"));
  EXPECT_EQ(item.places.size(), 2u);
}

struct TypedItemStoreTest : testing::Test {
  std::string put(const TypedItem& typed) {
    const auto refusal = keep(store, typed, Policy::standard(), 5);
    return refusal ? refusal->text() : "kept";
  }
  VaultItem item() { return store.items().front().item; }
  VaultValue value() { return VaultValue::of(store.value("mail").value()); }

  MemoryStore store;
};

TEST_F(TypedItemStoreTest, LeavesWhatTheVaultKnowsOfAnItem) {
  const VaultKind ann = VaultKind::login("ann");
  EXPECT_EQ(put({"mail", ann, {}, "one", seed}), "kept");
  VaultItem known = item();
  EXPECT_TRUE(known.hasOneTime);
  known.agents = VaultAgents::local;
  known.collections = {"work", "home"};
  known.passkeys = {Passkey{"example.com", "ann", {"id"}, {"handle"}}};
  known.refused = RefusedSignIn{"example.com", 4};
  VaultValue kept = value();
  kept.keys = {{"id", "private"}};
  store.keep(kept.stored(), known);

  EXPECT_EQ(put({"mail", ann, {}, "two"}), "taken(\"mail\")");
  EXPECT_EQ(put({"mail", ann, {}, "two", {}, Mode::replace}), "kept");
  EXPECT_EQ(item().agents, VaultAgents::local);
  EXPECT_EQ(item().collections, known.collections);
  EXPECT_EQ(value().keys, kept.keys);
  EXPECT_FALSE(item().refused) << "nobody has tried the new password";
  EXPECT_FALSE(item().hasOneTime || value().oneTime);

  EXPECT_EQ(put({"mail", ann, {}, "three", seed, Mode::edit}), "kept");
  EXPECT_EQ(value().previous, std::vector<std::string>{"two"});
  EXPECT_EQ(put({"mail", ann, {}, "", {}, Mode::edit}), "kept");
  EXPECT_TRUE(item().hasOneTime);
  EXPECT_EQ(put({"mail", ann, {}, "", " ", Mode::edit}), "kept");
  EXPECT_EQ(value().main, "three");
  EXPECT_FALSE(item().hasOneTime);
}

/// A phone sends it again when its line broke before the answer came.
TEST_F(TypedItemStoreTest, TakesTheSameAgainForKept) {
  const TypedItem login{"mail", VaultKind::login("ann"), {Site{"example.com"}}, "one", seed};
  const TypedItem note{"diary", VaultKind::note(), {}, "a day"};
  for (const TypedItem& each : {login, login, note, note}) EXPECT_EQ(put(each), "kept");
  for (auto change : std::initializer_list<void (*)(TypedItem&)>{
           [](TypedItem& it) { it.secret = "two"; }, [](TypedItem& it) { it.oneTime.reset(); },
           [](TypedItem& it) { it.places.clear(); }, [](TypedItem& it) { it.kind = VaultKind::login("bob"); }}) {
    TypedItem other = login;
    change(other);
    EXPECT_EQ(put(other), "taken(\"mail\")");
  }
  EXPECT_EQ(value().main, "one");
}

TEST_F(TypedItemStoreTest, EditsOnlyWhatFits) {
  EXPECT_EQ(put({"mail", VaultKind::note(), {}, "x", {}, Mode::edit}), "noNote(\"mail\")");
  EXPECT_EQ(put({"mail", {}, {}, "x"}), "kept");
  EXPECT_EQ(put({"mail", VaultKind::note(), {}, "x", {}, Mode::edit}), "noNote(\"mail\")");
  EXPECT_EQ(put({"mail", VaultKind::login("ann"), {}, "", {}, Mode::edit}), "kept");
  EXPECT_EQ(value().main, "x");
  EXPECT_EQ(put({"mail", {}, {}, "x", {}, Mode::edit}), "noValue(\"mail\")");
}

}  // namespace
}  // namespace PlimCore
