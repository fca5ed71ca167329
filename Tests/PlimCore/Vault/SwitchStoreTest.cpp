#include "PlimCore/Vault/SwitchStore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "PlimCore/Vault/MemoryStore.h"

namespace PlimCore {
namespace {

using testing::ElementsAre;
using Kind = SwitchStore::SelectionError::Kind;
using Values = std::map<std::string, std::string>;

/// Runs something before and after an item is kept in it.
struct Listening : MemoryStore {
  using MemoryStore::MemoryStore;
  void keepAll(const std::vector<StoredItem>& items) override {
    steps++;
    MemoryStore::keepAll(items);
  }
  void keep(const std::string& value, const VaultItem& item) override {
    if (auto now = std::exchange(beforeKeep, {})) now();
    MemoryStore::keep(value, item);
    if (auto now = std::exchange(onKeep, {})) now();
  }
  std::function<void()> beforeKeep, onKeep;
  int steps = 0;
};

struct SwitchStoreTest : testing::Test {
  static VaultItem item(const std::string& name) { return KeptSecret::value(name).item; }

  const std::shared_ptr<Listening> here = std::make_shared<Listening>(Values{{"a", "1"}, {"b", "2"}, {"c", "3"}});
  const std::shared_ptr<Listening> there = std::make_shared<Listening>(Values{{"b", "own"}});
  SwitchStore store{{{"here", "Here", here}, {"there", "There", there}}, "here"};
};

TEST_F(SwitchStoreTest, MovesWithWhatTheNewPlaceLacks) {
  const SwitchStore::Selection before = store.selection();
  EXPECT_EQ(store.move("nowhere", true), 0);
  EXPECT_EQ(store.move("here", true), 0);
  store.withSelection(before, [](const SwitchStore::Place& place) { EXPECT_EQ(place.id, "here"); });
  EXPECT_EQ(store.move("there", true), 2);
  EXPECT_EQ(there->steps, 1);  // each may be a call to a server with the whole vault
  EXPECT_EQ(store.allValues(), (Values{{"a", "1"}, {"b", "own"}, {"c", "3"}}));
  EXPECT_THAT(differingNames(*here, store), ElementsAre("b"));
  EXPECT_THROW(store.withSelection(before, [](const auto&) { FAIL(); }), SwitchStore::SelectionError);
  EXPECT_EQ(SwitchStore(store.places(), "nowhere").current().id, "here");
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
  EXPECT_EQ(store.move("there", true), 2);
  EXPECT_EQ(store.allValues(), (Values{{"a", "changed"}, {"b", "own"}, {"d", "new"}}));
  EXPECT_EQ(here->value("b"), "mine");  // nothing of the new place's own is lost, nor of the old one's
}

TEST_F(SwitchStoreTest, TakesAlongWhatWasBeingWrittenAtItsBegin) {
  std::future<int64_t> moving;
  here->beforeKeep = [&] {
    moving = std::async(std::launch::async, [&] { return store.move("there", true); });
    moving.wait_for(std::chrono::milliseconds(50));
  };
  store.keep("late", item("d"));
  moving.get();
  EXPECT_EQ(there->value("d"), "late");
}

TEST_F(SwitchStoreTest, StaysWhenTheMoveFails) {
  there->onKeep = [] { throw std::runtime_error("full"); };
  EXPECT_THROW(store.move("there", true), std::runtime_error);
  EXPECT_EQ(store.current().id, "here");
  EXPECT_EQ(store.selection().place.id, "here");
}

/// Whoever is killed right after an answer finds the value where the vault lies at the next start.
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
