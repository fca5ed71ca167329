#pragma once

#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "PlimMCP/Server/ToolRunner.h"

namespace PlimMCP {

/// The client names that callers gave when they initialised. Any thread may use it.
class ClientNames {
 public:
  void keep(const Caller& caller, const std::string& name);
  /// The one given in the caller's session or conversation, else the last one given with its credential.
  std::optional<std::string> of(const Caller& caller) const;

 private:
  static constexpr size_t kept = 500;  // clients begin anew again and again

  struct Given {
    std::string credential;
    std::optional<std::string> session, conversation;
    std::string name;
  };

  mutable std::mutex lock_;
  std::deque<Given> names_;  // guarded by lock_; newest first
};

/// Answers the requests of the Model Context Protocol. Any number of threads may use one server at once.
class MCPServer {
 public:
  /// `names` and `runner` outlive the server.
  MCPServer(std::string version, std::vector<ToolDefinition> tools, ToolRunner& runner, ClientNames& names);

  /// The answer to one request body; missing when none is to be sent.
  std::optional<std::string> handle(std::string_view body, const Caller& caller) const;

  /// What clients are told about plim when they connect. `browser`: this host has one for agents.
  static std::string instructions(bool browser = true);

 private:
  std::string answer(const std::string& method, const JSON::Object& params, const JSON& id, const Caller& caller) const;
  JSON answerPlain(const std::string& method, const JSON::Object& params, const JSON& id, const Caller& caller) const;
  JSON initialize(const JSON::Object& params, const JSON& id, const Caller& caller) const;
  std::string call(const JSON::Object& params, const JSON& id, const Caller& caller) const;

  const std::string version_;
  const std::vector<ToolDefinition> tools_;
  const std::string toolList_;
  const std::string instructions_;
  ToolRunner& runner_;
  ClientNames& names_;
};

}  // namespace PlimMCP
