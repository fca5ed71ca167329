#include "PlimMCP/Runner/SnapshotBook.h"

#include <algorithm>
#include <ranges>

namespace PlimMCP {

void SnapshotBook::read(Snapshot snapshot, int64_t kept) {
  std::vector<Snapshot> dropped;  // a large tree is freed outside of the lock
  std::lock_guard hold(lock_);
  snapshots_.push_back(std::move(snapshot));
  while (snapshots_.size() > static_cast<size_t>(std::max<int64_t>(kept, 1))) {
    dropped.push_back(std::move(snapshots_.front()));
    snapshots_.pop_front();
  }
  if (!dropped.empty()) std::erase_if(shown_, [&](const auto& entry) { return !found(entry.first); });
}

SnapshotBook::Snapshot SnapshotBook::found(std::string_view id) const {
  for (const Snapshot& each : std::views::reverse(snapshots_)) {
    if (each->id == id) return each;
  }
  return nullptr;
}

SnapshotBook::Snapshot SnapshotBook::find(std::string_view id) const {
  std::lock_guard hold(lock_);
  return found(id);
}

std::optional<std::string> SnapshotBook::bundleID(std::string_view id) const {
  Snapshot snapshot = find(id);
  return snapshot ? snapshot->bundleID : std::nullopt;
}

std::optional<SnapshotBook::Element> SnapshotBook::element(const PlimCore::ElementID& id) const {
  Snapshot snapshot = find(id.snapshot);
  const PlimCore::AXNode* node = snapshot ? snapshot->root.find(id.handle) : nullptr;
  if (!node) return std::nullopt;
  return Element{std::move(snapshot), node};
}

void SnapshotBook::show(const std::string& id, Shown shown) {
  auto entry = std::make_shared<const Shown>(std::move(shown));
  std::lock_guard hold(lock_);
  if (found(id)) shown_[id] = std::move(entry);
}

std::shared_ptr<const SnapshotBook::Shown> SnapshotBook::shown(const std::string& id) const {
  std::lock_guard hold(lock_);
  auto entry = shown_.find(id);
  return entry == shown_.end() ? nullptr : entry->second;
}

}  // namespace PlimMCP
