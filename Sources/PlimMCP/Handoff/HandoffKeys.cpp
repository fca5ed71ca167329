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
  field("approvedBy", it.approvedBy);
}

HandoffKeys::Material HandoffKeys::prepare(const std::string& label, const std::vector<std::string>& groups) const {
  std::string value = std::string(mark) + randomToken();
  Key record{randomToken().substr(0, 6), label, groups, clock_.since1970(), tokenHash(value)};
  return {std::move(record), std::move(value)};
}

bool HandoffKeys::add(const Key& record) const {
  return store_.change([&](std::vector<Key>& keys) { keys.push_back(record); });
}

}  // namespace PlimMCP
