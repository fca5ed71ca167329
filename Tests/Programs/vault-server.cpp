#include <iostream>

#include "Fakes/VaultService.h"
#include "Fakes/WebServer.h"

/// A vault server for hosts on this machine, which forgets all when it ends. `services.json` takes the address that it
/// prints as `service`.
int main() {
  VaultService service;
  const WebServer server([&](const WebServer::Request& request) {
    const WebServer::Answer answer = service.answer(request);
    std::cout << request.method + " " + request.path + " " + std::to_string(answer.status) << std::endl;
    return answer;
  });
  std::cout << server.address() << "\nEnter ends it." << std::endl;
  std::cin.get();
}
