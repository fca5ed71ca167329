#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct CorePolicy;

enum class PathKind { direct, relay };

/// Where a device can be tried.
struct Endpoint {
  std::string host;
  uint16_t port = 0;
  bool relayed = false;  ///< through this machine's own relay

  std::string text() const { return host + ":" + std::to_string(port); }
  auto operator<=>(const Endpoint&) const = default;
};
BASE_JSON(Endpoint);

/// Chooses the best of the paths to one peer. It sends nothing itself: each change gives what is to be done. Times are
/// seconds on one clock.
class PathTable {
 public:
  struct Probe {
    Endpoint to;
    uint64_t tx = 0;
    bool operator==(const Probe&) const = default;
  };
  /// This path is the one to use from now on; without one there is none that can be trusted.
  struct Use {
    std::optional<Endpoint> path;
    bool operator==(const Use&) const = default;
  };
  using Effects = std::vector<std::variant<Probe, Use>>;

  /// One that `follows` prefers the path on which the peer last spoke. The settings outlive the table.
  explicit PathTable(const CorePolicy& policy, bool follows = false) : policy_(policy), follows_(follows) {}

  /// Makes an endpoint a candidate, and probes it at once.
  Effects add(const Endpoint& endpoint, PathKind kind, double now);
  /// To be called steadily: sends what is due, and forgets what stays silent.
  Effects tick(double now);
  /// The answer to a probe.
  Effects pong(uint64_t tx, const Endpoint& from, double now);
  /// The peer was heard.
  Effects heard(const Endpoint& from, double now);
  /// The network is another one: no path is trusted until it answers again.
  Effects restart(double now);

  const std::optional<Endpoint>& current() const { return current_; }
  std::optional<PathKind> currentKind() const;
  bool holds(const Endpoint& endpoint) const { return paths_.contains(endpoint); }
  /// When `tick` has something to do next; missing without a path.
  std::optional<double> nextWake() const;

 private:
  struct Path {
    PathKind kind = PathKind::direct;
    std::optional<double> rttMs;
    double trustedUntil, nextProbe;
    int64_t unanswered = 0;
  };
  struct Sent {
    Endpoint to;
    double at;
  };

  const Path* usable(const std::optional<Endpoint>& endpoint, double now) const;
  std::optional<Endpoint> best(double now) const;
  std::optional<Endpoint> target(double now) const;
  void choose(double now, Effects& effects);

  const CorePolicy& policy_;
  const bool follows_;
  std::map<Endpoint, Path> paths_;  ///< in the order in which they are probed
  std::map<uint64_t, Sent> sent_;
  uint64_t nextTx_ = 1;
  std::optional<Endpoint> current_;
  std::optional<Endpoint> lastHeard_;
};

}  // namespace PlimCore
