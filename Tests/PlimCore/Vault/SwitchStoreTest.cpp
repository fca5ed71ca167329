#include "PlimCore/Vault/SwitchStore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "Fakes/MemoryMoveNotes.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

using testing::ElementsAre;
using Kind = SwitchStore::SelectionError::Kind;
using Values = std::map<std::string, std::string>;

/// Runs something before and after an item is kept in it.
struct Listening : MemoryStore {
  using MemoryStore::MemoryStore;
  void doKeep(const std::vector<StoredItem>& items) override {
    steps++;
    for (const StoredItem& each : items) {
      if (auto now = std::exchange(beforeKeep, {})) now();
      MemoryStore::doKeep({each});
      if (auto now = std::exchange(onKeep, {})) now();
    }
  }
  std::function<void()> beforeKeep, onKeep;
  int steps = 0;
};

struct SwitchStoreTest : testing::Test {
  static VaultItem item(const std::string& name) { return KeptSecret::value(name).item; }
  /// The later password with the earlier one behind it.
  static StoredItem merged(const StoredItem& later, const StoredItem& earlier) {
    VaultValue value = VaultValue::of(later.value);
    const std::string before = VaultValue::of(earlier.value).main;
    if (before != value.main && value.previous.empty()) value.previous = {before};
    return {value.stored(), later.item};
  }
  std::string main(const std::string& name) { return VaultValue::of(store.value(name).value_or("none")).main; }

  const std::shared_ptr<Listening> here = std::make_shared<Listening>(Values{{"a", "1"}, {"b", "2"}, {"c", "3"}});
  const std::shared_ptr<Listening> there = std::make_shared<Listening>(Values{{"b", "own"}});
  SwitchStore store{{{"here", PlimWords::phraseOf("Here"), here}, {"there", PlimWords::phraseOf("There"), there}},
                    "here",
                    {std::make_shared<MemoryMoveNotes>(), merged}};
};

TEST_F(SwitchStoreTest, MovesWithWhatTheNewPlaceLacks) {
  const SwitchStore::Selection before = store.selection();
  EXPECT_EQ(store.move("nowhere", true), SwitchStore::Moved());
  EXPECT_EQ(store.move("here", true), SwitchStore::Moved());
  store.withSelection(before, [](const SwitchStore::Place& place) { EXPECT_EQ(place.id, "here"); });
  EXPECT_EQ(store.move("there", true), (SwitchStore::Moved{2, {"b"}, {}}));
  EXPECT_EQ(there->steps, 1);  // each may be a call to a server with the whole vault
  EXPECT_EQ(main("a") + main("b") + main("c"), "123");
  EXPECT_THAT(VaultValue::of(store.value("b").value()).previous, ElementsAre("own"));
  EXPECT_THROW(store.withSelection(before, [](const auto&) { FAIL(); }), SwitchStore::SelectionError);
  EXPECT_EQ(SwitchStore(store.places(), "nowhere", {}).current().id, "here");
}

TEST_F(SwitchStoreTest, TakesAlongWhatIsWrittenMeanwhile) {
  there->onKeep = [&] {  // "a" was copied, "b" and "c" not yet
    EXPECT_THROW(store.selection(), SwitchStore::SelectionError);
    EXPECT_THROW(store.move("there", true), SwitchStore::SelectionError);
    store.keep("changed", item("a"));
    store.keep("mine", item("b"));
    store.remove("c");
    store.keep("new", item("d"));
    EXPECT_EQ(store.value("d"), "new");
  };
  store.move("there", true);
  EXPECT_EQ(main("a") + " " + main("b") + " " + main("c") + " " + main("d"), "changed mine none new");
  EXPECT_EQ(here->value("b"), "mine");
}

TEST_F(SwitchStoreTest, TakesAlongWhatWasBeingWrittenAtItsBegin) {
  std::future<SwitchStore::Moved> moving;
  here->beforeKeep = [&] {
    moving = std::async(std::launch::async, [&] { return store.move("there", true); });
    moving.wait_for(std::chrono::milliseconds(50));
  };
  store.keep("late", item("d"));
  moving.get();
  EXPECT_EQ(there->value("d"), "late");
}

TEST_F(SwitchStoreTest, NobodyWaitsForAWriteToRead) {
  here->beforeKeep = [&] { std::async(std::launch::async, [&] { EXPECT_EQ(store.value("a"), "1"); }).get(); };
  store.writeInto(store.selection(), [&](const SwitchStore::Place& place) { place.store->keep("4", item("d")); });
  EXPECT_EQ(store.value("d"), "4");
}

