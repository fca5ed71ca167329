#include "PlimVault/Keychain/KeychainStore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Random.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimVault/Keychain/KeychainError.h"
#include "PlimVault/Keychain/KeychainFlag.h"
#include "PlimVault/Keychain/KeychainVaultDevice.h"
#include "PlimVault/Keychain/PinnedKeychain.h"

namespace PlimVault {
namespace {

using namespace PlimCore;
using testing::HasSubstr;
using testing::StartsWith;

struct KeychainStoreTest : testing::Test {
  KeychainStoreTest() { std::filesystem::create_directories(folder); }
  ~KeychainStoreTest() override { std::filesystem::remove_all(folder); }

  static VaultItem item(std::string name, VaultKind kind = {}) {
    VaultItem item;
    item.name = std::move(name);
    item.kind = std::move(kind);
    return item;
  }
  /// An item with a description of somebody else's making.
  void plant(const std::string& account, const std::string& about) {
    keychain->change([&](System::Keychain::Draft& draft) {
      draft.put({std::string(KeychainStore::service), account, {}, {about}, {}, {}, {}, {}}, "planted");
    });
  }
  template <class Use>
  static std::string error(Use use) {
    try {
      use();
    } catch (const std::exception& error) {
      return error.what();
    }
    return "none";
  }

