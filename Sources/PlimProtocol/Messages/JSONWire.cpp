#include "PlimProtocol/Messages/JSONWire.h"

#include <algorithm>
#include <cmath>

namespace PlimProtocol::JSONWire {
namespace {

bool finite(const Base::JSON& json) {
  if (std::optional<double> number = json.number()) return std::isfinite(*number);
  if (auto* items = json.array()) return std::ranges::all_of(*items, finite);
  if (!json.object()) return true;
  return std::ranges::all_of(*json.object(), [](const auto& member) { return finite(member.second); });
}

}  // namespace

std::string text(const Base::JSON& json) {
  return finite(json) ? json.encoded({.escapeSlash = true, .exactWholes = true}) : "{}";
}

}  // namespace PlimProtocol::JSONWire
