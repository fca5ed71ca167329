#include "PlimMCP/Tools/Schema.h"

namespace PlimMCP::Schema {
namespace {

JSON::Object of(std::string_view type, std::string_view description) {
  JSON::Object schema = {{"type", type}};
  if (!description.empty()) schema["description"] = description;
  return schema;
}

JSON limited(JSON::Object schema, const Limits& limits) {
  if (limits.minimum) schema["minimum"] = *limits.minimum;
  if (limits.maximum) schema["maximum"] = *limits.maximum;
  return schema;
}

}  // namespace

JSON text(std::string_view description) { return of("string", description); }
JSON flag(std::string_view description) { return of("boolean", description); }
JSON whole(std::string_view description, Limits limits) { return limited(of("integer", description), limits); }
JSON number(std::string_view description, Limits limits) { return limited(of("number", description), limits); }

JSON choice(JSON::Array texts, std::string_view description) {
  JSON::Object schema = of("string", description);
  schema["enum"] = std::move(texts);
  return schema;
}

JSON list(std::string_view description, JSON each) {
  JSON::Object schema = of("array", description);
  schema["items"] = std::move(each);
  return schema;
}

JSON object(std::string_view description, JSON::Object members, JSON::Array required) {
  JSON::Object schema = of("object", description);
  if (!members.empty()) schema["properties"] = std::move(members);
  if (!required.empty()) schema["required"] = std::move(required);
  return schema;
}

JSON arguments(JSON::Object members, JSON::Array required) {
  JSON::Object schema = *object({}, {}, std::move(required)).object();
  schema["properties"] = std::move(members);  // also when there are none: some models refuse a tool without
  schema["additionalProperties"] = false;
  return schema;
}

}  // namespace PlimMCP::Schema
