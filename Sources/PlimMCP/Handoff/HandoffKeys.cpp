#include "PlimMCP/Handoff/HandoffKeys.h"

namespace PlimMCP {
namespace {

/// Lets people and scanners see what the secret is.
constexpr std::string_view mark = "phk_";

}  // namespace

BASE_FIELDS(HandoffKey) {
  field("id", it.id);
  field("label", it.label);
  field("groups", it.groups);
  field("made", it.made);
  field("hash", it.hash);
}

std::optional<HandoffKeys::Issued> HandoffKeys::issue(const std::string& label,
                                                      const std::vector<std::string>& groups) const {
  Issued made{.id = randomToken().substr(0, 6), .key = std::string(mark) + randomToken()};
  const Key record{made.id, label, groups, clock_.since1970(), tokenHash(made.key)};
  if (!store_.change([&](std::vector<Key>& keys) { keys.push_back(record); })) return std::nullopt;
  return made;
}

}  // namespace PlimMCP
