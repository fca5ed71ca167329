#pragma once

#include <string>
#include <string_view>

#include "PlimCore/Outline/AXOutline.h"

namespace PlimCore {

/// Writes single elements: role, words, value and state.
class ElementLine {
 public:
  ElementLine(const TextPlace& at, const CorePolicy& policy, const SecretFilter& filter);

  /// `words` stand in for the label.
  std::string of(const AXNode& node, std::string_view words) const;
  /// The role and a short name, to point at it.
  std::string name(const AXNode& node) const;

  /// What the element itself says: its label, or the value of a text, without white space around. The bullets and signs
  /// between texts say nothing.
  static std::string_view words(const AXNode& node);

  /// The words that an element holds for itself, not those of other controls in it.
  struct Inside {
    size_t texts = 0;
    std::string all;
    std::string outsideOfCells;  ///< cells have lines of their own
  };
  static Inside wordsInside(const AXNode& node);

 private:
  void appendValue(std::string& line, const AXNode& node, std::string_view words) const;
  std::string cut(std::string_view text, const AXNode& node) const;
  /// The value, or only its end where the newest stands last.
  std::string cutValue(const AXNode& node) const;

  const CorePolicy& policy_;
  const SecretFilter& filter_;
  const bool newestIsLast_;
  mutable TextSource source_;  ///< the place with the role of the element at hand
};

}  // namespace PlimCore
