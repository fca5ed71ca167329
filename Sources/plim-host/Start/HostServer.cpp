#include "plim-host/Start/HostServer.h"

#include <signal.h>

#include "PlimHost/Door/MCPListener.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/Door/AgentDoor.h"

namespace plim_host {
namespace {

/// Stands in the runner's place until the tools have one.
class NoTools : public PlimMCP::ToolRunner {
 public:
  PlimMCP::ToolResult run(const std::string& name, const PlimMCP::JSON::Object&, const PlimMCP::Caller&) override {
    return PlimMCP::ToolResult::failure("failed", "This host has no tool " + name + ".");
  }
};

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
  NoTools runner;
  PlimMCP::ClientNames names;
  PlimMCP::MCPServer server(PLIM_VERSION, {}, runner, names);
  auto door = std::make_shared<PlimMCP::AgentDoor>(server);
  std::unique_ptr<System::Server> listener;
  if (launch.mcpPort != 0) {
    try {
      MCPListener::Token token = MCPListener::token("mcp-token");
      door->recognise(PlimMCP::tokenFileCaller(token.token));
      listener = MCPListener::serve(launch.mcpPort, door, logLine);
      logLine("door: agents reach http://127.0.0.1:" + std::to_string(launch.mcpPort) + "/mcp with the token in " +
              token.file.string());
    } catch (const std::exception& error) {
      fail(std::string("mcp door: ") + error.what());
    }
  }
  signals.wait();
  logLine("host: stopping");
}

}  // namespace plim_host
