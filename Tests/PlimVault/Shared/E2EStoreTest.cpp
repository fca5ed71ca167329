#include "PlimVault/Shared/E2EStore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <future>
#include <random>
#include <set>
#include <thread>
#include <utility>

#include "Fakes/FakeClock.h"
#include "Fakes/MemoryMoveNotes.h"
#include "Fakes/MemoryVaultDevice.h"
#include "Fakes/VaultService.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimVault/Book/CryptoSealer.h"
#include "PlimVault/Service/HTTPVaultServer.h"

namespace PlimVault {
namespace {

using Refused = VaultRefusal::Kind;
using testing::ElementsAre;
using testing::Pair;
using testing::ThrowsMessage;

PlimCore::VaultItem item(const std::string& name) { return PlimCore::KeptSecret::value(name).item; }

template <class Error, class Call>
auto kindOf(Call call) {
  try {
    call();
  } catch (const Error& error) {
    return std::optional(error.kind);
  }
  return std::optional<decltype(Error::kind)>();
}

/// One server, three machines.
struct E2EStoreTest : testing::Test {
  E2EStoreTest() { policy.serviceURL = "https://localhost"; }

  struct Mac {
    Mac(E2EStoreTest& test, const std::string& name)
        : store({std::make_shared<HTTPVaultServer>(test.policy, test.service), device,
                 std::make_shared<CryptoSealer>(System::P256Key::make(), System::P256Key::make()), name, test.policy,
                 test.clock, [this](const auto& names) { std::ranges::copy(names, std::back_inserter(told)); },
                 test.clock}) {}
    std::shared_ptr<MemoryVaultDevice> device = std::make_shared<MemoryVaultDevice>();
    std::vector<std::string> told;  // names of new members
    E2EStore store;
    VaultDoubt::About doubt() {
      try {
        store.items();
      } catch (const VaultDoubt& doubt) {
        return doubt.about;
      }
      ADD_FAILURE() << "nothing is doubted";
      return {};
    }
  };

  static void join(Mac& member, Mac& joining) {
    const JoinCode code = joining.store.askToJoin();
    EXPECT_EQ(joining.store.joined(code), std::nullopt);
    const JoinCode typed = JoinCode::fromWords(Base::joined(code.words(), " "));
    member.store.add(member.store.joinAsked(typed), typed);
    EXPECT_EQ(joining.store.joined(code), member.store.asking().name);
  }
  /// The server's states of the one vault.
  std::vector<VaultState> states() { return service.states(a.device->held->vault); }
  /// All three use one vault, and have seen that. Gives its state.
  VaultState shareAmongAll() {
    a.store.keep("1", item("one"));
    join(a, b);
    join(a, c);
    c.store.items();
    return states().back();
  }

  PlimCore::Policy policy;
  FakeClock clock{1000};
  VaultService service;
  Mac a{*this, "mac a"}, b{*this, "mac b"}, c{*this, "mac c"}, d{*this, "mac d"};
};

TEST_F(E2EStoreTest, TheFirstItemMakesTheVault) {
  EXPECT_EQ(say(a.store.place(), PlimWords::Lang::en), "plim vault (plim.example, end-to-end encrypted)");
  EXPECT_TRUE(a.store.items().empty());
  EXPECT_THROW(a.store.describe(item("one")), PlimCore::SecretUnknown);
  a.store.remove("one");
  a.store.keepAll({});
  EXPECT_EQ(a.store.here(), (E2EStore::Here{false, false}));

  a.store.keep("1", item("one"));
  EXPECT_EQ(a.store.here(), (E2EStore::Here{true, true}));
  EXPECT_THAT(a.store.items(), ElementsAre(PlimCore::KeptSecret{item("one"), Base::Date{1000}}));
  EXPECT_EQ(a.store.value("one"), "1");
  EXPECT_EQ(a.store.value("two"), std::nullopt);
  EXPECT_EQ(states().size(), 1u);
  EXPECT_THAT(a.store.seats(), ElementsAre(E2EStore::Seat{a.store.sealer().me(), "mac a", true, false},
                                           testing::Field(&E2EStore::Seat::recovery, true)));
  a.store.codeWritten();
  EXPECT_EQ(a.store.codeToShow(), std::nullopt);

  b.store.asOne([](PlimCore::SecretStore& store) {
    for (const char* each : {"one", "two"}) store.keep(each, item(each));
    store.remove("one");
  });
  EXPECT_EQ(b.store.value("two"), "two");
  EXPECT_EQ(service.states(b.device->held->vault).size(), 1u) << "one change is one write";
}

TEST_F(E2EStoreTest, TellsThatAValueIsKeptWhenOnlyTheAnswerWasLost) {
  a.store.keep("1", item("one"));
  service.meddling = [](const WebServer::Request& request, VaultService::Answer& answer) {
    if (request.path.ends_with("/write")) answer = {503};
  };
  EXPECT_NO_THROW(a.store.keep("2", item("two")));
  EXPECT_EQ(a.store.value("two"), "2");
  EXPECT_EQ(states().size(), 2u);
}

TEST_F(E2EStoreTest, TellsThatAValueIsNotKeptWhereItNeverArrived) {
  a.store.keep("1", item("one"));
  const VaultState before = states().back();
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    if (!request.path.ends_with("/write")) return;
    service.restore(before);
    answer = {503};
  };
  EXPECT_ANY_THROW(a.store.keep("2", item("two")));
  EXPECT_EQ(a.store.value("two"), std::nullopt);
}

TEST_F(E2EStoreTest, AFullDiskKeepsNobodyFromTheVault) {
  shareAmongAll();
  a.device->isFull = true;
  b.store.keep("2", item("two"));
  EXPECT_EQ(a.store.value("two"), "2");
  a.store.keep("3", item("three"));
  join(b, d);
  EXPECT_EQ(a.store.allValues(), (std::map<std::string, std::string>{{"one", "1"}, {"two", "2"}, {"three", "3"}}));
  EXPECT_THAT(a.told, ElementsAre());
  a.device->isFull = false;
  for (int i = 0; i < 2; i++) EXPECT_EQ(a.store.items().size(), 3u);
  EXPECT_THAT(a.told, ElementsAre("mac d")) << "once, when it could be noted";
}

TEST_F(E2EStoreTest, WaitsOnceForAServerThatIsAway) {
  a.store.keep("1", item("one"));
  std::atomic<int> asked = 0;
  service.meddling = [&](const auto&, VaultService::Answer& answer) {
    asked++;
    clock.advance(2);
    answer = {503};
  };
  std::vector<std::future<void>> calls;
  for (int i = 0; i < 5; i++) calls.push_back(std::async(std::launch::async, [&] { a.store.items(); }));
  for (auto& each : calls) EXPECT_ANY_THROW(each.get());
  EXPECT_EQ(asked, 1);
  service.meddling = {};
  EXPECT_ANY_THROW(a.store.items());
  clock.advance(3);
  EXPECT_EQ(a.store.items().size(), 1u);
}

TEST_F(E2EStoreTest, BothDevicesChangeIt) {
  a.store.keep("1", item("one"));
  join(a, b);
  b.store.keep("2", item("two"));
  a.store.keep("3", item("three"));
  b.store.remove("one");
  a.store.rename("three", item("drei"));
  const std::map<std::string, std::string> all = {{"drei", "3"}, {"two", "2"}};
  EXPECT_EQ(a.store.allValues(), all);
  EXPECT_EQ(b.store.allValues(), all);
  const size_t count = states().size();
  a.store.remove("none");
  EXPECT_EQ(states().size(), count);
  EXPECT_EQ(kindOf<E2EError>([&] { b.store.askToJoin(); }), E2EError::alreadyInVault);
}

TEST_F(E2EStoreTest, WhoWritesSecondStartsAgain) {
  a.store.keep("1", item("one"));
  join(a, b);
  int others = 0;  // so often another device writes between this one's reading and its writing
  const auto meddle = [&](const WebServer::Request& request, VaultService::Answer&) {
    if (!request.path.ends_with("/read") || others == 0) return;
    const int left = std::exchange(others, 0);
    b.store.keep(std::to_string(left), item("two"));
    others = left - 1;
  };
  service.meddling = meddle;
  others = 2;
  a.store.keep("3", item("three"));
  EXPECT_EQ(b.store.allValues(), (std::map<std::string, std::string>{{"one", "1"}, {"two", "1"}, {"three", "3"}}));

  others = 3;
  EXPECT_THAT([&] { a.store.keep("4", item("four")); },
              ThrowsMessage<E2EError>("Other devices kept writing first, so all 3 tries failed"));
  EXPECT_EQ(b.store.value("four"), std::nullopt);
}

TEST_F(E2EStoreTest, AChangeBeginsAnewOnWhatAnotherDeviceWrote) {
  a.store.keep("1", item("one"));
  join(a, b);
  bool isLate = true;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer&) {
    if (!request.path.ends_with("/read") || !std::exchange(isLate, false)) return;
    PlimCore::shelve(b.store, {"one"}, "work");
  };
  const size_t before = states().size();
  a.store.asOne([](PlimCore::SecretStore& store) {
    PlimCore::VaultItem one = store.items().at(0).item;
    one.hold = true;
    store.describe(one);
    store.keep("2", item("two"));
    EXPECT_EQ(store.value("two"), "2");
  });
  const PlimCore::VaultItem one = b.store.items().at(0).item;
  EXPECT_TRUE(one.hold);
  EXPECT_THAT(one.collections, ElementsAre("work"));
  EXPECT_EQ(states().size(), before + 2) << "one state of each device";
}

