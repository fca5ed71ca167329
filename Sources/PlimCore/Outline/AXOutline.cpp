#include "PlimCore/Outline/AXOutline.h"

#include "Base/Text/Text.h"
#include "PlimCore/Outline/ElementLine.h"
#include "PlimCore/Outline/Roles.h"
#include "PlimCore/Outline/RowWriter.h"
#include "PlimCore/Secrets/SecretFilter.h"

namespace PlimCore {

bool AXOutline::isPageRegion(const AXNode& node) { return traitsOf(node.role).region; }

std::vector<AXRow> AXOutline::rows(std::span<const AXNode* const> roots, const OutlineStyle& style) {
  return style.view == OutlineView::text ? writeWords(roots, style) : writeElements(roots, style);
}

std::vector<AXRow> AXOutline::rows(const AXNode& root, const OutlineStyle& style) {
  const AXNode* roots[] = {&root};
  return rows(roots, style);
}

void AXOutline::write(std::string& out, const AXRow& row, OutlineView view) {
  if (view != OutlineView::text) {
    out.append(static_cast<size_t>(row.depth), ' ').append("e").append(std::to_string(row.handle)).append(" ");
  }
  out += row.text;
}

std::string AXOutline::text(std::span<const AXRow> rows, OutlineView view) {
  std::string out;
  out.reserve(rows.size() * 48);
  const AXRow* before = nullptr;
  for (const AXRow& row : rows) {
    if (view == OutlineView::text && before && before->text == row.text) continue;
    if (before) out += '\n';
    write(out, row, view);
    before = &row;
  }
  return out;
}

std::string AXOutline::head(std::string_view text, size_t count) {
  std::string_view kept = Base::first(text, count);
  if (kept.size() == text.size()) return std::string(text);
  if (text[kept.size()] == '\n') return std::string(kept);
  size_t end = kept.rfind('\n');
  return std::string(kept.substr(0, end));
}

std::string AXOutline::cut(std::string_view text, size_t count, const TextSource& from, const SecretFilter& filter) {
  std::string shown = filter.hide(text, from);
  if (shown.find_first_of("\n\r\v\f\xC2\xE2") != std::string::npos) {
    // A line break takes a character as a space does, so what lies behind the cut need not be looked at.
    shown = Base::joined(Base::lines(Base::first(shown, count + 1)), " ");
  }
  return Base::shortened(shown, count);
}

std::string AXOutline::describe(const AXNode& node, const TextPlace& at, const CorePolicy& policy,
                                const SecretFilter& filter) {
  const bool isNamed = !ElementLine::words(node).empty() || node.value || !traitsOf(node.role).control;
  const std::string inside = isNamed ? std::string() : ElementLine::wordsInside(node).all;
  return ElementLine(at, policy, filter).of(node, isNamed ? ElementLine::words(node) : std::string_view(inside));
}

namespace {

class Search {
 public:
  Search(const AXOutline::Sought& sought, size_t limit, const TextPlace& at, const SecretFilter& filter)
      : sought_(sought),
        text_(Base::joined(Base::words(sought.text.value_or("")), " ")),
        limit_(limit),
        source_(TextSource::element({}, at)),
        filter_(filter) {}

  std::vector<const AXNode*> in(const AXNode& root) {
    visit(root);
    return std::move(found_);
  }

 private:
  void visit(const AXNode& node) {
    if (found_.size() >= limit_) return;
    const size_t before = found_.size();
    const bool isSecret = traitsOf(node.role).secret;
    const bool own = node.handle != 0 && fits(node);
    // A line of text gives way to the link in it that says the same.
    const bool isLine = node.role == "AXStaticText" && !node.children.empty();
    if (own && !isLine) {
      // Nor is the caption before a field meant where the field has its name.
      const bool isCaption = traitsOf(node.role).control && !found_.empty() && found_.back()->role == "AXStaticText" &&
                             found_.back()->label == node.label;
      if (isCaption) found_.pop_back();
      found_.push_back(&node);
    }
    // Whether a password holds a text is no agent's to learn.
    if (!isSecret) {
      for (const AXNode& child : node.children) visit(child);
    }
    if (found_.size() > before || node.handle == 0 || isSecret || (own && !isLine)) return;
    if (own || fitsByWordsInside(node)) found_.push_back(&node);
  }

  bool fits(const AXNode& node) {
    if (sought_.role && node.role != *sought_.role) return false;
    if (!sought_.text) return true;
    source_.role = node.role;
    return shows(node.label) || (node.value && !traitsOf(node.role).secret && shows(*node.value));
  }
  /// A row without a name is called by what it holds.
  bool fitsByWordsInside(const AXNode& node) {
    if (!sought_.text || !node.label.empty() || node.value || !traitsOf(node.role).control) return false;
    if (sought_.role && node.role != *sought_.role) return false;
    source_.role = node.role;
    return shows(ElementLine::wordsInside(node).all);
  }
  /// Few texts hold what is looked for, so only those pass the filter.
  bool shows(std::string_view words) const { return holds(words) && holds(filter_.hide(words, source_)); }
  /// All blanks are one: nobody sees which a text has.
  bool holds(std::string_view words) const {
    std::string plain;
    if (words.find_first_of("\n\t\xC2\xE2\xE3") != std::string_view::npos) {  // with which wide and narrow ones begin
      plain = Base::joined(Base::words(words), " ");
      words = plain;
    }
    return sought_.exact ? Base::sameIgnoringCase(Base::trimmed(words), text_)
                         : Base::containsIgnoringCase(words, text_);
  }

  const AXOutline::Sought& sought_;
  const std::string text_;
  const size_t limit_;
  TextSource source_;  ///< the place with the role of the element at hand
  const SecretFilter& filter_;
  std::vector<const AXNode*> found_;
};

}  // namespace

std::vector<const AXNode*> AXOutline::find(const AXNode& root, const Sought& sought, size_t limit, const TextPlace& at,
                                           const SecretFilter& filter) {
  return Search(sought, limit, at, filter).in(root);
}

}  // namespace PlimCore