  const Base::Path folder = Base::temporaryFolder() / ("vault-" + Base::randomUUID());
  const std::shared_ptr<const System::Keychain> keychain = std::make_shared<System::Keychain>(folder / "a");
  KeychainStore store{keychain};
  KeychainStore own{keychain, KeychainStore::Place::own};
};

TEST_F(KeychainStoreTest, KeepsItems) {
  EXPECT_TRUE(store.items().empty());
  store.keep("two", item("b", VaultKind::login("ann")));
  store.keep("one", item("a"));
  ASSERT_EQ(store.items().size(), 2u);
  EXPECT_EQ(store.items()[1].item, item("b", VaultKind::login("ann")));
  EXPECT_EQ(store.value("a"), "one");
  EXPECT_EQ(store.value("c"), std::nullopt);
  EXPECT_EQ(store.allValues(), (std::map<std::string, std::string>{{"a", "one"}, {"b", "two"}}));

  EXPECT_THROW(store.rename("b", item("a")), SecretNameTaken);
  EXPECT_THROW(store.rename("c", item("d")), SecretUnknown);
  EXPECT_THROW(store.describe(item("c")), SecretUnknown);
  store.rename("b", item("c"));
  EXPECT_EQ(store.value("c"), "two");
  EXPECT_EQ(store.value("b"), std::nullopt);
  store.remove("c");
  store.remove("c");
  EXPECT_EQ(store.items().size(), 1u);
}

/// It may be a note or a passkey of a newer version: no agent gets it, and its description stays for those who can
/// read it.
TEST_F(KeychainStoreTest, LeavesWhatItCannotReadToOthers) {
  plant("bare", "");
  plant("renamed", R"({"name":"other","kind":"value"})");
  plant("strange", R"({"name":"strange","kind":"login"})");
  const std::vector<KeptSecret> items = store.items();
  EXPECT_EQ(items[0].item, item("bare"));
  EXPECT_EQ(items[1].name(), "renamed");
  EXPECT_EQ(items[2].item.agents, VaultAgents::none);
  EXPECT_THROW(store.describe(item("strange")), KeychainError);
  EXPECT_THROW(store.rename("strange", item("new")), KeychainError);
  EXPECT_EQ(store.value("strange"), "planted");
}

TEST_F(KeychainStoreTest, KeepsWhatANewerBuildNotedOnAnItem) {
  plant("a", R"({"name":"a","kind":"value","hold":true,"colour":"red"})");
  const auto about = [&](const std::string& name) {
    const auto items = keychain->items();
    return Base::JSON::parse(System::Keychain::find(*items, std::string(KeychainStore::service), name)->about.bytes);
  };
  store.describe(item("a"));
  store.rename("a", item("b"));
  store.keep("two", item("b"));
  EXPECT_EQ(about("b"), Base::JSON::parse(R"({"name":"b","kind":"value","colour":"red"})"));
}

TEST_F(KeychainStoreTest, SaysWhyItCannot) {
  store.keep("one", item("a"));
  Base::writeFile(keychain->file(), "damaged");
  EXPECT_THAT(error([&] { store.items(); }), StartsWith("keychain could not list: "));
  EXPECT_THAT(error([&] { store.keep("two", item("b")); }), AllOf(HasSubstr("keep b"), HasSubstr("cannot be read")));
}

TEST_F(KeychainStoreTest, CreatesOnce) {
  EXPECT_THROW(store.createSecret("one", item("a"), "s", "o"), SecretCreationError);
  const SecretCreationReceipt receipt = own.createSecret("one", item("a"), " s ", "o");
  EXPECT_THROW(own.createSecret("two", item("a"), " s ", "p"), SecretCreationError);
  EXPECT_EQ(own.creationEvidence("a", " s ", "o"), receipt);
  EXPECT_EQ(own.creationEvidence("a", "s", "o"), std::nullopt);
  EXPECT_EQ(own.creationEvidence("b", " s ", "o"), std::nullopt);
  EXPECT_EQ(own.items().front().item, item("a"));
  own.keep("two", item("a"));
  EXPECT_EQ(own.creationEvidence("a", " s ", "o"), std::nullopt);

  VaultItem held = item("c");
  held.hold = true;
  for (const auto& [value, what, store, kind] :
       {std::tuple("x", item("c", VaultKind::login("ann")), "s", SecretCreationError::Kind::unsupported),
        {"x", held, "s", SecretCreationError::Kind::invalidItem},
        {"", item("c"), "s", SecretCreationError::Kind::invalidValue},
        {"x", item("c"), " \n", SecretCreationError::Kind::invalidIdentity}}) {
    try {
      own.createSecret(value, what, store, "o");
      ADD_FAILURE();
    } catch (const SecretCreationError& error) {
      EXPECT_EQ(error.kind, kind);
    }
  }
}

TEST_F(KeychainStoreTest, HoldsWhatADeviceNeeds) {
  KeychainVaultDevice device(keychain);
  const DeviceKey me = device.sealer().me();
  EXPECT_EQ(KeychainVaultDevice(keychain).sealer().me(), me);
  EXPECT_EQ(device.load(), std::nullopt);
  const VaultHeld held{"ab", {"ab", 1, 1, {}, me, {"s"}}, {"key"}};
  device.save(held);
  device.keepUnshownCode("seed");
  EXPECT_EQ(device.load(), held);
  device.forget();
  device.forget();
  EXPECT_EQ(device.load(), std::nullopt);
  EXPECT_EQ(device.unshownCode(), "seed");
  device.keepUnshownCode({});
  EXPECT_EQ(device.unshownCode(), std::nullopt);
  EXPECT_TRUE(store.items().empty());

  const KeychainFlag flag(keychain, "service", "flag");
  EXPECT_EQ(flag.read(), std::nullopt);
  flag.write(true);
  EXPECT_EQ(flag.read(), true);
  flag.write(false);
  EXPECT_EQ(flag.read(), false);
}

TEST_F(KeychainStoreTest, KnowsAMarkedFileAgain) {
  using namespace PinnedKeychain;
  auto refusal = [](auto use) -> std::string_view {
    try {
      use();
    } catch (const Failure& failure) {
      return Base::textOf(failure.kind);
    } catch (const KeychainError&) {
      return "keychain";
    }
    return "none";
  };
  const std::string path = keychain->file();
  EXPECT_EQ(refusal([&] { register_(path); }), "invalidPath");
  keychain->make();
  const Identity identity = register_(path);
  EXPECT_EQ(refusal([&] { register_(path); }), "alreadyRegistered");
  open(identity)->keep("one", item("a"));
  EXPECT_EQ(store.value("a"), "one");

  std::filesystem::create_symlink(path, folder / "link");
  EXPECT_EQ(refusal([&] { register_(folder / "link"); }), "invalidIdentity");
  EXPECT_EQ(refusal([&] { open({path, "mark"}); }), "invalidIdentity");
  std::filesystem::rename(path, folder / "away");
  System::Keychain(path).make();  // as another program does
  EXPECT_EQ(refusal([&] { open(identity); }), "keychain");
  register_(path);
  EXPECT_EQ(refusal([&] { open(identity); }), "changed");
}

}  // namespace
}  // namespace PlimVault