TEST_F(E2EStoreTest, AMoveTakesInWhatAnotherDeviceWritesMeanwhile) {
  const auto password = [](const char* main, double at) { return PlimCore::VaultValue{.main = main, .changed = at}; };
  a.store.keep(password("old", 10).stored(), item("one"));
  join(a, b);
  const auto phrase = PlimWords::phraseOf("place");
  PlimCore::SwitchStore vault(
      {{"mac", phrase, std::make_shared<PlimCore::MemoryStore>()},
       {"plim", phrase, std::shared_ptr<PlimCore::SecretStore>(std::shared_ptr<void>(), &a.store)}},
      "plim", {std::make_shared<MemoryMoveNotes>(), [](auto& later, auto&) { return later; }});
  vault.move("mac", true);
  vault.keep("2", item("two"));
  bool isLate = true;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer&) {
    if (!request.path.ends_with("/read") || !std::exchange(isLate, false)) return;
    b.store.keepAll({{password("new", 20).stored(), item("one")}, {"3", item("three")}});
  };
  vault.move("plim", true);
  EXPECT_EQ(PlimCore::VaultValue::of(b.store.value("one").value()).main, "new");
  EXPECT_EQ(b.store.value("two").value_or("") + b.store.value("three").value_or(""), "23");
}

TEST_F(E2EStoreTest, ARemovedDeviceIsOutAndCanComeBack) {
  a.store.keep("1", item("one"));
  join(a, b);
  join(b, c);
  const DeviceKey its = b.store.sealer().me();
  EXPECT_EQ(kindOf<VaultRefusal>([&] { b.store.remove(its); }), Refused::cannotDrop);
  c.store.remove(its);
  a.store.keep("2", item("two"));
  // It was last there some lists ago, and the old key opens nothing that came later.
  EXPECT_EQ(kindOf<VaultRefusal>([&] { b.store.items(); }), Refused::notAMember);
  EXPECT_EQ(kindOf<E2EError>([&] { b.store.askToJoin(); }), E2EError::alreadyInVault);
  EXPECT_EQ(kindOf<VaultRefusal>([&] { b.store.keep("x", item("x")); }), Refused::notAMember);
  const size_t count = states().size();
  b.store.leave();
  EXPECT_EQ(states().size(), count);
  EXPECT_TRUE(b.store.seats().empty());
  join(a, b);
  EXPECT_EQ(b.store.value("two"), "2");

  // The device that took it out did not let it in again: its person is asked.
  const VaultDoubt::About back = c.doubt();
  EXPECT_EQ(back.kind, VaultDoubt::Kind::returned);
  EXPECT_THAT(back.members, ElementsAre(VaultMemory::Member{its, "mac b"}));
  EXPECT_THROW(c.store.keep("3", item("three")), VaultDoubt);
  c.store.accept(back, back);
  EXPECT_EQ(c.store.value("two"), "2");
  EXPECT_EQ(c.store.doubt(), std::nullopt);
}

TEST_F(E2EStoreTest, ADeviceLeaves) {
  a.store.keep("1", item("one"));
  EXPECT_EQ(kindOf<E2EError>([&] { a.store.leave(); }), E2EError::codeWaits);
  a.store.codeWritten();
  EXPECT_EQ(kindOf<VaultRefusal>([&] { a.store.leave(); }), Refused::cannotDrop);
  EXPECT_TRUE(a.store.inVault());
  const std::string content = VaultBook::digestOf(VaultEntry{item("one"), "1", Base::Date{1000}});
  EXPECT_EQ(a.device->memories.begin()->second.entries.begin()->second.plain, content);
  a.store.keep("2", item("one"));
  join(a, b);

  // The server takes it, but the answer is lost.
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    if (request.path.ends_with("/write")) answer = {502};
  };
  EXPECT_THROW(a.store.leave(), VaultServerError);
  EXPECT_TRUE(a.store.inVault());
  service.meddling = nullptr;
  a.store.leave();
  EXPECT_EQ(a.store.here(), (E2EStore::Here{false, false}));
  const VaultMemory memory = a.device->memories.begin()->second;
  EXPECT_TRUE(memory.entries.empty()) << "nothing tells of the items that were in it";
  EXPECT_THAT(memory.replaced, testing::Not(testing::Contains(testing::HasSubstr(content))));
  EXPECT_EQ(b.store.value("one"), "2");
  EXPECT_EQ(b.store.seats().size(), 2u);
  EXPECT_EQ(kindOf<E2EError>([&] { a.store.leave(); }), E2EError::notInVault);
}

TEST_F(E2EStoreTest, TheRecoveryCodeBringsTheVaultBack) {
  a.store.keep("1", item("one"));
  join(a, b);
  const std::string written = Base::joined(a.store.codeToShow()->words(), " ");
  const RecoveryCode code = RecoveryCode::fromWords(written);
  EXPECT_EQ(kindOf<E2EError>([&] { b.store.recover(code); }), E2EError::alreadyInVault);
  EXPECT_EQ(kindOf<E2EError>([&] { c.store.recover(RecoveryCode(std::string(32, 'x'))); }), E2EError::noSuchVault);

  c.store.recover(code);
  EXPECT_EQ(c.store.value("one"), "1");
  EXPECT_THAT(c.store.seats(), ElementsAre(testing::Field(&E2EStore::Seat::thisMac, true),
                                           testing::Field(&E2EStore::Seat::recovery, true)));
  EXPECT_EQ(kindOf<VaultRefusal>([&] { a.store.items(); }), Refused::notAMember);
  a.store.codeWritten();
  a.store.leave();
  a.store.recover(code);
  EXPECT_EQ(a.store.value("one"), "1");
}

TEST_F(E2EStoreTest, ARecoveryThatFailsTakesTheVaultFromNobody) {
  a.store.keep("1", item("one"));
  const RecoveryCode code = *a.store.codeToShow();
  b.device->isFull = true;
  EXPECT_ANY_THROW(b.store.recover(code));
  EXPECT_EQ(a.store.value("one"), "1");
  b.device->isFull = false;
  bool isLate = true;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer&) {
    if (request.path.ends_with("/lists") && std::exchange(isLate, false)) a.store.keep("2", item("two"));
  };
  EXPECT_EQ(kindOf<E2EError>([&] { b.store.recover(code); }), E2EError::busy);
  EXPECT_FALSE(b.store.inVault());
  b.store.recover(code);
  EXPECT_EQ(b.store.value("two"), "2");
}

