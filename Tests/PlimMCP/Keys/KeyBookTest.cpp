#include "PlimMCP/Keys/KeyBook.h"

#include <gtest/gtest.h>

#include "Fakes/FakeClock.h"
#include "Fakes/MemoryRecords.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Keys/ShelfRoles.h"
#include "PlimMCP/Keys/Tokens.h"

namespace PlimMCP {
namespace {

using AgentKeys::Key;
using AgentKeys::Reach;
using AgentKeys::Step;

Key keyOf(Reach reach) { return Key{.id = "k", .agent = "Ann", .made = 1, .hash = "h"}.reaching(reach); }

Key read(const std::string& json) { return Base::fromJSON<Key>(JSON::parse(json), {}); }

TEST(ShelfRolesTest, LetsTheKeyUseWhatItReaches) {
  const ShelfRoles roles = ShelfRoles::declared(keyOf({{"Work"}, {"bank", "caf\u00e9"}, true}));
  struct Case {
    std::string item;
    std::vector<std::string> shelves;
    bool lets;
  };
  for (const Case& c : std::initializer_list<Case>{{"bank", {}, true},
                                                   {"Bank", {}, false},
                                                   {"cafe\u0301", {}, true},
                                                   {"other", {"Home", "Work"}, true},
                                                   {"Work", {"Home"}, false},
                                                   {"other", {}, false}}) {
    EXPECT_EQ(roles.lets("k", c.item, c.shelves), c.lets) << c.item;
    EXPECT_FALSE(roles.lets("stranger", c.item, c.shelves));
  }
}

TEST(ShelfRolesTest, GivesMembersWhatTheirGroupHas) {
  ShelfRoles roles = ShelfRoles::declared("team", {{"Work"}, {}, true});
  roles.rows.push_back({"k", AgentKeys::Role::use, {AgentKeys::Over::everything}});  // grants nothing
  roles.rows.push_back({"all", AgentKeys::Role::use, {AgentKeys::Over::item, "bank"}});
  roles.memberships = {{"k", "team"}, {"team", "all"}};
  EXPECT_EQ(roles.reach("k"), (Reach{{"Work"}, {}, true}));
  EXPECT_FALSE(roles.lets("k", "bank", {}));
}

TEST(ShelfRolesTest, ChangesAReachStepByStep) {
  Key key = keyOf({{"Work"}, {"bank"}, false});
  key = ShelfRoles::stepping(key, Step::shelf("Home", true));
  key = ShelfRoles::stepping(key, Step::shelf("Work", true));  // moves to the end
  key = ShelfRoles::stepping(key, Step::item("bank", false));
  key = ShelfRoles::stepping(key, Step::names(true));
  EXPECT_EQ(key.reach, (Reach{{"Home", "Work"}, {}, true}));
  EXPECT_EQ(key.rows, AgentKeys::rowsOf(key.reach));

  const ShelfRoles before = ShelfRoles::declared("k", {{"Work", "Home"}, {"bank"}, false});
  EXPECT_FALSE(ShelfRoles::grows(ShelfRoles::declared("k", {{"Home", "Work", "Home"}, {}, false}), before, "k"));
  EXPECT_TRUE(ShelfRoles::grows(ShelfRoles::declared("k", {{}, {"mail"}, false}), before, "k"));
  EXPECT_TRUE(ShelfRoles::grows(ShelfRoles::declared("k", {{}, {}, true}), before, "k"));
}

TEST(AgentKeyTest, ReadsWhatItWrites) {
  Key key = keyOf({{"Work"}, {"bank"}, true}).settingVaultInput({{.storeID = "s", .item = {.name = "token"}}});
  key.pair = "p";
  EXPECT_EQ(Base::fromJSON<Key>(Base::toJSON(key, {}), {}), key);
  const std::string revision = key.vaultInputRevision.value();
  EXPECT_EQ(key.reaching(key.reach).vaultInputRevision, revision);
  EXPECT_NE(key.reaching({}).vaultInputRevision, revision);
}

/// Older versions changed the reach alone.
TEST(AgentKeyTest, PrefersTheReachToItsRows) {
  const std::string start =
      R"({"id":"won1","agent":"a","made":1,"hash":"h","reach":{"collections":["Work"],"items":[],)"
      R"("names":false})";
  const Key old = read(start + "}");
  EXPECT_FALSE(old.reachWon);
  EXPECT_TRUE(ShelfRoles::declared(old).lets("won1", "x", {"Work"}));
  const Key changed = read(start + R"(,"rows":[{"role":"use","kind":"shelf","name":"Home"}]})");
  EXPECT_TRUE(changed.reachWon);
  EXPECT_FALSE(ShelfRoles::declared(changed).lets("won1", "x", {"Home"}));
  EXPECT_THROW(read(start + R"(,"vaultInput":[{}]})"), Base::JSONError);

  std::vector<std::string> lines;
  for (int i = 0; i < 2; i++) AgentKeys::sayReachWon({old, changed}, [&](const std::string& l) { lines.push_back(l); });
  EXPECT_EQ(lines, std::vector<std::string>{
                       "agent key won1: reach written by an older plim differs from its rows; reach won"});
}

struct KeyBookTest : testing::Test {
  FakeClock clock;
  MemoryKeys store;
  KeyBook book{clock, store};
};

TEST_F(KeyBookTest, KnowsAKeyByItsSecretUntilItIsCut) {
  const KeyBook::Material made = book.issue("Ann", {{"Work"}, {}, false}).value();
  EXPECT_EQ(Base::toJSON(store.load(), {}).encoded().find(made.value), std::string::npos);
  EXPECT_EQ(book.holder(made.value), made.record);
  EXPECT_EQ(book.holder(made.value + "0"), std::nullopt);
  EXPECT_EQ(book.holder(""), std::nullopt);
  EXPECT_TRUE(book.setNames(true, made.record.id));
  EXPECT_TRUE(book.holder(made.value)->reach.names);
  EXPECT_TRUE(book.cut(made.record.id));
  EXPECT_EQ(book.holder(made.value), std::nullopt);
}

TEST_F(KeyBookTest, TellsWhenNothingCouldBeStored) {
  const std::string id = book.issue("Ann", {})->record.id;
  store.broken = true;
  EXPECT_EQ(book.issue("Ben", {}), std::nullopt);
  EXPECT_FALSE(book.cut(id));
  EXPECT_EQ(book.revokePair("p"), std::nullopt);
  EXPECT_EQ(std::get<KeyBook::Conflict>(book.registerKey("Ben", {}, "h", "p")), KeyBook::Conflict::notKept);
}

TEST_F(KeyBookTest, RegistersTheKeysOfPairs) {
  const std::string hash = tokenHash("secret");
  const auto first = std::get<KeyBook::Registered>(book.registerKey("Ann", {{"Work"}}, hash, "p"));
  const auto again = std::get<KeyBook::Registered>(book.registerKey("Ann", {{"Work"}}, hash, "p"));
  EXPECT_EQ(again.id, first.id);
  EXPECT_TRUE(again.already && !first.already);
  EXPECT_EQ(std::get<KeyBook::Conflict>(book.registerKey("Ann", {{"Home"}}, hash, "p")), KeyBook::Conflict::taken);
  EXPECT_EQ(std::get<KeyBook::Conflict>(book.registerKey("Ann", {{"Work"}}, hash, "q")), KeyBook::Conflict::taken);
  EXPECT_EQ(book.holder("secret")->id, first.id);
  EXPECT_EQ(book.revokePair("p"), 1);
  EXPECT_EQ(book.holder("secret"), std::nullopt);
}

}  // namespace
}  // namespace PlimMCP
