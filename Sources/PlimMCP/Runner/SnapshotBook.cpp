#include "PlimMCP/Runner/SnapshotBook.h"

#include <algorithm>
#include <ranges>

namespace PlimMCP {

namespace {

size_t bytesOf(const PlimCore::AXNode& node) {
  size_t bytes = sizeof node + node.label.size() + node.value.value_or("").size();
  for (const PlimCore::AXNode& each : node.children) bytes += bytesOf(each);
  return bytes;
}

}  // namespace

void SnapshotBook::read(Snapshot snapshot, int64_t kept) {
  std::vector<Snapshot> dropped;  // a large tree is freed outside of the lock
  const size_t bytes = bytesOf(snapshot->root);
  Base::Monitor::Hold hold(monitor_);
  snapshots_.push_back({std::move(snapshot), bytes});
  bytes_ += bytes;
  const auto most = static_cast<size_t>(std::max<int64_t>(kept, 1));
  while (snapshots_.size() > most || (bytes_ > mostBytes && snapshots_.size() > 1)) {
    bytes_ -= snapshots_.front().bytes;
    dropped.push_back(std::move(snapshots_.front().snapshot));
    snapshots_.pop_front();
  }
  if (!dropped.empty()) std::erase_if(shown_, [&](const auto& entry) HOLDING(monitor_) { return !found(entry.first); });
}

SnapshotBook::Snapshot SnapshotBook::found(std::string_view id) const {
  for (const Kept& each : std::views::reverse(snapshots_)) {
    if (each.snapshot->id == id) return each.snapshot;
  }
  return nullptr;
}

template <class Fits>
SnapshotBook::Snapshot SnapshotBook::newest(const std::string& agent, Fits fits) const {
  Base::Monitor::Hold hold(monitor_);
  for (const Kept& each : std::views::reverse(snapshots_)) {
    const auto shown = shown_.find(each.snapshot->id);
    if (shown == shown_.end() || shown->second->agent != agent) continue;
    if (shown->second->how != Shown::bySearch && fits(*each.snapshot, *shown->second)) return each.snapshot;
  }
  return nullptr;
}

std::optional<std::string> SnapshotBook::lastShown(const std::string& agent, const PlimCore::AXSnapshot& now,
                                                   const std::string& part) const {
  const Snapshot last = newest(agent, [&](const PlimCore::AXSnapshot& each, const auto&) {
    return each.id != now.id && each.bundleID == now.bundleID;
  });
  const std::shared_ptr<const Shown> its = last ? shown(last->id) : nullptr;
  return its && its->part == part ? std::optional(last->id) : std::nullopt;
}

std::optional<std::string> SnapshotBook::lastApp(const std::string& agent) const {
  const Snapshot last = newest(agent, [](const auto&, const auto&) { return true; });
  return last ? last->bundleID : std::nullopt;
}

SnapshotBook::Snapshot SnapshotBook::lastOf(const std::string& agent, const std::string& app) const {
  return newest(agent, [&](const PlimCore::AXSnapshot& each, const auto&) { return each.bundleID == app; });
}

SnapshotBook::Snapshot SnapshotBook::find(std::string_view id) const {
  Base::Monitor::Hold hold(monitor_);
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
  Base::Monitor::Hold hold(monitor_);
  if (found(id)) shown_[id] = std::move(entry);
}

std::shared_ptr<const SnapshotBook::Shown> SnapshotBook::shown(const std::string& id) const {
  Base::Monitor::Hold hold(monitor_);
  auto entry = shown_.find(id);
  return entry == shown_.end() ? nullptr : entry->second;
}

}  // namespace PlimMCP
