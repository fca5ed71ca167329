#include "PlimHost/Reach/PunchDesk.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "Fakes/OpenDoor.h"
#include "Fakes/RendezvousServer.h"
#include "Fakes/STUNServer.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Reach/RelayUsage.h"
#include "PlimHost/Reach/Whereabouts.h"

using namespace plim_host;
using PlimProtocol::PunchAnswer;
using PlimProtocol::PunchRequest;
using testing::HasSubstr;

namespace {

struct PunchDeskTest : testing::Test {
  PunchDeskTest() {
    policy.stunHost = "no such host.invalid";
    PairingStore::change([&](auto& devices) {
      devices = {{PlimLink::KeyFingerprint::ofKey(key.publicKey()), "Phone", Base::Date::now(), std::nullopt}};
    });
  }
  PunchAnswer answerTo(const PunchRequest& request, const System::P256Key& signer) {
    return answerTo(PlimProtocol::JSONWire::encode(PlimLink::signedRecord(request, signer)));
  }
  PunchAnswer answerTo(const std::string& request) {
    return PlimProtocol::JSONWire::decode<PunchAnswer>(desk.answer(request)).value();
  }

  PlimCore::Policy policy = PlimCore::Policy::standard();
  const System::P256Key key = System::P256Key::make();
  const PunchRequest request{{"203.0.113.5", 9}, std::nullopt, {std::string(16, 't')}, 1000};
  FakeClock wall{1000};
  std::string log;
  PlimLink::PathHost paths{0, 1, {policy, [](const std::string&) {}, std::make_shared<OpenDoor>()}};
  PunchDesk desk{{policy, paths, false, [this](const std::string& line) { log = line; }, wall}};
};

TEST_F(PunchDeskTest, PunchesForPairedDevices) {
  EXPECT_EQ(answerTo(request, key), PunchAnswer());
  EXPECT_EQ(log, "door: punch for Phone toward 203.0.113.5:9 (one STUN answer); seen at ; no relay");
}

TEST_F(PunchDeskTest, SaysWhyItDoesNot) {
  EXPECT_EQ(answerTo(request, System::P256Key::make()).refused, "the key is not paired with this computer");
  EXPECT_EQ(log, "door: punch refused for an unpaired key, the key is not paired with this computer");
  PunchRequest other = request;
  other.token.bytes = "short";
  EXPECT_EQ(answerTo(other, key).refused, "the path token is 5 bytes, not 16");
  EXPECT_EQ(answerTo("nonsense").refused, "not a punch request");
  PlimProtocol::SignedRecord forged = PlimLink::signedRecord(request, key);
  forged.record.bytes += ' ';
  EXPECT_EQ(answerTo(PlimProtocol::JSONWire::encode(forged)).refused, "the signature does not match the key");
}

TEST(Whereabouts, PostsTheNewestUntilItIsTaken) {
  const System::HTTPS::Client web;
  const auto identity = System::openPKCS12(System::newIdentity("host", 1, "p"), "p");
  RendezvousServer service;
  PlimCore::Policy policy = PlimCore::Policy::standard();
  policy.rendezvousRetryFirstDelay = 0.01;
  const auto poster = PlimLink::RendezvousPoster::make(identity, service.address(), web).value();
  std::atomic<int> due = 0;
  std::mutex lock;
  std::vector<std::string> log;
  FakeClock wall(1000);
  Whereabouts whereabouts({policy, poster, 4433,
                           [&](const std::string& line) {
                             std::lock_guard hold(lock);
                             log.push_back(line);
                           },
                           [&] { due++; }, wall});
  EXPECT_TRUE(eventually([&] { return due == 1; })) << "it asks at once";
  whereabouts.addresses().put({"203.0.113.5"});
  EXPECT_TRUE(eventually([&] { return service.whereabouts(poster.host()).has_value(); }));
  wall.set(500);  // a clock that was set back does not make the next post an old one
  whereabouts.addresses().put({"203.0.113.6", "203.0.113.7"});
  EXPECT_TRUE(eventually([&] { return service.whereabouts(poster.host())->at == 1001; }));
  EXPECT_TRUE(eventually([&] {
    std::lock_guard hold(lock);
    return log ==
           std::vector<std::string>{"rendezvous: posted 203.0.113.5", "rendezvous: posted 203.0.113.6, 203.0.113.7"};
  }));
}

TEST(RelayUsage, CountsByMonth) {
  const std::pair<int64_t, const char*> sizes[] = {
      {0, "0 KB"}, {999'999, "1000 KB"}, {1'000'000, "1.0 MB"}, {1'000'000'000, "1.00 GB"}};
  for (const auto& [bytes, text] : sizes) EXPECT_EQ(RelayUsage::size(bytes), text);
  std::string log;
  {
    RelayUsage usage(PlimCore::Policy::standard(), [&](const std::string& line) { log += line; });
    usage.used(16'000, 383);
    usage.used(1'000'000, 2'000'000);
  }
  EXPECT_EQ(log, "relay: last minute 1.0 MB from the relay, 2.0 MB to it; this month 1.0 MB from, 2.0 MB to it");
}

}  // namespace
