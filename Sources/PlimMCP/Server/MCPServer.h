#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimMCP/Server/RequestStyle.h"
#include "PlimMCP/Server/RunningCalls.h"
#include "PlimMCP/Server/Sessions.h"
#include "PlimMCP/Server/ToolRunner.h"
#include "System/Net/Server.h"

namespace PlimMCP {

/// What one POST is answered with.
struct ToolAnswer {
  std::optional<std::string> body = {};  ///< missing when none is to be sent
  int status = 200;
  std::optional<std::string> session = {};  ///< the id of the one that the request began
};

/// Answers the requests of the Model Context Protocol. Any number of threads may use one server at once.
class MCPServer {
 public:
  /// `names` and `runner` outlive the server. `places`: how many calls can be under way at once.
  MCPServer(std::string version, std::vector<ToolDefinition> tools, ToolRunner& runner, Sessions& sessions,
            size_t places = System::Server::mostConnections());

  /// Answers one request, or several in a list.
  ToolAnswer handle(const ToolRequest& request, const Caller& caller) const;
  /// The client is done with the caller's session. What it called goes on.
  void endSession(const Caller& caller) const { sessions_.end(caller); }

  /// What clients are told about plim when they connect. `browser`: this host has one for agents.
  static std::string instructions(bool browser = true);

 private:
  /// A request under way, with what its parts share.
  struct Asked {
    const std::string& method;
    const JSON::Object& params;
    const JSON& id;
    const Caller& caller;
  };

  ToolAnswer answerAll(const JSON::Array& list, const ToolRequest& request, const Caller& caller) const;
  ToolAnswer answerOne(const JSON& message, const ToolRequest& request, const Caller& caller) const;
  ToolAnswer answer(const Asked& asked, bool isNewer) const;
  ToolAnswer initialize(const Asked& asked) const;
  std::string call(const Asked& asked, bool isNewer) const;

  const std::string version_;
  const std::vector<ToolDefinition> tools_;
  const std::string toolList_;
  const std::string instructions_;
  ToolRunner& runner_;
  Sessions& sessions_;
  mutable RunningCalls running_;
};

}  // namespace PlimMCP
