#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Secrets/TextSource.h"

namespace PlimCore {

/// What is in front.
struct AXFocus {
  std::string app;
  std::optional<std::string> bundleID;
  std::optional<std::string> window;  ///< the title of the focused window
  std::optional<AXNode> element;      ///< the focused element
  int64_t windows = 0;                ///< how many the application has
  std::vector<std::string> notes;

  /// The field of a page that the last text went into. The page may have passed the focus on since.
  struct Typed {
    std::optional<AXNode> field;  ///< as it is now, with all of its text; missing when it is gone
    bool changed = false;         ///< it holds something else than before
    /// What stood in a text of several lines, which is compared sign for sign; missing for every other field.
    std::optional<std::string> before = {};
    bool operator==(const Typed&) const = default;
  };
  std::optional<Typed> typed = {};  ///< told once
  /// Of a focused text of several lines: the same number for as long as it lives. 0 for all else, also for terminals.
  uint64_t text = 0;

  TextPlace place() const { return {bundleID, std::nullopt, window}; }
  bool operator==(const AXFocus&) const = default;
};

}  // namespace PlimCore
