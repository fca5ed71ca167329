#include "PlimDevice/Account/AccountJoining.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "Fakes/FakeClock.h"
#include "Fakes/MemoryVaultDevice.h"
#include "Fakes/VaultService.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimVault/Book/CryptoSealer.h"
#include "PlimVault/Service/HTTPVaultServer.h"

namespace PlimVault {
namespace {

/// Passes all on, as the accounts service does; `joins_` is open to a test that meddles.
struct Relay : AccountJoinServer {
  std::string ask(const JoinAsk& ask, const std::string& commit) override {
    joins_.push_back({.id = std::to_string(joins_.size()), .name = ask.name, .key = ask.key, .commit = {commit}});
    return joins_.back().id;
  }
  std::vector<AccountJoinOpen> joins() override { return joins_; }
  bool approve(const std::string& id, const DeviceKey& key, const std::string& nonce) override {
    if (of(id).approver) return false;
    of(id).approver = {key, {nonce}, "mac a"};
    return true;
  }
  void reveal(const std::string& id, const std::string& nonce) override { of(id).nonce = {nonce}; }
  void answer(const std::string& id, const JoinAnswer& answer) override { of(id).answer = answer; }
  void done(const std::string& id) override {
    std::erase_if(joins_, [&](auto& each) { return each.id == id; });
  }
  AccountJoinOpen& of(const std::string& id) {
    for (auto& each : joins_) {
      if (each.id == id) return each;
    }
    throw AccountJoinError(AccountJoinError::gone);
  }
  std::vector<AccountJoinOpen> joins_;
};

struct AccountJoiningTest : testing::Test {
  AccountJoiningTest() {
    policy.serviceURL = "https://localhost";
    a.keep("1", PlimCore::KeptSecret::value("one").item);
  }

  E2EStore::Services mac(const std::string& name) {
    return {std::make_shared<HTTPVaultServer>(policy, service),
            std::make_shared<MemoryVaultDevice>(),
            std::make_shared<CryptoSealer>(System::P256Key::make(), System::P256Key::make()),
            name,
            policy,
            clock};
  }
  static std::string shown(const AccountJoinStep& step) {
    return std::get<AccountJoinStep::Compare>(step.value).digits;
  }
  template <class Call>
  static std::optional<AccountJoinError::Kind> failure(Call call) {
    try {
      call();
    } catch (const AccountJoinError& error) {
      return error.kind;
    }
    return std::nullopt;
  }

  PlimCore::Policy policy;
  FakeClock clock;
  VaultService service;
  Relay relay;
  E2EStore a{mac("mac a")}, b{mac("mac b")}, c{mac("mac c")};
};

TEST_F(AccountJoiningTest, BothShowTheSameDigitsAndThenItIsIn) {
  AccountJoining joining(b, relay);
  EXPECT_EQ(joining.step(), AccountJoinStep{});
  joining.matched();  // nothing was shown yet
  AccountApproving approving(AccountApproving::asking(relay.joins()).at(0), a, relay);
  EXPECT_TRUE(AccountApproving::asking(relay.joins()).empty());
  EXPECT_EQ(approving.digits(), std::nullopt);
  EXPECT_EQ(failure([&] { approving.admit(); }), AccountJoinError::broken);
  const std::string digits = shown(joining.step());
  EXPECT_EQ(digits.size(), 6u);
  EXPECT_EQ(approving.digits(), digits);

  approving.admit();
  EXPECT_EQ(shown(joining.step()), digits);  // the person has not compared them here
  EXPECT_FALSE(b.inVault());
  joining.matched();
  EXPECT_EQ(joining.step(), (AccountJoinStep{AccountJoinStep::Joined{"mac a"}}));
  EXPECT_EQ(b.value("one"), "1");
  EXPECT_EQ(failure([&] { joining.step(); }), AccountJoinError::gone);
}

TEST_F(AccountJoiningTest, AServerThatPutsItselfBetweenShowsOtherDigits) {
  AccountJoining joining(b, relay);
  // The server shows the member keys of its own in place of the asking device's.
  AccountJoinOpen other = relay.joins().at(0);
  other.key = c.asking().key;
  const std::string nonce = AccountJoin::nonce(c.sealer());
  other.commit = {AccountJoin::commit(other.ask(), nonce, c.sealer())};
  AccountApproving approving(other, a, relay);
  const std::string digits = shown(joining.step());
  relay.reveal(joining.id(), nonce);
  EXPECT_NE(approving.digits(), digits);
  relay.reveal(joining.id(), "another nonce");
  EXPECT_EQ(failure([&] { approving.digits(); }), AccountJoinError::broken);
}

TEST_F(AccountJoiningTest, OnlyTheFirstApproverCounts) {
  AccountJoining joining(b, relay);
  AccountApproving approving(relay.joins().at(0), a, relay);
  const AccountJoinStep step = joining.step();
  c.keep("c", PlimCore::KeptSecret::value("one").item);
  EXPECT_EQ(failure([&] { AccountApproving(relay.joins().at(0), c, relay); }), AccountJoinError::taken);
  relay.of(joining.id()).approver = {c.asking().key, {"nonce"}, "mac c"};
  EXPECT_EQ(joining.step(), step);
  joining.matched();
  relay.answer(joining.id(), c.admit(b.asking()));
  EXPECT_EQ(failure([&] { joining.step(); }), AccountJoinError::notTheApprover);
  EXPECT_FALSE(b.inVault());
  EXPECT_THROW(AccountJoining(a, relay), E2EError);
  EXPECT_THROW(AccountApproving(relay.joins().at(0), b, relay), E2EError);
}

/// Derives the same bytes whatever it is asked, so that the digits can be foretold.
struct FixedSealer : CryptoSealer {
  explicit FixedSealer(std::string bytes)
      : CryptoSealer(System::P256Key::make(), System::P256Key::make()), bytes(std::move(bytes)) {}
  std::string derive(std::string_view, std::string_view, size_t) const override { return bytes; }
  std::string bytes;
};

TEST(AccountJoin, DigitsAreTheLastSixOfANumber) {
  for (const auto& [bytes, digits] :
       {std::pair{"000f4240", "000000"}, {"0001e240", "123456"}, {"ffffffff", "967295"}}) {
    EXPECT_EQ(AccountJoin::digits({}, {}, {}, {}, FixedSealer(*Base::fromHex(bytes))), digits);
  }
}

TEST(AccountJoin, WhatIsBoundKeepsItsParts) {
  const CryptoSealer sealer(System::P256Key::make(), System::P256Key::make());
  const JoinAsk ask{"mac", {{"ab"}, {"c"}}}, other{"mac", {{"a"}, {"bc"}}};
  EXPECT_NE(AccountJoin::commit(ask, "n", sealer), AccountJoin::commit(other, "n", sealer));
  EXPECT_NE(AccountJoin::digits(ask, "n", {}, "m", sealer), AccountJoin::digits(other, "n", {}, "m", sealer));
}

}  // namespace
}  // namespace PlimVault
