#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Secrets/TextSource.h"

namespace PlimCore {

struct CorePolicy;
class SecretFilter;

enum class OutlineView {
  all,
  controls,  ///< only what can be acted on
  text       ///< the words, without ids
};
constexpr auto textsOf(OutlineView) {
  return Base::texts<OutlineView>(
      {{OutlineView::all, "all"}, {OutlineView::controls, "controls"}, {OutlineView::text, "text"}});
}

/// A line of an outline.
struct AXRow {
  int64_t handle = 0;
  int depth = 0;
  std::string text;  ///< without id and indentation; its secrets are hidden
  /// Of a line that holds several elements: the same without their ids and with all of their names, for comparing.
  std::string whole = {};
  const std::string& compared() const { return whole.empty() ? text : whole; }
  bool operator==(const AXRow&) const = default;
};

/// How a tree is to be written.
struct OutlineStyle {
  const CorePolicy& policy;
  const SecretFilter& filter;
  TextPlace at;  ///< where the tree was read
  OutlineView view = OutlineView::all;
  bool fold = true;        ///< the menus, headers and side bars of a page take one line each
  bool joinsLines = true;  ///< what `RowLine` joins takes one line in the agents' own browser
};

/// Turns trees of elements into what agents read; docs/outline.md describes the lines.
namespace AXOutline {

/// At most `agentOutlineMaxRows` rows, in reading order. The last of so many says what is left out and where to look.
std::vector<AXRow> rows(const AXNode& root, const OutlineStyle& style);
/// The rows of several trees that follow each other.
std::vector<AXRow> rows(std::span<const AXNode* const> roots, const OutlineStyle& style);

std::string text(std::span<const AXRow> rows, OutlineView view);
/// The line as `text` writes it.
void write(std::string& out, const AXRow& row, OutlineView view);

/// At most `count` characters of the text, ending with a whole line when there is one.
std::string head(std::string_view text, size_t count);

/// What is looked for in a tree: a text, in any case, in the label or value of an element (with `exact`: all of it),
/// and a role.
struct Sought {
  std::optional<std::string> text = {};
  std::optional<std::string> role = {};
  bool exact = false;
};
/// The first elements that fit, at most `limit`. Hidden secrets are not searched: else an agent could guess them letter
/// by letter.
std::vector<const AXNode*> find(const AXNode& root, const Sought& sought, size_t limit, const TextPlace& at,
                                const SecretFilter& filter);

/// One element as an outline line without its id, beginning with the role.
std::string describe(const AXNode& node, const TextPlace& at, const CorePolicy& policy, const SecretFilter& filter);

/// A text for a place of one line: secrets hidden first, then line breaks made spaces, then cut to `count` characters.
std::string cut(std::string_view text, size_t count, const TextSource& from, const SecretFilter& filter);

/// A part of a page that is one line in a folded outline.
bool isPageRegion(const AXNode& node);

}  // namespace AXOutline

}  // namespace PlimCore
