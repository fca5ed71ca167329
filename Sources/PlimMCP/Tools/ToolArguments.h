#pragma once

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "Base/JSON/Record.h"
#include "PlimCore/Actions/Action.h"

namespace PlimMCP {

using Base::JSON;

/// An argument of a tool call is missing or wrong; `what()` names it and says what it must be.
struct ArgumentError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// What an agent wants to read of the window after an action.
enum class Observe { whole, changes, nothing };
constexpr auto textsOf(Observe) {
  return Base::texts<Observe>({{Observe::whole, "true"}, {Observe::nothing, "false"}, {Observe::changes, "delta"}});
}

/// An action as an agent asked for it.
struct DecodedAction {
  PlimCore::Action action;
  std::optional<std::string> screenshot = {};  ///< in whose pixels the action's points are
  bool operator==(const DecodedAction&) const = default;
};

/// Reads the arguments of tool calls. What reads throws ArgumentError.
namespace ToolArguments {

std::string string(std::string_view key, const JSON::Object& arguments);
std::optional<std::string> optionalString(std::string_view key, const JSON::Object& arguments);
/// The id at "element", if there.
std::optional<std::string> field(const JSON::Object& arguments);
/// A whole number.
std::optional<int64_t> integer(std::string_view key, const JSON::Object& arguments);
std::optional<double> number(std::string_view key, const JSON::Object& arguments);
/// True or false; `missing` when it is not there.
bool boolean(std::string_view key, const JSON::Object& arguments, bool missing);

/// Missing when the call does not say. Clients send it as a text or as a boolean.
std::optional<Observe> observe(const JSON::Object& arguments);

/// "the call sent app, text", to end a message with.
std::string sent(const JSON::Object& arguments);

/// The arguments of the tool that stands for an action.
DecodedAction decode(PlimCore::ActionName name, const JSON::Object& arguments);

}  // namespace ToolArguments

}  // namespace PlimMCP
