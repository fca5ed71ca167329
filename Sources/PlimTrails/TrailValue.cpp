#include "PlimTrails/TrailValue.h"

#include <algorithm>
#include <cmath>

#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimTrails/TrailWords.h"

namespace PlimTrails {

using Base::JSON;

bool TrailParams::validName(std::string_view name) {
  constexpr std::string_view allowed = "abcdefghijklmnopqrstuvwxyz0123456789_";
  return !name.empty() && name.size() <= 32 && name.find_first_not_of(allowed) == std::string_view::npos;
}

std::string TrailParams::mark(std::string_view name) { return "{{param:" + std::string(name) + "}}"; }

bool TrailParams::tells(std::string_view text) {
  while (!text.empty()) {
    const size_t end = text.starts_with("{{param:") || text.starts_with("{{vault:") ? text.find("}}") : text.npos;
    if (end == text.npos && !Base::ASCII::isSpace(text.front())) return true;
    text.remove_prefix(end == text.npos ? 1 : end + 2);
  }
  return false;
}

bool TrailParams::isPath(std::string_view text) { return text.starts_with('/') || text.starts_with("~/"); }

TrailParameters TrailParams::withFiles(TrailParameters params) {
  constexpr std::string_view scheme = "file://";
  TrailParameters all = params;
  for (const auto& [name, text] : params) {
    const bool isAddress = text.starts_with("file:///");
    const std::string path =
        isAddress ? Base::percentDecoded(std::string_view(text).substr(scheme.size())).value_or(text) : text;
    all[name + "/path"] = path;
    const std::string file = isPath(path) ? path.substr(path.rfind('/') + 1) : path;
    all[name + "/file"] = file;
    all[name + "/name"] = file.substr(0, std::max<size_t>(file.rfind('.'), 1));
  }
  return all;
}

std::vector<std::string> strings(const TrailValue& value) {
  std::vector<std::string> texts;
  auto add = [&](const JSON& inside) {
    std::vector<std::string> more = strings(inside);
    std::ranges::move(more, std::back_inserter(texts));
  };
  if (value.string()) texts.push_back(*value.string());
  if (value.array()) std::ranges::for_each(*value.array(), add);
  if (value.object()) {
    for (const auto& [key, inside] : *value.object()) add(inside);
  }
  return texts;
}

namespace {

std::string shownNumber(const JSON::Number& number) {
  constexpr double beyond = 9223372036854775808.0;  // 2^63
  const double value = number.value;
  if (const int64_t* whole = std::get_if<int64_t>(&number.whole)) return std::to_string(*whole);
  if (value == std::trunc(value) && value >= -beyond && value < beyond) {
    return std::to_string(static_cast<int64_t>(value));
  }
  return Base::text(value);
}

}  // namespace

std::string shown(const TrailValue& value) {
  switch (value.kindOf()) {
    case JSON::Kind::string:
      return "\"" + *value.string() + "\"";
    case JSON::Kind::number:
      return shownNumber(*value.exactNumber());
    case JSON::Kind::boolean:
      return *value.boolean() ? "true" : "false";
    case JSON::Kind::object:
      return "{…}";
    case JSON::Kind::null:
      return "null";
    case JSON::Kind::array:
      break;
  }
  std::vector<std::string> parts;
  for (const JSON& each : *value.array()) parts.push_back(each.string() ? *each.string() : shown(each));
  return Base::joined(parts, " > ");
}

TrailValue filled(const TrailValue& value, const TrailParameters& params) {
  return value.mappingStrings({}, [&](const std::string& text) {
    std::string full = text;
    for (const auto& [name, given] : params) full = Base::replaced(full, TrailParams::mark(name), given);
    return full;
  });
}

TrailValue marked(const TrailValue& value, const TrailParameters& params) {
  return value.mappingStrings({}, [&](const std::string& text) {
    auto found = std::ranges::find(params, text, &TrailParameters::value_type::second);
    return found == params.end() ? text : TrailParams::mark(found->first);
  });
}

namespace {

constexpr std::string_view address = "url";

/// As addresses have them.
TrailParameters encoded(TrailParameters params) {
  for (auto& [name, text] : params) text = Base::percentEncoded(text, "/");
  return params;
}

}  // namespace

TrailValue filledArgument(const std::string& name, const TrailValue& value, const TrailParameters& params) {
  const std::string* text = value.string();
  // One that is a parameter as a whole is an address itself.
  const bool isWhole =
      text && std::ranges::any_of(params, [&](const auto& each) { return *text == TrailParams::mark(each.first); });
  return filled(value, name == address && !isWhole ? encoded(params) : params);
}

TrailValue markedArgument(const std::string& name, const TrailValue& value, const TrailParameters& params) {
  constexpr std::string_view fixed[] = {"app", "bundle_id", "key"};  // they name no entry
  const TrailValue whole = marked(value, params);
  if (std::ranges::find(fixed, name) != std::end(fixed)) return whole;
  return whole.mappingStrings({}, [&](const std::string& text) {
    const std::string within = TrailWords::marked(text, params);
    return name == address ? TrailWords::marked(within, encoded(params)) : within;
  });
}

}  // namespace PlimTrails
