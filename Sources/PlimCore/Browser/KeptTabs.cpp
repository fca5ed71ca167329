#include "PlimCore/Browser/KeptTabs.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

BASE_FIELDS(KeptTab) {
  field("tab", it.tab);
  field("page", it.page);
  field("used", it.used);
  field("typed", it.typed);
}

std::optional<std::string> KeptTabs::restartWaits(const std::vector<KeptTab>& tabs, double now,
                                                  const CorePolicy& policy) {
  std::string busy;
  for (const KeptTab& tab : tabs) {
    if (now - tab.used >= (tab.typed ? policy.browserIdleQuitTyped : policy.browserIdleQuit)) continue;
    busy += fmt::format("  {} at {}, used {} s ago{}\n", PlimBrowser::app(tab.tab), tab.page,
                        static_cast<int64_t>(std::max(now - tab.used, 0.0)), tab.typed ? ", with typing" : "");
  }
  if (busy.empty()) return std::nullopt;
  return fmt::format(
      "Agents are using the plim browser; restarting plim now closes these tabs and what is not sent in them:\n{}Run "
      "it "
      "again once they are idle ({} min after their last use, {} with typing), or with --now to restart anyway.",
      busy, static_cast<int64_t>(policy.browserIdleQuit / 60), static_cast<int64_t>(policy.browserIdleQuitTyped / 60));
}

}  // namespace PlimCore
