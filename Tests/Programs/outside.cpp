#include <csignal>
#include <iostream>

#include "Base/Text/Text.h"
#include "Fakes/RendezvousServer.h"

/// The rendezvous service for whoever tries devices' links by hand or over a network of namespaces.
int main(int count, char** arguments) {
  if (count != 5 && count != 8) {
    std::cerr << "usage: outside ADDRESS PORT CERTIFICATE KEY [RELAY USER PASSWORD]\n"
                 "  CERTIFICATE and KEY are PEM files, RELAY is an address such as turn:203.0.113.2:3478.\n";
    return 2;
  }
  std::signal(SIGPIPE, SIG_IGN);
  const auto identity =
      System::Identity::fromPEM(Base::readFile(arguments[3]).value(), Base::readFile(arguments[4]).value());
  RendezvousServer server(identity, arguments[1], static_cast<uint16_t>(Base::wholeNumber(arguments[2]).value_or(0)));
  if (count == 8) server.relay = {{arguments[5]}, arguments[6], arguments[7], 86400};
  std::cout << "listening on https://" << arguments[1] << ":" << server.port() << std::endl;
  for (std::string line; std::getline(std::cin, line);) {
  }
  pause();  // without a terminal it runs until it is ended
}
