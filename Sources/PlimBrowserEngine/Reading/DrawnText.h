#pragma once

#include <string>
#include <vector>

#include "PlimCore/Outline/AXNode.h"

namespace PlimBrowserEngine {

class Document;

/// Words that follow each other in a page, as it draws them.
struct DrawnText {
  /// What of the text stands together in one line.
  struct Piece {
    size_t from;  ///< its first byte in the text; it ends where the next one begins
    PlimCore::AXNode::Rect box;
  };
  std::string text;
  std::vector<Piece> pieces;

  /// All texts of a document, with their places in its own points as far as the boxes around them show them.
  static std::vector<DrawnText> in(const Document& page);
};

}  // namespace PlimBrowserEngine
