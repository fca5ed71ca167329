#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct CorePolicy;

/// An open tab as tools report it.
struct BrowserTabInfo {
  std::string app;  ///< "plim.browser/m3"
  std::string page;
  bool loading = false;
  std::optional<std::string> withPerson = {};  ///< for what the person holds it
  std::string title = {};                      ///< empty for a page without one
  bool operator==(const BrowserTabInfo&) const = default;
};

/// A tab that the agent browser remembers from one run to the next.
struct KeptTab {
  std::string tab;
  std::string page;
  double used = 0;     ///< last, in seconds since 1970
  bool typed = false;  ///< something was typed into it
  bool operator==(const KeptTab&) const = default;
};
BASE_JSON(KeptTab);

namespace KeptTabs {
/// In plim's folder, a JSON list of the open tabs. Those of an earlier run stay in it with `used` 0.
inline constexpr std::string_view file = "browser-tabs.json";

/// Why the host is not restarted now; missing when no tab is in use.
std::optional<std::string> restartWaits(const std::vector<KeptTab>& tabs, double now, const CorePolicy& policy);
}  // namespace KeptTabs

}  // namespace PlimCore
