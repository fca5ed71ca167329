#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Outline/ElementLine.h"
#include "PlimCore/Outline/RowWriter.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

/// The views that name elements: all, and controls alone.
class ElementWriter : public RowWriter {
 public:
  explicit ElementWriter(const OutlineStyle& style) : RowWriter(style), line_(style.at, style.policy, style.filter) {}

 private:
  void element(const AXNode& node, RoleTraits traits, int depth, std::string_view said) override {
    std::string gathered;
    std::string_view words = ElementLine::words(node);
    if (words.empty() && traits.control && !traits.secret && !node.value) words = gathered = wordsInside(node);
    if (!shows(node, traits, words, said)) return visitChildren(node, depth, said);
    if (traits.control && !words.empty() && lastIsText()) takeBack("AXStaticText \"" + std::string(words) + "\"");
    const Mark before = mark();
    add(node, depth, [&] { return line_.of(node, words); });
    if (traits.control && node.value && !node.children.empty()) {
      // The texts in a field are its value once more.
      visitChildren(node, depth + 1, std::string(words) + "\n" + *node.value);
    } else {
      visitChildren(node, depth + 1, words);
    }
    // A row around a single control is left out, and so is a button around itself.
    const bool isList = isOwnPage() && (node.role == "AXList" || node.role == "AXTable");
    const bool wraps = node.role == "AXRow" || node.role == "AXCell" || isList;
    const bool bare = wraps && words.empty() && !node.selected && !node.focused && node.state.empty();
    if (traits.control || isList) unwrap(before, wraps ? std::string_view(node.role) : std::string_view(), bare);
    joinLines(before);
  }

  bool lastIsText() const { return last() && last()->text.starts_with("AXStaticText"); }

  /// Whether the line before is a control that is called so.
  bool isCaptionOfLast(std::string_view words) const {
    return lastNode() && traitsOf(lastNode()->role).control && ElementLine::words(*lastNode()) == words;
  }

  /// A control without a name is called by the words in it, as far as these have no lines of their own.
  std::string wordsInside(const AXNode& node) const {
    const ElementLine::Inside words = ElementLine::wordsInside(node);
    if (words.texts == 1) return words.all;
    return style_.view == OutlineView::controls ? words.outsideOfCells : std::string();
  }

  bool flows(std::string_view role) const override {
    return role == "AXStaticText" && style_.view != OutlineView::controls;
  }

  void line(const AXNode& first, int depth, std::string text) override {
    AXNode whole{.handle = first.handle, .role = first.role, .label = std::move(text)};
    add(first, depth, [&] { return line_.of(whole, ElementLine::words(whole)); });
  }

  bool shows(const AXNode& node, RoleTraits traits, std::string_view words, std::string_view said) const {
    if (node.focused || node.selected || !node.state.empty()) return true;
    if (style_.view == OutlineView::controls && !traits.control && node.actions.empty()) return false;
    if (node.role == "AXStaticText") return !words.empty() && !repeats(words, said) && !isCaptionOfLast(words);
    const bool repeated = words == said && !node.value;
    if (node.role == "AXCell") return !repeated && node.value != "";  // an empty one of a sheet
    return !traits.silent || !node.actions.empty() || (!words.empty() && !repeated && !repeats(words, said));
  }

  std::string folded(const AXNode& region, size_t lines) override {
    return fmt::format("{} ({} lines, root opens it)", line_.name(region), lines);
  }

  /// Names the parts that are worth opening. Where each holds next to nothing, only a search gets on.
  std::string more(size_t lines) override {
    std::vector<Branch> parts = sections();
    std::ranges::stable_sort(parts, std::ranges::greater(), &Branch::lines);
    std::string text = fmt::format(" … {} more lines", lines);
    if (parts.empty() || parts.front().lines * 20 < lines) return text + ", find looks through them";
    for (size_t i = 0; i < std::min<size_t>(parts.size(), 3); i++) {
      const auto& [node, inside] = parts[i];
      if (i > 0 && inside < 5) break;
      text += fmt::format("{} e{} {} ({})", i == 0 ? ", root opens" : ",", node->handle, line_.name(*node), inside);
    }
    return text;
  }

  /// What is left out, each heading with what follows it: so `root` opens them.
  std::vector<Branch> sections() const {
    std::vector<Branch> parts;
    for (const Branch& each : leftOut()) {
      const bool follows = !parts.empty() && parts.back().node->role == "AXHeading" && each.node->role != "AXHeading" &&
                           !traitsOf(each.node->role).region;
      if (follows) {
        parts.back().lines += each.lines;
      } else {
        parts.push_back(each);
      }
    }
    return parts;
  }

  ElementLine line_;
};

}  // namespace

std::vector<AXRow> writeElements(std::span<const AXNode* const> roots, const OutlineStyle& style) {
  return ElementWriter(style).write(roots);
}

}  // namespace PlimCore
