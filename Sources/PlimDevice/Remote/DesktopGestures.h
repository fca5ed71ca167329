#pragma once

#include <optional>

#include "PlimCore/Actions/Action.h"

namespace PlimCore {

/// Turns gestures of several fingers into the desktop's own actions. The opposite gesture closes what one has opened.
class DesktopGestures {
 public:
  enum class Gesture { swipeUp, swipeDown, swipeLeft, swipeRight, pinch, spread };

  std::optional<DesktopAction> open() const { return open_; }
  DesktopAction action(Gesture gesture);
  /// The person did something else, so nothing is open any more.
  void somethingElse() { open_.reset(); }

 private:
  std::optional<DesktopAction> open_;
};

}  // namespace PlimCore
