#include <gmock/gmock.h>

#include "Fakes/CertificateAuthority.h"
#include "Fakes/FakeHost.h"
#include "Fakes/FreePort.h"
#include "Fakes/HostProgram.h"
#include "Fakes/RelayServer.h"
#include "Fakes/RendezvousServer.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Door/DoorCertificate.h"
#include "PlimHost/Person/PeerHost.h"
#include "PlimLink/ACMEClient.h"
#include "PlimLink/RendezvousPoster.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "System/Crypto/Digest.h"
#include "plim-host/Loop/Client.h"

using namespace plim_host;
using PlimProtocol::MessageKind;

namespace {

/// The program with its door for agents elsewhere, and another machine of the person, `host`, that knows this door.
struct RemoteDoorTest : FakeHost {
  RemoteDoorTest() {
    service.domain = "localhost";
    service.publish = [this](const auto& name, const auto& proof) { authority.publish(name, proof); };
    Base::writeFile(HostProgram::identityFile(), HostProgram::newIdentity());
    const auto poster = PlimLink::RendezvousPoster::make(
        System::openPKCS12(Base::readFile(HostProgram::identityFile()).value(), "zell"), service.address(), web);
    name = poster->doorName({}).name;
    getCertificate();
    Base::writeFile(services, Base::JSON{{"service", service.address()},
                                         {"relay", "127.0.0.1:" + std::to_string(relay.port())},
                                         {"certificates", authority.directory()},
                                         {"authorities", authority.trusted().string()}}
                                  .encoded());
    const std::string port = freePort();
    program.emplace(false, std::vector<std::string>{"--mcp-relay", "--mcp-remote-port", port});
    program->logged("mcp relay: in as ");
    program->meet(phone);
    Base::writeFile(root, authority.root());
  }
  ~RemoteDoorTest() override { Base::removeFile(services); }

  /// The program itself would wait for the DNS as long as one of the internet takes.
  void getCertificate() {
    PlimCore::Policy policy;
    policy.acmeDirectory = authority.directory();
    policy.acmeRecordSettle = 0;
    const System::HTTPS::Client trusting(authority.trusted());
    const PlimLink::ACMEClient client{System::P256Key::make(), policy, trusting, [](const auto&) {}};
    const DoorCertificate certificate(name);
    certificate.install(
        client.certificate(name, certificate.request(), [this](const auto& proof) { authority.publish(name, proof); }));
  }

  std::string address() const { return "https://" + name + ":" + std::to_string(relay.agentPort()); }

  CertificateAuthority authority;
  RendezvousServer service;
  RelayServer relay;
  Phone phone;
  std::string name;
  const Base::Path services = PlimCore::PlimFolder::path() / "services.json", root = Base::homeFolder() / "root.pem";
  std::optional<HostProgram> program;
};

/// The person picks on this machine's phone the number that the other machine shows, and its agent may come in.
TEST_F(RemoteDoorTest, GivesAKeyToAnotherMachineOfThePerson) {
  const System::HTTPS::Client agent(root);
  PeerHost other(System::P256Key::make(), confirmer, agent, session.policy);
  phone.sendJSON(MessageKind::changeOption, PlimProtocol::ChangeOption{"pairWindow", "on"});
  program->logged("pair window on by Phone");

  const std::string key = "plim_" + Base::hex(Base::randomBytes(32));
  Base::Answer<std::string> number;
  Base::Task person("person", [&] {
    const auto card = phone.nextJSON<PlimProtocol::PromptShown>(MessageKind::promptShown).value();
    const auto picked = std::ranges::find(card.buttons, number.wait().value());
    phone.sendJSON(MessageKind::promptChoice, PlimProtocol::PromptChoice{card.id, picked - card.buttons.begin(), {}});
  });
  const auto answer =
      other.client({.name = "attic", .id = "", .door = address()})
          .ask({.name = "studio", .agent = "Ann", .reach = {}, .keySHA256 = Base::hex(System::sha256(key))},
               [&](const std::string& shown) { number.settle(shown); });
  const auto* failure = std::get_if<PlimMCP::PairClient::Failure>(&answer);
  ASSERT_FALSE(failure) << failure->code << "\n" << program->log();
  EXPECT_EQ(std::get<PlimMCP::PairClient::Done>(answer).mcpURL, "https://" + name + "/mcp");

  const auto ping = [&](const std::string& token) {
    return agent.send({.method = "POST",
                       .url = address() + "/mcp",
                       .headers = {{"Authorization", "Bearer " + token}},
                       .body = R"({"jsonrpc":"2.0","id":1,"method":"ping"})"});
  };
  EXPECT_EQ(ping(key).status, 200);
  EXPECT_EQ(ping("plim_other").status, 401);
}

}  // namespace
