#include "PlimHost/Vault/VaultPlaces.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/SealedKeychain.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Filter/Around.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimHost/VaultInput/VaultInputSetup.h"
#include "PlimVault/Keychain/PinnedKeychain.h"
#include "System/Keychain/Keychain.h"
#include "System/Keychain/KeychainKeys.h"

namespace plim_host {
namespace {

using PlimCore::Policy;
using testing::ElementsAre;
using testing::HasSubstr;

struct VaultPlacesTest : testing::Test {
  VaultPlacesTest() { file("{}"); }
  ~VaultPlacesTest() override {
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
    std::filesystem::remove_all(System::Keychain::standardFile().parent_path());
  }

  static void file(const std::string& text) { Base::writeFile(VaultFile::file().path(), text); }
  std::shared_ptr<PlimCore::SwitchStore> store() {
    return vaultStore({std::make_shared<System::Keychain>(System::Keychain::standardFile()), shared}, digests);
  }
  static std::vector<std::string> ids(const PlimCore::SwitchStore& store) {
    std::vector<std::string> ids;
    for (const auto& place : store.places()) ids.push_back(place.id);
    return ids;
  }
  /// A use fails, and nothing is kept in another place instead.
  void expectUnusable() {
    const auto chosen = store();
    EXPECT_ANY_THROW(chosen->items());
    EXPECT_ANY_THROW(chosen->keep("value-one", PlimCore::KeptSecret::value("a").item));
    EXPECT_TRUE(chosen->places().front().store->items().empty());
  }

  const std::shared_ptr<PlimCore::VaultDigests> digests = std::make_shared<PlimCore::VaultDigests>(4, 8);
  std::function<std::shared_ptr<PlimCore::SecretStore>()> shared = [] {
    return std::make_shared<PlimCore::MemoryStore>();
  };
};

TEST_F(VaultPlacesTest, KeepsOnThisMachineAtFirst) {
  const auto first = store();
  EXPECT_THAT(ids(*first), ElementsAre("mac", "plim"));
  first->keep("value-one", PlimCore::KeptSecret::value("a").item);
  EXPECT_TRUE(digests->holds("value-one"));
  file(R"({"place": "plim"})");
  EXPECT_TRUE(store()->items().empty());
  file(R"({"place": "somewhere"})");
  const auto later = store();
  EXPECT_EQ(later->value("a"), "value-one");
  digests->remove(std::string("mac\0a", 5));
  refreshDigests(*later);
  EXPECT_TRUE(digests->holds("value-one"));
}

/// Two computers of one person, each with a login of its own under the site's name.
TEST_F(VaultPlacesTest, LoginsOfTwoAccountsStayTwo) {
  const auto login = [](const std::string& name, const std::string& account, const std::string& site,
                        const PlimCore::VaultValue& value) {
    PlimCore::VaultItem item;
    item.name = name;
    item.kind = PlimCore::VaultKind::login(account);
    item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(site), PlimCore::VaultSite::Match::site)};
    return PlimCore::StoredItem{value.stored(), item};
  };
  const auto other = std::make_shared<PlimCore::MemoryStore>();
  other->keepAll({login("mail", "work@x.test", "https://mail.test", {.main = "work-pass"}),
                  login("bank", "ann", "https://one.test", {.main = "one-pass"}),
                  login("shop", "ann@new.test", "https://shop.test", {.main = "shop-pass", .named = 5})});
  shared = [&] { return other; };
  const auto here = store();
  here->keepAll({login("mail", "ann@x.test", "https://mail.test", {.main = "own-pass"}),
                 login("bank", "ann", "https://two.test", {.main = "two-pass"}),
                 login("shop", "ann", "https://shop.test", {.main = "new-pass", .previous = {"shop-pass"}})});
  EXPECT_THAT(here->move("plim", true).renamed, ElementsAre("bank-2", "mail-2"));
  EXPECT_EQ(PlimCore::VaultValue::of(*here->value("mail-2")).main, "own-pass");
  EXPECT_EQ(here->items().size(), 5u);
}

