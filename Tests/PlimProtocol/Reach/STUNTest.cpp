#include "PlimProtocol/Reach/STUN.h"

#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimProtocol/Reach/PathPacket.h"

using namespace PlimProtocol;
using Kind = PathPacket::Kind;

namespace {

const std::string id = "abcdefghijkl";

/// An answer with attributes in hexadecimal digits.
std::string answer(const std::string& attributes, const std::string& length = "") {
  const std::string body = Base::fromHex(attributes).value();
  const std::string size = length.empty() ? Base::hex(std::string{char(0), char(body.size())}) : length;
  return Base::fromHex("0101" + size + "2112a442").value() + id + body;
}

const std::string hidden = "002000080001a147e112a643";  // 192.0.2.1 port 32853

TEST(PathPacket, ToldApartByTheirFirstBytes) {
  const PathPacket probe{Kind::probe, PathPacket::newToken(), 0x0102030405060708};
  const std::string bytes = probe.bytes();
  EXPECT_EQ(bytes.size(), 29u);
  EXPECT_EQ(bytes.substr(0, 5), ".plm\1");
  EXPECT_EQ(bytes.substr(21), "\1\2\3\4\5\6\7\x8");
  EXPECT_EQ(PathPacket::read(bytes), probe);
  const PathPacket pong{Kind::pong, probe.token, 7};
  EXPECT_EQ(PathPacket::read(pong.bytes()), pong);
  std::string other = bytes;
  other[4] = 3;
  for (const std::string& each : {other, bytes + "x", std::string("\1\1"), std::string(), answer("").substr(0, 19),
                                  STUN::bindingRequest(id), "\1\x11" + answer("").substr(2)}) {
    EXPECT_EQ(PathPacket::read(each).kind, Kind::quic) << Base::hex(each);
  }
  EXPECT_EQ(PathPacket::read(answer("")).kind, Kind::stun);
}

TEST(STUN, ReadsTheHiddenAddressFirst) {
  const std::string plain =
                        "0001000800010102"
                        "0a000001",
                    later =
                        "0001000800010103"
                        "0a000002";
  const std::string ipv6 =
      "002000140002a147"
      "00000000000000000000000000000000";
  const std::pair<std::string, UDPEndpoint> rows[] = {{hidden, {"192.0.2.1", 32853}},
                                                      {plain + hidden, {"192.0.2.1", 32853}},
                                                      {hidden + plain, {"192.0.2.1", 32853}},
                                                      {plain + later, {"10.0.0.2", 259}},
                                                      {ipv6 + plain, {"10.0.0.1", 258}}};
  for (const auto& [attributes, endpoint] : rows) EXPECT_EQ(STUN::mapped(answer(attributes), id), endpoint);
  EXPECT_EQ(STUN::mapped(answer(hidden, "0fff"), id).port, 32853) << "a length beyond the end counts as the end";
  for (const std::string& bad : {answer(""), answer(ipv6), answer("00010009"), answer(hidden, "0004")}) {
    EXPECT_THROW(STUN::mapped(bad, id), STUN::Failure);
  }
  EXPECT_THROW(STUN::mapped(answer(hidden), "another id!!"), STUN::Failure);
}

TEST(STUN, KeepsTheFirstAnswerToEachRequest) {
  STUN::Asks asks;
  const auto [first, request] = asks.ask();
  const std::string second = asks.ask().id;
  EXPECT_EQ(Base::hex(request), "000100002112a442" + Base::hex(first));
  const auto answered = [&](const std::string& to, const std::string& attributes) {
    std::string bytes = answer(attributes);
    asks.heard(bytes.replace(8, 12, to));
  };
  answered("unknown.....", hidden);
  EXPECT_TRUE(asks.waiting({first}));
  answered(first, hidden);
  answered(first,
           "0001000800010102"
           "0a000001");
  EXPECT_FALSE(asks.waiting({first}));
  EXPECT_TRUE(asks.waiting({first, second}));
  EXPECT_EQ(asks.take({second, first}), (std::vector<UDPEndpoint>{{"192.0.2.1", 32853}}));
  EXPECT_FALSE(asks.waiting({first, second}));
}

}  // namespace