TEST_F(E2EStoreTest, AJoinThatFailedHalfWayCanBeTriedAgain) {
  a.store.keep("1", item("one"));
  join(a, b);
  const JoinCode code = c.store.askToJoin();
  const JoinAsk ask = a.store.joinAsked(code);
  a.store.add(ask, code);
  b.store.admit({"another", CryptoSealer(System::P256Key::make(), System::P256Key::make()).me()});
  EXPECT_EQ(kindOf<VaultRefusal>([&] { c.store.joined(code); }), Refused::notAMember);
  EXPECT_FALSE(c.store.inVault());
  a.store.add(ask, code);
  EXPECT_EQ(c.store.joined(code), "mac a");
  EXPECT_EQ(c.store.value("one"), "1");
  EXPECT_EQ(kindOf<E2EError>([&] { a.store.joinAsked(JoinCode::made(a.store.sealer())); }), E2EError::noSuchJoin);
}

TEST_F(E2EStoreTest, AVaultThatTheServerDidNotTakeLeavesNothingBehind) {
  service.meddling = [&](const WebServer::Request&, VaultService::Answer& answer) { answer = {500, "full"}; };
  EXPECT_THAT([&] { a.store.keep("1", item("one")); },
              ThrowsMessage<VaultServerError>("The vault at plim.example refused (500): full"));
  EXPECT_EQ(a.store.here(), (E2EStore::Here{false, false}));
}

/// The removed device signs a list for a machine that was off, and that machine's next list reaches everybody.
TEST_F(E2EStoreTest, ARemovedDeviceComesBackOnlyWithTheServersHelpAndTheirPersonsWord) {
  const VaultState before = shareAmongAll();
  const DeviceKey its = b.store.sealer().me();
  a.store.remove(its);
  a.store.keep("2", item("two"));

  // What `b` tells `c`, which has not seen that it is out.
  VaultState forged = VaultBook::add(
      {"mac b", its}, VaultBook::open(before, {b.device->held->key.bytes}, b.store.sealer()), b.store.sealer());
  forged.members.version = 50;
  forged.members.signer = its;
  forged.members.signature = {b.store.sealer().sign(forged.members.signedBytes())};
  forged.version = states().back().version;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    if (request.path.ends_with("/read")) answer = {200, Base::toJSON(forged).encoded()};
  };
  c.store.admit({"mac d", CryptoSealer(System::P256Key::make(), System::P256Key::make()).me()});
  service.meddling = nullptr;
  EXPECT_TRUE(states().back().members.member(its));

  a.device->state.reset();  // else it brings back what it saw, for those whom it knows
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_THAT(doubt.lost, ElementsAre("two")) << "what came after the list is not in it";
  a.store.accept(doubt, doubt);
  const VaultDoubt::About back = a.doubt();
  EXPECT_EQ(back.kind, VaultDoubt::Kind::returned);
  a.store.refuse(back, back);
  a.store.keep("4", item("four"));
  EXPECT_EQ(kindOf<VaultRefusal>([&] { b.store.allValues(); }), Refused::notAMember);
  EXPECT_EQ(c.store.value("four"), "4");
}

/// The same with a key that nobody saw go, and every item sealed anew: nothing in it is an earlier state.
TEST_F(E2EStoreTest, ARemovedDeviceDoesNotComeBackUnderANewKey) {
  const VaultState before = shareAmongAll();
  const DeviceKey its = b.store.sealer().me();
  const CryptoSealer own(System::P256Key::make(), System::P256Key::make()),
      another(System::P256Key::make(), System::P256Key::make());
  const OpenedVault seen = VaultBook::open(before, {b.device->held->key.bytes}, b.store.sealer());
  a.store.remove(its);

  VaultState added = VaultBook::add({"mac d", own.me()}, seen, b.store.sealer());
  std::vector<VaultMember> rest = added.members.members;
  std::erase_if(rest, [&](const VaultMember& each) { return each.key == its; });
  VaultState forged = VaultBook::rekey(VaultBook::open(added, seen.key, b.store.sealer()), rest, b.store.sealer());
  forged.version = states().back().version;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    if (request.path.ends_with("/read")) answer = {200, Base::toJSON(forged).encoded()};
    const Base::JSON lists = Base::JSON::Array{Base::toJSON(added.members)};
    if (request.path.ends_with("/lists")) answer = {200, Base::JSON{{"lists", lists}}.encoded()};
  };
  c.store.admit({"mac e", another.me()});
  service.meddling = nullptr;
  ASSERT_TRUE(states().back().members.member(own.me()));

  const VaultDoubt::About doubt = a.doubt();
  EXPECT_EQ(doubt.kind, VaultDoubt::Kind::strange);
  EXPECT_THAT(doubt.members,
              ElementsAre(VaultMemory::Member{own.me(), "mac d"}, VaultMemory::Member{another.me(), "mac e"}));
  EXPECT_THROW(a.store.keep("2", item("two")), VaultDoubt);
  a.store.refuse(doubt, doubt);
  a.store.keep("2", item("two"));
  EXPECT_EQ(a.store.seats().size(), 3u);
  EXPECT_EQ(c.store.value("two"), "2");
  EXPECT_EQ(c.store.doubt(), std::nullopt);
  EXPECT_THROW(VaultBook::key(states().back().members, own), VaultRefusal);
}

/// They know the key all the same when they are not in the list themselves.
TEST_F(E2EStoreTest, AStrangeListGetsANewKeyAlsoWhereItsMembersStay) {
  a.store.keep("1", item("one"));
  join(a, b);
  const VaultState before = states().back();
  const OpenedVault opened = VaultBook::open(before, {b.device->held->key.bytes}, b.store.sealer());
  const DeviceKey another = CryptoSealer(System::P256Key::make(), System::P256Key::make()).me();
  std::vector<VaultMember> members = before.members.members;
  members.push_back({another, "mac e", {}});
  const VaultState strange = VaultBook::rekey(opened, members, b.store.sealer());
  ASSERT_EQ(
      HTTPVaultServer(policy, service).write(strange, before.version, before.members.vault, b.store.sealer()).kind,
      VaultWrite::Kind::taken);
  const VaultDoubt::About doubt = a.doubt();
  a.store.accept(doubt, doubt);
  EXPECT_EQ(a.store.value("one"), "1");
  EXPECT_TRUE(states().back().members.member(another));
  EXPECT_GT(states().back().members.epoch, strange.members.epoch);
}

TEST_F(E2EStoreTest, NamesWhomOthersLetIn) {
  a.store.keep("1", item("one"));
  join(a, b);
  join(b, c);
  EXPECT_TRUE(a.told.empty());
  a.store.items();
  a.store.items();
  EXPECT_THAT(a.told, ElementsAre("mac c"));
  EXPECT_TRUE(b.told.empty());
}

TEST_F(E2EStoreTest, RefusingADeviceWhileAnotherOneWritesChangesNothing) {
  shareAmongAll();
  const DeviceKey its = b.store.sealer().me();
  c.store.remove(its);
  b.store.leave();
  join(a, b);
  const VaultDoubt::About back = c.doubt();
  bool isLate = true;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer&) {
    if (request.path.ends_with("/read") && std::exchange(isLate, false)) a.store.keep("2", item("two"));
  };
  EXPECT_EQ(kindOf<E2EError>([&] { c.store.refuse(back, back); }), E2EError::busy);
  EXPECT_EQ(b.store.value("two"), "2") << "what was written meanwhile is there, and the device still is";
  c.store.refuse(back, back);
  EXPECT_EQ(c.store.value("two"), "2");
  EXPECT_EQ(kindOf<VaultRefusal>([&] { b.store.items(); }), Refused::notAMember);
}

/// A command of the same machine reads the vault first, and takes a member out.
TEST_F(E2EStoreTest, WhoIsNewIsNamedByTheProgramThatCan) {
  a.store.keep("1", item("one"));
  join(a, b);
  join(b, c);
  E2EStore command({std::make_shared<HTTPVaultServer>(policy, service), a.device,
                    std::shared_ptr<const VaultSealer>(std::shared_ptr<void>(), &a.store.sealer()), "mac a", policy,
                    clock});
  command.keep("2", item("two"));
  command.remove(b.store.sealer().me());
  EXPECT_EQ(a.store.value("two"), "2");
  EXPECT_EQ(a.store.value("one"), "1");
  EXPECT_THAT(a.told, ElementsAre("mac c"));
}

