#pragma once

#include <set>
#include <span>
#include <string>

#include "PlimCore/Outline/AXOutline.h"

namespace PlimCore {

/// Writes the rows of a page's tables and lists, each as one line: `AXRow: e87 AXCheckBox "All" | Ann | e91 "Edit"`.
class RowLine {
 public:
  /// Makes one line of those that follow each other, the row's own first, with their elements. False, and nothing
  /// changes, where they are better read one by one.
  bool join(std::span<const AXRow> lines, std::span<const AXNode* const> nodes, AXRow& row);

 private:
  std::set<std::string> above_;  ///< what can be pressed in the row before is called so
};

}  // namespace PlimCore
