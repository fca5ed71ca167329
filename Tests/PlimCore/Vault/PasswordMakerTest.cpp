#include "PlimCore/Vault/PasswordMaker.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(PasswordMaker, HasEveryKindOfCharacterAndNoOther) {
  const std::string kinds[] = {"abcdefghijklmnopqrstuvwxyz", "ABCDEFGHIJKLMNOPQRSTUVWXYZ", "0123456789",
                               "!#$%&*+-=?@^_"};
  std::mt19937_64 random(7);
  for (int i = 0; i < 200; i++) {
    for (bool symbols : {false, true}) {
      std::string password = PasswordMaker::make(i % 24, symbols, std::ref(random));
      const size_t least = symbols ? 4 : 3;
      EXPECT_EQ(password.size(), std::max<size_t>(i % 24, least));
      size_t known = 0;
      for (size_t kind = 0; kind < least; kind++) {
        size_t its =
            std::ranges::count_if(password, [&](char each) { return kinds[kind].find(each) != std::string::npos; });
        EXPECT_GT(its, 0u) << password;
        known += its;
      }
      EXPECT_EQ(known, password.size()) << password;
    }
  }
}

TEST(PasswordMaker, DrawsEveryCharacterWithTheSameChance) {
  // The greatest number draws the last of each kind, and swaps the last character to the front again and again. The
  // smallest is drawn anew: it stands for one that some characters would get more often than others.
  int asked = 0;
  auto greatest = [&] { return asked++ == 0 ? 0 : UINT64_MAX; };
  EXPECT_EQ(PasswordMaker::make(5, true, greatest), "_zZ9_");
  EXPECT_EQ(asked, 1 + 5 + 4);
}

TEST(KeepMade, MakesANewItem) {
  MemoryStore store;
  keepValue(store, "x", "shop-api", "Shop");
  const VaultSite site{*WebOrigin::of("https://example.com")};
  keepMade(store, {.password = "p1", .name = "shop-login", .account = "ann", .site = site}, Policy(), 9);
  const VaultItem login = named(store.items(), "shop-login")->item;
  EXPECT_EQ(login.kind, VaultKind::login("ann"));
  EXPECT_THAT(login.places, ElementsAre(VaultPlace{site}));
  EXPECT_THAT(login.collections, ElementsAre("Shop")) << "where its like are";
  EXPECT_EQ(VaultValue::of(*store.value("shop-login")), (VaultValue{.main = "p1", .changed = 9}));
}

TEST(KeepMade, ChangesWhatIsKept) {
  MemoryStore store;
  const VaultSite site{*WebOrigin::of("https://example.com")};
  VaultItem item;
  item.name = "shop";
  item.plain = true;
  item.places = {VaultPlace{site}};
  item.collections = {"Shop", "Work"};
  item.refused = RefusedSignIn{"example.com", 1, RefusedSignIn::Teller::page};
  store.keep("old", item);
  keepMade(store, {.password = "new", .name = "shop", .site = site, .collection = " "}, Policy(), 9);
  item.plain = false;  // or agents would read a password that nobody should see
  item.collections.clear();
  item.refused.reset();
  EXPECT_EQ(store.items().front().item, item);
  const VaultValue value = VaultValue::of(*store.value("shop"));
  EXPECT_EQ(value.main, "new");
  EXPECT_THAT(value.previous, ElementsAre("old"));
}

}  // namespace
}  // namespace PlimCore
