#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Vault/DigestingStore.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// The known values in a text, each between angle marks.
std::string marked(const KnownTexts& known, std::string_view text) {
  std::string out;
  size_t at = 0;
  for (const auto& [range, whole] : known.find(text)) {
    out += text.substr(at, range.from - at);
    out += "«" + std::string(range.of(text)) + "»";
    at = range.to;
  }
  return out += text.substr(at);
}

TEST(KnownTexts, AreFoundWhereTheyStandByThemselves) {
  std::vector<KnownTexts::Entry> entries;
  for (const char* each : {"hunter2-plim", "kettle7-ash", "4711", "abc", "(tok)en", "correct horse", "암호입니다"}) {
    entries.push_back(KnownTexts::entry(each, 7));
  }
  const KnownTexts known(entries, 7);
  const char* found[] = {
      "«hunter2-plim»",       "(«hunter2-plim»),",       "password=«hunter2-plim»&x=1",
      "«hunter2-plim»입니다", "at «correct horse» rest", "«(tok)en»",

      "pin «4711».",          "{\"pin\":\"«4711»\"}",    "pin=«4711»;",
      "pin:«4711»",           "내 «암호입니다»!",        "a://u:«hunter2-plim»@h/p",

      "x«hunter2-plim»soll",  "«kettle7-ash»",
  };
  for (std::string text : found) {
    std::string plain = text;
    for (const char* mark : {"«", "»"}) plain.erase(plain.find(mark), 2);
    EXPECT_EQ(marked(known, plain), text);
  }
  for (const char* text : {"kettle7-ashes", "xkettle7-ash", "14711", "4711.50", "10:4711", "4711원", "2024-4711", "abc",
                           "().,", "내암호입니다", "correct  horse"}) {
    EXPECT_THAT(known.find(text), IsEmpty()) << text;
  }
}

TEST(VaultDigests, LooksForNothingThatCouldBeGuessed) {
  VaultDigests digests(4, 8);
  digests.set("k", {"pine-Kettle-42-moon", "4711", "abc"});
  EXPECT_THAT(digests.ranges("4711 and pine-Kettle-42-moon"), ElementsAre(Base::Range{9, 28}));
  EXPECT_TRUE(digests.holds("4711"));
  EXPECT_FALSE(digests.holds("4712") || digests.holds("abc"));
}

/// As sites and programs show them, which the vault's value is not written like.
TEST(VaultDigests, FindsValuesThatProgramsWriteInTheirOwnWay) {
  VaultDigests digests(4, 8);
  digests.set("k", {"DE89370400440532013000", "JBSWY3DPEHPK3PXPK7QW", "Quarz7-Lampe9-Hafen3-Wolke5-Stein8x",
                    "https://hooks.example.com/services/T7q2xK9mW4", "blue sky and green trees"});
  const std::shared_ptr<const KnownTexts> known = digests.known();
  for (std::string text : {"to «DE89 3704 0044 0532 0130 00», please", "key: «jbsw y3dp ehpk 3pxp k7qw»",
                           "«JBSW-Y3DP-EHPK-3PXP-K7QW».", "«Quarz7 Lampe9 Hafen3 Wolke5» (Draft) - Text Editor",
                           "1: «Quarz7-Lampe9-Hafen»…", "«Quarz7\u00ad-Lampe9-Hafen3-Wolke5\u200b-Stein8x»",
                           "«Quarz7\u2011Lampe9\u2011Hafen3\u2011Wolke5\u2011Stein8x»",
                           "«QUARZ7-LAMPE9-HAFEN3-WOLKE5-STEIN8X»", "«Quarz7-Lampe9-Hafen3-Wolke5-Stein8x»"}) {
    std::string plain = text;
    for (const char* mark : {"«", "»"}) plain.erase(plain.find(mark), 2);
    const std::vector<Base::Range> found = known->findLoose(plain);
    ASSERT_EQ(found.size(), 1) << text;
    const auto& [from, to] = found.front();
    EXPECT_EQ(plain.substr(0, from) + "«" + plain.substr(from, to - from) + "»" + plain.substr(to), text);
  }
  for (const char* text : {"https://hooks.example.com/other", "Blue Sky", "blue-sky-and-green-trees", "DE89 3704",
                           "Quarz7 and others", "JBSWY3DPEHXX2PXPK7QW"}) {
    EXPECT_THAT(known->findLoose(text), IsEmpty()) << text;
  }
}

TEST(VaultDigests, KeepsKeysApart) {
  VaultDigests digests(4, 8);
  digests.set("a", {"value-one"});
  digests.set("b", {"value-one", "value-two"});
  digests.remove("a");
  EXPECT_TRUE(digests.holds("value-one"));
  digests.move("b", "c");
  EXPECT_THAT(digests.keysOf("value-two"), ElementsAre("c"));
  digests.move("none", "c");
  EXPECT_TRUE(digests.isEmpty());
  digests.set("x1", {"value-one"});
  digests.set("y1", {"value-two"});
  digests.keep("x", {});
  EXPECT_FALSE(digests.holds("value-one"));
  EXPECT_TRUE(digests.holds("value-two"));
}

struct DigestingStoreTest : testing::Test {
  std::shared_ptr<MemoryStore> inner = std::make_shared<MemoryStore>();
  std::shared_ptr<VaultDigests> digests = std::make_shared<VaultDigests>(4, 8);
  DigestingStore store{inner, digests, "here"};

  VaultItem item(std::string name, VaultKind kind = {}) {
    VaultItem item;
    item.name = std::move(name);
    item.kind = std::move(kind);
    return item;
  }
};

