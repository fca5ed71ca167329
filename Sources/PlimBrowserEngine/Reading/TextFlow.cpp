#include "PlimBrowserEngine/Reading/TextFlow.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Outline/Roles.h"

namespace PlimBrowserEngine {
namespace {

using PlimCore::AXNode;
using Rect = AXNode::Rect;

constexpr size_t fewLines = 12;    // a text of so many is one element
constexpr size_t partLines = 300;  // a longer one has parts of so many

bool isBlank(char each) { return each == ' ' || each == '\n' || each == '\t' || each == '\r' || each == '\f'; }

Rect around(const Rect& a, const Rect& b) {
  const double x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.y + a.height, b.y + b.height) - y};
}

/// Without the empty lines at both ends, and without blanks behind it: those before it may be its indentation.
std::string_view withoutEnds(std::string_view text) {
  const size_t first = std::ranges::find_if_not(text, isBlank) - text.begin();
  if (first == text.size()) return {};
  const size_t begin = text.rfind('\n', first);
  text.remove_prefix(begin == std::string_view::npos ? 0 : begin + 1);
  while (isBlank(text.back())) text.remove_suffix(1);
  return text;
}

}  // namespace

bool saysSomething(std::string_view text) {
  const std::u32string points = Base::codePoints(text);
  return std::ranges::any_of(points, [](char32_t each) { return Base::isAlphanumeric(each); });
}

void appendFlowing(std::string& line, std::string_view text) {
  constexpr char32_t softHyphen = U'\u00AD', noWidth = U'\u200B';
  for (size_t at = 0; at < text.size();) {
    if (isBlank(text[at])) {
      if (!line.empty() && !isBlank(line.back())) line += ' ';
      at++;
      continue;
    }
    const size_t from = at;
    const char32_t point = Base::nextCodePoint(text, at);
    if (point == softHyphen || point == noWidth) continue;
    // A narrow or unbroken blank reads like any other.
    Base::isWhiteSpace(point) ? line += ' ' : line.append(text, from, at - from);
  }
}

TextFlow::Line& TextFlow::line() {
  if (!line_) line_ = Line{.node = {.role = "AXStaticText"}, .own = {}};
  return *line_;
}

void TextFlow::text(AXNode piece, bool asWritten) {
  Line& its = line();
  std::string& words = its.node.label;
  if (piece.label.empty()) return;
  if (count_++ == 0) beginsBlank_ = isBlank(piece.label.front());
  endsBlank_ = isBlank(piece.label.back());
  its.starts.emplace_back(words.size(), piece.handle);
  const size_t before = words.size();
  if (asWritten) {
    words += piece.label;
    its.asWritten = true;
  } else {
    appendFlowing(words, piece.label);
  }
  its.own.append(words, before);
  if (its.node.handle == 0) its.node.handle = piece.handle;
  if (piece.frame) its.node.frame = its.node.frame ? around(*its.node.frame, *piece.frame) : *piece.frame;
}

void TextFlow::blank() {
  if (line_ && !line_->asWritten) appendFlowing(line_->node.label, " ");
  if (count_ == 0) beginsBlank_ = true;
  endsBlank_ = true;
}

void TextFlow::lineBreak() {
  if (!line_) return;
  std::string& words = line_->node.label;
  while (words.ends_with(' ')) words.pop_back();
  words += '\n';
}

void TextFlow::link(AXNode link, const TextFlow& inside) {
  Line& its = line();
  count_++;
  if (inside.beginsBlank_) blank();
  appendFlowing(its.node.label, link.label);
  if (link.frame) its.node.frame = its.node.frame ? around(*its.node.frame, *link.frame) : *link.frame;
  its.node.children.push_back(std::move(link));
  endsBlank_ = false;
  if (inside.endsBlank_) blank();
}

void TextFlow::push(AXNode node) {
  end();
  count_++;
  // The text before a field is often its name.
  const bool isSaid = !nodes_.empty() && nodes_.back().role == "AXStaticText" && nodes_.back().children.empty() &&
                      nodes_.back().label == node.label && PlimCore::traitsOf(node.role).control;
  if (isSaid) nodes_.pop_back();
  nodes_.push_back(std::move(node));
}

void TextFlow::end() {
  if (!line_) return;
  Line its = *std::exchange(line_, std::nullopt);
  AXNode& node = its.node;
  if (its.asWritten && node.children.empty()) return endWritten(std::move(node), its.starts);
  node.label = std::string(Base::trimmed(node.label));
  // A box to tick is called by the line behind it.
  const bool isSaid =
      !nodes_.empty() && PlimCore::traitsOf(nodes_.back().role).toggle && nodes_.back().label == node.label;
  if (isSaid || (!node.children.empty() && !saysSomething(its.own))) {
    std::ranges::move(node.children, std::back_inserter(nodes_));
  } else if (!node.label.empty()) {
    nodes_.push_back(std::move(node));
  }
}

void TextFlow::endWritten(AXNode node, const std::vector<std::pair<size_t, int64_t>>& starts) {
  const std::string whole = std::move(node.label);
  const std::string_view text = withoutEnds(whole);
  if (text.empty()) return;
  const std::vector<std::string_view> lines = Base::split(text, '\n', true);
  if (lines.size() <= fewLines) {
    node.label = std::string(text);
    node.asWritten = true;
    nodes_.push_back(std::move(node));
    return;
  }
  std::vector<AXNode> parts;
  auto piece = starts.begin();
  for (size_t i = 0; i < lines.size(); i++) {
    if (i % partLines == 0) {
      AXNode& part = parts.emplace_back(AXNode{.role = "AXGroup", .frame = node.frame});
      found_.push_back(found_[static_cast<size_t>(node.handle - 1)]);
      part.handle = static_cast<int64_t>(found_.size());
      if (lines.size() > partLines) {
        part.label = fmt::format("lines {} to {}", i + 1, std::min(i + partLines, lines.size()));
      }
    }
    if (Base::trimmed(lines[i]).empty()) continue;
    const auto at = static_cast<size_t>(lines[i].data() - whole.data());
    while (std::next(piece) != starts.end() && std::next(piece)->first <= at) ++piece;
    found_.push_back(found_[static_cast<size_t>(piece->second - 1)]);
    parts.back().children.push_back({.handle = static_cast<int64_t>(found_.size()),
                                     .role = "AXStaticText",
                                     .label = std::string(lines[i]),
                                     .frame = node.frame,
                                     .asWritten = true});
  }
  std::ranges::move(parts, std::back_inserter(nodes_));
}

std::vector<AXNode> TextFlow::take() {
  end();
  return std::move(nodes_);
}

}  // namespace PlimBrowserEngine
