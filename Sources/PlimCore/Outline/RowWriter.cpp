#include "PlimCore/Outline/RowWriter.h"

#include <algorithm>
#include <utility>

#include "PlimCore/Settings/Policy.h"

namespace PlimCore {
namespace {

bool holdsFocus(const AXNode& node) { return node.focused || std::ranges::any_of(node.children, holdsFocus); }

}  // namespace

RowWriter::RowWriter(const OutlineStyle& style)
    : style_(style), most_(static_cast<size_t>(std::max<int64_t>(style.policy.agentOutlineMaxRows, 1))) {}

std::vector<AXRow> RowWriter::write(std::span<const AXNode* const> roots) {
  rows_.reserve(std::min<size_t>(most_, 512));
  for (const AXNode* root : roots) {
    // The application has no element id, and its name stands beside the outline.
    if (root->role == "AXApplication") {
      visitChildren(*root, 0, {});
    } else {
      visit(*root, 0, {});
    }
  }
  if (lines_ > rows_.size()) rows_.back().text += more(lines_ - rows_.size());
  return std::move(rows_);
}

void RowWriter::visit(const AXNode& node, int depth, std::string_view said) {
  const bool branch = !inBranch_ && full();
  const size_t before = lines_;
  if (branch) inBranch_ = true;
  if (!fold(node, depth)) element(node, traitsOf(node.role), depth, said);
  if (!branch) return;
  inBranch_ = false;
  if (lines_ > before) leftOut_.push_back({&node, lines_ - before});
}

void RowWriter::visitChildren(const AXNode& node, int depth, std::string_view said) {
  for (const AXNode& child : node.children) visit(child, depth, said);
}

/// A region that holds the keyboard, or no more than a line, is shown as it is.
bool RowWriter::fold(const AXNode& node, int depth) {
  if (!style_.fold || counting_ || !AXOutline::isPageRegion(node) || holdsFocus(node)) return false;
  const size_t before = lines_;
  const bool inBranch = std::exchange(inBranch_, true);
  counting_ = true;
  visitChildren(node, depth, {});
  counting_ = false;
  inBranch_ = inBranch;
  const size_t inside = std::exchange(lines_, before) - before;
  if (inside < 2) return false;
  add(node, depth, [&] { return folded(node, inside); });
  return true;
}

}  // namespace PlimCore
