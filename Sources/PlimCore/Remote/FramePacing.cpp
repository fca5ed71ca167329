#include "PlimCore/Remote/FramePacing.h"

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

FrameGate::Verdict FrameGate::judge(bool isKeyframe, int64_t backlogBytes, double now) {
  if (isKeyframe) {
    awaitingKeyframe_ = false;
    return {.send = true};
  }
  if (!awaitingKeyframe_ && backlogBytes <= policy_.backlogBudgetBytes) return {.send = true};
  awaitingKeyframe_ = true;
  bool ask = now - lastRequest_ >= policy_.minKeyframeRequestSpacing;
  if (ask) lastRequest_ = now;
  return {.requestKeyframe = ask};
}

bool KeyframeScheduler::want(double now) {
  if (outstanding_ && now - lastAsk_ < policy_.minKeyframeRequestSpacing) return false;
  outstanding_ = true;
  lastAsk_ = now;
  return true;
}

}  // namespace PlimCore
