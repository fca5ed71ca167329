#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

namespace PlimMCP {

/// The tab that a trail opened when an agent ran it last: with the next run it is in nobody's way any more. Any thread
/// may use it.
class TrailTabs {
 public:
  /// Gives the one of the run before.
  std::optional<std::string> replace(const std::string& agent, const std::string& trail, const std::string& tab) {
    std::lock_guard hold(lock_);
    auto [its, isNew] = tabs_.try_emplace({agent, trail}, tab);
    return isNew ? std::nullopt : std::optional(std::exchange(its->second, tab));
  }

 private:
  std::mutex lock_;
  std::map<std::pair<std::string, std::string>, std::string> tabs_;  // guarded by lock_
};

}  // namespace PlimMCP
