#pragma once

#include <string>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "System/HTTPS/Client.h"
#include "System/Net/Listener.h"

/// An agent elsewhere, which comes in at the remote door of a host's program with an agent key.
struct RemoteAgent {
  /// Makes the key.
  explicit RemoteAgent(const PlimMCP::AgentKeys::Reach& reach) {
    plim_host::AgentKeyFile file(PlimCore::PlimFolder::path(), [](const auto&) {});
    made = PlimMCP::KeyBook(Base::systemWallClock(), file).issue("Ann", reach).value();
  }

  /// The program's argument for the door.
  std::vector<std::string> door() const { return {"--mcp-remote-port", port}; }
  Base::JSON send(const std::string& method, const Base::JSON& params) const {
    const Base::JSON request = {{"jsonrpc", "2.0"}, {"id", 1}, {"method", method}, {"params", params}};
    return Base::JSON::parse(System::HTTPS::Client()
                                 .send({.method = "POST",
                                        .url = "http://127.0.0.1:" + port + "/mcp",
                                        .headers = {{"Authorization", "Bearer " + made.value}},
                                        .body = request.encoded()})
                                 .body);
  }
  Base::JSON call(const std::string& tool, const Base::JSON& arguments) const {
    const Base::JSON answer = send("tools/call", {{"name", tool}, {"arguments", arguments}});
    const Base::JSON* result = answer["result"];
    return result ? *(*result)["structuredContent"] : answer;
  }

  const std::string port = std::to_string(System::Listener("127.0.0.1", 0).port());
  PlimMCP::KeyBook::Material made;
};
