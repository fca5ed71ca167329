#include "Fakes/FreePort.h"

#include <netinet/in.h>

#include <stdexcept>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Random.h"

std::string freePort() {
  static std::vector<Base::Descriptor> kept;
  for (int i = 0; i < 1000; i++) {
    // Below those that the system gives to whoever wants any.
    const auto port = static_cast<uint16_t>(10'000 + Base::randomNumber() % 10'000);
    Base::Descriptor socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const sockaddr_in place{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    if (bind(socket.get(), reinterpret_cast<const sockaddr*>(&place), sizeof place) < 0) continue;
    // Set only now: a server that sets it too can listen there, and another test finds the port taken.
    const int yes = 1;
    setsockopt(socket.get(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    kept.push_back(std::move(socket));
    return std::to_string(port);
  }
  throw std::runtime_error("no port is free");
}