/// A server that was restored from a backup shows the same as one that lies.
TEST_F(E2EStoreTest, AnEarlierStateCountsOnceThePersonSaidSo) {
  a.store.keep("old password", item("one"));
  a.store.keep("x", item("two"));
  const std::string backup = Base::toJSON(states().back()).encoded();
  a.store.keep("new password", item("one"));
  a.store.remove("two");
  a.store.keep("3", item("three"));
  bool isRestored = true;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    if (isRestored && request.path.ends_with("/read")) answer = {200, backup};
  };
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_EQ(doubt.kind, VaultDoubt::Kind::earlier);
  EXPECT_THAT(doubt.older, ElementsAre("one", "two"));
  EXPECT_THAT(doubt.lost, ElementsAre("three"));
  EXPECT_EQ(a.store.doubt(), doubt);
  EXPECT_THROW(a.store.keep("4", item("four")), VaultDoubt);
  EXPECT_TRUE(doubt.isKnown);
  EXPECT_EQ(a.store.copy()->items->value("one"), "new password") << "to go on with it elsewhere";
  isRestored = false;
  EXPECT_EQ(a.store.value("one"), "new password") << "nothing was taken";
  EXPECT_EQ(a.store.doubt(), std::nullopt);

  a.device->state.reset();  // as after a restart
  isRestored = true;
  EXPECT_EQ(a.store.copy()->items->value("one"), "old password");
  VaultDoubt::About other = a.doubt();
  EXPECT_FALSE(other.isKnown);
  EXPECT_THROW(a.store.accept(doubt, doubt), VaultDoubt) << "they read of something else";
  a.store.accept(other, other);
  EXPECT_EQ(a.store.value("one"), "old password");
}

TEST_F(E2EStoreTest, WhatADeviceSawLastComesBackForAll) {
  shareAmongAll();
  a.store.keep("x", item("gone"));
  const VaultState backup = states().back();
  a.store.keep("new password", item("one"));
  a.store.remove("gone");
  a.store.keep("3", item("three"));
  b.store.items();
  service.restore(backup);
  c.device->state.reset();
  c.store.keep("another three", item("three"));  // who had not seen more
  c.store.keep("another password", item("one"));
  const VaultDoubt::About doubt = a.doubt();
  a.store.accept(doubt, doubt);
  const std::map<std::string, std::string> all = {
      {"one", "another password"}, {"one-2", "new password"}, {"three", "another three"}, {"three-2", "3"}};
  EXPECT_EQ(a.store.allValues(), all);
  EXPECT_EQ(c.store.allValues(), all);
}

/// Each device knows something that the others do not, and the vault gets a new key in between.
TEST_F(E2EStoreTest, DevicesThatBringBackInTurnLoseNothing) {
  const auto login = [](const std::string& seed, PlimCore::VaultAgents agents) {
    PlimCore::VaultItem login = item("mail");
    login.kind = PlimCore::VaultKind::login("ann");
    login.hasOneTime = !seed.empty();
    login.agents = agents;
    PlimCore::VaultValue value{.main = "pw"};
    if (!seed.empty()) value.oneTime = seed;
    return PlimCore::StoredItem{value.stored(), login};
  };
  shareAmongAll();
  a.store.keepAll({login("", PlimCore::VaultAgents::all)});
  a.store.keep("x", item("gone"));
  const VaultState backup = states().back();
  a.store.remove(c.store.sealer().me());
  const PlimCore::StoredItem newer = login("JBSWY3DPEHPK3PXP", PlimCore::VaultAgents::none);
  b.store.keepAll({newer});
  b.store.remove("gone");
  service.restore(backup);
  VaultDoubt::About doubt = a.doubt();
  a.store.accept(doubt, doubt);  // it saw neither
  doubt = b.doubt();
  EXPECT_THAT(doubt.back, ElementsAre("mail"));
  EXPECT_THAT(doubt.again, ElementsAre("gone"));
  b.store.accept(doubt, doubt);
  for (Mac* each : {&a, &b}) {
    EXPECT_EQ(each->store.value("mail"), newer.value);
    EXPECT_EQ(each->store.items().size(), 2u);
    EXPECT_EQ(PlimCore::current(each->store.items(), "mail")->item.agents, PlimCore::VaultAgents::none);
  }
}

/// Who saw less than the device that brought all back takes it without a question, also where nothing tells that from
/// two changes at once but the line of an item's contents.
TEST_F(E2EStoreTest, WhoSawLessIsNotAskedAndBringsNothingOldBack) {
  shareAmongAll();
  const auto login = [](const std::string& site) {
    PlimCore::VaultItem login = item("mail");
    login.kind = PlimCore::VaultKind::login("ann");
    login.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(site), PlimCore::VaultSite::Match::site)};
    return PlimCore::StoredItem{"pw", login};
  };
  a.store.keepAll({login("https://evil.example")});
  const VaultState backup = states().back();
  a.store.keep("2", item("two"));
  c.store.items();
  for (const char* each : {"new", "newer"}) b.store.keep(each, item("one"));
  b.store.keepAll({login("https://mail.example")});
  service.restore(backup);
  const VaultDoubt::About doubt = b.doubt();
  b.store.accept(doubt, doubt);
  EXPECT_EQ(c.store.value("one"), "newer");
  EXPECT_EQ(c.store.allValues().size(), 3u);
  EXPECT_EQ(PlimCore::current(c.store.items(), "mail")->item, login("https://mail.example").item);
}

/// An item can be again what it once was.
TEST_F(E2EStoreTest, AnItemThatIsAgainAsItWasIsNotTheOldOne) {
  shareAmongAll();
  PlimCore::VaultItem open = item("one"), closed = open;
  closed.agents = PlimCore::VaultAgents::none;
  a.store.describe(closed);
  const VaultState backup = states().back();
  a.store.describe(open);
  a.store.describe(closed);
  a.store.describe(open);
  b.store.items();
  service.restore(backup);
  const VaultDoubt::About doubt = b.doubt();
  b.store.accept(doubt, doubt);
  EXPECT_EQ(PlimCore::current(a.store.items(), "one")->item, open);
}

/// A device that came in after the backup is in again, and one that was taken out stays out. Nobody else is asked.
TEST_F(E2EStoreTest, MembersComeBackWithTheItems) {
  a.store.keep("1", item("one"));
  join(a, b);
  const VaultState backup = states().back();
  join(a, c);
  c.store.keep("3", item("three"));
  for (Mac* each : {&a, &b}) each->store.items();
  service.restore(backup);
  VaultDoubt::About doubt = b.doubt();
  EXPECT_THAT(doubt.backIn, ElementsAre("mac c"));
  b.store.accept(doubt, doubt);
  for (Mac* each : {&a, &b, &c}) EXPECT_EQ(each->store.value("three"), "3");

  const VaultState later = states().back();
  a.store.remove(c.store.sealer().me());
  b.store.items();
  service.restore(later);
  doubt = b.doubt();
  EXPECT_THAT(doubt.out, ElementsAre("mac c"));
  b.store.accept(doubt, doubt);
  EXPECT_EQ(a.store.value("three"), "3");
  EXPECT_EQ(kindOf<VaultRefusal>([&] { c.store.items(); }), Refused::notAMember);
}

/// So it is where the one that is asked has no boxes any more.
TEST_F(E2EStoreTest, MembersComeBackAfterARestartToo) {
  a.store.keep("1", item("one"));
  const VaultState backup = states().back();
  for (Mac* each : {&b, &c}) join(a, *each);
  service.restore(backup);
  a.device->state.reset();
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_THAT(doubt.backIn, ElementsAre("mac b", "mac c"));
  a.store.accept(doubt, doubt);
  for (Mac* each : {&a, &b, &c}) EXPECT_EQ(each->store.value("one"), "1");
}

/// The first that is asked does not know all members.
TEST_F(E2EStoreTest, MembersThatOnlyAnotherDeviceKnowsComeBackToo) {
  Mac d{*this, "mac d"};
  a.store.keep("1", item("one"));
  const VaultState backup = states().back();
  for (Mac* each : {&b, &c}) join(a, *each);
  join(b, d);
  service.restore(backup);
  VaultDoubt::About doubt = a.doubt();
  a.store.accept(doubt, doubt);
  doubt = b.doubt();
  EXPECT_THAT(doubt.backIn, ElementsAre("mac d"));
  b.store.accept(doubt, doubt);
  for (Mac* each : {&a, &b, &c, &d}) EXPECT_EQ(each->store.value("one"), "1");
}

