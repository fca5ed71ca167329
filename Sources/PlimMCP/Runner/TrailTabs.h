#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>

#include "Base/Threads/Monitor.h"

namespace PlimMCP {

/// The tab that a trail opened when an agent ran it last: with the next run it is in nobody's way any more. Any thread
/// may use it.
class TrailTabs {
 public:
  /// Gives the one of the run before.
  std::optional<std::string> replace(const std::string& agent, const std::string& trail, const std::string& tab) {
    Base::Monitor::Hold hold(monitor_);
    auto [its, isNew] = tabs_.try_emplace({agent, trail}, tab);
    return isNew ? std::nullopt : std::optional(std::exchange(its->second, tab));
  }

 private:
  Base::Monitor monitor_;
  std::map<std::pair<std::string, std::string>, std::string> tabs_ GUARDED_BY(monitor_);
};

}  // namespace PlimMCP
