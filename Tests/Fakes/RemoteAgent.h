#pragma once

#include <string>

#include "Fakes/FreePort.h"
#include "PlimHost/Keys/AgentKeyFile.h"

/// An agent elsewhere, which comes in at the remote door of a host's program with an agent key.
struct RemoteAgent {
  /// Makes the key.
  explicit RemoteAgent(const PlimMCP::AgentKeys::Reach& reach);

  /// The program's argument for the door.
  std::vector<std::string> door() const { return {"--mcp-remote-port", port}; }
  Base::JSON send(const std::string& method, const Base::JSON& params) const;
  Base::JSON call(const std::string& tool, const Base::JSON& arguments) const;

  const std::string port = freePort();
  PlimMCP::KeyBook::Material made;
};
