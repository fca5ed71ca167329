#include "plim-host/Host/HostServer.h"

#include <signal.h>

#include "PlimHost/Door/MCPListener.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/Door/AgentDoor.h"
#include "plim-host/Host/AgentServices.h"

namespace plim_host {
namespace {

/// The signals that end the host. They are blocked in every thread and waited for here.
class EndSignals {
 public:
  EndSignals() {
    sigemptyset(&set_);
    sigaddset(&set_, SIGINT);
    sigaddset(&set_, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &set_, nullptr);
  }
  int wait() const {
    int signal = 0;
    sigwait(&set_, &signal);
    return signal;
  }

 private:
  sigset_t set_;
};

}  // namespace

void runHost(const Launch& launch) {
  EndSignals signals;
  AgentServices agents(launch);
  std::unique_ptr<System::Server> listener;
  if (launch.mcpPort != 0) {
    try {
      std::string address = "http://127.0.0.1:" + std::to_string(launch.mcpPort) + "/mcp";
      MCPListener::Token token = MCPListener::token("mcp-token");
      listener = MCPListener::serve(launch.mcpPort, agents.localDoor(token.token, address), logLine);
      logLine("door: agents reach " + address + " with the token in " + token.file.string());
    } catch (const std::exception& error) {
      fail(std::string("mcp door: ") + error.what());
    }
  }
  signals.wait();
  logLine("host: stopping");
}

}  // namespace plim_host
