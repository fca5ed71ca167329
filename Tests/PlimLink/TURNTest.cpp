#include "PlimLink/TURNAllocation.h"

#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimLink;
using TURN::Attribute;
using TURN::Kind;
using TURN::Message;
using TURN::Method;
using Events = TURNAllocation::Events;

namespace {

const std::string id = "abcdefghijkl";

TEST(TURN, SealsAndMarksMessages) {
  const Message message{Method::allocate, Kind::request, id, {{Attribute::username, "me"}}};
  const std::string plain = TURN::encode(message), sealed = TURN::encode(message, "key");
  EXPECT_EQ(Base::hex(plain).substr(0, 16), "000300102112a442");
  EXPECT_EQ(plain.size(), 20u + 8 + 8);
  EXPECT_EQ(TURN::decode(plain).message, message);
  const TURN::Decoded read = TURN::decode(sealed);
  EXPECT_EQ(read.integrityAt, sealed.size() - 8 - 24);
  EXPECT_TRUE(TURN::verify(sealed, *read.integrityAt, "key"));
  EXPECT_FALSE(TURN::verify(sealed, *read.integrityAt, "other"));
  EXPECT_FALSE(TURN::verify(sealed.substr(0, sealed.size() - 9), *read.integrityAt, "key")) << "a part of the seal";
  for (size_t at = 0; at < plain.size(); at++) {
    if (at == 28 || at == 29) continue;  // the mark's own type: another one is no mark
    std::string changed = plain;
    changed[at] = static_cast<char>(changed[at] ^ 1);
    EXPECT_THROW(TURN::decode(changed), TURN::Failure) << at;
    EXPECT_THROW(TURN::decode(plain.substr(0, at)), TURN::Failure) << at;
  }
}

/// The published example of a sealed request (RFC 5769, 2.1) and its seal's key.
TEST(TURN, ReadsThePublishedExample) {
  const std::string request =
      Base::fromHex(
          "000100582112a442b7e7a701bc34d686fa87dfae802200105354554e207465737420636c69656e74002400"
          "046e0001ff80290008932ff9b151263b36000600096576746a3a68367659202020000800149aeaa70cbfd8"
          "cb56781ef2b5b2d3f249c1b571a280280004e57a3bcf")
          .value();
  const TURN::Decoded read = TURN::decode(request);
  EXPECT_EQ(read.message.value(Attribute::username), "evtj:h6vY");
  EXPECT_TRUE(TURN::verify(request, *read.integrityAt, "VOkJxbRl1RmTxUk/WvJxBt"));
}

TEST(TURN, HidesAddressesFromRouters) {
  const PlimProtocol::UDPEndpoint endpoint{"192.0.2.1", 3478};
  EXPECT_EQ(Base::hex(*TURN::xorAddress(endpoint)), "00012c84e112a643");
  EXPECT_EQ(TURN::endpoint(TURN::xorAddress(endpoint)), endpoint);
  for (const char* other : {"::1", "relay.example", ""}) EXPECT_FALSE(TURN::xorAddress({other, 1})) << other;
  EXPECT_EQ(TURN::crc32("123456789"), 0xCBF43926u);
}

struct TURNAllocationTest : testing::Test {
  /// The only event, a request to the relay.
  static Message sent(const Events& events, size_t at = 0) {
    return TURN::decode(std::get<TURNAllocation::Send>(events.at(at)).bytes).message;
  }
  Events answer(const Message& request, Kind kind, TURN::Attributes attributes, double now = 0) {
    const auto key = kind == Kind::success ? std::optional(TURN::keyOf("me", "realm", "secret")) : std::nullopt;
    return allocation.heard(TURN::encode({request.method, kind, request.id, std::move(attributes)}, key), now);
  }
  static std::pair<Attribute, std::string> error(int code) {
    return {Attribute::errorCode, std::string("\0\0", 2) + char(code / 100) + char(code % 100)};
  }
  /// Up to the address.
  Events allocate(double now = 0) {
    const Events again = answer(sent(allocation.start(now)), Kind::error,
                                {error(401), {Attribute::realm, "realm"}, {Attribute::nonce, "n1"}});
    return answer(sent(again), Kind::success,
                  {{Attribute::xorRelayedAddress, *TURN::xorAddress({"203.0.113.9", 50000})},
                   {Attribute::lifetime, std::string("\0\0\2\x58", 4)}},
                  now);
  }

  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  int count = 0;
  TURNAllocation allocation{{"203.0.113.1", 3478}, {"me", "secret"}, policy, [this] {
                              return std::string(11, 'i') + static_cast<char>('a' + count++);
                            }};
};

TEST_F(TURNAllocationTest, ProvesItselfWhenAsked) {
  const Message first = sent(allocation.start(0));
  EXPECT_EQ(first.attributes, (TURN::Attributes{{Attribute::requestedTransport, TURN::udp}}));
  const Events again = answer(first, Kind::error, {error(401), {Attribute::realm, "realm"}, {Attribute::nonce, "n1"}});
  std::vector<Attribute> order;
  for (const auto& [type, value] : sent(again).attributes) order.push_back(type);
  EXPECT_EQ(order, (std::vector{Attribute::username, Attribute::realm, Attribute::nonce, Attribute::requestedTransport,
                                Attribute::messageIntegrity}));
  EXPECT_EQ(answer(sent(again), Kind::error, {error(401), {Attribute::nonce, "n2"}}),
            (Events{TURNAllocation::Failed{"allocate refused 401"}}));
}

TEST_F(TURNAllocationTest, LetsDevicesIn) {
  EXPECT_TRUE(allocation.permit("198.51.100.2", 0).empty());
  EXPECT_FALSE(allocation.send("x", {"198.51.100.2", 9}));
  const Events events = allocate();
  EXPECT_EQ(events.at(0), TURNAllocation::Event(TURNAllocation::Relayed{{"203.0.113.9", 50000}}));
  EXPECT_EQ(sent(events, 1).method, Method::createPermission);
  EXPECT_TRUE(answer(sent(events, 1), Kind::success, {}).empty());
  EXPECT_TRUE(allocation.permit("198.51.100.2", 0).empty());
  EXPECT_TRUE(allocation.tick(239).empty());
  EXPECT_EQ(sent(allocation.tick(240)).method, Method::createPermission);

  const Message data = TURN::decode(*allocation.send("hello", {"198.51.100.2", 9})).message;
  EXPECT_EQ(data.kind, Kind::indication);
  EXPECT_EQ(data.value(Attribute::data), "hello");
  const std::string incoming = TURN::encode({Method::data, Kind::indication, id, data.attributes});
  EXPECT_EQ(allocation.heard(incoming, 1), (Events{TURNAllocation::Data{"hello", {"198.51.100.2", 9}}}));
}

TEST_F(TURNAllocationTest, KeepsItsAddressAndGivesItBack) {
  allocate();
  EXPECT_TRUE(allocation.tick(539).empty());
  const Message refresh = sent(allocation.tick(540));
  EXPECT_EQ(refresh.method, Method::refresh);
  const Events stale = answer(refresh, Kind::error, {error(438), {Attribute::nonce, "n2"}}, 541);
  EXPECT_EQ(sent(stale).value(Attribute::nonce), "n2");
  EXPECT_EQ(sent(allocation.release(541)).value(Attribute::lifetime), std::string(4, '\0'));
  EXPECT_TRUE(allocation.tick(1000).empty());
  EXPECT_TRUE(allocation.release(1000).empty());
}

TEST_F(TURNAllocationTest, GivesUpOnASilentRelay) {
  const Message first = sent(allocation.start(0));
  // An answer that is not the relay's counts as none.
  EXPECT_TRUE(allocation.heard(TURN::encode({Method::allocate, Kind::success, first.id, {}}), 0).empty());
  for (double now = 0.5; now < 2.5; now += 0.5) EXPECT_EQ(sent(allocation.tick(now)).id, first.id);
  EXPECT_EQ(allocation.tick(2.5), (Events{TURNAllocation::Failed{"no answer to allocate"}}));
}

}  // namespace
