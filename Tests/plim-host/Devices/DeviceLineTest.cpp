#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "Fakes/Eventually.h"
#include "Fakes/Phone.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "System/Processes/Child.h"

using namespace plim_host;
using PlimProtocol::MessageKind;
using PlimProtocol::PairResult;

namespace {

/// The program itself with a port for devices, behind the path layer as it is for those from outside.
struct DeviceLineTest : testing::Test {
  DeviceLineTest() {
    Base::writeFile(identity, System::newIdentity("test", 1, "zell"));
    const Base::Descriptor output(open(log.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
    host.emplace(System::Launch{
        .program = std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin/plim-host",
        .arguments = {"--no-menu-bar", "--identity", identity, "--port", "0", "--mcp-port", "0", "--path-layer"},
        .descriptors = {{1, output.get()}}});
  }

  /// What the log says behind some words.
  std::string logged(const std::string& words) {
    std::string found;
    EXPECT_TRUE(eventually([&] {
      const std::string text = Base::readFile(log).value_or("");
      const size_t at = text.find(words), end = text.find('\n', at);
      if (at == text.npos || end == text.npos) return false;
      found = text.substr(at + words.size(), end - at - words.size());
      return true;
    })) << Base::readFile(log).value_or("");
    return found;
  }
  uint16_t port() { return static_cast<uint16_t>(Base::wholeNumber(logged("devices on port ")).value_or(0)); }

  const Base::Path identity = Base::homeFolder() / "identity.p12", log = Base::homeFolder() / "host.log";
  std::optional<System::Child> host;
};

TEST_F(DeviceLineTest, AStrangerPairsWithTheShownCodeAndIsCutOffWhenForgotten) {
  const auto tries = [](Phone& phone, const std::string& code) {
    phone.sendJSON(MessageKind::pairRequest, PlimProtocol::PairRequest{code, "My phone"});
    return phone.nextJSON<PairResult>(MessageKind::pairResult).value_or(PairResult()).outcome;
  };
  const auto show = [](const std::string& code) { PairingStore::save({code, {Base::Date::now().since1970 + 60}}); };
  Phone phone, other;
  phone.connect("127.0.0.1", port(), logged("host key "), {.device = "Phone", .language = "en-US"});
  EXPECT_TRUE(phone.next(MessageKind::pairingWanted));
  phone.send(MessageKind::stopAgents, R"({"stopped":true})");
  show("right");
  EXPECT_EQ(tries(phone, "wrong"), PairResult::Outcome::wrongCode);
  EXPECT_EQ(tries(phone, "right"), PairResult::Outcome::expired) << "a code is good for one try";
  show("right");
  EXPECT_EQ(tries(phone, "right"), PairResult::Outcome::paired);
  EXPECT_TRUE(phone.next(MessageKind::hostAddresses));
  EXPECT_EQ(phone.next(MessageKind::agentsStopped), R"({"stopped":false})") << "nobody heeds a stranger";
  logged("client Phone: hello, ? ?, protocol 1, language en-US");

  phone.send(MessageKind::ping, PlimProtocol::Ping{7}.encoded());
  EXPECT_EQ(PlimProtocol::Pong::decode(phone.next(MessageKind::pong).value_or("")).value().clientNs, 7u);
  other.connect("127.0.0.1", port());
  EXPECT_TRUE(other.next(MessageKind::pairingWanted));
  PairingStore::change([](auto& devices) { devices.clear(); });
  EXPECT_EQ(phone.next(MessageKind::goodbye), R"({"reason":"notPaired","reconnect":false})");
  EXPECT_TRUE(phone.ended());
}

}  // namespace
