#include "PlimCore/Outline/RowWriter.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

bool holdsFocus(const AXNode& node) { return node.focused || std::ranges::any_of(node.children, holdsFocus); }

/// The name of an item of a list leaves its bullet out.
std::string_view withoutBullet(std::string_view text) {
  constexpr std::string_view bullet = "• ";
  return text.starts_with(bullet) ? text.substr(bullet.size()) : text;
}

void join(std::string& line, std::string_view next) {
  constexpr std::string_view closing = " .,;:!?)]}";
  if (next.empty()) return;
  if (!line.empty() && line.back() != ' ' && closing.find(next.front()) == std::string_view::npos) line += ' ';
  line += next;
}

}  // namespace

RowWriter::RowWriter(const OutlineStyle& style)
    : style_(style),
      most_(static_cast<size_t>(std::max<int64_t>(style.policy.agentOutlineMaxRows, 1))),
      isOwnPage_(PlimBrowser::names(style.at.app)) {}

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
  const bool outside = std::exchange(inPage_, inPage_ || (!isOwnPage_ && node.role == "AXWebArea"));
  if (!fold(node, depth)) element(node, traitsOf(node.role), depth, said);
  inPage_ = outside;
  if (!branch) return;
  inBranch_ = false;
  if (lines_ > before) leftOut_.push_back({&node, lines_ - before});
}

void RowWriter::visitChildren(const AXNode& node, int depth, std::string_view said) {
  const RoleTraits traits = traitsOf(node.role);
  if (traits.secret) return;
  const bool named = traits.control || node.role == "AXHeading" || node.role == "AXStaticText";
  const bool outside = std::exchange(inControl_, inControl_ || named);
  if (inPage_) {
    visitFlowing(node, depth, said);
  } else {
    for (const AXNode& child : node.children) visit(child, depth, said);
  }
  inControl_ = outside;
}

/// The text of an element that flows in a line with others; missing for one that stands for itself. Code and stressed
/// words have theirs inside.
std::optional<std::string> RowWriter::flowing(const AXNode& node) const {
  if (!flows(node.role)) return std::nullopt;
  std::string text = node.label.empty() && node.value ? *node.value : node.label;
  if (!text.empty()) return text;
  for (const AXNode& child : node.children) {
    std::optional<std::string> inside = flowing(child);
    if (!inside) return std::nullopt;
    text += *inside;
  }
  return text;
}

/// In a page, the pieces of text that follow each other in one element are one line.
void RowWriter::visitFlowing(const AXNode& node, int depth, std::string_view said) {
  std::string text;
  const AXNode* first = nullptr;
  size_t count = 0;
  auto end = [&] {
    if (count == 1) {
      visit(*first, depth, said);
    } else if (count > 1 && !repeats(withoutBullet(text), said)) {
      line(*first, depth, std::move(text));
    }
    text.clear();
    count = 0;
  };
  for (const AXNode& child : node.children) {
    if (std::optional<std::string> piece = flowing(child)) {
      if (count++ == 0) first = &child;
      join(text, *piece);
    } else {
      end();
      visit(child, depth, said);
    }
  }
  end();
}

/// Of many that say nothing but their role, as the colours of a palette, the last line stands for the rest.
void RowWriter::put(AXRow row, const AXNode& node) {
  constexpr size_t most = 12;
  constexpr std::string_view off = " disabled";
  const size_t end = row.text.ends_with(off) ? row.text.size() - off.size() : row.text.size();
  const bool isNameless = row.text.find(' ') >= end;
  const auto isLast = [&] {
    return rows_.back().text == row.text || rows_.back().text.starts_with(row.text + " and ");
  };
  const bool isAlike = isNameless && alike_ > 0 && rows_.back().depth == row.depth && isLast();
  alike_ = isAlike ? alike_ + 1 : isNameless;
  if (alike_ <= most) {
    rows_.push_back(std::move(row));
    nodes_.push_back(&node);
  } else {
    lines_--;
    rows_.back().text = fmt::format("{} and {} more without a name, up to e{}", row.text, alike_ - most, row.handle);
  }
}

void RowWriter::dropLast() {
  rows_.pop_back();
  nodes_.pop_back();
  lines_--;
}

void RowWriter::joinLines(Mark mark) {
  if (!isOwnPage_ || !style_.joinsLines || counting_ || lines_ - mark.lines != rows_.size() - mark.rows) return;
  const auto its = [&](const auto& all) { return std::span(all).subspan(mark.rows); };
  if (mark.rows >= rows_.size() || !rowLine_.join(its(rows_), its(nodes_), rows_[mark.rows])) return;
  while (rows_.size() > mark.rows + 1) dropLast();
  alike_ = 0;
}

void RowWriter::takeBack(std::string_view text) {
  if (!full() && !rows_.empty() && rows_.back().text == text) dropLast();
}

void RowWriter::unwrap(Mark mark, std::string_view role, bool bare) {
  const size_t added = rows_.size() - mark.rows;
  if (lines_ != mark.lines + 2 || added == 1 || (added == 0 && !bare)) return;
  if (added == 2) {
    AXRow& outer = rows_[mark.rows];
    AXRow& inner = rows_.back();
    const std::string_view says = std::string_view(outer.text).substr(role.size());
    const bool isNameless = isOwnPage_ && says.starts_with(" #") && says.find(' ', 1) == says.npos;
    if (!isNameless && inner.text.find(says) == std::string::npos) return;
    inner.depth = outer.depth;
    outer = std::move(inner);
    nodes_[mark.rows] = nodes_.back();
    return dropLast();
  }
  lines_--;
}

/// A region that holds the keyboard, or only a few lines, is shown as it is.
bool RowWriter::fold(const AXNode& node, int depth) {
  if (!style_.fold || counting_ || !AXOutline::isPageRegion(node) || holdsFocus(node)) return false;
  const size_t before = lines_;
  const bool inBranch = std::exchange(inBranch_, true);
  counting_ = true;
  visitChildren(node, depth, {});
  counting_ = false;
  inBranch_ = inBranch;
  const size_t inside = std::exchange(lines_, before) - before;
  if (inside <= 3) return false;
  add(node, depth, [&] { return folded(node, inside); });
  return true;
}

}  // namespace PlimCore