TEST_F(SwitchStoreTest, StaysWhenTheMoveFails) {
  there->onKeep = [] { throw std::runtime_error("full"); };
  EXPECT_THROW(store.move("there", true), std::runtime_error);
  EXPECT_EQ(store.current().id, "here");
  EXPECT_EQ(store.selection().place.id, "here");
}

/// The items of a failed move are copies, and stay copies: the answer may have been lost after they were kept.
TEST_F(SwitchStoreTest, OldCopiesReplaceNothing) {
  there->onKeep = [] { throw std::runtime_error("lost"); };
  EXPECT_THROW(store.move("there", true), std::runtime_error);
  there->keepAll(storedItems(*here));  // all of them came there
  there->keep("own", item("b"));
  store.keep("newer", item("a"));
  store.remove("c");
  store.move("there", true);
  EXPECT_EQ(main("a") + " " + main("b") + " " + main("c"), "newer 2 none");

  // So are those that a move leaves behind.
  store.keep("newest", item("a"));
  store.rename("b", item("e"));
  here->keep("only here", item("f"));
  store.move("here", true);
  EXPECT_EQ(store.allValues().size(), 3u);
  EXPECT_EQ(main("a") + " " + main("e") + " " + main("f"), "newest 2 only here");
}

TEST_F(SwitchStoreTest, TheLaterPasswordCounts) {
  const auto changed = [](const std::string& password, double at) {
    return VaultValue{.main = password, .oneTime = {}, .previous = {}, .changed = at, .keys = {}}.stored();
  };
  VaultItem note = item("c");
  note.kind = VaultKind::note();
  here->keep(changed("old", 10), item("a"));
  there->keep(changed("new", 20), item("a"));
  here->keep("a note", note);
  there->keep("a value", item("c"));
  EXPECT_EQ(store.move("there", true), (SwitchStore::Moved{0, {"a", "b"}, {"c-2"}}));
  EXPECT_EQ(main("a") + ", " + main("b") + ", " + main("c") + ", " + main("c-2"), "new, 2, a value, a note");

  // An earlier state of the vault takes the place of nothing.
  MemoryStore earlier({{"b", "very old"}, {"g", "only there"}});
  const SwitchStore::Copy copy{earlier, true};
  store.move("here", true, {}, &copy);
  EXPECT_EQ(main("b") + ", " + main("g"), "2, only there");
}

/// Another device changed it there, and the clock of one of both was wrong.
TEST_F(SwitchStoreTest, WhatNobodyChangedHereIsNotTheLaterOne) {
  const auto password = [](const char* main, double at) { return VaultValue{.main = main, .changed = at}.stored(); };
  store.keep(password("old", 1000), item("a"));
  store.move("there", true);
  store.move("here", true);
  there->keep(password("new", 10), item("a"));
  there->keep("newer", item("c"));  // without a time
  store.move("there", true);
  EXPECT_EQ(main("a") + " " + main("c"), "new newer");
}

/// Two notes of one name, and the vault goes on with a copy: each name stays its note's when it comes back.
TEST_F(SwitchStoreTest, NamesStayWhoseTheyAre) {
  const auto note = [](const char* name) {
    VaultItem note = item(name);
    note.kind = VaultKind::note();
    return note;
  };
  here->keep("mine", note("n"));
  there->keep("theirs", note("n"));
  EXPECT_THAT(store.move("there", true).renamed, testing::ElementsAre("n-2"));
  store.move("here", true);
  store.move("there", true);
  EXPECT_EQ(main("n") + " " + main("n-2"), "theirs mine");
  EXPECT_FALSE(there->value("n-3"));
  here->keep("mine, newer", note("n"));
  MemoryStore earlier;
  earlier.keep("theirs", note("n"));
  earlier.keep("mine", note("n-2"));
  const SwitchStore::Copy copy{earlier, true};
  store.move("here", true, {}, &copy);
  store.move("there", true);
  EXPECT_EQ(there->value("n"), "theirs");
}

