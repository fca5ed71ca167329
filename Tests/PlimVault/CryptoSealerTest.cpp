#include "PlimVault/Book/CryptoSealer.h"

#include <gtest/gtest.h>

#include "System/Crypto/Seal.h"

namespace PlimVault {
namespace {

CryptoSealer device() { return CryptoSealer(System::P256Key::make(), System::P256Key::make()); }

TEST(CryptoSealer, SealsForTheVaultKey) {
  const CryptoSealer sealer = device();
  const VaultKey key = sealer.newVaultKey();
  const std::string box = sealer.seal("", key);
  EXPECT_EQ(box.size(), 28u);
  EXPECT_EQ(sealer.open(box, key), "");
  EXPECT_NE(sealer.seal("same", key), sealer.seal("same", key));
  std::string changed = sealer.seal("same", key);
  changed[13] ^= 1;
  EXPECT_THROW(sealer.open(changed, key), System::CryptoError);
  EXPECT_THROW(sealer.open(box, sealer.newVaultKey()), System::CryptoError);
}

TEST(CryptoSealer, WrapsForOneDevice) {
  const CryptoSealer sealer = device(), other = device();
  const VaultKey key = sealer.newVaultKey();
  const std::string wrapped = sealer.wrap(key, other.me());
  EXPECT_EQ(wrapped.size(), 113u);
  EXPECT_EQ(other.unwrap(wrapped), key);
  EXPECT_THROW(sealer.unwrap(wrapped), System::CryptoError);
  EXPECT_THROW(other.unwrap(wrapped.substr(0, 65)), VaultRefusal);
}

TEST(CryptoSealer, KnowsItsSignature) {
  const CryptoSealer sealer = device();
  const std::string signature = sealer.sign("list");
  EXPECT_TRUE(device().verify(signature, "list", sealer.me()));
  EXPECT_FALSE(sealer.verify(signature, "lisp", sealer.me()));
  EXPECT_FALSE(sealer.verify(signature, "list", device().me()));
  EXPECT_FALSE(sealer.verify(signature.substr(1), "list", sealer.me()));
  EXPECT_FALSE(sealer.verify(signature, "list", {{"short"}, {}}));
}

/// Every device has to find the same member behind a recovery code, also one of another version.
TEST(CryptoSealer, MakesTheRecoveryMemberFromItsSeed) {
  const std::string seed(32, 's');
  const DeviceKey member = device().recoverySealer(seed)->me();
  EXPECT_EQ(member, device().recoverySealer(seed)->me());
  EXPECT_NE(member, device().recoverySealer(std::string(32, 't'))->me());
}

TEST(VaultRecords, SignsOverAllButTheSignature) {
  VaultMembers list{"ab", 1, 1, {{{{"\xff\xff\xff"}, {"b"}}, "지훈 \"1\"", {"w"}}}, {{"a"}, {"b"}}, {"signature"}};
  const std::string bytes =
      R"({"epoch":1,"members":[{"key":{"sealing":"Yg==","signing":"\/\/\/\/"},"name":"지훈 \"1\"","wrapped":"dw=="}],)"
      R"("signature":"","signer":{"sealing":"Yg==","signing":"YQ=="},"vault":"ab","version":1})";
  EXPECT_EQ(list.signedBytes(), bytes);
}

TEST(VaultRecords, AnEntryIsItsItemAndTwoMembersMore) {
  VaultEntry entry;
  entry.item.name = "mail";
  entry.item.kind = PlimCore::VaultKind::login("me");
  entry.value = "hunter2";
  entry.kept = {1700000000.5};
  const Base::JSON json = Base::toJSON(entry, inBox);
  EXPECT_EQ(json.encoded(), R"({"account":"me","kept":1700000000.5,"kind":"login","name":"mail","value":"hunter2"})");
  EXPECT_EQ(Base::fromJSON<VaultEntry>(json, inBox), entry);
  EXPECT_THROW(Base::fromJSON<VaultEntry>(Base::toJSON(entry.item)), Base::JSONError);
}

}  // namespace
}  // namespace PlimVault
