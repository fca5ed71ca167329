#include "PlimHost/Stream/EncodeStage.h"

#include <stdexcept>
#include <utility>

#include "Desktop/Encoder/Encoder.h"
#include "Desktop/Encoder/Planes.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {

EncodeStage::EncodeStage(Services services)
    : services_(std::move(services)),
      kbps_(static_cast<int>(services_.policy.hostBitrateKbps)),
      worker_("plim.encode") {}

EncodeStage::~EncodeStage() {
  mailbox_.dropWaiting();
  // The worker sets the alarm, so it is the one to take it back.
  worker_.post([this] {
    still_.cancel();
    sharpen_.cancel();
  });
}

void EncodeStage::submit(CapturedFrame frame) {
  if (auto now = mailbox_.put(std::move(frame))) work(std::move(*now));
}

/// Each frame is a piece of work of its own, so that requests come through in between.
void EncodeStage::work(CapturedFrame frame) {
  worker_.post([this, frame = std::move(frame)] {
    last_ = frame;
    encode(frame);
    take(services_.waitForRoom());
    sharpenWhenStill();
    if (auto next = mailbox_.done()) work(std::move(*next));
  });
}

bool EncodeStage::makeEncoder(const Desktop::Planes& pixels) {
  try {
    encoder_ = Desktop::makeEncoder(
        {pixels.width, pixels.height, static_cast<int>(services_.policy.hostFPS), static_cast<int>(kbps_ * share_)});
  } catch (const std::runtime_error& error) {
    encoder_.reset();
    services_.onFailed(error.what());
    return false;
  }
  size_ = {pixels.width, pixels.height};
  forceKeyframe_ = true;
  services_.onReady(size_);
  return true;
}

void EncodeStage::encode(const CapturedFrame& frame) {
  const Desktop::Planes& pixels = *frame.pixels;
  bool fits = encoder_ && size_ == Ready{pixels.width, pixels.height};
  if (!fits && !makeEncoder(pixels)) return;
  const uint64_t started = hostNs();
  const bool key = std::exchange(forceKeyframe_, false);
  try {
    Desktop::EncodedPicture picture = encoder_->encode(pixels, key);
    services_.onEncoded({.frame = {.isKeyframe = picture.key,
                                   .captureTimeNs = frame.arrivedNs,
                                   .parameterSets = std::move(picture.parameterSets),
                                   .nalus = std::move(picture.units)},
                         .arrivedNs = frame.arrivedNs,
                         .startedNs = started,
                         .encodedNs = hostNs()});
  } catch (const std::runtime_error&) {
    forceKeyframe_ |= key;
  }
}

void EncodeStage::requestKeyframe() {
  worker_.post([this] {
    forceKeyframe_ = true;
    if (std::exchange(stillWaits_, true)) return;
    // No frames come while nothing moves on the screen.
    still_ = services_.timer.after(services_.policy.stillKeyframeAfter, [this] {
      worker_.post([this] {
        stillWaits_ = false;
        if (forceKeyframe_) again();
      });
    });
  });
}

/// Encodes the last frame once more. False when there is none, or a newer one is on its way, which does as well: this
/// one would come after it, and stay.
bool EncodeStage::again() {
  if (!last_) return false;
  auto now = mailbox_.putIfIdle({last_->pixels, hostNs()});
  if (!now) return false;
  work(std::move(*now));
  return true;
}

void EncodeStage::forget() {
  mailbox_.dropWaiting();
  worker_.post([this] {
    last_.reset();
    forceKeyframe_ = true;
  });
}

void EncodeStage::setBitrate(int kbps) {
  worker_.post([this, kbps] {
    kbps_ = kbps;
    if (encoder_) encoder_->setBitrate(static_cast<int>(kbps_ * share_));
  });
}

void EncodeStage::setShare(double share) {
  worker_.post([this, share] { take(share); });
}

void EncodeStage::take(double share) {
  if (std::exchange(share_, share) != share && encoder_) encoder_->setBitrate(static_cast<int>(kbps_ * share_));
}

/// What is small is blurred, and nobody reads that.
void EncodeStage::sharpenWhenStill() {
  constexpr double after = 0.7;
  const int frame = ++frames_;
  if (share_ == 1 || std::exchange(sharpens_, false)) return;
  sharpen_ = services_.timer.after(after, [this, frame] {
    worker_.post([this, frame] {
      if (frame != frames_ || !again()) return;
      take(1);
      sharpens_ = true;
    });
  });
}

}  // namespace plim_host
