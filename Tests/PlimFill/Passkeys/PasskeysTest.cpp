#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Passkeys/PasskeyAuthenticator.h"
#include "PlimFill/Passkeys/PasskeyHome.h"
#include "PlimVault/Keys/CryptoPasskeyKeys.h"
#include "System/Crypto/Digest.h"

namespace PlimFill {
namespace {

using PlimCore::Passkey;
using PlimCore::VaultAgents;
using PlimCore::VaultItem;
using PlimCore::VaultValue;
using testing::ElementsAre;
using testing::Pair;

/// Keys that are the same each time, so that the bytes can be compared.
struct FixedKeys : PlimCore::PasskeyKeys {
  Pair make() const override { return {"key", std::string(32, 'x'), std::string(32, 'y')}; }
  std::string sign(std::string_view bytes, std::string_view key) const override {
    return std::string(key) + " signs " + Base::hex(bytes);
  }
  std::string sha256(std::string_view bytes) const override { return System::sha256(bytes); }
  std::string random(size_t count) const override { return std::string(count, 'r'); }
};

TEST(PasskeyAuthenticator, WritesWhatWebAuthnAsksFor) {
  const FixedKeys keys;
  const PasskeyAuthenticator authenticator(keys);
  const auto made = authenticator.make("example.com", "me", "handle");
  const std::string hash = "a379a6f6eeafb9a55e378c118034e2751e682fab9f2d30ab13d2125586ce1947";  // of "example.com"
  std::string xs, ys, id;
  for (int i = 0; i < 32; i++) xs += "78", ys += "79";
  for (int i = 0; i < 16; i++) id += "72";
  EXPECT_EQ(Base::hex(made.attestationObject),
            "a363666d74646e6f6e656761747453746d74a068617574684461746158"
            "94" +
                hash + "5d00000000" + std::string(32, '0') + "0010" + id + "a5010203262001215820" + xs + "225820" + ys);
  EXPECT_EQ(made.passkey, (Passkey{"example.com", "me", {std::string(16, 'r')}, {"handle"}}));

  const auto signed_ = authenticator.sign({"item", made.passkey, made.key}, "hash");
  EXPECT_EQ(Base::hex(signed_.authenticatorData), hash + "1d00000000");
  EXPECT_EQ(signed_.signature, "key signs " + hash + "1d00000000" + Base::hex("hash"));
  const PlimVault::CryptoPasskeyKeys real;
  EXPECT_ANY_THROW(PasskeyAuthenticator(real).sign({"item", made.passkey, "no key"}, "hash"));
}

/// Examples of RFC 8949, appendix A.
TEST(CBOR, WritesTheShortestForm) {
  const std::pair<int64_t, const char*> numbers[] = {
      {0, "00"},
      {23, "17"},
      {24, "1818"},
      {100, "1864"},
      {1000, "1903e8"},
      {1000000, "1a000f4240"},
      {1000000000000, "1b000000e8d4a51000"},
      {-1, "20"},
      {-100, "3863"},
      {-1000, "3903e7"},
  };
  for (const auto& [number, hex] : numbers) EXPECT_EQ(Base::hex(CBOR::integer(number)), hex);
  EXPECT_EQ(Base::hex(CBOR::text("\xC3\xBC")), "62c3bc");
  EXPECT_EQ(Base::hex(CBOR::bytes("\x01\x02\x03\x04")), "4401020304");
}

TEST(PasskeyAuthenticator, NamesNewItems) {
  const std::pair<const char*, const char*> cases[] = {
      {"Example.COM", "example.com-3"}, {"my site!", "my-site-"}, {"...", "site"}, {"", "site"}, {"-_x", "x"}};
  for (const auto& [site, name] : cases) {
    EXPECT_EQ(PasskeyAuthenticator::itemName(site, {"example.com", "example.com-2"}), name);
  }
  EXPECT_EQ(PasskeyAuthenticator::itemName(std::string(70, 'a'), {}), std::string(61, 'a'));
}

struct PasskeyHomeTest : testing::Test {
  VaultItem login(const std::string& name, const std::string& account, const std::string& site) {
    VaultItem item = PlimCore::KeptSecret::value(name).item;
    item.kind = PlimCore::VaultKind::login(account);
    item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(site), PlimCore::VaultSite::Match::site)};
    return item;
  }
  std::vector<std::string> names() {
    std::vector<std::string> names;
    for (const auto& each : store.items()) names.push_back(each.name());
    return names;
  }
  static Passkey passkey(const std::string& site, const std::string& user, const std::string& id) {
    return {site, user, {id}, {"handle"}};
  }
  PlimCore::MemoryStore store;
  PlimCore::Policy policy;
};