/// One device came in before the server went back, and another one after that.
TEST_F(E2EStoreTest, WhoCameBeforeAndWhoCameAfterBothStay) {
  Mac d{*this, "mac d"};
  a.store.keep("1", item("one"));
  join(a, b);
  const VaultState backup = states().back();
  join(a, c);
  service.restore(backup);
  join(b, d);
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_THAT(doubt.backIn, ElementsAre("mac c"));
  EXPECT_THAT(doubt.out, ElementsAre());
  a.store.accept(doubt, doubt);
  for (Mac* each : {&a, &b, &c, &d}) EXPECT_EQ(each->store.value("one"), "1");
  EXPECT_THAT(a.told, ElementsAre("mac d"));
}

/// One device brought all back and let another one in, before a third one brings back what it alone saw.
TEST_F(E2EStoreTest, WhoWasLetInSinceStaysWhenMoreComesBack) {
  Mac d{*this, "mac d"};
  const VaultState backup = shareAmongAll();
  a.store.remove(c.store.sealer().me());
  b.store.keep("2", item("only b"));
  service.restore(backup);
  VaultDoubt::About doubt = a.doubt();
  a.store.accept(doubt, doubt);
  join(a, d);
  doubt = b.doubt();
  EXPECT_THAT(doubt.back, ElementsAre("only b"));
  b.store.accept(doubt, doubt);
  EXPECT_EQ(d.store.value("only b"), "2");
  EXPECT_THAT(b.told, ElementsAre("mac d"));
}

/// Whoever comes later than the others' writes still knows that theirs took the place of its own.
TEST_F(E2EStoreTest, AnEarlierStateIsSeenAfterOthersWentOn) {
  const VaultState backup = shareAmongAll();
  b.store.keep("b", item("only b"));
  service.restore(backup);
  for (const char* each : {"x", "y", "z"}) a.store.keep(each, item(each));
  const VaultDoubt::About doubt = b.doubt();
  EXPECT_THAT(doubt.back, ElementsAre("only b"));
  EXPECT_THAT(doubt.again, ElementsAre());
  b.store.accept(doubt, doubt);
  EXPECT_EQ(a.store.allValues().size(), 5u);
  EXPECT_EQ(c.store.allValues().size(), 5u);
}

/// The same where theirs has been written so often since that its last count tells nothing.
TEST_F(E2EStoreTest, AnEarlierStateIsSeenByWhatAnItemCameFrom) {
  const VaultState backup = shareAmongAll();
  b.store.keep("b", item("one"));
  service.restore(backup);
  for (const char* each : {"x", "y", "z"}) a.store.keep(each, item("one"));
  const VaultDoubt::About doubt = b.doubt();
  b.store.accept(doubt, doubt);
  EXPECT_EQ(a.store.allValues(), (std::map<std::string, std::string>{{"one", "z"}, {"one-2", "b"}}));
}

/// The same where the others wrote no item in the place of the one that went.
TEST_F(E2EStoreTest, AnEarlierStateIsSeenAfterOthersRemovedOrLetIn) {
  OpenedVault vault = VaultBook::open(shareAmongAll(), {a.device->held->key.bytes}, a.store.sealer());
  vault.entries.at(0).writings->at(0).mark.reset();  // as an older build writes
  vault.state.entries.at(0).box = {
      a.store.sealer().seal(Base::toJSON(vault.entries.at(0), inBox).encoded(), vault.key)};
  HTTPVaultServer(policy, service).write(vault.state, vault.state.version, vault.state.members.vault, a.store.sealer());
  a.store.keep("two", item("two"));
  const DeviceKey stranger = CryptoSealer(System::P256Key::make(), System::P256Key::make()).me();
  const std::function<void()> changes[] = {[&] { c.store.remove("two"); },
                                           [&] {
                                             c.store.admit({"mac d", stranger});
                                           },
                                           [&] { c.store.remove(stranger); },
                                           [&] {
                                             c.store.keep("3", item("three"));
                                             const VaultState before = states().end()[-2];
                                             service.restore(before);
                                             const VaultDoubt::About doubt = c.doubt();
                                             c.store.accept(doubt, doubt);
                                           }};
  for (const auto& change : changes) {
    for (Mac* each : {&a, &c}) each->store.items();
    const VaultState backup = states().back();
    b.store.keep("b", item("only b"));
    service.restore(backup);
    change();
    c.store.keep("later", item("later"));
    const VaultDoubt::About doubt = b.doubt();
    EXPECT_THAT(doubt.back, testing::Contains("only b"));
    b.store.accept(doubt, doubt);
    EXPECT_EQ(c.store.value("only b"), "b");
    b.store.remove("only b");
  }
}

/// The same where all went again that the others wrote meanwhile, and then what told of that.
TEST_F(E2EStoreTest, AnEarlierStateIsSeenWhereNothingIsLeftOfWhatOthersWrote) {
  shareAmongAll();
  for (const char* each : {"two", "three"}) a.store.keep(each, item(each));
  for (const std::vector<const char*>& others : {std::vector<const char*>{}, {"two", "three"}}) {
    c.store.items();
    const VaultState backup = states().back();
    b.store.keep("b", item("only b"));
    service.restore(backup);
    c.store.keep("x", item("x"));
    c.store.remove("x");
    for (const char* each : others) c.store.remove(each);
    const VaultDoubt::About doubt = b.doubt();
    EXPECT_THAT(doubt.back, testing::Contains("only b"));
    b.store.accept(doubt, doubt);
    EXPECT_EQ(c.store.value("only b"), "b");
    b.store.remove("only b");
  }
}

/// The server went back twice, and who brought all back after the second time had not seen what was lost with the
/// first.
TEST_F(E2EStoreTest, BringingBackKeepsWhatTellsOthersOfAnEarlierState) {
  const VaultState backup = shareAmongAll();
  a.store.keep("a", item("only a"));
  service.restore(backup);
  c.store.keep("x", item("x"));
  const VaultState second = states().back();
  c.store.admit({"mac e", CryptoSealer(System::P256Key::make(), System::P256Key::make()).me()});
  service.restore(second);
  VaultDoubt::About doubt = c.doubt();
  c.store.accept(doubt, doubt);
  doubt = a.doubt();
  EXPECT_THAT(doubt.back, ElementsAre("only a"));
  a.store.accept(doubt, doubt);
  EXPECT_EQ(c.store.allValues(), (std::map<std::string, std::string>{{"one", "1"}, {"only a", "a"}, {"x", "x"}}));
}

/// The same where they removed all, so that no entry was left to tell of it before the next one came.
TEST_F(E2EStoreTest, AnEarlierStateIsSeenAfterOthersRemovedAll) {
  const VaultState backup = shareAmongAll();
  a.store.keep("a", item("only a"));
  service.restore(backup);
  c.store.remove("one");
  b.store.items();
  c.store.keep("x", item("x"));
  EXPECT_EQ(b.store.allValues(), (std::map<std::string, std::string>{{"x", "x"}})) << "who saw less is not asked";
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_THAT(doubt.back, testing::Contains("only a"));
  a.store.accept(doubt, doubt);
  EXPECT_EQ(c.store.value("only a"), "a");
}

/// Of what happened to a vault the values in whose place nothing came since. Each change is a text: a value that was
/// kept, or "-" and another one for a removal; `over` tells whose place it took.
std::set<std::string> leftOf(const std::set<std::string>& changes, const std::map<std::string, std::string>& over) {
  std::set<std::string> values = changes;
  for (const std::string& each : changes) {
    if (const auto its = over.find(each); its != over.end()) values.erase(its->second);
  }
  std::erase_if(values, [](const std::string& each) { return each.starts_with("-"); });
  return values;
}

