#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Threads/Monitor.h"
#include "System/UDP/BoundUDP.h"
#include "System/UDP/UDPSocket.h"

using namespace System;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

/// Waits for the next datagram.
UDPSocket::Packet next(UDPSocket& socket) {
  while (true) {
    if (auto packet = socket.receive()) return *packet;
    Base::pause(Base::monotonicClock(), 0.001);
  }
}

TEST(UDPSocket, TellsOnWhichLineADatagramCame) {
  UDPSocket server("0.0.0.0", 0), client("127.0.0.1", 0);
  client.send("one", {"127.0.0.2", server.port()});
  const UDPSocket::Packet packet = next(server);
  EXPECT_EQ(packet.data, "one");
  EXPECT_EQ(packet.from, (Address{"127.0.0.1", client.port()}));
  EXPECT_EQ(packet.line->address, "127.0.0.2");
  server.send("two", packet.from, packet.line);
  EXPECT_EQ(next(client).from.host, "127.0.0.2") << "the answer leaves from where the question came";
  client.send("lost", {"localhost", server.port()});
  EXPECT_FALSE(server.receive());
}

TEST(UDPSocket, SaysWhyItCannotOpen) {
  EXPECT_THAT([] { UDPSocket("localhost", 0); }, ThrowsMessage<UDPSocket::Failure>("not an IPv4 address: localhost"));
  const UDPSocket taken("127.0.0.1", 0);
  EXPECT_THAT([&] { UDPSocket("127.0.0.1", taken.port()); },
              ThrowsMessage<UDPSocket::Failure>(HasSubstr("bind 127.0.0.1:" + std::to_string(taken.port()) + ": ")));
}

TEST(BoundUDP, AsksAgainUntilItIsAnswered) {
  UDPSocket server("127.0.0.1", 0);
  Base::Task answering("server", [&] {
    next(server);
    const UDPSocket::Packet second = next(server);
    server.send("answer to " + std::string(second.data), second.from);
  });
  const BoundUDP::Question question{"question", "127.0.0.1", server.port(), "lo", 4, 0.02};
  EXPECT_EQ(BoundUDP::exchange(question), "answer to question");
  answering.join();
  EXPECT_THROW(BoundUDP::exchange(question), BoundUDP::NoAnswer);
}

TEST(BoundUDP, GivesUpAtOnceWhereNobodyListens) {
  const uint16_t port = UDPSocket("127.0.0.1", 0).port();
  EXPECT_THROW(BoundUDP::exchange({"question", "127.0.0.1", port, "lo", 4, 10}), BoundUDP::NoAnswer);
  EXPECT_THAT(
      [&] {
        BoundUDP::exchange({"question", "127.0.0.1", port, "no such", 4, 10});
      },
      ThrowsMessage<BoundUDP::Failure>(HasSubstr("socket: bind to no such: ")));
}

}  // namespace
