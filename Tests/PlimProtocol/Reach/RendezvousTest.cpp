#include "PlimProtocol/Reach/Rendezvous.h"

#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Reach/Punch.h"
#include "PlimProtocol/Reach/RelayLine.h"

using namespace PlimProtocol;

namespace {

TEST(Rendezvous, HasOneAddressForEachPurpose) {
  const Rendezvous service("https://plim.example/");
  EXPECT_EQ(service.hostURL("ab"), "https://plim.example/v1/hosts/ab");
  EXPECT_EQ(service.doorURL("ab"), "wss://plim.example/v1/hosts/ab/door");
  EXPECT_EQ(service.joinURL("id", true), "https://plim.example/v1/joins/id/answer");
  EXPECT_EQ(service.accountURL(std::nullopt, "new"), "https://plim.example/v1/accounts/new");
  EXPECT_EQ(service.vaultURL("a b?", "items"), "https://plim.example/v1/vaults/a%20b%3F/items");
}

TEST(TURNCredentials, NameTheFirstServerForPlainUDP) {
  using Server = TURNCredentials::Server;
  const std::pair<std::vector<std::string>, std::optional<Server>> rows[] = {
      {{"stun:a:1", "turn:b:3479?transport=udp"}, Server{"b", 3479}},
      {{"turn:b"}, Server{"b", 3478}},
      {{"turn:b:99999", "turn:c"}, Server{"c", 3478}},
      {{"turns:b", "turn:", "turn:[::1]:5"}, std::nullopt},
      {{}, std::nullopt}};
  for (const auto& [urls, server] : rows) EXPECT_EQ(TURNCredentials{.urls = urls}.server(), server);
}

TEST(PunchRequest, TellsWhetherItIsOfUseAndHowItsRouterBehaves) {
  PunchRequest request{{"1.2.3.4", 5}, std::nullopt, {std::string(15, 't')}, 7};
  EXPECT_EQ(request.unusable(), "the path token is 15 bytes, not 16");
  request.token.bytes += 't';
  EXPECT_EQ(request.unusable(), std::nullopt);
  EXPECT_EQ(request.carrier(), "one STUN answer");
  for (const auto& [also, carrier] : {std::pair(UDPEndpoint{"1.2.3.4", 5}, "one port for every peer"),
                                      std::pair(UDPEndpoint{"1.2.3.4", 6}, "a port per peer"),
                                      std::pair(UDPEndpoint{"1.2.3.5", 5}, "an address per peer")}) {
    request.alsoSeen = also;
    EXPECT_EQ(request.carrier(), carrier);
  }
  EXPECT_EQ(JSONWire::encode(request),
            R"({"alsoSeen":{"address":"1.2.3.5","port":5},"at":7,"seen":{"address":"1.2.3.4",)"
            R"("port":5},"token":"dHR0dHR0dHR0dHR0dHR0dA=="})");
  EXPECT_EQ(JSONWire::decode<DoorMessage>(R"({"open":true,"punch":null})"), (DoorMessage{.open = true}));
}

TEST(RelayLine, ReadsWhatTheRelaySays) {
  const std::string ticket(32, 'A');
  const std::pair<std::string, std::optional<RelayLine>> rows[] = {
      {"plim-door 1 bm9uY2U=", RelayLine{RelayLine::Greeting{"nonce"}}},
      {"plim-door 2 bm9uY2U=", std::nullopt},
      {"plim-door 1 bm9uY2U= more", std::nullopt},
      {"plim-door 1 bm9*Y2U=", std::nullopt},
      {"  ok a name", RelayLine{RelayLine::OK{"a name"}}},
      {"ok", std::nullopt},
      {"no", RelayLine{RelayLine::No{""}}},
      {"no key  here", RelayLine{RelayLine::No{"key  here"}}},
      {"open " + ticket, RelayLine{RelayLine::Open{ticket}}},
      {"open " + ticket.substr(1), std::nullopt},
      {"open " + ticket.substr(1) + "g", std::nullopt},
      {"ping at once", RelayLine{RelayLine::Ping{}}},
      {"PING", std::nullopt},
      {"   ", std::nullopt},
      {"", std::nullopt}};
  for (const auto& [line, read] : rows) EXPECT_EQ(RelayLine::read(line), read) << line;
  EXPECT_EQ(RelayLine::hello("k", "s"), "hello aw== cw==\n");
  EXPECT_EQ(MCPRelay::doorName(std::string(64, 'f'), "plim.example"), "m-" + std::string(32, 'f') + ".plim.example");
  EXPECT_EQ(MCPRelay::signedBytes("").size(), 10u);
}

}  // namespace
