#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/Text/Pattern.h"
#include "PlimCore/Outline/AXNode.h"

namespace PlimCore {

/// A line of text that was recognised in a picture.
struct ReadText {
  std::string line;
  AXNode::Rect box;  ///< in pixels of the picture

  std::pair<double, double> center() const { return {box.x + box.width * 0.5, box.y + box.height * 0.5}; }
  /// The lines as a person reads them: row by row from the top, each from the left.
  static std::vector<ReadText> reading(std::vector<ReadText> lines);

  bool operator==(const ReadText&) const = default;
};

namespace TextMatch {

/// Where the wanted text lies in a line, in any case of letters: the whole line when `exact`, else its first
/// occurrence.
std::optional<Base::Range> range(std::string_view wanted, std::string_view line, bool exact);

}  // namespace TextMatch

}  // namespace PlimCore
