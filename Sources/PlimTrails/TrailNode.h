#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Outline/AXNode.h"

namespace PlimTrails {

/// The identifier where it stays with its element. One with a number or a mark of libraries in it, as ":r3:" or
/// "item-2", was mostly made by counting, and is another element's as soon as the page has one more.
std::optional<std::string> lasting(const std::optional<std::string>& identifier);

/// An element of a screen, as far as trails look at it.
struct TrailNode {
  int64_t handle = 0;
  std::string role;
  std::string label;
  std::optional<std::string> value;
  std::optional<std::string> identifier;
  std::vector<TrailNode> children;

  /// Of a password field it takes nothing that the field holds, so that no check can ask for it.
  static TrailNode of(const PlimCore::AXNode& node);

  /// Whether it has a label or an identifier that lasts.
  bool named() const { return !label.empty() || !lasting(identifier).value_or("").empty(); }
  /// A text that stays the same while the element holds still: it tells its place, its value and the size of the whole
  /// tree. Missing when this tree has no such element.
  std::optional<std::string> steadiness(int64_t handle) const;

  bool operator==(const TrailNode&) const = default;
};

/// Every node of a tree, each before its children. Points into the tree.
class TrailWalk {
 public:
  explicit TrailWalk(const TrailNode& root) { add(root, none); }

  size_t size() const { return entries_.size(); }
  const TrailNode& operator[](size_t at) const { return *entries_[at].node; }
  std::optional<size_t> parent(size_t at) const {
    return entries_[at].parent == none ? std::nullopt : std::optional(entries_[at].parent);
  }
  /// Whether a node is that one or lies in it.
  bool isInside(size_t node, size_t of) const { return node >= of && node < entries_[of].end; }
  /// The node's parent first, the root last.
  std::vector<const TrailNode*> ancestors(size_t at) const;
  /// The first node with that handle.
  std::optional<size_t> find(int64_t handle) const;

 private:
  static constexpr size_t none = SIZE_MAX;
  struct Entry {
    const TrailNode* node;
    size_t parent;
    size_t end = 0;  ///< behind the last one that lies in it
  };
  void add(const TrailNode& node, size_t parent);

  std::vector<Entry> entries_;
};

}  // namespace PlimTrails
