#pragma once

#include <optional>
#include <string_view>

#include "Base/JSON/JSON.h"

/// Pieces of JSON Schema, in which tools tell what arguments they take. An empty description is left out.
namespace PlimMCP::Schema {

using Base::JSON;

struct Limits {
  std::optional<double> minimum = {};
  std::optional<double> maximum = {};
};

JSON text(std::string_view description = {});
JSON flag(std::string_view description = {});
JSON whole(std::string_view description = {}, Limits limits = {});
JSON number(std::string_view description = {}, Limits limits = {});
/// One of these texts.
JSON choice(JSON::Array texts, std::string_view description = {});
/// Texts, each as `each` tells.
JSON list(std::string_view description = {}, JSON each = text());
/// An object with at least the `required` of these members; without any named, with whatever members.
JSON object(std::string_view description = {}, JSON::Object members = {}, JSON::Array required = {});
/// An object with no members but these: the arguments of a tool.
JSON arguments(JSON::Object members, JSON::Array required = {});

}  // namespace PlimMCP::Schema