/// Whoever is killed right after an answer finds the value where the vault lies at the next start.
/// Two accounts that went by one name: neither loses its codes.
TEST_F(SwitchStoreTest, LoginsWithOtherCodesBothStay) {
  const auto login = [](const char* seed) {
    VaultItem login = item("a");
    login.kind = VaultKind::login("ann");
    login.hasOneTime = true;
    return StoredItem{VaultValue{"pw", seed}.stored(), login};
  };
  const StoredItem mine = login("JBSWY3DPEHPK3PXP"), theirs = login("GEZDGNBVGY3TQOJQ");
  here->keepAll({mine});
  there->keepAll({theirs});
  EXPECT_EQ(store.move("there", true).renamed, std::vector<std::string>{"a-2"});
  EXPECT_EQ(store.value("a"), theirs.value);
  EXPECT_EQ(store.value("a-2"), mine.value);
}

/// Another device may have removed it there for good.
TEST_F(SwitchStoreTest, TellsWhatComesBack) {
  store.move("there", true);
  store.move("here", true);
  there->remove("c");
  EXPECT_EQ(store.move("there", true), (SwitchStore::Moved{3, {}, {}, {"c"}}));
  store.move("here", true);
  for (const char* each : {"a", "b", "c"}) there->remove(each);
  EXPECT_TRUE(store.move("there", true).again.empty());  // it is another vault by now
}

/// Removed before the move that failed at its end, or after it.
TEST_F(SwitchStoreTest, TellsWhatComesBackAlsoAfterAMoveThatCouldNotBeNoted) {
  const auto fail = [&] {
    EXPECT_THROW(store.move("there", true, [] { throw std::runtime_error("full"); }), std::runtime_error);
  };
  store.move("there", true);
  store.move("here", true);
  there->remove("c");
  fail();
  fail();
  there->remove("b");
  EXPECT_THAT(store.move("there", true).again, ElementsAre("b", "c"));
  store.move("here", true);
  EXPECT_THAT(store.move("there", true).again, ElementsAre()) << "it was told";
}

/// The copies that the vault left behind are no news of what was removed since.
TEST_F(SwitchStoreTest, TellsWhatStayedInTheOldPlace) {
  store.move("there", true);
  there->remove("c");
  for (const char* each : {"a", "b"}) there->keep("newer", item(each));
  const SwitchStore::Moved back = store.move("here", true);
  EXPECT_EQ(back.again, std::vector<std::string>{"c"});
  EXPECT_EQ(store.move("there", true).again, std::vector<std::string>{"c"});
}

TEST_F(SwitchStoreTest, KeepsNothingInAPlaceThatIsNotNoted) {
  EXPECT_THROW(store.move("there", true, [] { throw std::runtime_error("full"); }), std::runtime_error);
  EXPECT_EQ(store.current().id, "here");
  std::future<void> keeping;
  store.move("there", true, [&] {
    keeping = std::async(std::launch::async, [&] { store.keep("late", item("d")); });
    EXPECT_EQ(keeping.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  });
  keeping.get();
  EXPECT_EQ(there->value("d"), "late");
}

TEST_F(SwitchStoreTest, WhatIsForgottenAfterAMoveThatCouldNotBeNotedStaysGone) {
  EXPECT_THROW(store.move("there", true, [] { throw std::runtime_error("full"); }), std::runtime_error);
  store.remove("c");
  store.move("there", true);
  EXPECT_EQ(main("c"), "none");
}

/// One place has the later password, the other the later account.
TEST_F(SwitchStoreTest, TheLaterAccountCountsToo) {
  const auto login = [](const char* account, const char* password, double changed, std::optional<double> named) {
    VaultItem login = item("a");
    login.kind = VaultKind::login(account);
    VaultValue value{.main = password, .changed = changed};
    value.named = named;
    return StoredItem{value.stored(), login};
  };
  here->keepAll({login("ann", "new", 30, {})});
  there->keepAll({login("ann@corp.test", "old", 10, 20)});
  store.move("there", true);
  EXPECT_EQ(main("a"), "new");
  EXPECT_EQ(current(store.items(), "a")->item.kind, VaultKind::login("ann@corp.test"));
}

TEST(VaultCopies, AreRemovableWhenTheyLieElsewhereExactlySo) {
  auto stored = [](const std::string& name, const std::string& value, const std::string& collection = "") {
    StoredItem item{value, KeptSecret::value(name).item};
    if (!collection.empty()) item.item.collections = {collection};
    return item;
  };
  const std::vector<StoredItem> here = {stored("c", "1"), stored("b", "1"), stored("a", "1")};
  EXPECT_TRUE(removableCopies(here, {}).empty());
  EXPECT_THAT(removableCopies(here, {{stored("a", "1"), stored("b", "2")}, {stored("c", "1"), stored("b", "1", "x")}}),
              ElementsAre("a", "c"));
}

}  // namespace
}  // namespace PlimCore