TEST_F(VaultPlacesTest, UsesNoOtherPlaceThanTheChosenOne) {
  shared = []() -> std::shared_ptr<PlimCore::SecretStore> { throw std::runtime_error("no keys"); };
  EXPECT_THAT(ids(*store()), ElementsAre("mac"));
  for (const char* text :
       {R"({"place": "icloud"})", R"({"place": "plim"})", R"({"place": "vault-input"})", R"({"place": 1})", "{"}) {
    file(text);
    expectUnusable();
  }
  file(R"({"place": "vault-input"})");
  EXPECT_THROW(store()->items(), PlimVault::PinnedKeychain::Failure);
}

/// As after a login with a finger: its key comes once the person has typed their password.
TEST_F(VaultPlacesTest, TheSeparateVaultOpensLateToo) {
  const Base::Path path = Base::homeFolder() / "input.plim-keychain";
  System::Keychain(path).make();
  VaultInputSetup::registerKeychain(path);
  sealKeychain(path, "password");

  file(R"({"place": "vault-input"})");
  const auto late = store();
  EXPECT_ANY_THROW(late->items());
  EXPECT_TRUE(System::KeychainKeys::own().waits());
  EXPECT_TRUE(System::KeychainKeys::own().open("password", true));
  late->keep("value-one", PlimCore::KeptSecret::value("a").item);
  EXPECT_EQ(late->value("a"), "value-one");
  std::filesystem::remove(path);
}

TEST_F(VaultPlacesTest, ReadsThePersonsChoices) {
  using VaultFile::Lock;
  const Policy& policy = Policy::standard();
  for (const auto& [text, lock] : {std::pair("{}", Lock{true, 900}),
                                   {R"({"lock": "300"})", Lock{true, 300}},
                                   {R"({"lock": "off"})", Lock{false, 900}},
                                   {R"({"lock": " 300"})", Lock{true, 900}},
                                   {"{", Lock{true, 900}}}) {
    file(text);
    EXPECT_EQ(VaultFile::lock(policy), lock) << text;
  }
  EXPECT_ANY_THROW(VaultFile::write("lock", "off"));
  EXPECT_EQ(Base::readFile(VaultFile::file().path()), "{");
  file(R"({"fillIDs": "yes", "place": "icloud"})");
  EXPECT_FALSE(VaultFile::fillIDs(policy));
  EXPECT_TRUE(VaultFile::twoFactor(policy));
  VaultFile::write("twoFactor", "off");
  EXPECT_FALSE(VaultFile::twoFactor(policy));
  EXPECT_EQ(VaultFile::place(), "icloud");
}

TEST_F(VaultPlacesTest, HidesTheAccountsThatAgentsUsedBefore) {
  const auto vault = store();
  for (const char* name : {"used", "refused", "person"}) {
    PlimCore::VaultItem item = PlimCore::KeptSecret::value(name).item;
    item.kind = PlimCore::VaultKind::login(std::string(name) + "@example.org");
    vault->keep("a password", item);
  }
  using Use = PlimCore::VaultUse;
  const Use used{
      .name = "used", .part = Use::Part::account, .door = PlimCore::AgentDoor::local, .place = "example.org"};
  Use refused = used, person = used, gone = used;
  refused.name = "refused";
  refused.outcome = Use::Outcome::refused;
  person.name = "person";
  person.door.reset();
  gone.name = "gone";
  PlimCore::SeenSecrets seen(10);
  hideUsedAccounts(*vault, {used, refused, person, gone}, seen);
  const std::string there = PlimCore::Around::of(PlimCore::SignInPlace::page({.host = "www.example.org"}));
  EXPECT_TRUE(seen.known(there).here->holds("used@example.org"));
  EXPECT_FALSE(seen.known("").here->holds("used@example.org"));
  EXPECT_FALSE(seen.known(there).here->holds("refused@example.org"));
  EXPECT_FALSE(seen.known(there).here->holds("person@example.org"));
}

}  // namespace
}  // namespace plim_host
