#include <csignal>
#include <iostream>

#include "Base/Text/Text.h"
#include "Fakes/CertificateAuthority.h"
#include "Fakes/RelayServer.h"
#include "Fakes/RendezvousServer.h"

namespace {

constexpr std::string_view usage =
    R"(usage: outside ADDRESS PORT CERTIFICATE KEY [turn RELAY USER PASSWORD] [agents DOMAIN DNS]
  CERTIFICATE and KEY are PEM files, RELAY is an address such as turn:203.0.113.2:3478. With "agents" it is also the relay for
  agents: hosts come to port 4443 and agents to 443, under names of that domain. DNS is where records are set. Whoever connects
  to port 444 gets back what it sends, over a relay and a host of their own.
)";

/// A host that sends back what agents say: it shows what the way through a relay takes by itself.
void echo(const std::string& address, uint16_t port) {
  using PlimProtocol::RelayLine;
  const auto greeted = [&](System::Stream& relay) {
    return std::get<RelayLine::Greeting>(RelayLine::read(RelayServer::line(relay)).value().value).nonce;
  };
  const System::P256Key key = System::P256Key::make();
  const std::unique_ptr<System::Stream> line = System::connect(address, port);
  const std::string proof = key.sign(PlimProtocol::MCPRelay::signedBytes(greeted(*line)));
  line->write(RelayLine::hello(key.publicKey(), proof));
  Base::Tasks agents("echo");
  while (const std::optional<RelayLine> said = RelayLine::read(RelayServer::line(*line))) {
    const auto* open = std::get_if<RelayLine::Open>(&said->value);
    if (!open) continue;
    agents.start([&, ticket = open->ticket] {
      const std::unique_ptr<System::Stream> agent = System::connect(address, port);
      greeted(*agent);
      agent->write(RelayLine::take(ticket));
      char bytes[16384];
      while (const size_t count = agent->read(bytes)) agent->write({bytes, count});
    });
  }
}

}  // namespace

/// The rendezvous service for whoever tries the host from outside, by hand or over a network of namespaces.
int main(int count, char** texts) {
  const std::vector<std::string> arguments(texts + 1, texts + count);
  if (arguments.size() < 4) {
    std::cerr << usage;
    return 2;
  }
  std::signal(SIGPIPE, SIG_IGN);
  const std::string& address = arguments[0];
  const auto identity =
      System::Identity::fromPEM(Base::readFile(arguments[2]).value(), Base::readFile(arguments[3]).value());
  RendezvousServer server(identity, address, static_cast<uint16_t>(Base::wholeNumber(arguments[1]).value_or(0)));
  std::optional<RelayServer> agents, echoes;
  Base::Task echoing;
  for (size_t at = 4; at + 2 < arguments.size(); at++) {
    if (arguments[at] == "turn") server.relay = {{arguments[at + 1]}, arguments[at + 2], arguments.at(at + 3), 86400};
    if (arguments[at] != "agents") continue;
    server.domain = arguments[at + 1];
    server.publish = [dns = arguments[at + 2]](const auto& name, const auto& proof) {
      CertificateAuthority::publish(dns, name, proof);
    };
    agents.emplace("door." + server.domain, address, 4443, 443);
    echoes.emplace("echo." + server.domain, address, 4444, 444);
    echoing = Base::Task("echo", [&] { echo(address, echoes->port()); });
  }
  std::cout << "listening on https://" << address << ":" << server.port() << std::endl;
  for (std::string line; std::getline(std::cin, line);) {
  }
  pause();  // without a terminal it runs until it is ended
}
