#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Secrets/TextSource.h"

namespace PlimCore {

/// One reading of an application, or of a tab of the agent browser.
struct AXSnapshot {
  std::string id;   ///< "s3" of the screen, "b4" of the agent browser
  std::string app;  ///< its name
  std::optional<std::string> bundleID;
  AXNode root;
  bool truncated = false;  ///< there was more than was read
  std::vector<std::string> otherWindows;
  std::optional<std::string> site;
  std::optional<std::string> title;

  TextPlace place() const { return {bundleID, site, title}; }
  bool operator==(const AXSnapshot&) const = default;
};

}  // namespace PlimCore
