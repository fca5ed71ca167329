#pragma once

#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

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
    std::string how;  ///< the arguments that shaped them
  };

  /// Keeps the newest `kept`, at least one.
  void read(Snapshot snapshot, int64_t kept);
  /// The newest with that id.
  Snapshot find(std::string_view id) const;
  bool has(std::string_view id) const { return find(id) != nullptr; }
  std::optional<std::string> bundleID(std::string_view id) const;
  std::optional<Element> element(const PlimCore::ElementID& id) const;

  /// Remembers it for as long as the snapshot is kept.
  void show(const std::string& id, Shown shown);
  std::shared_ptr<const Shown> shown(const std::string& id) const;

 private:
  Snapshot found(std::string_view id) const;

  mutable std::mutex lock_;
  std::deque<Snapshot> snapshots_;                             // guarded by lock_, as all below; oldest first
  std::map<std::string, std::shared_ptr<const Shown>> shown_;  // by snapshot id
};

}  // namespace PlimMCP
