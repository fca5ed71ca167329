#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "Fakes/Eventually.h"
#include "Fakes/Phone.h"
#include "PlimHost/Devices/PairingStore.h"
#include "System/Processes/Child.h"

using namespace plim_host;
using PlimProtocol::Goodbye;
using PlimProtocol::MessageKind;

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

TEST_F(DeviceLineTest, KeepsTheLinksOfPairedDevices) {
  Phone known, stranger;
  PairingStore::change([&](auto& devices) {
    devices.push_back({known.key(), "Phone", Base::Date::now(), std::nullopt});
  });
  known.connect("127.0.0.1", port(), logged("host key "));
  known.send(MessageKind::ping, PlimProtocol::Ping{7}.encoded());
  EXPECT_EQ(PlimProtocol::Pong::decode(known.next(MessageKind::pong).value_or(""))->clientNs, 7u);
  known.leave();
  EXPECT_TRUE(known.ended());

  stranger.connect("127.0.0.1", port());
  EXPECT_EQ(stranger.nextJSON<Goodbye>(MessageKind::goodbye)->reason, Goodbye::notPaired);
  EXPECT_TRUE(stranger.ended());
}

}  // namespace
