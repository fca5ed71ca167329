#include "PlimMCP/Tools/ToolArguments.h"

#include <cmath>

#include "PlimCore/Outline/ElementID.h"

namespace PlimMCP::ToolArguments {
namespace {

[[noreturn]] void refuse(std::string_view key, std::string_view must) {
  throw ArgumentError(std::string(key) + " " + std::string(must));
}

/// 2^63, the first number that 64 bits with a sign do not hold.
constexpr double tooLarge = 9223372036854775808.0;

}  // namespace

std::string string(std::string_view key, const JSON::Object& arguments) {
  const JSON* value = arguments.find(key);
  if (!value) refuse(key, "is required and is text; " + sent(arguments));
  if (!value->string()) refuse(key, "is text, not " + std::string(value->kind()));
  return *value->string();
}

std::optional<std::string> optionalString(std::string_view key, const JSON::Object& arguments) {
  const JSON* value = arguments.find(key);
  if (!value) return std::nullopt;
  if (!value->string()) refuse(key, "is text");
  return *value->string();
}

std::optional<std::string> field(const JSON::Object& arguments) {
  std::optional<std::string> element = optionalString("element", arguments);
  if (element && element != PlimCore::ElementID::focused && !PlimCore::ElementID::parse(*element)) {
    refuse("element", R"(is an id from observe, like s3.e17, or "focused")");
  }
  return element;
}

std::optional<int64_t> integer(std::string_view key, const JSON::Object& arguments) {
  const JSON* value = arguments.find(key);
  if (!value) return std::nullopt;
  const JSON::Number* number = value->exactNumber();
  if (!number) refuse(key, "is a number");
  if (const auto* whole = std::get_if<int64_t>(&number->whole)) return *whole;
  bool fits = number->value >= -tooLarge && number->value < tooLarge && std::trunc(number->value) == number->value;
  if (!fits) refuse(key, "is a whole number");
  return static_cast<int64_t>(number->value);
}

std::optional<double> number(std::string_view key, const JSON::Object& arguments) {
  const JSON* value = arguments.find(key);
  if (!value) return std::nullopt;
  if (!value->number()) refuse(key, "is a number");
  return value->number();
}

bool boolean(std::string_view key, const JSON::Object& arguments, bool missing) {
  const JSON* value = arguments.find(key);
  if (!value) return missing;
  if (!value->boolean()) refuse(key, "is true or false");
  return *value->boolean();
}

std::optional<Observe> observe(const JSON::Object& arguments) {
  const JSON* value = arguments.find("observe");
  if (!value || value->isNull()) return std::nullopt;
  const auto wanted = Base::fromText<Observe>(value->string() ? *value->string() : value->encoded());
  if (!wanted) refuse("observe", "is true, false or delta");
  return wanted;
}

std::string sent(const JSON::Object& arguments) {
  if (arguments.empty()) return "the call sent no arguments";
  std::string keys;
  for (const auto& [key, value] : arguments) keys += (keys.empty() ? "" : ", ") + key;
  return "the call sent " + keys;
}

}  // namespace PlimMCP::ToolArguments