TEST_F(DigestingStoreTest, FollowsTheStore) {
  store.keep("value-one", item("a"));
  store.rename("a", item("b"));
  EXPECT_TRUE(digests->holds("value-one"));
  VaultItem open = item("b");
  open.plain = true;
  store.describe(open);
  EXPECT_FALSE(digests->holds("value-one"));
  EXPECT_TRUE(digests->isOpen("value-one"));
  store.describe(item("b"));
  EXPECT_TRUE(digests->holds("value-one"));
  EXPECT_FALSE(digests->isOpen("value-one"));
  EXPECT_ANY_THROW(store.rename("none", item("c")));
  store.remove("b");
  EXPECT_TRUE(digests->isEmpty());
}

TEST_F(DigestingStoreTest, ReadsTheStoreAfresh) {
  digests->set(std::string("here\0gone", 9), {"value-old"});
  digests->set(std::string("there\0x", 7), {"value-far"});
  inner->keep("value-one", item("a"));
  store.refresh();
  EXPECT_TRUE(digests->holds("value-one") && digests->holds("value-far"));
  EXPECT_FALSE(digests->holds("value-old"));
}

TEST_F(DigestingStoreTest, KnowsWhatAnotherProgramKeptOnceItIsUsed) {
  inner->keep("value-one", item("a"));
  EXPECT_FALSE(digests->holds("value-one"));
  EXPECT_EQ(store.value("a"), "value-one");
  EXPECT_TRUE(digests->holds("value-one"));
}

/// What is kept while all values are read is known afterwards, and what was changed by its new value.
TEST(DigestingStore, ForgetsNoWriteDuringARefresh) {
  struct Slow : MemoryStore {
    using MemoryStore::MemoryStore;
    std::map<std::string, std::string> allValues() override {
      auto values = MemoryStore::allValues();
      meanwhile();
      return values;
    }
    std::function<void()> meanwhile;
  };
  const auto inner = std::make_shared<Slow>(std::map<std::string, std::string>{{"a", "value-old"}});
  const auto digests = std::make_shared<VaultDigests>(4, 8);
  DigestingStore store(inner, digests, "here");
  inner->meanwhile = [&] {
    store.keep("value-new", KeptSecret::value("a").item);
    store.keep("value-two", KeptSecret::value("b").item);
  };
  store.refresh();
  EXPECT_TRUE(digests->holds("value-new") && digests->holds("value-two"));
  EXPECT_FALSE(digests->holds("value-old"));
}

/// Another thread's change comes after this one, and is told first.
TEST(DigestingStore, KnowsTheLastOfTwoChanges) {
  struct Slow : MemoryStore {
    void doAsOne(const Steps& steps) override {
      MemoryStore::doAsOne(steps);
      if (auto then = std::exchange(meanwhile, nullptr)) then();
    }
    std::function<void()> meanwhile;
  };
  const auto inner = std::make_shared<Slow>();
  const auto digests = std::make_shared<VaultDigests>(4, 8);
  DigestingStore store(inner, digests, "here");
  inner->meanwhile = [&] { store.keep("value-new", KeptSecret::value("a").item); };
  store.keep("value-old", KeptSecret::value("a").item);
  EXPECT_EQ(inner->value("a"), "value-new");
  EXPECT_TRUE(digests->holds("value-new"));
  EXPECT_FALSE(digests->holds("value-old"));
}

TEST_F(DigestingStoreTest, KnowsWhatIsSecretInAValue) {
  const VaultItem login = item("mail", VaultKind::login("ann"));
  EXPECT_THAT(store.secrets(VaultValue{"new", "SEED", {"old"}, 1, {}}.stored(), login, 8), ElementsAre("new", "old"));
  EXPECT_THAT(store.secrets("the door code is\n 4711x\nand a bicycles", item("n", VaultKind::note()), 8),
              ElementsAre("4711x", "bicycles"));
}

/// Creates, but never says whether it came about when `fails`.
struct CreatingStore : MemoryStore, SecretCreationStore {
  bool fails = false;
  bool supportsSecretCreation() const override { return true; }
  SecretCreationReceipt createSecret(const std::string& value, const VaultItem& item, const std::string& storeID,
                                     const std::string& operationID) override {
    keep(value, item);
    if (fails) throw SecretCreationError(SecretCreationError::Kind::nameTaken);
    return {storeID, operationID, item.name, "1"};
  }
  std::optional<SecretCreationReceipt> creationEvidence(const std::string&, const std::string&,
                                                        const std::string&) override {
    return {};
  }
};

TEST_F(DigestingStoreTest, NamesTheItemOfACreatedSecretAtOnce) {
  auto creating = std::make_shared<CreatingStore>();
  DigestingStore store(creating, digests, "here");
  auto names = [&](const std::string& value) {
    std::set<std::string> names;
    for (const std::string& key : digests->keysOf(value)) names.insert(DigestingStore::nameIn(key));
    return names;
  };
  store.createSecret("value-one", item("a"), "s", "o");
  EXPECT_THAT(names("value-one"), ElementsAre("a"));
  creating->fails = true;
  EXPECT_THROW(store.createSecret("value-two", item("b"), "s", "o"), SecretCreationError);
  EXPECT_THAT(names("value-two"), ElementsAre("b"));
}

TEST_F(DigestingStoreTest, CreatesOnlyWhereTheStoreCan) {
  EXPECT_FALSE(store.supportsSecretCreation());
  EXPECT_THROW(store.createSecret("value-one", item("a"), "s", "o"), SecretCreationError);
}

}  // namespace
}  // namespace PlimCore
