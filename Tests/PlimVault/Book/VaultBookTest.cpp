#include "PlimVault/Book/VaultBook.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimVault/Book/CryptoSealer.h"
#include "System/Crypto/Seal.h"

namespace PlimVault {
namespace {

using Kind = VaultRefusal::Kind;
using Undroppable = VaultRefusal::Undroppable;
using testing::ElementsAre;

CryptoSealer newDevice() { return {System::P256Key::make(), System::P256Key::make()}; }

PlimCore::StoredItem item(const std::string& name, const std::string& value) {
  return {value, PlimCore::KeptSecret::value(name).item};
}

/// What a call refuses with; missing when it does not.
std::optional<VaultRefusal> refusal(const std::function<void()>& call) {
  try {
    call();
    return std::nullopt;
  } catch (const VaultRefusal& refusal) {
    return refusal;
  }
}

/// A vault that the device `a` made; `b` and `c` are others.
struct VaultBookTest : testing::Test {
  const CryptoSealer a = newDevice(), b = newDevice(), c = newDevice();
  const std::string seed = Base::randomBytes(32);
  const std::unique_ptr<VaultSealer> recovery = a.recoverySealer(seed);
  const OpenedVault made = VaultBook::create("mac a", a, *recovery);

  static OpenedVault reopened(const VaultState& state, const VaultSealer& sealer) {
    return VaultBook::open(state, VaultBook::key(state.members, sealer), sealer);
  }
  static VaultState with(const VaultState& state, const VaultSealer& added, const VaultSealer& by) {
    return VaultBook::add({"mac", added.me()}, reopened(state, by), by);
  }
  static void trust(const VaultMembers& list, const VaultMembers& seen, const VaultSealer& sealer) {
    VaultBook::trust(list, {VaultAnchor::Seen{seen}}, sealer.me(), sealer);
  }
};

TEST_F(VaultBookTest, ANewVaultHasTheDeviceAndTheRecoveryCode) {
  const VaultMembers& list = made.state.members;
  ASSERT_EQ(list.members.size(), 2u);
  EXPECT_EQ(list.members[0].name, "mac a");
  EXPECT_EQ(list.members[1].name, "복구 코드");
  EXPECT_EQ(std::make_pair(list.version, list.epoch), std::make_pair(int64_t{1}, int64_t{1}));
  EXPECT_EQ(list.vault, VaultBook::vaultID(a.recoverySealer(seed)->me()));
  EXPECT_EQ(VaultBook::key(list, a), made.key);
  EXPECT_EQ(VaultBook::key(list, *recovery), made.key);
  EXPECT_EQ(refusal([&] { VaultBook::key(list, b); }), VaultRefusal(Kind::cannotOpen));
  VaultBook::trust(list, {VaultAnchor::AddedBy{recovery->me(), list.vault}}, a.me(), a);
  VaultBook::trust(VaultBook::create("id", "mac b", b).state.members, {VaultAnchor::AddedBy{b.me(), "id"}}, b.me(), b);
}

TEST_F(VaultBookTest, TrustsOnlyWhatMembersSigned) {
  const VaultMembers& first = made.state.members;
  const VaultMembers second = with(made.state, b, a).members;
  const VaultMembers third = with(with(made.state, b, a), c, b).members;
  trust(first, first, a);
  trust(second, first, a);

  VaultMembers renamed = second;
  renamed.members[0].name = "other";
  VaultMembers forged = VaultBook::create(first.vault, "mac", c).state.members;  // rightly signed, but by a stranger
  forged.version = 2;
  forged.members.push_back(first.members[0]);
  forged.signature = {c.sign(forged.signedBytes())};
  VaultMembers again = with(made.state, c, a).members;
  const VaultMembers other = VaultBook::create("mac a", a, *a.recoverySealer("other")).state.members;

  const struct {
    const char* what;
    VaultMembers list, seen;
    const VaultSealer& me;
    VaultRefusal refused;
  } cases[] = {
      {"changed after it was signed", renamed, first, a, VaultRefusal(Kind::badSignature)},
      {"signed by a stranger", forged, first, a, VaultRefusal(Kind::notAMember)},
      {"signed by one who came later", third, first, a, VaultRefusal(Kind::notAMember)},
      {"without this device", second, first, c, VaultRefusal(Kind::notAMember)},
      {"another vault's", other, first, a, VaultRefusal(Kind::otherVault)},
      {"turned back", first, second, a, VaultRefusal(VaultRefusal::Versions{2, 1})},
      {"a second one of the same version", again, second, a, VaultRefusal(VaultRefusal::Versions{2, 2})},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(refusal([&] { trust(each.list, each.seen, each.me); }), each.refused) << each.what;
  }

  const std::vector<VaultMembers> history = {third, second, first};
  VaultBook::catchUp(third, first, history, a.me(), a);
  EXPECT_EQ(refusal([&] {
              VaultBook::catchUp(third, first, {first, third}, a.me(), a);
            }),
            VaultRefusal(Kind::notAMember));
}

/// Each list comes of the one before as a device makes it, and the ways to get around that do not.
TEST_F(VaultBookTest, TellsListsThatNoDeviceMakes) {
  const CryptoSealer d = newDevice();
  const VaultState one = made.state, two = with(one, b, a), three = with(two, c, b);
  const VaultState out = VaultBook::drop(b.me(), reopened(three, a), a);
  const auto plain = [&](const VaultState& list, const VaultState& seen, std::vector<VaultMembers> history = {}) {
    return VaultBook::isPlain(list.members, seen.members, history, a);
  };
  EXPECT_TRUE(plain(two, two));
  EXPECT_TRUE(plain(two, one));
  EXPECT_TRUE(plain(out, three));
  EXPECT_FALSE(plain(three, one)) << "two at once";
  // A second list of one version is what a server has that was restored from a backup.
  EXPECT_TRUE(plain(three, one, {three.members, with(one, d, a).members, two.members, one.members}));
  EXPECT_TRUE(plain(with(out, d, c), out));

  // What the device that is out makes of the list that it saw last, and a member believes.
  const VaultState own = with(three, d, b);
  std::vector<VaultMember> rest = own.members.members;
  std::erase_if(rest, [&](const VaultMember& each) { return each.key == b.me(); });
  const VaultState theirs = VaultBook::rekey(reopened(own, b), rest, b);
  EXPECT_FALSE(plain(VaultBook::rekey(reopened(theirs, c), rest, c), out)) << "somebody new with a new key";
  VaultState older = with(own, newDevice(), c);
  EXPECT_FALSE(plain(older, out)) << "an earlier key";
  VaultState renamed = VaultBook::rekey(reopened(out, c), out.members.members, c);
  EXPECT_TRUE(plain(renamed, out));
  for (VaultMember& each : rest) each.name = "mac a";
  EXPECT_FALSE(plain(VaultBook::rekey(reopened(theirs, c), rest, c), out));

  // The recovery code brings one in.
  const std::vector<VaultMember> recovered = {{a.me(), "mac a", {}}, {recovery->me(), "복구 코드", {}}};
  VaultState gone = out;
  std::erase_if(gone.members.members, [&](const VaultMember& each) { return each.key == a.me(); });
  EXPECT_TRUE(plain(VaultBook::rekey(reopened(out, *recovery), recovered, *recovery), gone));
  EXPECT_FALSE(plain(VaultBook::rekey(reopened(out, c), recovered, c), gone));
}

TEST_F(VaultBookTest, ADeviceThatJoinsTrustsTheOneThatLetItIn) {
  const VaultMembers list = with(made.state, b, a).members;
  const auto join = [&](const DeviceKey& by, const std::string& vault) {
    return refusal([&] { VaultBook::trust(list, {VaultAnchor::AddedBy{by, vault}}, b.me(), b); });
  };
  EXPECT_EQ(join(a.me(), list.vault), std::nullopt);
  EXPECT_EQ(join(c.me(), list.vault), VaultRefusal(Kind::notAMember));
  EXPECT_EQ(join(a.me(), "other"), VaultRefusal(Kind::otherVault));
}

TEST_F(VaultBookTest, AddingAMemberAgainSignsItForWhoeverAnswers) {
  const VaultState once = with(made.state, b, a);
  EXPECT_EQ(with(once, b, a), once);
  // Another member answers the second try, and the device trusts a list that this one signed.
  const VaultState all = with(once, c, a), other = with(all, b, c);
  EXPECT_EQ(other.members.members, all.members.members);
  EXPECT_EQ(other.members.version, 4);
  EXPECT_EQ(other.members.epoch, 1);
  VaultBook::trust(other.members, {VaultAnchor::AddedBy{c.me(), other.members.vault}}, b.me(), b);

  VaultState full = made.state;
  while (full.members.members.size() < VaultMembers::maxMembers) full = with(full, newDevice(), a);
  EXPECT_EQ(refusal([&] { with(full, c, a); }), VaultRefusal(Kind::tooManyMembers));
}

TEST_F(VaultBookTest, KeepsDescribesRenamesAndRemoves) {
  const Base::Date then{1000.5}, now{2000};
  const OpenedVault first = reopened(VaultBook::keep(made, {item("one", "1"), item("two", "2")}, then, a), a);
  const OpenedVault second =
      reopened(VaultBook::keep(first, {item("two", "two"), item("three", "3"), item("three", "three")}, now, a), a);
  EXPECT_THAT(second.entries,
              ElementsAre(VaultEntry{item("one", "").item, "1", then}, VaultEntry{item("two", "").item, "two", now},
                          VaultEntry{item("three", "").item, "three", now}));
  EXPECT_EQ(second.state.entries[0], first.state.entries[0]);
  EXPECT_EQ(second.state.entries[1].id, first.state.entries[1].id);

  PlimCore::VaultItem held = item("one", "").item;
  held.hold = true;
  EXPECT_EQ(reopened(VaultBook::describe(first, held, a), a).entries[0], (VaultEntry{held, "1", then}));
  held.name = "uno";
  const VaultState renamed = VaultBook::rename(first, "one", held, a);
  EXPECT_EQ(reopened(renamed, a).entries[0], (VaultEntry{held, "1", then}));
  EXPECT_EQ(renamed.entries[0].id, first.state.entries[0].id);
  EXPECT_THROW(VaultBook::describe(first, held, a), PlimCore::SecretUnknown);
  EXPECT_THROW(VaultBook::rename(first, "uno", held, a), PlimCore::SecretUnknown);
  EXPECT_THROW(VaultBook::rename(first, "one", item("two", "").item, a), PlimCore::SecretNameTaken);
  EXPECT_THROW(VaultBook::rename(first, "one", item("one", "").item, a), PlimCore::SecretNameTaken);

  EXPECT_EQ(VaultBook::remove(first, "one", a).entries, std::vector(1, first.state.entries[1]));
  EXPECT_EQ(VaultBook::remove(first, "none", a), first.state);
}

TEST_F(VaultBookTest, WhatANewerBuildNotedOnAnItemStays) {
  VaultState state = VaultBook::keep(made, {item("one", "1")}, {}, a);
  state.entries[0].box = {
      a.seal(R"({"name": "one", "kind": "value", "hold": true, "value": "1", "kept": 5, "colour": "red"})", made.key)};
  PlimCore::VaultItem next = item("uno", "").item;
  const VaultState renamed = VaultBook::rename(reopened(state, a), "one", next, a);
  const VaultState kept = VaultBook::keep(reopened(renamed, a), {item("uno", "2")}, Base::Date{6}, a);
  const Base::JSON inside = Base::JSON::parse(a.open(kept.entries[0].box.bytes, made.key));
  Base::JSON::Object noted = *inside.object();
  noted.erase("writings");
  EXPECT_EQ(Base::JSON(noted),
            Base::JSON::parse(R"({"name": "uno", "kind": "value", "value": "2", "kept": 6, "colour": "red"})"));
}

TEST_F(VaultBookTest, OpensAllOrNothing) {
  const VaultState state = VaultBook::keep(made, {item("one", "1"), item("two", "2")}, {}, a);
  VaultState changed = state, older = state, foreign = state;
  changed.entries[1].box.bytes.back() ^= 1;
  older.entries[1].epoch = 0;
  foreign.entries[1].box = {a.seal(R"({"name": "one", "kind": "value", "value": "1"})", made.key)};
  for (const VaultState& each : {changed, older, foreign}) {
    EXPECT_EQ(refusal([&] { reopened(each, a); }), VaultRefusal(Kind::cannotOpen));
  }
}

TEST_F(VaultBookTest, WhoIsOutCannotReadWhatComesAfter) {
  const VaultState kept = VaultBook::keep(made, {item("one", "1")}, Base::Date{5}, a);
  const OpenedVault both = reopened(with(kept, b, a), a);
  const VaultState dropped = VaultBook::drop(b.me(), both, a);
  EXPECT_EQ(dropped.members.members.size(), 2u);
  EXPECT_EQ(std::make_pair(dropped.members.version, dropped.members.epoch), std::make_pair(int64_t{3}, int64_t{2}));
  EXPECT_EQ(dropped.entries[0].id, kept.entries[0].id);
  EXPECT_EQ(reopened(dropped, *recovery).entries, both.entries);
  EXPECT_EQ(refusal([&] { VaultBook::open(dropped, both.key, b); }), VaultRefusal(Kind::cannotOpen));
  EXPECT_EQ(VaultBook::drop(c.me(), both, a), both.state);
  EXPECT_EQ(refusal([&] { VaultBook::drop(a.me(), both, a); }), VaultRefusal(Undroppable::thisDevice));
  EXPECT_EQ(refusal([&] { VaultBook::drop(recovery->me(), both, a); }), VaultRefusal(Undroppable::recovery));

  const VaultState left = VaultBook::leave(both, a);
  trust(left.members, both.state.members, b);
  EXPECT_EQ(reopened(left, b).entries, both.entries);
  EXPECT_EQ(refusal([&] { VaultBook::leave(made, a); }), VaultRefusal(Undroppable::lastDevice));
  EXPECT_EQ(refusal([&] { VaultBook::leave(both, c); }), VaultRefusal(Kind::notAMember));
}

TEST_F(VaultBookTest, TheRecoveryCodeFollowsTheListsFromItsOwn) {
  const VaultState second = with(made.state, b, a), third = with(second, c, b);
  const VaultMembers &one = made.state.members, &two = second.members, &three = third.members;
  VaultMembers changed = one;
  changed.members[0].name = "other";
  VaultMembers forged = two;
  forged.version = 4;
  forged.signer = newDevice().me();
  const auto recovered = [&](const VaultMembers& current, const std::vector<VaultMembers>& history) {
    return refusal([&] { VaultBook::trustRecovered(current, history, *recovery); });
  };
  EXPECT_EQ(recovered(two, {one}), std::nullopt);
  EXPECT_EQ(recovered(three, {three, one, two}), std::nullopt);
  EXPECT_EQ(recovered(two, {two}), VaultRefusal(Kind::notAMember));
  EXPECT_EQ(recovered(three, {one}), VaultRefusal(Kind::notAMember));
  EXPECT_EQ(recovered(two, {changed}), VaultRefusal(Kind::badSignature));
  EXPECT_EQ(recovered(two, {one, two, three}), VaultRefusal(VaultRefusal::Versions{3, 2}));
  EXPECT_EQ(recovered(forged, {one, two}), VaultRefusal(Kind::badSignature));
}

TEST_F(VaultBookTest, LettersOfAJoinOpenWithItsCodeAlone) {
  const JoinCode code = JoinCode::made(a), other = JoinCode::made(a);
  const JoinAsk ask{"맥", b.me()};
  const JoinAnswer answer{"id", a.me(), "mac a"};
  EXPECT_EQ(VaultBook::joinID(code, a), VaultBook::joinID(code, b));
  EXPECT_NE(VaultBook::joinID(code, a), VaultBook::joinID(other, a));
  EXPECT_EQ(VaultBook::openAsk(VaultBook::seal(ask, code, b), code, a), ask);
  EXPECT_EQ(VaultBook::openAnswer(VaultBook::seal(answer, code, a), code, b), answer);
  EXPECT_THROW(VaultBook::openAsk(VaultBook::seal(ask, code, b), other, a), System::CryptoError);
}

/// The values that docs/shared-vault.md gives to other programs.
TEST_F(VaultBookTest, DerivesWhatEveryDeviceDoes) {
  const JoinCode code = JoinCode::fromWords("aban aban aban aban aban aban aban aban");
  EXPECT_EQ(VaultBook::joinID(code, a), "6ac223fb2e3cc82c2cdb9e58379f931d");
  EXPECT_EQ(Base::hex(VaultBook::joinKey(code, b).raw),
            "58589423d403cde352fee513451011921514f04e65cc034e5c17477b377a9527");
  EXPECT_EQ(VaultBook::vaultID(a.recoverySealer(std::string(32, '\0'))->me()), "ff47132bc295df46c395a7b8c5414f83");
}

}  // namespace
}  // namespace PlimVault
