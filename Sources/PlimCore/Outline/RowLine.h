#pragma once

#include <array>
#include <set>
#include <span>
#include <string>

#include "PlimCore/Outline/AXOutline.h"

namespace PlimCore {

/// Writes what belongs together in a page as one line: a row of a table or list, `AXRow: e87 AXCheckBox "All" | Ann |
/// e91 "Edit"`, a short list of things to press, and a text with its links.
class RowLine {
 public:
  /// Makes one line of those that follow each other, the outer element's first, with their elements. False, and nothing
  /// changes, where they are better read one by one.
  bool join(std::span<const AXRow> lines, std::span<const AXNode* const> nodes, AXRow& row);

 private:
  bool joinRow(std::span<const AXRow> lines, std::span<const AXNode* const> nodes, AXRow& row);

  std::array<std::set<std::string>, 2> above_;  ///< what can be pressed in the last two rows is called so
};

}  // namespace PlimCore
