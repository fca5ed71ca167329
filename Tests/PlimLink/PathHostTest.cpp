#include "PlimLink/PathHost.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <mutex>

#include "Fakes/Eventually.h"
#include "Fakes/OpenDoor.h"
#include "Fakes/Phone.h"
#include "Fakes/PhoneWay.h"
#include "Fakes/STUNServer.h"
#include "PlimCore/Settings/Policy.h"
#include "System/Net/LocalAddresses.h"

using namespace PlimLink;
using PlimProtocol::PathPacket;
using System::UDPSocket;
using testing::HasSubstr;

namespace {

PlimCore::Policy quickPolicy(double patience = 0) {
  PlimCore::Policy policy = PlimCore::Policy::standard();
  policy.pathTick = 0.02;
  policy.pathProbeRetry = 0.05;
  policy.pathKeepalive = 0.1;
  policy.pathTrustFor = 0.3 + patience;
  policy.pathPeerIdle = 1 + patience;
  policy.stunHost = "localhost";
  return policy;
}

struct PathHostTest : testing::Test {
  using Kind = PathPacket::Kind;

  explicit PathHostTest(double patience = 0) : policy(quickPolicy(patience)) {}

  static std::optional<std::string> heard(UDPSocket& socket, double seconds = 10) {
    std::optional<std::string> data;
    const Base::Clock& clock = Base::monotonicClock();
    for (const double end = clock.now() + seconds; !data && clock.now() < end; Base::pause(clock, 0.001)) {
      if (auto packet = socket.receive()) data = std::string(packet->data), from = packet->from;
    }
    return data;
  }
  void say(UDPSocket& socket, std::string_view bytes) { socket.send(bytes, {"127.0.0.1", paths.port()}); }
  bool logged(const std::string& text) {
    return eventually([&] {
      std::lock_guard hold(lock);
      return log.find(text) != std::string::npos;
    });
  }
  /// Begins a connection. The way is up once the listener has heard of it.
  void begin(UDPSocket& socket) {
    say(socket, "quic");
    EXPECT_EQ(heard(quic), "quic");
  }
  /// Sends a probe and gives the host's pong and the probe with which it tries the same path.
  std::pair<PathPacket, PathPacket> probe(UDPSocket& socket, const std::string& token, uint64_t tx = 7) {
    say(socket, PathPacket{Kind::probe, token, tx}.bytes());
    const PathPacket pong = PathPacket::read(heard(socket).value_or(""));
    return {pong, PathPacket::read(heard(socket).value_or(""))};
  }