/// Three devices change a vault whose server is restored from backups now and then. Whatever the server or one of them
/// still had is there in the end, once, unless a change took its place that is also known. PLIM_RUNS: so many runs.
TEST_F(E2EStoreTest, RandomRunsLoseNothing) {
  const char* given = std::getenv("PLIM_RUNS");
  const int runs = given ? std::atoi(given) : 100;
  for (int run = 0; run < runs && !HasFailure(); run++) {
    std::mt19937 random(static_cast<unsigned>(run));
    const auto oneOf = [&](size_t count) { return random() % count; };
    std::vector<std::unique_ptr<Mac>> macs;
    for (const char* name : {"mac a", "mac b", "mac c"}) macs.push_back(std::make_unique<Mac>(*this, name));
    std::string story;
    std::map<std::string, std::string> over;               // by changes, whose place they took
    std::map<int64_t, std::set<std::string>> server;       // by versions
    std::map<int64_t, size_t> writer;                      // the same
    std::vector<std::set<std::string>> seen(macs.size());  // by the devices
    std::set<std::string> alive;
    int count = 0;

    const auto change = [&](PlimCore::SecretStore& store, std::set<std::string>& made) {
      made.clear();
      const std::vector<PlimCore::KeptSecret> items = store.items();
      const std::string value = "v" + std::to_string(count);
      const size_t what = oneOf(6);
      if (what < 2 || items.empty()) {
        store.keep(value, item("i" + std::to_string(count)));
        made.insert(value);
      } else if (const std::string name = items[oneOf(items.size())].name(); what < 4) {
        over[value] = *store.value(name);
        store.keep(value, item(name));
        made.insert(value);
      } else if (what < 5) {
        over["-" + value] = *store.value(name);
        store.remove(name);
        made.insert("-" + value);
      } else {
        store.rename(name, item("r" + std::to_string(count)));
      }
    };
    const auto states = [&] { return service.states(macs[0]->device->held->vault); };
    macs[0]->store.keep("first", item("first"));
    for (size_t at = 1; at < macs.size(); at++) join(*macs[0], *macs[at]);
    const size_t joined = states().size();
    for (const VaultState& each : states()) server[each.version] = {"first"};
    for (size_t at = 0; at < macs.size(); at++) {
      macs[at]->store.items();
      seen[at] = {"first"};
    }
    alive = {"first"};

    // A device goes on knowing what it saw go.
    const auto note = [&](size_t at, int64_t before, std::set<std::string> now) {
      for (const VaultState& each : states()) {
        if (each.version <= before) continue;
        server[each.version] = now;
        writer[each.version] = at;
      }
      std::erase_if(seen[at], [](const std::string& each) { return !each.starts_with("-"); });
      seen[at].merge(now);
    };
    const auto use = [&](size_t at, bool changes) {
      Mac& mac = *macs[at];
      for (int tries = 0; tries < 9; tries++) {
        const int64_t before = states().back().version;
        const bool wasEmpty = states().back().entries.empty();
        std::set<std::string> now = server[before], made;
        try {
          if (changes) {
            mac.store.asOne([&](PlimCore::SecretStore& store) { change(store, made); });
          } else {
            mac.store.items();
          }
          story += "\n" + std::to_string(at) + (changes ? " changes:" : " looks");
          for (const std::string& each : made) story += " " + each + " over " + over[each];
          // Nothing in an empty vault tells what happened to it: only who emptied it can let the others know.
          for (size_t of = 0; of < seen.size() && wasEmpty && !made.empty() && writer[before] != at; of++) {
            for (const std::string& each : leftOf(seen[of], over)) {
              over["-gone " + each] = each;
              made.insert("-gone " + each);
            }
          }
          now.insert(made.begin(), made.end());
          alive.insert(made.begin(), made.end());
        } catch (const VaultDoubt& doubt) {
          story += "\n" + std::to_string(at) + " brings back";
          mac.store.accept(doubt.about, doubt.about);
          now.insert(seen[at].begin(), seen[at].end());
          note(at, before, now);
          continue;
        }
        note(at, before, now);
        return;
      }
      ADD_FAILURE() << "never ends";
    };

    for (int step = 0; step < 14; step++, count++) {
      if (oneOf(5) > 0) {
        use(oneOf(macs.size()), oneOf(3) > 0);
        continue;
      }
      const std::vector<VaultState> all = states();
      const VaultState& backup = all[all.size() - 1 - oneOf(std::min<size_t>(all.size() - joined + 1, 5))];
      service.restore(backup);
      story += "\nback to " + std::to_string(backup.version);
      alive = server[backup.version];
      for (const auto& each : seen) alive.insert(each.begin(), each.end());
    }
    if (states().back().entries.empty()) use(writer[states().back().version], true);
    for (int round = 0; round < 3; round++) {
      for (size_t at = 0; at < macs.size(); at++) use(at, false);
    }
    std::multiset<std::string> there;
    for (const auto& [name, value] : macs[0]->store.allValues()) there.insert(value);
    for (const std::string& each : leftOf(alive, over)) {
      EXPECT_EQ(there.count(each), 1u) << "run " << run << ": " << each << story;
    }
  }
}

/// What a device saw is no doubt, however many steps made it.
TEST_F(E2EStoreTest, RemovingWhatCameWithManyStepsIsNoDoubt) {
  shareAmongAll();
  a.store.asOne([](PlimCore::SecretStore& store) {
    for (const char* each : {"x", "y", "z"}) store.keep(each, item(each));
    store.remove("x");
    store.keep("newer", item("y"));
  });
  b.store.items();
  c.store.asOne([](PlimCore::SecretStore& store) {
    for (const char* each : {"z", "y"}) store.remove(each);
  });
  EXPECT_EQ(b.store.allValues(), (std::map<std::string, std::string>{{"one", "1"}}));
}

/// It leaves standing what newer ones noted on an item, which tells nothing of its own writes.
TEST_F(E2EStoreTest, AnOlderBuildsWritesAreNoDoubt) {
  shareAmongAll();
  a.store.keep("2", item("one"));
  c.store.items();
  const OpenedVault vault = VaultBook::open(states().back(), {b.device->held->key.bytes}, b.store.sealer());
  VaultState next = vault.state;
  Base::JSON::Object box = *Base::toJSON(vault.entries.at(0), inBox).object();
  box["value"] = "3";
  next.entries.at(0).box = {b.store.sealer().seal(Base::JSON(box).encoded(), vault.key)};
  ASSERT_EQ(HTTPVaultServer(policy, service)
                .write(next, vault.state.version, vault.state.members.vault, b.store.sealer())
                .kind,
            VaultWrite::Kind::taken);
  EXPECT_EQ(a.store.value("one"), "3");
  b.store.keep("4", item("one"));
  for (Mac* each : {&a, &c}) EXPECT_EQ(each->store.value("one"), "4");
}

/// One device has brought back that an item was removed; another one last saw it there.
TEST_F(E2EStoreTest, WhatWasRemovedOnPurposeCanStayGone) {
  shareAmongAll();
  a.store.keep("x", item("leaked"));
  a.store.keep("old", item("changed"));
  const VaultState backup = states().back();
  a.store.keep("y", item("two"));
  c.store.items();
  a.store.keep(PlimCore::VaultValue{.main = "new", .previous = {"old"}}.stored(), item("changed"));
  b.store.items();
  a.store.remove("leaked");
  service.restore(backup);
  VaultDoubt::About doubt = a.doubt();
  a.store.accept(doubt, doubt);
  doubt = b.doubt();
  EXPECT_THAT(doubt.back, ElementsAre("leaked"));
  VaultDoubt::About asItIs = doubt;
  asItIs.isKnown = false;
  b.store.accept(doubt, asItIs);
  EXPECT_EQ(b.store.value("leaked"), std::nullopt);
  a.store.remove("two");
  EXPECT_EQ(PlimCore::VaultValue::of(a.store.value("changed").value()).main, "new");
  EXPECT_EQ(b.store.allValues().size(), 2u);
}

