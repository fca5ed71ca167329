#include "plim-host/Host/HostServer.h"

#include <signal.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Door/MCPListener.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/Door/AgentDoor.h"
#include "plim-host/Host/AgentServices.h"
#include "plim-host/Start/StartWatch.h"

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

std::string addressOf(uint16_t port) { return "http://127.0.0.1:" + std::to_string(port) + "/mcp"; }

}  // namespace

void runHost(const Launch& launch) {
  EndSignals signals;
  StartWatch watch(PlimCore::Policy::standard());
  AgentServices agents(launch);
  std::unique_ptr<System::Server> local, remote;
  try {
    if (launch.mcpPort != 0) {
      std::string address = addressOf(launch.mcpPort);
      MCPListener::Token token = MCPListener::token("mcp-token");
      local = MCPListener::serve(launch.mcpPort, agents.localDoor(token.token, address), logLine);
      logLine("mcp on " + address + ", bearer token in " + token.file.string());
    }
    if (launch.mcpRemotePort != 0) {
      std::string address = addressOf(launch.mcpRemotePort);
      remote = MCPListener::serve(launch.mcpRemotePort, agents.remoteDoor(address), logLine);
      logLine(
          "mcp on " + address +
          ", REMOTE door: sign in from a connector (Claude, ChatGPT) and approve on a device; reachable from outside "
          "only through a tunnel you open (docs/mcp.md, Remote); plim-host tokens lists sign-ins");
    }
  } catch (const std::exception& error) {
    fail(std::string("mcp: ") + error.what());
  }
  watch.ready();
  signals.wait();
  logLine("host: stopping");
}

}  // namespace plim_host
