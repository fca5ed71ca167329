#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "Base/Threads/Monitor.h"

namespace PlimMCP {

/// The tab that a trail opened when an agent ran it last: with the next run it is in nobody's way any more, unless that
/// began before this one was over. Any thread may use it.
class TrailTabs {
 public:
  /// Gives the one of the run before, if that is over.
  std::optional<std::string> replace(const std::string& agent, const std::string& trail, const std::string& tab) {
    Base::Monitor::Hold hold(monitor_);
    working_.insert(tab);
    auto [its, isNew] = tabs_.try_emplace({agent, trail}, tab);
    if (isNew) return std::nullopt;
    const std::string before = std::exchange(its->second, tab);
    return working_.contains(before) ? std::nullopt : std::optional(before);
  }
  /// The run that opened the tab is over. Where it stopped halfway, its agent goes on there.
  void leave(const std::string& tab, bool isDone) {
    Base::Monitor::Hold hold(monitor_);
    working_.erase(tab);
    if (!isDone) std::erase_if(tabs_, [&](const auto& each) { return each.second == tab; });
  }

 private:
  Base::Monitor monitor_;
  std::map<std::pair<std::string, std::string>, std::string> tabs_ GUARDED_BY(monitor_);
  std::set<std::string> working_ GUARDED_BY(monitor_);  // tabs of runs that are not over
};

}  // namespace PlimMCP
