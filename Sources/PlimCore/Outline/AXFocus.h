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

  TextPlace place() const { return {bundleID, std::nullopt, window}; }
  bool operator==(const AXFocus&) const = default;
};

}  // namespace PlimCore
