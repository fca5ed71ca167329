#pragma once

#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Outline/AXSnapshot.h"
#include "PlimCore/Outline/ElementID.h"

namespace PlimMCP {

/// The latest outlines that agents were shown, for the element ids in them. Any thread may use it.
class SnapshotBook {
 public:
  using Snapshot = std::shared_ptr<const PlimCore::AXSnapshot>;

  struct Element {
    Snapshot snapshot;
    const PlimCore::AXNode* node;  ///< in the snapshot
  };
  /// What an agent saw of a snapshot.
  struct Shown {
    static constexpr std::string_view bySearch = "search";  ///< no rows, but what was looked for in all windows

    std::vector<PlimCore::AXRow> rows;
    std::string how;         ///< the arguments that shaped them
    std::string part = {};   ///< those that chose what was read
    std::string agent = {};  ///< which one: see Actor::identity
  };

  /// Keeps the newest `kept`, and of those only as many as fit into `mostBytes`; the newest one always.
  void read(Snapshot snapshot, int64_t kept);
  /// The newest with that id.
  Snapshot find(std::string_view id) const;
  bool has(std::string_view id) const { return find(id) != nullptr; }
  std::optional<std::string> bundleID(std::string_view id) const;
  std::optional<Element> element(const PlimCore::ElementID& id) const;

  /// The newest outline of that application that the agent saw, if the same part of it was read. An older one may be
  /// more alike, but the agent would take its changes for those since the newest.
  std::optional<std::string> lastShown(const std::string& agent, const PlimCore::AXSnapshot& now,
                                       const std::string& part) const;
  /// The application whose outline the agent saw last.
  std::optional<std::string> lastApp(const std::string& agent) const;
  /// The newest outline of the application that the agent saw; null when there is none.
  Snapshot lastOf(const std::string& agent, const std::string& app) const;
  bool knows(const std::string& agent, const std::string& app) const { return lastOf(agent, app) != nullptr; }

  /// Remembers it for as long as the snapshot is kept.
  void show(const std::string& id, Shown shown);
  std::shared_ptr<const Shown> shown(const std::string& id) const;

 private:
  static constexpr size_t mostBytes = 32 * 1024 * 1024;  // of texts and elements

  struct Kept {
    Snapshot snapshot;
    size_t bytes = 0;
  };
  Snapshot found(std::string_view id) const HOLDING(monitor_);
  /// The newest outline that the agent saw and that fits.
  template <class Fits>
  Snapshot newest(const std::string& agent, Fits fits) const;

  mutable Base::Monitor monitor_;
  std::deque<Kept> snapshots_ GUARDED_BY(monitor_);                                 // oldest first
  size_t bytes_ GUARDED_BY(monitor_) = 0;                                           // of all of them
  std::map<std::string, std::shared_ptr<const Shown>> shown_ GUARDED_BY(monitor_);  // by snapshot id
};

}  // namespace PlimMCP