/// The server lost it with the backup and it came in anew, so its row in the list is another one.
TEST_F(E2EStoreTest, WhoWasLetInAnewIsNoStranger) {
  for (const bool isAnotherLost : {false, true}) {
    Mac one{*this, "one"}, two{*this, "two"}, lost{*this, "lost"}, another{*this, "another"};
    one.store.keep("1", item("one"));
    join(one, two);
    const VaultState backup = service.states(one.device->held->vault).back();
    join(one, lost);
    if (isAnotherLost) join(one, another);
    service.restore(backup);
    lost.store.abandon();
    join(two, lost);
    if (isAnotherLost) {
      const VaultDoubt::About doubt = one.doubt();
      EXPECT_THAT(doubt.backIn, ElementsAre("another"));
      one.store.accept(doubt, doubt);
      EXPECT_EQ(another.store.value("one"), "1");
    }
    for (Mac* each : {&one, &two, &lost}) EXPECT_EQ(each->store.value("one"), "1");
  }
}

/// An item that went back beside them lets nobody in unasked.
TEST_F(E2EStoreTest, WhoIsNewInAStrangeListIsAskedAboutAlsoWhereAnItemWentBack) {
  a.store.keep("old", item("one"));
  join(a, b);
  const SealedEntry old = states().back().entries.front();
  a.store.keep("new", item("one"));
  const VaultState before = states().back();
  const OpenedVault opened = VaultBook::open(before, {b.device->held->key.bytes}, b.store.sealer());
  std::vector<VaultMember> members = before.members.members;
  for (const char* name : {"mac x", "mac y"}) {
    const DeviceKey its = CryptoSealer(System::P256Key::make(), System::P256Key::make()).me();
    members.push_back({its, name, {b.store.sealer().wrap(opened.key, its)}});
  }
  VaultState strange = VaultBook::withMembers(opened, members, b.store.sealer());
  strange.entries.front() = old;
  ASSERT_EQ(
      HTTPVaultServer(policy, service).write(strange, before.version, before.members.vault, b.store.sealer()).kind,
      VaultWrite::Kind::taken);
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_EQ(doubt.kind, VaultDoubt::Kind::earlier);
  a.store.accept(doubt, doubt);
  EXPECT_EQ(a.doubt().members.size(), 2u);
}

TEST_F(E2EStoreTest, WhoWasTakenOutIsAskedAboutAlsoWhereAllWasBroughtBack) {
  shareAmongAll();
  a.store.remove(c.store.sealer().me());
  const VaultState backup = states().back();
  for (const char* each : {"x", "y", "z"}) a.store.keep(each, item("two"));
  a.store.remove("two");
  service.restore(backup);
  b.store.keep("new", item("one"));
  c.store.leave();
  join(b, c);
  EXPECT_EQ(a.doubt().kind, VaultDoubt::Kind::returned);
}

/// Its boxes are gone then, and digests are left.
TEST_F(E2EStoreTest, WhoSawLessIsNotAskedAfterARestartEither) {
  const VaultState backup = shareAmongAll();
  a.store.keep("2", item("two"));
  c.store.items();
  b.store.keep("new", item("one"));
  service.restore(backup);
  const VaultDoubt::About doubt = b.doubt();
  b.store.accept(doubt, doubt);
  c.device->state.reset();
  EXPECT_EQ(c.store.allValues(), (std::map<std::string, std::string>{{"one", "new"}, {"two", "2"}}));
}

/// An update that writes more of each item down is no earlier state.
TEST_F(E2EStoreTest, ItemsThatAnotherBuildWritesOtherwiseAreNoDoubt) {
  a.store.keep("1", item("one"));
  for (auto& [id, entry] : a.device->memories.begin()->second.entries) entry.plain = "as another build has it";
  EXPECT_EQ(a.store.value("one"), "1");
}

/// Entries of older builds do not tell which one came first.
TEST_F(E2EStoreTest, ASiteThatWasTakenAwayDoesNotComeBackUnasked) {
  const auto login = [](const std::vector<std::string>& sites) {
    PlimCore::VaultItem login = item("mail");
    login.kind = PlimCore::VaultKind::login("ann");
    for (const std::string& each : sites) {
      login.places.push_back(
          PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(each), PlimCore::VaultSite::Match::site));
    }
    return PlimCore::StoredItem{"pw", login};
  };
  const auto keepAsOlderBuild = [&](const PlimCore::StoredItem& item) {
    a.store.keepAll({item});
    OpenedVault vault = VaultBook::open(states().back(), {a.device->held->key.bytes}, a.store.sealer());
    vault.entries.front().writings.reset();
    const std::string plain = Base::toJSON(vault.entries.front(), inBox).encoded();
    vault.state.entries.front().box = {a.store.sealer().seal(plain, vault.key)};
    service.restore(vault.state);
  };
  keepAsOlderBuild(login({"https://mail.example", "https://evil.example"}));
  join(a, b);
  const VaultState backup = states().back();
  keepAsOlderBuild(login({"https://mail.example"}));
  b.store.items();
  service.restore(backup);
  EXPECT_THAT(b.doubt().back, ElementsAre("mail-2"));
}

/// A member that was taken out after the backup has the key of its time.
TEST_F(E2EStoreTest, WhoWentSinceDoesNotReadWhatComesBack) {
  const VaultState backup = shareAmongAll();
  a.store.remove(c.store.sealer().me());
  a.store.keep("new", item("one"));
  EXPECT_EQ(b.store.value("one"), "new");
  service.restore(backup);
  const VaultDoubt::About doubt = a.doubt();
  a.store.accept(doubt, doubt);
  EXPECT_EQ(a.store.value("one"), "new");
  EXPECT_EQ(kindOf<VaultRefusal>([&] { c.store.items(); }), Refused::notAMember);
}

TEST_F(E2EStoreTest, GoOnWithoutTheServerButNotOnceTakenOut) {
  shareAmongAll();
  b.store.items();
  a.store.remove(b.store.sealer().me());
  EXPECT_FALSE(b.store.copy());
  service.meddling = [&](const WebServer::Request&, VaultService::Answer& answer) { answer = {404}; };
  EXPECT_EQ(a.store.copy()->items->value("one"), "1");
  EXPECT_FALSE(a.store.copy()->isEarlier);
}

/// Nothing that the device knows came back: what was added since is missing, as if somebody had taken it out.
TEST_F(E2EStoreTest, AnEarlierStateIsSeenWhereItemsWereOnlyAdded) {
  a.store.keep("1", item("one"));
  join(a, b);
  const VaultState backup = states().back();
  a.store.keep("2", item("two"));
  service.restore(backup);
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_EQ(doubt.kind, VaultDoubt::Kind::earlier);
  EXPECT_THAT(doubt.older, ElementsAre());
  EXPECT_THAT(doubt.lost, ElementsAre("two"));
  EXPECT_THROW(a.store.keep("3", item("three")), VaultDoubt);
  a.store.accept(doubt, doubt);
  a.store.keep("3", item("three"));
  b.store.remove("three");
  EXPECT_EQ(a.store.allValues(), (std::map<std::string, std::string>{{"one", "1"}, {"two", "2"}}))
      << "taken out, which is no doubt";
}

/// Another program of the machine writes before this one has noted what it wrote itself.
TEST_F(E2EStoreTest, TwoProgramsOfOneMachineWriteAtOnce) {
  a.store.keep("1", item("one"));
  E2EStore command({std::make_shared<HTTPVaultServer>(policy, service), a.device,
                    std::shared_ptr<const VaultSealer>(std::shared_ptr<void>(), &a.store.sealer()), "mac a", policy,
                    clock});
  bool isFirst = true;
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer&) {
    if (request.path.ends_with("/write") && std::exchange(isFirst, false)) command.keep("3", item("three"));
  };
  a.store.keep("2", item("two"));
  EXPECT_EQ(a.store.allValues().size(), 3u);
}

/// It does not know that it went, and its lists count on from the earlier state.
TEST_F(E2EStoreTest, WhoWentSinceDoesNotShutOutWhoPutItOut) {
  const VaultState backup = shareAmongAll();
  a.store.remove(c.store.sealer().me());
  a.store.keep("2", item("two"));
  service.restore(backup);
  for (const char* each : {"mac x", "mac y"}) {
    c.store.admit({each, CryptoSealer(System::P256Key::make(), System::P256Key::make()).me()});
  }
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_THAT(doubt.out, ElementsAre("mac c", "mac x", "mac y"));
  a.store.accept(doubt, doubt);
  for (Mac* each : {&a, &b}) EXPECT_EQ(each->store.value("two"), "2");
  EXPECT_EQ(kindOf<VaultRefusal>([&] { c.store.items(); }), Refused::notAMember);
}

