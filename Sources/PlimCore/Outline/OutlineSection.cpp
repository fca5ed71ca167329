#include "PlimCore/Outline/OutlineSection.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Outline/Roles.h"

namespace PlimCore {
namespace {

/// Gathers the largest parts of a tree that belong to a section, in reading order.
class Section {
 public:
  Section(const AXNode& heading) : heading_(heading), level_(levelOf(heading)) {}

  std::vector<const AXNode*> in(const AXNode& root) {
    visit(root);
    return std::move(parts_);
  }

 private:
  enum class At { before, inside, behind };

  /// Browsers tell the level as the heading's value. Without one all headings are of the same level.
  static int64_t levelOf(const AXNode& heading) {
    return heading.value ? Base::wholeNumber(*heading.value).value_or(0) : 0;
  }

  bool ends(const AXNode& node) const {
    if (traitsOf(node.role).region) return true;
    if (node.role != OutlineSection::heading) return false;
    int64_t level = levelOf(node);
    return level == 0 || level_ == 0 || level <= level_;
  }
  bool holdsEnd(const AXNode& node) const {
    return ends(node) || std::ranges::any_of(node.children, [this](const AXNode& child) { return holdsEnd(child); });
  }

  void visit(const AXNode& node) {
    if (&node == &heading_) {
      parts_.push_back(&node);
      at_ = At::inside;
      return;
    }
    if (at_ == At::inside) {
      if (ends(node)) {
        at_ = At::behind;
        return;
      }
      if (!holdsEnd(node)) {
        parts_.push_back(&node);
        return;
      }
    }
    const At before = at_;
    for (const AXNode& child : node.children) {
      if (at_ == At::behind) return;
      visit(child);
    }
    if (before == At::before && at_ == At::inside && traitsOf(node.role).border) at_ = At::behind;
  }

  const AXNode& heading_;
  const int64_t level_;
  At at_ = At::before;
  std::vector<const AXNode*> parts_;
};

}  // namespace

std::optional<std::vector<AXRow>> OutlineSection::rows(const AXNode& root, int64_t handle, const OutlineStyle& style) {
  const AXNode* start = root.find(handle);
  if (!start || start->role != heading) return std::nullopt;
  return AXOutline::rows(Section(*start).in(root), style);
}

}  // namespace PlimCore
