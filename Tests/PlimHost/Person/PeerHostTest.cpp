#include "PlimHost/Person/PeerHost.h"

#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "Fakes/Eventually.h"
#include "Fakes/PlainFilter.h"
#include "Fakes/TestIdentity.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "System/HTTPS/Client.h"

namespace plim_host {
namespace {

using Base::JSON;

TEST(PeerHostTest, NamesThisMachineForPeers) {
  struct Case {
    std::optional<std::string> computer;
    std::string name;
  };
  for (const Case& c : std::initializer_list<Case>{{std::nullopt, "mac"},
                                                   {"", "mac"},
                                                   {"2nd Studio of Ann", "nd-studio-of-ann"},
                                                   {"안방", "mac"},
                                                   {"Café", "caf-"},
                                                   {std::string(40, 'x'), std::string(25, 'x')}}) {
    EXPECT_EQ(PeerHost::selfName(c.computer), c.name);
  }
}

/// The door of another machine, reached over the network.
class PeerHostAsking : public testing::Test {
 protected:
  WebServer::Answer answer(const WebServer::Request& request) {
    if (request.method == "GET") return {.body = R"({"challenge":")" + challenge + R"("})"};
    const JSON body = JSON::parse(request.body);
    const PlimMCP::PairRequest asked{
        *Base::fromBase64(*body["host_key"]->string()), "c1", "studio", "Ann", {{"Work"}, {}, false}, "hash"};
    const std::string signature = *Base::fromBase64(*body["signature"]->string());
    if (!System::signedBy(asked.hostKey, signature, asked.message())) return {.status = 403};
    return {.body = R"({"ok":true,"key_id":"k1","pair":"p1"})"};
  }

  const PlimCore::Policy policy;
  const TestIdentity identity;
  std::string challenge = "c1";
  WebServer peer{[this](const auto& request) { return answer(request); }, identity.identity()};
  const System::HTTPS::Client web{identity.certificate()};
  const PlainFilter filter;
  PlimCore::YesBook yeses{Base::monotonicClock(), policy};
  std::atomic<int> cards = 0, gone = 0;
  std::string shown;  // guarded by cards
  PlimMCP::CardDesk open{{.clock = Base::monotonicClock(),
                          .show =
                              [this](const auto& card) {
                                shown = PlimWords::say(std::get<PlimMCP::PhoneCard>(card).text, PlimWords::Lang::en);
                                cards++;
                              },
                          .gone = [this](int64_t) { gone++; }}};
  PlimMCP::PhoneConfirmer desk{{.policy = policy,
                                .clock = Base::monotonicClock(),
                                .filter = filter,
                                .yeses = yeses,
                                .desk = open,
                                .remember = [](const auto&, const auto&) {},
                                .log = [](const std::string&) {},
                                .standing = [] { return PlimCore::AutoApproval::off; },
                                .vaultOpen = [] { return false; }}};
  PeerHost host{System::P256Key::make(), desk, web, policy};
};

TEST_F(PeerHostAsking, SignsAndShowsTheNumber) {
  const PlimMCP::PeerLink link = host.link("Studio");
  EXPECT_EQ(link.selfName, "studio");
  PlimMCP::Peer attic{"attic", "a1", peer.address(), 0};
  std::string number;
  std::shared_ptr<void> card;
  auto ask = [&] {
    return link.client(attic).ask({link.selfName, "Ann", {{"Work"}, {}, false}, "hash"},
                                  [&](const std::string& each) { card = link.shown(number = each, attic); });
  };
  const auto outcome = ask();
  ASSERT_TRUE(std::holds_alternative<PlimMCP::PairClient::Done>(outcome))
      << std::get<PlimMCP::PairClient::Failure>(outcome).code;
  EXPECT_EQ(std::get<PlimMCP::PairClient::Done>(outcome).keyID, "k1");
  ASSERT_TRUE(eventually([&] { return cards == 1; }));
  EXPECT_EQ(shown, "This computer asks attic for an agent key. Pick this number on attic's card: " + number);
  EXPECT_EQ(cards - gone, 1);
  card.reset();
  EXPECT_EQ(cards - gone, 0) << "it ends with the ask";
  EXPECT_EQ(peer.requests().at(0).path, "/pairs/challenge");
  EXPECT_EQ(peer.requests().at(1).headers.at("content-type"), "application/json");

  challenge = std::string(100'000, 'c');
  EXPECT_EQ(std::get<PlimMCP::PairClient::Failure>(ask()).code, "unreachable");
  EXPECT_EQ(peer.requests().size(), 3u) << "it gets none of that back";

  attic.door = "http" + attic.door.substr(5);
  EXPECT_EQ(std::get<PlimMCP::PairClient::Failure>(ask()).code, "unreachable");
  EXPECT_EQ(peer.requests().size(), 3u);
}

}  // namespace
}  // namespace plim_host
