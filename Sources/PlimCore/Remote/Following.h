#pragma once

#include <algorithm>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "PlimCore/Outline/AXNode.h"

namespace PlimCore {

/// Follows the window that is shown. A new size counts once two readings in a row have it.
class FrameFollow {
 public:
  using Frame = AXNode::Rect;
  struct Step {
    enum class Kind { none, move, resize };

    Kind kind = Kind::none;
    Frame frame = {};
    bool operator==(const Step&) const = default;
  };

  explicit FrameFollow(const Frame& shown) : shown_(shown) {}

  const Frame& shown() const { return shown_; }
  Step read(const Frame& now);

 private:
  Frame shown_;
  std::optional<Frame> last_;
  std::optional<Frame> asked_;  // the last size that was told
};

namespace StableOrder {
/// The values in the order in which they were seen before, new ones behind.
template <class T>
std::vector<T> order(const std::vector<T>& current, const std::vector<T>& previous) {
  auto isIn = [](const std::vector<T>& all, const T& each) { return std::ranges::find(all, each) != all.end(); };
  std::vector<T> ordered;
  for (const T& each : previous) {
    if (isIn(current, each)) ordered.push_back(each);
  }
  for (const T& each : current) {
    if (!isIn(previous, each)) ordered.push_back(each);
  }
  return ordered;
}
}  // namespace StableOrder

/// The devices that watch, and which of them last held something down with its input.
template <class Client>
class ClientRoster {
 public:
  struct Leave {
    bool releaseHeld = false;  ///< what it held has to be let go
    bool nobodyLeft = false;
    bool operator==(const Leave&) const = default;
  };

  /// False once stopped.
  bool join(const Client& client) {
    if (!stopping_) connected_.insert(client);
    return !stopping_;
  }
  /// Missing when it was not there.
  std::optional<Leave> leave(const Client& client) {
    if (connected_.erase(client) == 0) return std::nullopt;
    bool held = holder_ == client;
    if (held) holder_.reset();
    return Leave{held, connected_.empty()};
  }
  /// Whether its input counts.
  bool input(const Client& from, bool holds) {
    if (stopping_ || !connected_.contains(from)) return false;
    if (holds) holder_ = from;
    return true;
  }
  /// Whether somebody else holds something down.
  bool isHeldByOther(const Client& than) const { return holder_ && holder_ != than; }
  bool isStopped() const { return stopping_; }
  /// False when it was stopped already.
  bool stop() {
    holder_.reset();
    return !std::exchange(stopping_, true);
  }

 private:
  std::set<Client> connected_;
  std::optional<Client> holder_;
  bool stopping_ = false;
};

}  // namespace PlimCore
