#include <gtest/gtest.h>

#include "Fakes/HostProgram.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "System/Net/Listener.h"
#include "System/UDP/UDPSocket.h"

using namespace plim_host;
using PlimProtocol::MessageKind;
using PlimProtocol::PairResult;

namespace {

TEST(DeviceLine, AStrangerPairsWithTheShownCodeAndIsCutOffWhenForgotten) {
  const HostProgram host;
  const auto tries = [](Phone& phone, const std::string& code) {
    phone.sendJSON(MessageKind::pairRequest, PlimProtocol::PairRequest{code, "My phone"});
    return phone.nextJSON<PairResult>(MessageKind::pairResult).value_or(PairResult()).outcome;
  };
  const auto show = [](const std::string& code) { PairingStore::save({code, {Base::Date::now().since1970 + 60}}); };
  Phone phone, other;
  phone.connect("127.0.0.1", host.port(), host.logged("host key "), {.device = "Phone", .language = "en-US"});
  EXPECT_TRUE(phone.next(MessageKind::pairingWanted));
  phone.send(MessageKind::stopAgents, R"({"stopped":true})");
  EXPECT_EQ(tries(phone, "right"), PairResult::Outcome::expired) << "no code is shown";
  other.connect("127.0.0.1", host.port());
  show("right");
  EXPECT_EQ(tries(phone, "wrong"), PairResult::Outcome::wrongCode);
  for (int each = 0; each < 4; each++) EXPECT_EQ(tries(other, "guess"), PairResult::Outcome::wrongCode);
  EXPECT_EQ(tries(other, "guess"), PairResult::Outcome::wrongCode);
  EXPECT_TRUE(other.ended()) << "who guesses is shown out";
  EXPECT_EQ(tries(phone, "right"), PairResult::Outcome::paired);
  EXPECT_EQ(tries(phone, "right"), PairResult::Outcome::paired) << "it asks again when it missed the answer";
  EXPECT_TRUE(phone.next(MessageKind::hostAddresses));
  EXPECT_EQ(phone.next(MessageKind::agentsStopped), R"({"stopped":false})") << "nobody heeds a stranger";
  host.logged("client Phone: hello, ? ?, protocol 1, language en-US");

  phone.send(MessageKind::ping, PlimProtocol::Ping{7}.encoded());
  EXPECT_EQ(PlimProtocol::Pong::decode(phone.next(MessageKind::pong).value_or("")).value().clientNs, 7u);
  other.connect("127.0.0.1", host.port());
  EXPECT_TRUE(other.next(MessageKind::pairingWanted));
  PairingStore::change([](auto& devices) { devices.clear(); });
  EXPECT_EQ(phone.next(MessageKind::goodbye), R"({"reason":"notPaired","reconnect":false})");
  EXPECT_TRUE(phone.ended());
}

/// As when the list of devices can be read again.
TEST(DeviceLine, TakesInAPhoneThatIsPairedWhileItWaits) {
  const HostProgram host;
  Phone phone;
  phone.connect("127.0.0.1", host.port(), host.logged("host key "), {.device = "Phone"});
  EXPECT_TRUE(phone.next(MessageKind::pairingWanted));
  PairingStore::change([&](auto& devices) { devices = {{phone.key(), "Phone", Base::Date::now(), std::nullopt}}; });
  EXPECT_TRUE(eventually([&] {
    phone.send(MessageKind::ping, PlimProtocol::Ping{7}.encoded());
    return phone.next(MessageKind::hostAddresses, 0.1).has_value();
  }));
  PairingStore::change([](auto& devices) { devices.clear(); });
}

/// Agents are served meanwhile.
TEST(DeviceLine, WaitsForAPortThatAnotherProgramHas) {
  auto other = std::make_optional<System::UDPSocket>("0.0.0.0", 0);
  const std::string port = std::to_string(other->port());
  const HostProgram host(false,
                         {"--port", port, "--mcp-port", std::to_string(System::Listener("127.0.0.1", 0).port())});
  host.logged("path layer on port " + port);
  other.reset();
  host.logged("devices on port " + port);
}

}  // namespace
