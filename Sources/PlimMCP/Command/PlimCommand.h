#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "PlimMCP/Calls/CallHistory.h"
#include "PlimMCP/Server/ToolRunner.h"

/// The command "plim <tool> name=value …", by which scripts of agents call the tools: all of it but the process and the
/// network.
namespace PlimMCP::PlimCommand {

/// What the program exits with, beside 0.
enum Exit : int32_t {
  failed = 1,  ///< the tool refused or failed
  usage = 2,   ///< the command line is wrong
  noDoor = 3   ///< no answer that could be used
};

/// What the command line asks for.
struct Ask {
  struct Text {
    std::string text;  ///< to be printed; nothing else is done
    bool operator==(const Text&) const = default;
  };
  struct Call {
    std::string tool;
    JSON::Object arguments;
    bool operator==(const Call&) const = default;
  };

  std::variant<Text, Call, CallHistoryAsk> value;
  bool operator==(const Ask&) const = default;
};

/// `words` are those behind the program's name. Throws CommandUsage.
Ask ask(const std::vector<std::string>& words, const std::vector<ToolDefinition>& tools);
/// One argument as its schema wants it; null when it has none. Throws CommandUsage.
JSON value(const std::string& text, const std::string& name, const JSON* schema);

/// The request that calls the tool.
std::string body(const Ask::Call& call);

/// What is to be done with the door's answer.
struct Printed {
  struct File {
    std::string path;
    std::string png;
    bool operator==(const File&) const = default;
  };

  std::string output;
  std::string errors;
  int32_t exit = 0;
  std::vector<File> files;  ///< to be written
  bool operator==(const Printed&) const = default;
};
/// Pictures go into `folder`, with `stamp` in their names.
Printed printed(std::string_view answer, std::string folder, const std::string& stamp);

}  // namespace PlimMCP::PlimCommand
