#include "PlimTrails/TrailNode.h"

#include <algorithm>
#include <string_view>

#include "PlimCore/Outline/Roles.h"

namespace PlimTrails {

std::optional<std::string> lasting(const std::optional<std::string>& identifier) {
  const std::string_view text = identifier ? std::string_view(*identifier) : std::string_view();
  const bool isCounted =
      text.find_first_of("0123456789:") != text.npos || text.starts_with("_r_") || text.starts_with("«");
  return isCounted ? std::nullopt : identifier;
}

TrailNode TrailNode::of(const PlimCore::AXNode& node) {
  TrailNode made{node.handle, node.role, node.label, node.value, node.identifier, {}};
  if (PlimCore::traitsOf(node.role).secret) {
    made.value.reset();
    return made;
  }
  if (node.role == "AXTab" && !node.value) made.value = node.selected ? "1" : "0";
  made.children.reserve(node.children.size());
  for (const PlimCore::AXNode& child : node.children) made.children.push_back(of(child));
  return made;
}

std::optional<std::string> TrailNode::steadiness(int64_t wanted) const {
  const TrailWalk walk(*this);
  const std::optional<size_t> at = walk.find(wanted);
  if (!at) return std::nullopt;
  std::string text = std::to_string(walk.size()) + "/" + walk[*at].value.value_or("");
  auto add = [&](const TrailNode& each) {
    text.append("/").append(each.role).append("|").append(each.label).append("|").append(each.identifier.value_or(""));
  };
  add(walk[*at]);
  for (const TrailNode* each : walk.ancestors(*at)) add(*each);
  return text;
}

void TrailWalk::add(const TrailNode& node, size_t parent) {
  const size_t at = entries_.size();
  entries_.push_back({&node, parent});
  for (const TrailNode& child : node.children) add(child, at);
  entries_[at].end = entries_.size();
}

std::vector<const TrailNode*> TrailWalk::ancestors(size_t at) const {
  std::vector<const TrailNode*> chain;
  while ((at = entries_[at].parent) != none) chain.push_back(entries_[at].node);
  return chain;
}

std::optional<size_t> TrailWalk::find(int64_t handle) const {
  auto found = std::ranges::find(entries_, handle, [](const Entry& each) { return each.node->handle; });
  return found == entries_.end() ? std::nullopt : std::optional(static_cast<size_t>(found - entries_.begin()));
}

}  // namespace PlimTrails
