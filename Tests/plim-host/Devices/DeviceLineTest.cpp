#include <gtest/gtest.h>

#include "Fakes/FreePort.h"
#include "Fakes/HostProgram.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Settings/StopFile.h"
#include "PlimProtocol/Messages/Options.h"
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

TEST(DeviceLine, AgentsStopAtOnceAlthoughTheHostIsHeldUp) {
  const HostProgram host;
  Phone phone;
  host.meet(phone);
  const Base::FileLock held = BrowserFile::file().lock();  // as by a program that hangs
  phone.sendJSON(MessageKind::changeOption, PlimProtocol::ChangeOption{"browser.ads", "off"});
  phone.sendJSON(MessageKind::changeOption, PlimProtocol::ChangeOption{"agents", "off"});
  EXPECT_TRUE(eventually(StopFile::load, std::chrono::seconds(3)));
  EXPECT_EQ(host.log().find("agents stopped by"), std::string::npos) << "the host has told nobody yet";
  host.logged("browser.lock is held by another program");
  host.logged("agents stopped by Phone");
  StopFile::file().remove();
}

/// As when the port was set on a phone, where nobody sees that another program has it.
TEST(DeviceLine, PhonesComeInAlthoughAgentsCannot) {
  std::optional<System::Listener> other(std::in_place, "127.0.0.1", 0);
  const std::string port = std::to_string(other->port());
  const HostProgram host(false, {"--mcp-port", port});
  Phone phone;
  host.meet(phone);
  const auto says = [&](const std::string& text) {
    phone.send(MessageKind::fetchOptions);
    const std::optional<std::string> options = phone.next(MessageKind::hostOptions);
    return options && options->find(text) != std::string::npos;
  };
  EXPECT_TRUE(eventually([&] { return says(port + "번 포트를 쓰고 있어서 에이전트가"); }));
  other.reset();
  host.logged("mcp on http://127.0.0.1:" + port + "/mcp, bearer token in ");
  EXPECT_TRUE(eventually([&] { return !says("에이전트가 들어오지 못해요"); }));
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

/// As after a power cut, for a person who has only this phone.
TEST(DeviceLine, TakesAPhoneAlthoughTheListOfThemIsDamaged) {
  const Base::Path list = PlimCore::PlimFolder::path() / "devices.json", aside = list.string() + ".unreadable";
  Base::writeFile(list, "");
  const HostProgram host;
  Phone phone;
  phone.connect("127.0.0.1", host.port(), host.logged("host key "), {.device = "Phone"});
  EXPECT_TRUE(phone.next(MessageKind::pairingWanted));
  EXPECT_EQ(Base::readFile(list), "");
  PairingStore::save({"code", {Base::Date::now().since1970 + 60}});
  phone.sendJSON(MessageKind::pairRequest, PlimProtocol::PairRequest{"code", "Phone"});
  EXPECT_EQ(phone.nextJSON<PairResult>(MessageKind::pairResult).value_or(PairResult()).outcome,
            PairResult::Outcome::paired);
  EXPECT_EQ(PairingStore::devices().size(), 1u);
  EXPECT_EQ(Base::readFile(aside), "");
  PairingStore::change([](auto& devices) { devices.clear(); });
  Base::removeFile(aside);
}

/// Agents are served meanwhile.
TEST(DeviceLine, WaitsForAPortThatAnotherProgramHas) {
  auto other = std::make_optional<System::UDPSocket>("0.0.0.0", 0);
  const std::string port = std::to_string(other->port());
  const HostProgram host(false, {"--port", port, "--mcp-port", freePort()});
  host.logged("path layer on port " + port);
  other.reset();
  host.logged("devices on port " + port);
}

}  // namespace
