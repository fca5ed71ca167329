#include "plim-host/Devices/Pushes.h"

#include <gmock/gmock.h>

#include "Fakes/Eventually.h"
#include "Fakes/FakeHost.h"
#include "Fakes/SilentLink.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Reach/SignedRecord.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/PlimCard.h"

using namespace plim_host;

namespace {

/// Two phones that can be woken, one of them connected.
struct PushesTest : FakeHost {
  PushesTest() {
    host.devices.reload({{"here", "Here"}, {"away", "Away"}});
    host.clients.at(1).key = "here";
    host.pushes =
        makePushes(System::openPKCS12(System::newIdentity("host", 1, "p"), "p"), service.address(), "Desk", web);
    host.pushes->book.set("here", "token of here", false, PlimWords::Lang::en);
    host.pushes->book.set("away", "token of away", false, PlimWords::Lang::en);
  }

  /// What the service was asked to tell each phone, by its token; waits for so many.
  std::map<std::string, std::string> told(size_t count) {
    EXPECT_TRUE(eventually([&] { return service.requests().size() >= count; }));
    std::map<std::string, std::string> told;
    for (const auto& each : service.requests()) {
      const auto record = PlimProtocol::JSONWire::decode<PlimProtocol::SignedRecord>(each.body).value();
      const auto request = PlimProtocol::JSONWire::decode<PlimProtocol::PushRequest>(record.record.bytes).value();
      told[request.token] = request.title + " / " + request.body;
    }
    return told;
  }

  WebServer service{[](const auto&) { return WebServer::Answer{204}; }};
};

TEST_F(PushesTest, ANoticeReachesPhonesThatAreConnectedToo) {
  pushNotice(host, PlimWords::phrase("원격 문이 다시 열렸어요"), PlimWords::phrase("알겠어요"));
  const std::string notice = "The remote door is open again / Desk · Got it";
  EXPECT_EQ(told(2), (std::map<std::string, std::string>{{"token of away", notice}, {"token of here", notice}}));
}

/// A number counts where the browser shows it and the person does not type it.
TEST_F(PushesTest, ASignInTellsItsNumberWhereThereIsOne) {
  host.clients.clear();
  pushSignIn(host, {.asker = "deploy", .reach = PlimMCP::AgentKeys::Reach()}, 60);
  EXPECT_EQ(told(2).at("token of away"), "Agent deploy wants a plim key / Desk · Open it to see and answer.");
  pushSignIn(host, {.asker = "Mail", .number = "1234", .takesNumber = true}, 60);
  EXPECT_THAT(told(4).at("token of away"), testing::EndsWith(" / Desk · Open it to see and answer."));
}

TEST_F(PushesTest, APhoneThatWasSilentIsWokenForWhatItMissed) {
  host.clients.at(1).link = std::make_shared<SilentLink>();
  const auto ask = [&](int64_t id, const std::string& text) {
    cardAsked(PlimMCP::PhoneCard{.id = id, .text = PlimWords::phrase("%@", text), .life = 300}).handle(host);
  };
  ask(1'000'001, "from before");
  host.cards.back().at -= 40;
  ask(1'000'002, "missed");
  told(2);
  leave(host, 1, "the peer is silent");
  EXPECT_THAT(told(3).at("token of here"), testing::StartsWith("missed / "));
  EXPECT_EQ(service.requests().size(), 3u) << "the other phone knows already";
}

/// As after a disk that did not answer: the phones in the file are neither forgotten nor written over.
TEST_F(PushesTest, ABookThatCouldNotBeReadIsReadLater) {
  const Base::Path file = PlimCore::PlimFolder::path() / "pushes.json";
  std::filesystem::create_directories(file);
  host.pushes = std::make_shared<Pushes>(Pushes{host.pushes->poster, "Desk"});
  EXPECT_FALSE(canWakePhones(host));
  std::filesystem::remove(file);
  Base::writeFile(file, R"({"entries":{"away":{"token":"kept","sandbox":false}}})");
  EXPECT_TRUE(canWakePhones(host));
  EXPECT_EQ(host.pushes->book.entries.at("away").token, "kept");
  std::filesystem::remove(file);
}

}  // namespace
