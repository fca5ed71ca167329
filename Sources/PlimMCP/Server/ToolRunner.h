#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/JSON.h"
#include "PlimMCP/Server/Caller.h"

namespace PlimMCP {

using Base::JSON;

/// One tool as clients list it.
struct ToolDefinition {
  std::string name;
  std::string description;
  bool readOnly = false;
  bool destructive = false;  ///< clients are told to take care
  JSON inputSchema;

  JSON json() const;
  bool operator==(const ToolDefinition&) const = default;
};

/// What a tool call gives back. A failure is a result too.
struct ToolResult {
  JSON structured;
  bool isError = false;
  std::vector<std::string> pngs;
  std::optional<std::string> revealed = {};  ///< a hidden value that the person lets the agent read
  std::optional<std::string> own = {};       ///< a text that an agent wrote itself; it is no secret to agents

  /// `code` is a snake_case word, `message` a whole sentence.
  static ToolResult failure(std::string_view code, std::string_view message);

  /// Those of `structured`; none when it is no object.
  JSON::Object members() const { return structured.object() ? *structured.object() : JSON::Object(); }

  /// `structured` as JSON text. It is kept, so that the log and the answer write it once.
  const std::string& text() const;
  /// The result as the protocol has it, as JSON text.
  std::string encoded() const;

  bool operator==(const ToolResult& other) const {
    return structured == other.structured && isError == other.isError && pngs == other.pngs &&
           revealed == other.revealed;
  }

  struct Written {
    JSON of;
    std::string text;
  };
  mutable std::shared_ptr<const Written> written = {};  ///< by `text`
};

/// Runs the tools that the server lists.
class ToolRunner {
 public:
  virtual ~ToolRunner() = default;
  /// Returns when the tool is done. Never throws: a failure is a result.
  virtual ToolResult run(const std::string& name, const JSON::Object& arguments, const Caller& caller) = 0;
};

}  // namespace PlimMCP
