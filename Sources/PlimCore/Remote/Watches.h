#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <utility>

namespace PlimCore {

struct CorePolicy;

/// Rules that wait for something to have lasted. Times are seconds on one monotonic clock.

/// Whether a device that watches may rest, because nothing happens on the picture. Only a touch ends a rest.
class RestWatch {
 public:
  RestWatch(const CorePolicy& policy, double now) : policy_(policy), busyAt_(now) {}

  bool resting() const { return resting_; }

  /// So many changed frames were shown in the last second.
  void frames(int64_t perSecond, double now);
  /// Whether cards for the person are on the screen.
  void cards(bool shown, double now);
  void agentActed(double now) { busyAt_ = now; }
  // These answer whether `resting` changed.
  bool touched(double now);
  bool tick(double now);

 private:
  const CorePolicy& policy_;
  bool resting_ = false;
  double busyAt_;
  bool cards_ = false;
};

/// Tells which readings of the pointer are worth sending to a device: not those that only repeat where the device just
/// moved it. Places are shares of the picture.
class PointerWatch {
 public:
  explicit PointerWatch(const CorePolicy& policy) : policy_(policy) {}

  void clientMoved(double x, double y, double now);
  bool read(double x, double y, double now);
  /// Another picture is shown.
  void forget() {
    last_.reset();
    settleUntil_ = -std::numeric_limits<double>::infinity();
  }

 private:
  const CorePolicy& policy_;
  std::optional<std::pair<double, double>> last_;
  double settleUntil_ = -std::numeric_limits<double>::infinity();
};

}  // namespace PlimCore
