#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Secrets/TextSource.h"

namespace PlimCore {

/// One reading of an application, or of a tab of the agent browser.
struct AXSnapshot {
  /// How much of a list was left out since it is scrolled out of sight.
  struct Away {
    size_t rows = 0;
    size_t columns = 0;
    bool operator==(const Away&) const = default;
  };

  std::string id;   ///< "s3" of the screen, "b4" of the agent browser
  std::string app;  ///< its name
  std::optional<std::string> bundleID;
  AXNode root;
  bool truncated = false;  ///< there was more than was read
  bool answered = true;    ///< false when the application did not tell all in time: what is missing may be there
  bool loading = false;    ///< a page of it was not complete yet
  /// Whether all that is not in it was looked through for the text that was asked for; missing when it was not needed.
  std::optional<bool> searched;
  /// Stand for the windows that were read: another one may look the same. None for pages of the agent browser.
  std::vector<uint64_t> windows;
  std::vector<std::string> otherWindows;
  /// The windows that wait for a dialog to be closed, by handle, each with the dialog's title.
  std::map<int64_t, std::string> waiting;
  std::map<int64_t, Away> away;  ///< by the list's handle
  std::optional<std::string> site;
  std::optional<std::string> title;

  TextPlace place() const { return {bundleID, site, title}; }
  bool operator==(const AXSnapshot&) const = default;
};

}  // namespace PlimCore
