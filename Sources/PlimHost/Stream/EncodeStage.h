#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Timer.h"
#include "PlimCore/Remote/Mailbox.h"
#include "PlimHost/Stream/ScreenCapture.h"
#include "PlimProtocol/Messages/VideoFrame.h"

namespace PlimCore {
struct Policy;
}

namespace Desktop {
class Encoder;
}

namespace plim_host {

struct EncodedFrame {
  PlimProtocol::VideoFrame frame;
  uint64_t arrivedNs = 0;  ///< when it was captured
  uint64_t startedNs = 0;  ///< when its encoding began
  uint64_t encodedNs = 0;
};

/// Turns captured frames into video. While it works on one, only the newest of the others waits. Any thread.
class EncodeStage {
 public:
  struct Ready {
    int width = 0, height = 0;  ///< in pixels
    bool operator==(const Ready&) const = default;
  };
  /// The functions are called on the stage's own thread, and all but the last return at once.
  struct Services {
    const PlimCore::Policy& policy;
    Base::Timer& timer;
    std::function<void(const Ready&)> onReady;
    std::function<void(const std::string& why)> onFailed;  ///< no encoder; it is tried again with each frame
    std::function<void(EncodedFrame)> onEncoded;
    /// Called after each frame: waits until there is room for another, and gives the share of the bit rate for it.
    std::function<double()> waitForRoom = [] { return 1.0; };
  };

  explicit EncodeStage(Services services);
  ~EncodeStage();

  void submit(CapturedFrame frame);
  /// The next frame will be a keyframe. Where nothing moves, the last one is encoded again.
  void requestKeyframe();
  /// Begins anew after the capture was stopped.
  void forget();
  void setBitrate(int kbps);
  /// The next frame has that share of the bit rate. While nothing moves, the last one is sharpened.
  void setShare(double share);
  PlimCore::Mailbox<CapturedFrame>::Counts takeCounts() { return mailbox_.takeCounts(); }

 private:
  void work(CapturedFrame frame);
  void encode(const CapturedFrame& frame);
  bool again();
  void take(double share);
  void sharpenWhenStill();
  bool makeEncoder(const Desktop::Planes& pixels);

  const Services services_;
  PlimCore::Mailbox<CapturedFrame> mailbox_;
  // Only the worker touches these.
  int kbps_;
  double share_ = 1;
  int frames_ = 0;
  bool sharpens_ = false;
  Base::Timer::Alarm sharpen_;
  std::unique_ptr<Desktop::Encoder> encoder_;
  Ready size_;
  bool forceKeyframe_ = true;
  std::optional<CapturedFrame> last_;
  bool stillWaits_ = false;  // the alarm is set
  Base::Timer::Alarm still_;
  Base::Worker worker_;
};

}  // namespace plim_host
