#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Base/Threads/Timer.h"
#include "PlimHost/Door/MCPListener.h"
#include "PlimWords/Phrase.h"

namespace PlimMCP {
class ToolDoor;
}

namespace plim_host {

class AgentServices;
struct Host;

/// Where agents come in on this machine. A door whose port or token cannot be had stays closed, and is tried again
/// until it opens.
class AgentDoors {
 public:
  /// Opens the doors that the host is started with.
  explicit AgentDoors(AgentServices& agents);

  bool anyOpen() const;
  /// That of agents from elsewhere, whom a relay brings as well; missing where it is off.
  std::shared_ptr<PlimMCP::ToolDoor> remote() const { return remote_; }
  /// Before the host's loop runs: rows say which doors are closed.
  void joins(Host& host);

 private:
  struct Door {
    uint16_t port;
    std::shared_ptr<PlimMCP::ToolDoor> door;
    MCPListener::Callers callers;
    std::string said;  ///< in the log, once it is open
    std::unique_ptr<System::Server> server = {};
    PlimWords::Phrase problem = {};  ///< why it is closed
  };

  void add(Door door);
  void open(Door& door);
  void serve(Door& door);
  void takeToken(PlimMCP::ToolDoor& door);
  /// Whoever had the port was given the token that agents called with.
  void renewToken(Door& door);

  AgentServices& agents_;
  MCPListener::Token token_;  ///< empty until its file could be read
  bool isRenewed_ = false;
  std::shared_ptr<PlimMCP::ToolDoor> remote_;
  std::vector<Door> doors_;
  Base::Timer::Alarm again_;
};

}  // namespace plim_host
