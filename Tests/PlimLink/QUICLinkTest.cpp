#include "PlimLink/QUICLink.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <mutex>
#include <set>

#include "Base/Threads/Task.h"
#include "Fakes/Eventually.h"
#include "Fakes/Phone.h"
#include "System/UDP/UDPSocket.h"

using namespace PlimLink;
using PlimProtocol::MessageKind;
using PlimProtocol::VideoFrame;
using testing::HasSubstr;

namespace {

const System::KeyAndCertificates& hostIdentity() {
  static const auto made = System::openPKCS12(System::newIdentity("plim host", 30, "host"), "host");
  return made;
}

/// The host's side of links: keeps what happens on them until it is taken.
class Host {
 public:
  explicit Host(double idle = 30, uint16_t port = 0, const std::string& address = "127.0.0.1") {
    port_ = QUICLink::serve({.address = address, .port = port, .identity = hostIdentity(), .idle = idle},
                            [this](const auto& link, auto event) {
                              Base::Monitor::Hold hold(monitor_);
                              link_ = link;
                              events_.push_back(std::move(event));
                              hold.changed();
                            });
  }

  uint16_t port() const { return port_->port(); }
  std::shared_ptr<const System::QUIC::Doorkeeper> doorkeeper() const { return port_->doorkeeper(); }
  std::string key() const { return *KeyFingerprint::ofCertificate(hostIdentity().certificates.at(0)); }
  std::shared_ptr<QUICLink> link() const {
    Base::Monitor::Hold hold(monitor_);
    return link_;
  }
  /// Takes the next event if it is of that sort; waits for one.
  template <class What>
  std::optional<What> next(double seconds = 20) {
    Base::Monitor::Hold hold(monitor_);
    const Base::Clock& clock = Base::monotonicClock();
    if (!hold.wait(clock, clock.now() + seconds, [&] { return !events_.empty(); })) return std::nullopt;
    What* what = std::get_if<What>(&events_.front().what);
    if (!what) return std::nullopt;
    std::optional<What> taken = std::move(*what);
    events_.pop_front();
    return taken;
  }
  size_t waiting() const {
    Base::Monitor::Hold hold(monitor_);
    return events_.size();
  }

 private:
  mutable Base::Monitor monitor_;
  std::shared_ptr<QUICLink> link_;  // guarded by monitor_, as what follows
  std::deque<LinkEvent> events_;
  std::unique_ptr<System::QUIC::Port> port_;
};

/// A phone with a link to a host that has heard its greeting.
struct Linked {
  explicit Linked(double idle = 30) : host(idle) {
    phone.connect("127.0.0.1", host.port(), host.key());
    EXPECT_EQ(host.next<LinkEvent::Opened>().value().peerKey, phone.key());
    EXPECT_EQ(host.next<LinkEvent::Control>().value().kind, MessageKind::hello);
    host.link()->trust();
    host.link()->sendControl(MessageKind::hostSettings, "");  // the host speaks too
    EXPECT_TRUE(phone.next(MessageKind::hostSettings));
  }