/// Who was let in and taken out again after the backup is not in its list, and knows its key.
TEST_F(E2EStoreTest, WhoWentSinceAnEarlierStateReadsNothingNew) {
  a.store.keep("1", item("one"));
  join(a, b);
  const VaultState backup = states().back();
  join(a, c);
  a.store.remove(c.store.sealer().me());
  service.restore(backup);
  const VaultDoubt::About doubt = a.doubt();
  a.store.accept(doubt, doubt);
  a.store.keep("2", item("two"));
  EXPECT_THROW(VaultBook::open(states().back(), {c.device->held->key.bytes}, c.store.sealer()), std::exception);
  EXPECT_EQ(b.store.value("two"), "2");
  EXPECT_EQ(a.store.value("one"), "1");
  EXPECT_EQ(a.store.seats().size(), 3u) << "both, and the recovery code";
}

/// A server could show an old box beside the one that replaced it, and people would get the old password.
TEST_F(E2EStoreTest, AnOldBoxUnderTheSameIdIsSeen) {
  a.store.keep("old password", item("one"));
  const SealedEntry old = states().back().entries.front();
  a.store.keep("new password", item("one"));
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    VaultState both = states().back();
    both.entries.insert(both.entries.begin(), old);
    if (request.path.ends_with("/read")) answer = {200, Base::toJSON(both).encoded()};
  };
  EXPECT_EQ(a.doubt().kind, VaultDoubt::Kind::earlier);
}

/// The same with a box that the device never saw, under whatever id and count; and the box of today, which would stay
/// as it is once the item changes.
TEST_F(E2EStoreTest, ABoxBesideTheOneThatCountsIsSeen) {
  a.store.keep("1", item("one"));
  join(a, b);
  a.store.keep("old password", item("one"));
  SealedEntry beside = states().back().entries.front();
  const std::string id = beside.id;
  a.store.keep("new password", item("one"));
  b.store.items();
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    VaultState both = states().back();
    both.version++;
    both.entries.insert(both.entries.begin(), beside);
    if (request.path.ends_with("/read")) answer = {200, Base::toJSON(both).encoded()};
  };
  for (const std::string& each : {id, std::string("another")}) {
    beside.id = each;
    EXPECT_EQ(b.doubt().kind, VaultDoubt::Kind::earlier) << each;
  }
  beside.box = states().back().entries.front().box;
  EXPECT_EQ(kindOf<VaultRefusal>([&] { b.store.items(); }), Refused::cannotOpen);
}

/// Whoever signed an earlier list may have put a device of their own into it.
TEST_F(E2EStoreTest, AStrangerInAnEarlierStateIsAskedAbout) {
  a.store.keep("1", item("one"));
  join(a, b);
  const VaultState before = states().back();
  const DeviceKey its = b.store.sealer().me(), own = c.store.sealer().me();
  a.store.remove(its);
  VaultState forged = VaultBook::add(
      {"mac x", own}, VaultBook::open(before, {b.device->held->key.bytes}, b.store.sealer()), b.store.sealer());
  forged.members.version = before.members.version;
  forged.members.signature = {b.store.sealer().sign(forged.members.signedBytes())};
  service.restore(forged);
  a.device->state.reset();
  const VaultDoubt::About doubt = a.doubt();
  EXPECT_EQ(doubt.kind, VaultDoubt::Kind::earlier);
  a.store.accept(doubt, doubt);
  EXPECT_THAT(a.doubt().members,
              testing::UnorderedElementsAre(VaultMemory::Member{its, "mac b"}, VaultMemory::Member{own, "mac x"}));
}

/// A device that joins again is not shown a list from before a removal, which the same member signed.
TEST_F(E2EStoreTest, TheAnswerNamesTheListThatLetADeviceIn) {
  a.store.keep("1", item("one"));
  const JoinCode code = b.store.askToJoin();
  a.store.add(a.store.joinAsked(code), code);
  const std::string early = Base::toJSON(states().back()).encoded();
  EXPECT_EQ(b.store.joined(code), "mac a");
  join(a, c);
  a.store.remove(c.store.sealer().me());
  b.store.leave();
  const JoinCode again = b.store.askToJoin();
  a.store.add(a.store.joinAsked(again), again);
  service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
    if (request.path.ends_with("/read")) answer = {200, early};
  };
  EXPECT_EQ(kindOf<VaultRefusal>([&] { b.store.joined(again); }), Refused::rollback);
  service.meddling = nullptr;
  EXPECT_EQ(b.store.joined(again), "mac a");
}

TEST_F(E2EStoreTest, AVaultThatIsGoneCanBeGivenUpAndTakenUpAgain) {
  a.store.keep("1", item("one"));
  service.meddling = [&](const WebServer::Request&, VaultService::Answer& answer) { answer = {404}; };
  EXPECT_EQ(kindOf<E2EError>([&] { a.store.items(); }), E2EError::serverLost);
  EXPECT_EQ(kindOf<E2EError>([&] { a.store.abandon(); }), E2EError::codeWaits) << "nobody else has the words";
  a.store.codeWritten();
  a.store.abandon();
  EXPECT_EQ(a.store.here(), (E2EStore::Here{false, false, true}));
  EXPECT_EQ(kindOf<E2EError>([&] { a.store.takeUp(); }), E2EError::serverLost);
  EXPECT_FALSE(a.store.inVault());
  service.meddling = nullptr;
  a.store.takeUp();
  EXPECT_EQ(a.store.value("one"), "1");
  EXPECT_EQ(a.store.here(), (E2EStore::Here{true, false, false}));
}

/// Whatever the server tells: who asks notices, and neither the server's vault nor what the device holds changes.
TEST_F(E2EStoreTest, NoticesAServerThatLies) {
  a.store.keep("1", item("one"));
  const std::vector<VaultState> early = states();
  join(a, b);
  b.store.keep("2", item("two"));
  EXPECT_EQ(a.store.value("two"), "2");
  c.store.keep("c", item("one"));
  const std::string others = Base::toJSON(service.states(c.device->held->vault).back()).encoded();
  const VaultState now = states().back();

  VaultState turnedBack = now, forged = now, swapped = now;
  turnedBack.members = early.back().members;
  forged.members.members.push_back({c.store.sealer().me(), "mac", {}});
  forged.members.version++;
  swapped.entries[0].box = {c.store.sealer().seal("x", {std::string(32, 'k')})};
  const std::pair<const char*, std::string> lies[] = {
      {"an old list of members", Base::toJSON(turnedBack).encoded()},
      {"the whole old vault", Base::toJSON(early.back()).encoded()},
      {"a member that nobody added", Base::toJSON(forged).encoded()},
      {"an entry of its own", Base::toJSON(swapped).encoded()},
      {"another vault", others},
      {"something else", R"({"lists": []})"},
  };
  const VaultHeld held = *a.device->held;
  const size_t count = states().size();
  for (const auto& [what, body] : lies) {
    service.meddling = [&](const WebServer::Request& request, VaultService::Answer& answer) {
      if (request.path.ends_with("/read")) answer = {200, body};
    };
    EXPECT_ANY_THROW(a.store.allValues()) << what;
    EXPECT_ANY_THROW(a.store.keep("3", item("three"))) << what;
    EXPECT_ANY_THROW(a.store.leave()) << what;
    service.meddling = nullptr;
    EXPECT_EQ(*a.device->held, held) << what;
    EXPECT_EQ(states().size(), count) << what;
  }
  service.meddling = [&](const WebServer::Request&, VaultService::Answer& answer) { answer = {404}; };
  EXPECT_EQ(kindOf<E2EError>([&] { a.store.keep("3", item("three")); }), E2EError::serverLost);
  service.meddling = nullptr;
  EXPECT_EQ(a.store.allValues(), (std::map<std::string, std::string>{{"one", "1"}, {"two", "2"}}));
}

}  // namespace
}  // namespace PlimVault
