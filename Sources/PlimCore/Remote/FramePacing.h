#pragma once

#include <cstdint>
#include <limits>

namespace PlimCore {

struct CorePolicy;

/// Which frames go out to a device that watches, and when the encoder makes a keyframe. Times are seconds on one
/// monotonic clock.

/// What becomes of a frame for one device. A device that fell behind gets nothing more until the next keyframe, since a
/// frame is of no use without those before it.
class FrameGate {
 public:
  struct Verdict {
    bool send = false;
    bool requestKeyframe = false;
    bool operator==(const Verdict&) const = default;
  };

  explicit FrameGate(const CorePolicy& policy) : policy_(policy) {}

  /// `backlogBytes`: what the link to the device has not sent yet.
  Verdict judge(bool isKeyframe, int64_t backlogBytes, double now);
  /// A frame never reached the device.
  void lost() { awaitingKeyframe_ = true; }

 private:
  const CorePolicy& policy_;
  bool awaitingKeyframe_ = true;
  double lastRequest_ = -std::numeric_limits<double>::infinity();
};

/// Makes one request to the encoder of those of all devices.
class KeyframeScheduler {
 public:
  explicit KeyframeScheduler(const CorePolicy& policy) : policy_(policy) {}

  /// Whether the encoder is to be asked now.
  bool want(double now);
  void keyframeSent() { outstanding_ = false; }

 private:
  const CorePolicy& policy_;
  bool outstanding_ = false;
  double lastAsk_ = -std::numeric_limits<double>::infinity();
};

}  // namespace PlimCore