  Host host;
  Phone phone;
};

VideoFrame frameOf(size_t bytes, bool isKeyframe, uint64_t time) {
  VideoFrame frame{isKeyframe, time, {}, std::string(bytes, 'v')};
  if (isKeyframe) frame.parameterSets = {"vps", "sps", "pps"};
  return frame;
}

TEST(QUICLink, CarriesMessagesBothWaysAndEndsWithAllSaid) {
  Linked both;
  const std::string much(3'000'000, 'x');  // far more than the peer takes at a time
  both.phone.send(MessageKind::keepValue, much);
  EXPECT_EQ(both.host.next<LinkEvent::Control>().value().payload, much);
  both.host.link()->sendControl(MessageKind::tick, "");
  const std::string last = much.substr(0, 500'000);  // still more than that; it has a second to arrive
  both.host.link()->sendControl(MessageKind::clipboard, last);
  both.host.link()->close();
  EXPECT_EQ(both.host.next<LinkEvent::Closed>().value().reason, "closed");
  EXPECT_EQ(both.phone.ended(), "the peer closed the link");
  EXPECT_EQ(both.phone.next(MessageKind::clipboard), last);
  EXPECT_EQ(both.phone.next(MessageKind::tick), "");
}

TEST(QUICLink, DialsOnlyTheHostOfTheKey) {
  Host host;
  Phone phone;
  phone.connect("127.0.0.1", host.port(), std::string(64, '0'));
  EXPECT_THAT(phone.ended().value(), HasSubstr("TLS: "));
  EXPECT_FALSE(host.next<LinkEvent::Opened>(0.1));
}

/// Each handshake costs a signature. Devices that were let in are free to come again.
TEST(QUICLink, OneAddressBeginsOnlySoManyConnections) {
  std::atomic<bool> trusts = false;
  const auto listener = QUICLink::serve({.address = "127.0.0.1", .identity = hostIdentity()},
                                        [&](const auto& link, const LinkEvent& event) {
                                          if (!event.get<LinkEvent::Opened>()) return;
                                          if (trusts) link->trust();
                                          link->sendControl(MessageKind::tick, "");
                                        });
  const auto cameIn = [&](const std::string& address) {
    System::QUIC::Port callers(
        {.address = address, .protocols = {QUICLink::alpn}, .identity = hostIdentity(), .greet = {}});
    const double end = Base::monotonicClock().now() + 1;
    int count = 0;
    while (Base::monotonicClock().now() < end) {
      const auto opened = std::make_shared<Base::Answer<bool>>();
      const auto link = QUICLink::connect(callers, "127.0.0.1", listener->port(), std::nullopt,
                                          [opened](const auto&, const LinkEvent& event) {
                                            if (event.get<LinkEvent::Opened>()) opened->settle(true);
                                          });
      link->sendControl(MessageKind::tick, "");
      count += opened->wait(Base::monotonicClock(), end).has_value();
      link->close();
    }
    return count;
  };
  const int strangers = cameIn("127.0.0.2");
  trusts = true;
  EXPECT_LT(strangers, 40);
  int own = cameIn("127.0.0.3");
  EXPECT_GT(own, strangers);
}

TEST(QUICLink, CarriesVideoAndCountsWhatHasNotLeft) {
  Linked both;
  const std::shared_ptr<QUICLink> link = both.host.link();
  for (int number = 0; number < 60; number++) {
    const VideoFrame frame = frameOf(number % 30 ? 20'000 : 150'000, number % 30 == 0, static_cast<uint64_t>(number));
    both.phone.hold(number == 0);
    link->sendVideo(frame);
    EXPECT_TRUE(number > 0 || link->backlogBytes() > 0);
    both.phone.hold(false);
    ASSERT_EQ(both.phone.nextFrame(), frame);
  }
  EXPECT_TRUE(eventually([&] { return link->backlogBytes() == 0; }));
}

TEST(QUICLink, NoticesAPhoneThatIsGoneAndFollowsOneThatMoves) {
  Linked both(2);
  both.phone.move();
  both.phone.send(MessageKind::tick);
  EXPECT_EQ(both.host.next<LinkEvent::Control>().value().kind, MessageKind::tick);
  both.host.link()->sendControl(MessageKind::tick, "after");
  EXPECT_EQ(both.phone.next(MessageKind::tick), "after");

  EXPECT_FALSE(both.host.next<LinkEvent::Closed>(3)) << "a quiet link lives on";
  both.phone.vanish();
  EXPECT_EQ(both.host.next<LinkEvent::Closed>().value().reason, "the peer is silent");
}

/// Stands between a phone and its host, and reads along.
class Tap {
 public:
  explicit Tap(uint16_t host) : host_{"127.0.0.1", host} {}

  uint16_t port() const { return front_.port(); }
  std::string first() {
    std::lock_guard hold(lock_);
    return first_;
  }
  /// From which addresses the host has spoken.
  std::set<std::string> hosts() {
    std::lock_guard hold(lock_);
    return hosts_;
  }

 private:
  void work() {
    while (Base::pause(Base::monotonicClock(), 0.0005)) {
      std::lock_guard hold(lock_);
      while (const auto packet = front_.receive()) {
        if (first_.empty()) first_ = packet->data;
        phone_ = packet->from;
        back_.send(packet->data, host_);
      }
      while (const auto packet = back_.receive()) {
        hosts_.insert(packet->from.host);
        front_.send(packet->data, phone_);
      }
    }
  }

  const System::Address host_;
  System::Address phone_;
  System::UDPSocket front_{"127.0.0.1", 0}, back_{"127.0.0.1", 0};
  std::mutex lock_;
  std::string first_;
  std::set<std::string> hosts_;
  Base::Task task_{"tap", [this] { work(); }};
};

TEST(QUICLink, SpeaksFromWhereThePhoneFoundItWhateverOthersSendAgain) {
  Host host(30, 0, "0.0.0.0");
  Tap tap(host.port());
  Phone phone;
  phone.connect("127.0.0.1", tap.port(), host.key());
  ASSERT_TRUE(host.next<LinkEvent::Opened>());
  host.link()->trust();
  System::UDPSocket stranger("127.0.0.1", 0);
  const System::Address elsewhere{"127.0.0.2", host.port()};
  for (int round = 0; round < 10; round++) {
    stranger.send(tap.first(), elsewhere);
    // What belongs to no connection is answered, so what came before it has been read.
    stranger.send("@" + std::string(60, 'x'), elsewhere);
    EXPECT_TRUE(eventually([&] { return stranger.receive().has_value(); }));
    EXPECT_EQ(host.doorkeeper()->standing({"127.0.0.1", stranger.port()}), System::QUIC::Standing::unfinished);
    host.link()->sendControl(MessageKind::tick, "");
    EXPECT_TRUE(phone.next(MessageKind::tick));
  }
  EXPECT_THAT(tap.hosts(), testing::ElementsAre("127.0.0.1"));
}

TEST(QUICLink, GoesOnAtOnceWithAPhoneThatIsBackFromATunnel) {
  Linked both;
  const Base::Clock& clock = Base::monotonicClock();
  both.phone.hold(true);
  both.host.link()->sendControl(MessageKind::clipboard, std::string(3'000'000, 'x'));  // fills the way
  Base::pause(clock, 3.7);
  both.phone.hold(false);
  const double back = clock.now();
  both.phone.send(MessageKind::ping);
  EXPECT_TRUE(both.phone.next(MessageKind::clipboard));
  EXPECT_LT(clock.now() - back, 1.5);
}

TEST(QUICLink, GoesOnWhereAllThatWasLostWereAPicturesPieces) {
  Linked both;
  const std::shared_ptr<QUICLink> link = both.host.link();
  both.phone.send(MessageKind::ping);
  EXPECT_TRUE(both.host.next<LinkEvent::Control>()) << "with it the phone confirms what it has heard";
  both.phone.hold(true);
  link->sendVideo(frameOf(300'000, true, 0));
  int64_t left = 0;
  EXPECT_TRUE(eventually([&] {
    Base::pause(Base::monotonicClock(), 0.1);
    return left == std::exchange(left, link->backlogBytes());
  })) << "the way is full";
  link->sendControl(MessageKind::clipboard, "");
  both.phone.hold(false);
  both.phone.send(MessageKind::ping);
  EXPECT_TRUE(both.phone.next(MessageKind::clipboard, 10));
}

/// Where parts of what was lost arrive after all, the library loses memory of its own.
TEST(QUICLink, LosesNothingOnABadWay) {
  Host host;
  Phone phone;
  phone.weather({.lost = 10, .delay = 0.002});
  phone.connect("127.0.0.1", host.port(), host.key());
  ASSERT_TRUE(host.next<LinkEvent::Opened>());
  host.link()->trust();
  for (int number = 0; number < 4000; number++) {
    host.link()->sendControl(MessageKind::clipboard, std::to_string(number) + std::string(number % 200, ' '));
  }
  for (int number = 0; number < 4000; number++) {
    ASSERT_EQ(std::stoi(phone.next(MessageKind::clipboard).value()), number);
  }
}

TEST(QUICLink, TellsAPhoneThatTheHostHasStartedAnew) {
  auto before = std::make_unique<Host>();
  const uint16_t port = before->port();
  Phone phone;
  phone.connect("127.0.0.1", port);
  ASSERT_TRUE(before->next<LinkEvent::Opened>());
  const std::shared_ptr<QUICLink> link = before->link();
  phone.hold(true);  // it does not hear the old host's farewell
  before.reset();
  Host after(30, port);
  phone.hold(false);
  phone.send(MessageKind::tick, std::string(100, 'x'));
  EXPECT_TRUE(phone.ended(5));
}

TEST(QUICLink, ReadsNoMoreThanIsHandled) {
  Linked both;
  const std::string payload(1000, 'x');
  for (int number = 0; number < 5000; number++) both.phone.send(MessageKind::tick, payload);
  ASSERT_TRUE(eventually([&] { return both.host.waiting() > 100; }));
  for (int turns = 0; turns < 100; turns++) {  // of the link's loop, in which it could read on
    both.host.link()->sendControl(MessageKind::tick, "");
    ASSERT_TRUE(both.phone.next(MessageKind::tick));
  }
  EXPECT_LT(both.host.waiting(), 300u);
  for (int number = 0; number < 5000; number++) ASSERT_TRUE(both.host.next<LinkEvent::Control>()) << number;
}

TEST(QUICLink, TakesLongMessagesFromKnownPeersOnly) {
  Host host;
  Phone phone;
  phone.connect("127.0.0.1", host.port());
  ASSERT_TRUE(host.next<LinkEvent::Opened>());
  ASSERT_TRUE(host.next<LinkEvent::Control>());
  const std::string much(1'000'000, 'x');
  phone.send(MessageKind::keepValue, much);
  EXPECT_FALSE(host.next<LinkEvent::Control>(0.5));
  host.link()->trust();
  EXPECT_EQ(host.next<LinkEvent::Control>().value().payload, much);
}

TEST(QUICLink, OfPicturesThatWaitOnlyTheNewestIsSent) {
  Linked both;
  const std::shared_ptr<QUICLink> link = both.host.link();
  both.phone.hold(true);
  const std::string picture(100'000, 'p');
  for (char number = 0; number < 50; number++) {
    link->sendControl(MessageKind::browserView, number + picture);
    for (char window : {'a', 'b'})
      link->sendControl(MessageKind::thumbnail, std::string("\0\0\0", 3) + window + number + picture);
    link->sendControl(MessageKind::promptGone, std::string(1, number));
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  both.phone.hold(false);
  for (char number = 0; number < 50; number++)
    EXPECT_EQ(both.phone.next(MessageKind::promptGone), std::string(1, number));
  std::vector<int> views;
  while (std::optional<std::string> view = both.phone.next(MessageKind::browserView, 0.5)) views.push_back(view->at(0));
  EXPECT_LT(views.size(), 5u);
  EXPECT_EQ(views.back(), 49);
}

TEST(QUICLink, OfPagesTheNewestGoesAfterCards) {
  Linked both;
  const std::shared_ptr<QUICLink> link = both.host.link();
  both.phone.hold(true);
  link->sendControl(MessageKind::clipboard, std::string(300'000, 'c'));  // fills the way
  const std::string rows = R"("options":[{"note":")" + std::string(100'000, 'r') + "\"}]}";
  for (int number = 0; number < 20; number++) {
    link->sendControl(MessageKind::hostOptions, R"({"historyPage":true,)" + rows);
    link->sendControl(MessageKind::promptShown, std::to_string(number));
  }
  link->sendControl(MessageKind::hostOptions, R"({"note":"done",)" + rows);
  std::string order;
  std::mutex lock;
  both.phone.onEvent = [&](const LinkEvent& event) {
    const auto* message = event.get<LinkEvent::Control>();
    std::lock_guard hold(lock);
    if (message && message->kind == MessageKind::promptShown) order += 'c';
    if (message && message->kind == MessageKind::hostOptions) order += message->payload[2] == 'n' ? 'n' : 'p';
  };
  both.phone.hold(false);
  EXPECT_TRUE(eventually([&] {
    std::lock_guard hold(lock);
    return order == std::string(20, 'c') + "pn";
  })) << order;
}

}  // namespace
