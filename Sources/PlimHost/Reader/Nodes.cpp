#include "PlimHost/Reader/Nodes.h"

#include <algorithm>
#include <string_view>

namespace plim_host {

using PlimCore::AXNode;

namespace {

/// What can be pressed as a rule; whether an element really can is asked only when it is to be pressed.
bool isPressed(std::string_view role) {
  constexpr std::string_view roles[] = {"AXButton", "AXMenuItem",           "AXMenuButton", "AXLink",
                                        "AXCell",   "AXDisclosureTriangle", "AXRow",        "AXTab"};
  return std::ranges::count(roles, role) > 0;
}

/// A field that you also choose in lies in a box with a list and a button, and often that box alone has a name.
constexpr size_t mostAroundField = 10;

void nameField(AXNode& in, const AXNode& box) {
  const bool named = &in != &box && !in.label.empty();
  if (named || (box.role != "AXGroup" && box.role != "AXComboBox" && box.role != "AXPopUpButton")) return;
  if (in.role == "AXTextField") in.label = box.label;
  for (AXNode& child : in.children) nameField(child, box);
}

struct Builder {
  const Desktop::Tree& tree;
  const std::optional<int64_t> first;
  size_t next = 0;

  /// The next element with all that follows it at deeper levels.
  AXNode take() {
    const Desktop::Tree::Node& it = tree.nodes[next];
    AXNode node = plim_host::node(it.properties, first ? *first + static_cast<int64_t>(next) : 0);
    // Programs call parts of a window by that name too. A cell without words is only a box.
    bool part = it.level > 1 && node.role == "AXWindow";
    bool box = node.role == "AXCell" && node.label.empty() && node.value.value_or("").empty() && !node.focused;
    if (part || box) node.role = "AXGroup";
    if (box) node.actions.clear();
    if (box && it.children > 0) node.selected = false;  // as its parts say
    next++;
    const size_t first = next;
    while (next < tree.nodes.size() && tree.nodes[next].level > it.level) node.children.push_back(take());
    if (!node.label.empty() && next - first <= mostAroundField) nameField(node, node);
    return node;
  }
};

}  // namespace

AXNode node(const Desktop::Properties& properties, int64_t handle) {
  AXNode node{.handle = handle,
              .role = properties.role,
              .label = properties.label(),
              .value = properties.value,
              .enabled = properties.enabled,
              .focused = properties.focused,
              .selected = properties.selected,
              .frame = rect(properties.frame),
              .identifier = properties.identifier,
              .answered = properties.answered};
  if (properties.readOnly) node.state = "read-only";
  if (properties.concealed) node.state = PlimCore::AXNode::hiddenState;
  if (node.role == "AXSecureTextField" && node.value && !node.value->empty()) node.value = "•";
  if (isPressed(node.role)) node.actions = {"AXPress"};
  return node;
}

std::vector<AXNode> nodes(const Desktop::Tree& tree, std::optional<int64_t> first) {
  std::vector<AXNode> all;
  Builder builder{tree, first};
  while (builder.next < tree.nodes.size()) all.push_back(builder.take());
  return all;
}

}  // namespace plim_host