TEST_F(PasskeyHomeTest, APasskeyLiesWithItsLogin) {
  store.keep("pw", login("mail", "Me", "www.example.com"));
  store.keep("pw2", login("mail-2", "you", "example.com"));
  EXPECT_EQ(PasskeyHome::keep(store, passkey("login.example.com", "me", "1"), "key 1"), "mail");
  EXPECT_EQ(PasskeyHome::home(store, "example.com", "other"), std::nullopt);
  EXPECT_EQ(PasskeyHome::keep(store, passkey("example.com", "other", "2"), "key 2"), "example.com");
  EXPECT_EQ(PasskeyHome::keep(store, passkey("elsewhere.com", "other", "1"), "newer"), "mail");
  EXPECT_EQ(VaultValue::of(*store.value("mail")), (VaultValue{"pw", {}, {}, {}, {{"1", "newer"}}}));
  EXPECT_FALSE(store.items()[0].item.hasPassword);

  PasskeyHome::remove(store, "1", "mail");
  EXPECT_EQ(store.value("mail"), "pw");
  EXPECT_THROW(PasskeyHome::remove(store, "1", "mail"), PlimCore::SecretUnknown);
  PasskeyHome::remove(store, "2", "example.com");
  EXPECT_THAT(names(), ElementsAre("mail", "mail-2"));
}

TEST_F(PasskeyHomeTest, WhatLiesAloneIsFolded) {
  VaultItem alone = PlimCore::KeptSecret::value("alone").item;
  alone.kind = {passkey("example.com", "me", "1")};
  store.keep(Base::base64("key 1"), alone);
  VaultItem closed = alone;
  closed.name = "closed";
  closed.kind = {passkey("example.com", "me", "2")};
  closed.agents = VaultAgents::none;  // the login would open it to agents
  store.keep(Base::base64("key 2"), closed);
  PasskeyHome::keep(store, passkey("b.com", "x", "3"), "key 3");
  PasskeyHome::keep(store, passkey("c.com", "x", "4"), "key 4");
  VaultItem withCodes = store.items()[2].item;  // c.com
  ASSERT_EQ(withCodes.name, "c.com");
  withCodes.hasOneTime = true;
  store.keep(VaultValue{"", "seed", {}, {}, {{"4", "key 4"}}}.stored(), withCodes);
  store.keep("pw", login("home", "me", "example.com"));
  store.keep("pw", login("b", "someone", "www.b.com"));
  store.keep("pw", login("c", "someone", "www.c.com"));

  EXPECT_EQ(PasskeyHome::fold(store, policy), 2);
  EXPECT_THAT(names(), ElementsAre("b", "c", "c.com", "closed", "home"));
  EXPECT_EQ(VaultValue::of(*store.value("home")).keys, (std::map<std::string, std::string>{{"1", "key 1"}}));
  EXPECT_EQ(VaultValue::of(*store.value("b")).keys, (std::map<std::string, std::string>{{"3", "key 3"}}));
  EXPECT_EQ(PasskeyHome::fold(store, policy), 0);
}

}  // namespace
}  // namespace PlimFill
