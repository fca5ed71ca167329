#include "PlimMCP/Command/PlimCommand.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimMCP/Server/MCPServer.h"

namespace PlimMCP::PlimCommand {
namespace {

constexpr std::string_view usageText =
    "plim <tool> [name=value …] [--json '{…}']: one of plim's tools, as the agent that ran this command.\n"
    "Prints the result as one line of JSON; exit 0 done, 1 refused or failed (code and message in\n"
    "the JSON), 2 bad arguments, 3 not inside a command an agent ran through plim.\n"
    "  plim tools          the tools, one line each\n"
    "  plim help <tool>    a tool's arguments, then what every tool shares\n"
    "  plim history        how agents' calls went on this computer (plim history help)";

using Tools = std::vector<ToolDefinition>;

const ToolDefinition& toolNamed(const std::string& name, const Tools& tools) {
  auto found = std::ranges::find(tools, name, &ToolDefinition::name);
  if (found == tools.end()) throw CommandUsage("no tool " + name + "; plim tools lists them");
  return *found;
}

const JSON::Object* propertiesOf(const ToolDefinition& tool) {
  const JSON* properties = tool.inputSchema["properties"];
  return properties ? properties->object() : nullptr;
}

/// What a description says before its first detail.
std::string firstSentence(std::string_view text) {
  return std::string(Base::trimmedBlanks(text.substr(0, text.find_first_of(".:("))));
}

std::string listed(const Tools& tools) {
  std::vector<std::string> lines;
  for (const ToolDefinition& tool : tools) lines.push_back(tool.name + "  " + firstSentence(tool.description));
  return Base::joined(lines, "\n");
}

bool isRequired(const ToolDefinition& tool, const std::string& name) {
  const JSON* required = tool.inputSchema["required"];
  return required && required->array() && std::ranges::find(*required->array(), JSON(name)) != required->array()->end();
}

std::string described(const ToolDefinition& tool) {
  std::string text = tool.name + ": " + tool.description;
  const JSON::Object* properties = propertiesOf(tool);
  for (const auto& [name, schema] : properties ? *properties : JSON::Object()) {
    const std::optional<std::string> description = schema.textAt("description");
    text += "\n  " + name + "=<" + schema.textAt("type").value_or("json") + ">";
    if (isRequired(tool, name)) text += " (required)";
    if (description) text += "  " + *description;
  }
  return text + "\n\n" + MCPServer::instructions();
}

std::optional<JSON> parsed(std::string_view text) {
  try {
    return JSON::parse(text);
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

/// The schema of an argument; null when the tool takes whatever is given.
const JSON* schemaOf(const ToolDefinition& tool, const std::string& name) {
  const JSON::Object* properties = propertiesOf(tool);
  if (!properties) return nullptr;
  if (properties->empty()) throw CommandUsage(tool.name + " takes no arguments");
  if (const JSON* schema = properties->find(name)) return schema;
  std::vector<std::string> names;
  for (const auto& [each, schema] : *properties) names.push_back(each);
  throw CommandUsage(tool.name + " takes " + Base::joined(names, ", ") + ", not " + name);
}

void addWord(JSON::Object& arguments, const std::string& word, const ToolDefinition& tool) {
  size_t equals = word.find('=');
  if (equals == 0 || equals == std::string::npos) {
    throw CommandUsage(word + ": arguments are name=value (plim help " + tool.name + " lists them)");
  }
  std::string name = word.substr(0, equals);
  arguments[name] = value(word.substr(equals + 1), name, schemaOf(tool, name));
}

void addObject(JSON::Object& arguments, const std::string* text) {
  std::optional<JSON> given = text ? parsed(*text) : std::nullopt;
  if (!given || !given->object()) {
    throw CommandUsage(R"(--json takes one JSON object, e.g. --json '{"app": "com.apple.TextEdit"}')");
  }
  for (const auto& [name, value] : *given->object()) arguments[name] = value;
}

Ask::Call call(const std::vector<std::string>& words, const Tools& tools) {
  const ToolDefinition& tool = toolNamed(words[0], tools);
  Ask::Call call{tool.name, {}};
  for (size_t i = 1; i < words.size(); i++) {
    if (words[i] == "--json") {
      i++;
      addObject(call.arguments, i < words.size() ? &words[i] : nullptr);
    } else {
      addWord(call.arguments, words[i], tool);
    }
  }
  return call;
}

JSON::Array contentOf(const JSON& result) {
  const JSON* content = result["content"];
  return content && content->array() ? *content->array() : JSON::Array();
}

/// The tool's own answer, which comes as a text.
std::optional<JSON> toldIn(const JSON& result) {
  const JSON::Array content = contentOf(result);
  const std::optional<std::string> text = content.empty() ? std::nullopt : content.front().textAt("text");
  return text ? parsed(*text) : std::nullopt;
}

std::vector<std::string> picturesIn(const JSON& result) {
  std::vector<std::string> pictures;
  for (const JSON& each : contentOf(result)) {
    const std::optional<std::string> data = each.textAt("data");
    if (each.textAt("type") != "image" || !data) continue;
    if (auto png = Base::fromBase64(*data)) pictures.push_back(std::move(*png));
  }
  return pictures;
}

Printed unusable(const std::string& why) { return {.errors = "plim: " + why + "\n", .exit = noDoor}; }

}  // namespace

Ask ask(const std::vector<std::string>& words, const Tools& tools) {
  bool help = !words.empty() && (words[0] == "help" || words[0] == "-h" || words[0] == "--help");
  if (words.empty() || (help && words.size() == 1)) return {Ask::Text{std::string(usageText)}};
  if (help) return {Ask::Text{described(toolNamed(words[1], tools))}};
  if (words[0] == "history") return {CallHistoryAsk::parse({words.begin() + 1, words.end()})};
  if (words[0] == "tools") return {Ask::Text{listed(tools)}};
  return {call(words, tools)};
}

JSON value(const std::string& text, const std::string& name, const JSON* schema) {
  const std::string type = schema ? schema->textAt("type").value_or("") : "";
  if (type == "string") return text;
  if (type == "integer" || type == "number") {
    if (auto number = Base::decimalNumber(text)) return *number;
    throw CommandUsage(name + " is a number, not " + text);
  }
  if (type == "boolean") {
    std::string word = Base::lower(text);
    if (word == "true" || word == "yes" || word == "1") return true;
    if (word == "false" || word == "no" || word == "0") return false;
    throw CommandUsage(name + " is true or false, not " + text);
  }
  return parsed(text).value_or(JSON(text));
}

std::string body(const Ask::Call& call) {
  return JSON{{"jsonrpc", "2.0"},
              {"id", 1},
              {"method", "tools/call"},
              {"params", JSON{{"name", call.tool}, {"arguments", call.arguments}}}}
      .encoded();
}

Printed printed(std::string_view answer, std::string folder, const std::string& stamp) {
  std::optional<JSON> read = parsed(answer);
  if (!read) return unusable("the door's answer is not JSON");
  if (const JSON* error = (*read)["error"]) return unusable(error->textAt("message").value_or("error"));
  const JSON* result = (*read)["result"];
  const std::optional<JSON> told = result ? toldIn(*result) : std::nullopt;
  if (!told) return unusable("the door's answer has no result");

  Printed printed;
  JSON::Array paths;
  if (folder.ends_with('/')) folder.pop_back();
  for (std::string& png : picturesIn(*result)) {
    std::string path = folder + "/plim-" + stamp + "-" + std::to_string(paths.size() + 1) + ".png";
    paths.push_back(path);
    printed.files.push_back({std::move(path), std::move(png)});
  }
  JSON shown = *told;
  if (shown.object() && !paths.empty()) {
    JSON::Object members = *shown.object();
    members["png_files"] = std::move(paths);
    shown = std::move(members);
  }
  printed.output = shown.encoded() + "\n";
  printed.exit = result->isTrue("isError") ? failed : 0;
  return printed;
}

}  // namespace PlimMCP::PlimCommand