  static inline System::Address from;
  PlimCore::Policy policy;
  std::mutex lock;
  std::string log;
  UDPSocket quic{"127.0.0.1", 0};  // in the listener's place
  UDPSocket phone{"127.0.0.1", 0};
  PathHost paths{0,
                 quic.port(),
                 {policy,
                  [this](const std::string& line) {
                    std::lock_guard hold(lock);
                    log += line + "\n";
                  },
                  std::make_shared<OpenDoor>()}};
};

TEST_F(PathHostTest, CarriesQUICBothWaysFromAnOwnPortForEachPhone) {
  say(phone, "quic");
  EXPECT_EQ(heard(quic), "quic");
  const System::Address hop = from;
  UDPSocket other("127.0.0.1", 0);
  say(other, "more");
  EXPECT_EQ(heard(quic), "more");
  EXPECT_NE(from, hop);
  quic.send("answer", hop);
  EXPECT_EQ(heard(phone), "answer");
  EXPECT_TRUE(logged("path: phone 1 from 127.0.0.1:" + std::to_string(phone.port()) + ", no probes\n"));
  quic.send(std::string(1300, 'x'), hop);
  EXPECT_TRUE(logged("path: 1 packets from QUIC over 1252 bytes dropped, largest 1300\n"));
  EXPECT_TRUE(logged("path: phone 1 forgotten, quiet for 1 s\n"));
}

TEST_F(PathHostTest, FollowsThePhoneToItsBestPath) {
  const std::string token = PathPacket::newToken();
  begin(phone);
  const System::Address hop = from;
  const auto [pong, probed] = probe(phone, token);
  EXPECT_EQ(pong, (PathPacket{Kind::pong, token, 7}));
  EXPECT_EQ(probed.kind, Kind::probe);
  EXPECT_EQ(probed.token, token);
  say(phone, PathPacket{Kind::pong, token, probed.tx}.bytes());

  UDPSocket moved("127.0.0.1", 0);
  const auto [again, tried] = probe(moved, token);
  say(moved, PathPacket{Kind::pong, token, tried.tx}.bytes());
  say(moved, "from elsewhere");
  EXPECT_EQ(heard(quic), "from elsewhere");
  EXPECT_EQ(from, hop) << "the same link goes on";
  EXPECT_TRUE(logged("path: phone 1 on 127.0.0.1:" + std::to_string(moved.port())));
  quic.send("answer", hop);
  std::optional<std::string> answer;
  while ((answer = heard(moved)) && PathPacket::read(*answer).kind != Kind::quic) {
  }
  EXPECT_EQ(answer, "answer");
}

struct PatientPathHostTest : PathHostTest {
  PatientPathHostTest() : PathHostTest(60) {}
};

/// Somebody in the phone's network can send under its address, and knows none of its connection's ids.
TEST_F(PatientPathHostTest, NobodyElseIsTakenForThePhone) {
  for (const bool phoneProbes : {true, false}) {
    UDPSocket phone("127.0.0.1", 0), stranger("127.0.0.1", 0);
    begin(phone);
    const System::Address hop = from;
    const std::string own = PathPacket::newToken(), strange = PathPacket::newToken();
    if (phoneProbes) say(phone, PathPacket{Kind::pong, own, probe(phone, own).second.tx}.bytes());
    say(phone, PathPacket{Kind::probe, strange, 1}.bytes());
    for (int round = 0; round < 5; round++) {
      // Both answer whatever probe comes, and the stranger has the last word.
      for (UDPSocket* each : {&phone, &stranger}) {
        if (each == &stranger) say(stranger, PathPacket{Kind::probe, strange, 2}.bytes());
        while (const std::optional<std::string> came = heard(*each, 0.02)) {
          const PathPacket packet = PathPacket::read(*came);
          if (packet.kind == Kind::probe) say(*each, PathPacket{Kind::pong, packet.token, packet.tx}.bytes());
        }
      }
      say(phone, "quic");
      EXPECT_EQ(heard(quic), "quic");
      EXPECT_EQ(from, hop);
      say(stranger, "junk");
      EXPECT_EQ(heard(quic, 0.02), std::nullopt);
      for (const std::string& each : {std::string("junk"), PathPacket{Kind::probe, strange, 3}.bytes()}) {
        phone.send(each, {"127.0.0.2", paths.port()});
      }
      EXPECT_EQ(heard(quic), "junk");
      quic.send("for the phone", hop);
      std::optional<std::string> answer;
      while ((answer = heard(phone, 1)) && PathPacket::read(*answer).kind != Kind::quic) {
      }
      EXPECT_EQ(answer, "for the phone") << phoneProbes << " " << round;
      EXPECT_EQ(from.host, "127.0.0.1") << "where the phone looks for it";
    }
  }
}

TEST_F(PathHostTest, TriesAnAddressAgainThatWasSilent) {
  const std::string token = PathPacket::newToken();
  begin(phone);
  probe(phone, token);
  const auto probes = [&] {
    int count = 0;
    while (heard(phone, 0.3)) count++;
    return count;
  };
  EXPECT_GT(probes(), 0);
  EXPECT_EQ(probes(), 0) << "it was given up";
  EXPECT_EQ(probe(phone, token).second.kind, Kind::probe);
}

TEST_F(PathHostTest, LearnsWhereTheInternetSeesIt) {
  STUNServer server("0.0.0.0");
  const std::vector<std::string> own = System::LocalAddresses::ipv4();
  if (own.empty()) GTEST_SKIP() << "no network";
  policy.stunHost = own[0];
  policy.stunPort = server.port();
  EXPECT_THAT(paths.publicEndpoints(), testing::Contains(PlimProtocol::UDPEndpoint{own[0], paths.port()}));
}

/// What strangers send costs no socket and no line of log, and never the place of a phone that is known.
TEST(PathHostDoor, StrangersTakeNothingFromAPhone) {
  PlimCore::Policy policy = quickPolicy();
  const auto identity = System::openPKCS12(System::newIdentity("host", 1, "p"), "p");
  const auto listener = QUICLink::serve({.address = "127.0.0.1", .identity = identity, .isBehind = true},
                                        [](const auto& link, const LinkEvent& event) {
                                          if (event.get<LinkEvent::Opened>()) link->trust();
                                          if (event.get<LinkEvent::Control>())
                                            link->sendControl(PlimProtocol::MessageKind::tick, "");
                                        });
  std::mutex lock;
  std::string log;
  PathHost paths(0, listener->port(),
                 {policy,
                  [&](const std::string& line) {
                    std::lock_guard hold(lock);
                    log += line + "\n";
                  },
                  listener->doorkeeper()});
  Phone phone;
  phone.connect("127.0.0.1", paths.port());
  ASSERT_TRUE(phone.next(PlimProtocol::MessageKind::tick));

  // First packets that nobody goes on with, as they leave phones.
  constexpr int many = 60;
  UDPSocket tap("127.0.0.1", 0);
  System::QUIC::Port callers({.address = "127.0.0.1", .protocols = {QUICLink::alpn}, .greet = {}});
  int sentBack = 0;
  for (int number = 0; number < many; number++) {
    QUICLink::connect(callers, "127.0.0.1", tap.port(), std::nullopt, [](const auto&, const auto&) {});
    const std::string first = PathHostTest::heard(tap).value_or("");
    UDPSocket stranger("127.0.0.1", 0);
    for (const std::string& each :
         {std::string("x"), PathPacket{PathPacket::Kind::probe, PathPacket::newToken(), 1}.bytes(), first}) {
      stranger.send(each, {"127.0.0.1", paths.port()});
    }
    if (number < many / 2) continue;
    PathHostTest::heard(stranger, 1);                                          // the pong
    const std::string answer = PathHostTest::heard(stranger, 1).value_or("");  // a retry is a long packet of type 3
    sentBack += !answer.empty() && (answer[0] & 0xf0) == 0xf0;
  }
  EXPECT_GT(sentBack, many / 3);
  phone.send(PlimProtocol::MessageKind::tick);
  EXPECT_TRUE(phone.next(PlimProtocol::MessageKind::tick, 2));
  phone.move();
  phone.send(PlimProtocol::MessageKind::tick);
  EXPECT_TRUE(phone.next(PlimProtocol::MessageKind::tick, 2));
  Phone second;
  second.connect("127.0.0.1", paths.port());
  EXPECT_TRUE(second.next(PlimProtocol::MessageKind::tick, 5)) << "who shows where it is comes in";
  std::lock_guard hold(lock);
  EXPECT_LT(std::ranges::count(log, '\n'), 10) << log;
}

/// A phone keeps its token when it dials anew from another network, while the host still waits for the old link.
TEST(PathHostDoor, APhoneThatWentElsewhereDialsAnew) {
  const auto identity = System::openPKCS12(System::newIdentity("host", 1, "p"), "p");
  const auto listener = QUICLink::serve({.address = "127.0.0.1", .identity = identity, .isBehind = true},
                                        [](const auto& link, const LinkEvent& event) {
                                          if (!event.get<LinkEvent::Control>()) return;
                                          link->trust();
                                          link->sendControl(PlimProtocol::MessageKind::tick, "");
                                        });
  const PlimCore::Policy policy = PlimCore::Policy::standard();
  PathHost paths(0, listener->port(), {policy, [](const std::string&) {}, listener->doorkeeper()});
  PhoneWay way;
  const std::string token = PathPacket::newToken();
  const auto comesIn = [&] {
    std::atomic<bool> isIn = false;
    System::QUIC::Port port({.address = "127.0.0.1", .protocols = {QUICLink::alpn}, .identity = identity, .greet = {}});
    const auto link =
        QUICLink::connect(port, "127.0.0.1", way.port(), std::nullopt, [&](const auto&, const LinkEvent& event) {
          if (event.get<LinkEvent::Control>()) isIn = true;
        });
    link->sendControl(PlimProtocol::MessageKind::tick, "");
    const auto probe = [&] {
      way.use(token, {{"127.0.0.1", paths.port(), false}});
      return eventually([&] { return way.path().has_value(); });
    };
    const bool came = eventually([&] { return probe() && isIn; }, std::chrono::seconds(20));
    EXPECT_TRUE(probe());
    way.hold(true);  // the host does not hear that the link ends
    return came;
  };
  EXPECT_TRUE(comesIn());
  way.weather({.delay = 0.1});
  way.move();
  way.hold(false);
  EXPECT_TRUE(comesIn());
}

TEST(QUICPort, WhoMakesRoom) {
  using System::QUIC::Guest;
  using enum System::QUIC::Standing;
  const Guest phone{trusted, "a", 1}, crowd{stranger, "b", 5}, fresh{unfinished, "b", 6}, other{unfinished, "c", 2};
  EXPECT_EQ(System::QUIC::whoGoes({phone, crowd, fresh, other}), 2u);
  EXPECT_EQ(System::QUIC::whoGoes({phone, crowd, other}), 2u);
  EXPECT_EQ(System::QUIC::whoGoes({phone, phone}), std::nullopt);
}

}  // namespace
