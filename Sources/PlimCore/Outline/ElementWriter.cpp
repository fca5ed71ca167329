#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Outline/ElementLine.h"
#include "PlimCore/Outline/RowWriter.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimCore {
namespace {

/// Gathers the words that an element holds for itself, not those of other controls in it. Ends when they are long.
void gatherWords(const AXNode& node, size_t& texts, std::string& words) {
  for (const AXNode& child : node.children) {
    if (words.size() > 400) return;
    RoleTraits traits = traitsOf(child.role);
    std::string_view own = ElementLine::words(child);
    if (!own.empty() && (traits.silent || child.role == "AXCell")) {
      texts++;
      if (!words.empty()) words += ' ';
      words += own;
    } else if (!traits.control || child.role == "AXCell") {
      gatherWords(child, texts, words);
    }
  }
}

/// The views that name elements: all, and controls alone.
class ElementWriter : public RowWriter {
 public:
  explicit ElementWriter(const OutlineStyle& style) : RowWriter(style), line_(style.at, style.policy, style.filter) {}

 private:
  void element(const AXNode& node, RoleTraits traits, int depth, std::string_view said) override {
    std::string gathered;
    std::string_view words = ElementLine::words(node);
    if (words.empty() && traits.control && !node.value) words = gathered = wordsInside(node);
    if (!shows(node, traits, words, said)) return visitChildren(node, depth, said);
    add(node, depth, [&] { return line_.of(node, words); });
    visitChildren(node, depth + 1, words);
  }

  /// A control without a name is called by the words in it. Where these have lines of their own, only a single one is.
  std::string wordsInside(const AXNode& node) const {
    size_t texts = 0;
    std::string words;
    gatherWords(node, texts, words);
    return texts == 1 || style_.view == OutlineView::controls ? words : std::string();
  }

  bool shows(const AXNode& node, RoleTraits traits, std::string_view words, std::string_view said) const {
    if (node.focused || node.selected) return true;
    if (style_.view == OutlineView::controls && !traits.control && node.actions.empty()) return false;
    const bool repeats = words == said && !node.value;
    if (node.role == "AXCell") return !repeats;
    if (node.role == "AXStaticText") return !words.empty() && words != said;
    return !traits.silent || !node.actions.empty() || (!words.empty() && !repeats);
  }

  std::string folded(const AXNode& region, size_t lines) override {
    return fmt::format("{} ({} lines, root opens it)", line_.name(region), lines);
  }

  std::string more(size_t lines) override {
    std::vector<Branch> largest = leftOut();
    std::ranges::stable_sort(largest, std::ranges::greater(), &Branch::lines);
    std::string text = fmt::format(" … {} more lines", lines);
    for (size_t i = 0; i < std::min<size_t>(largest.size(), 3); i++) {
      const auto& [node, inside] = largest[i];
      if (i > 0 && inside < 5) break;
      text += fmt::format("{} e{} {} ({})", i == 0 ? ", root opens" : ",", node->handle, line_.name(*node), inside);
    }
    return text;
  }

  ElementLine line_;
};

}  // namespace

std::vector<AXRow> writeElements(std::span<const AXNode* const> roots, const OutlineStyle& style) {
  return ElementWriter(style).write(roots);
}

}  // namespace PlimCore
