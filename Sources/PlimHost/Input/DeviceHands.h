#pragma once

#include <limits>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Desktop/Geometry.h"
#include "Desktop/Input/Input.h"
#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Remote/HeldKeys.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimProtocol/Messages/Input.h"

namespace plim_host {

/// Works the pointer and the keyboard for the device that drives the desktop. It knows what that device holds down, and
/// lets go of it when the device is gone. Any thread.
class DeviceHands {
 public:
  struct LastPress {
    Desktop::Point at;
    double ago;  ///< in seconds
  };

  /// All live longer.
  DeviceHands(Desktop::Input& input, const PlimCore::Policy& policy, const PlimCore::TimeSource& clock)
      : input_(input), clock_(clock), quick_(policy.multiClickInterval), clicks_(policy) {}

  /// What the device is shown, in points of the desktop: its places are shares of it.
  void setArea(const Desktop::Rectangle& area);
  void setDisplays(std::vector<PlimCore::AXNode::Rect> displays);

  // These throw InputError when the display takes no events.
  void pointer(const PlimProtocol::PointerEvent& event);
  void scroll(const PlimProtocol::ScrollEvent& event);
  void key(const PlimProtocol::KeyEvent& event);
  /// What that key is for, with those that are held.
  PlimCore::HandUse useOf(const PlimProtocol::KeyEvent& event) const;

  /// Lets go of all buttons, as when another picture is shown.
  void letGoOfPointer();
  /// Whether any key is down that repeats. Modifiers are not meant.
  bool holdsKeys() const;
  /// Lets go of those.
  void letGoOfKeys();
  /// Lets go of everything. What was being dragged goes back to where it was: nobody chose the place that it is over.
  void clientLeft();
  /// On the desktop; missing before the device is shown anything.
  std::optional<Desktop::Point> placeOf(float x, float y) const;

  /// Where the device last pressed a button; missing when it never did.
  std::optional<LastPress> lastPress() const;

 private:
  void release(const std::vector<PlimCore::HeldKeys::Stroke>& strokes);

  struct Press {
    Desktop::Point at;
    double time;
  };

  Desktop::Input& input_;
  const PlimCore::TimeSource& clock_;
  const double quick_;  ///< seconds between taps that may belong together
  mutable Base::Monitor monitor_;
  std::set<Desktop::Button> held_ GUARDED_BY(monitor_);
  bool drags_ GUARDED_BY(monitor_) = false;  ///< the pointer moved since the press
  PlimCore::ClickCount clicks_ GUARDED_BY(monitor_);
  PlimCore::HeldKeys keys_ GUARDED_BY(monitor_);
  Desktop::Rectangle area_ GUARDED_BY(monitor_);
  std::vector<PlimCore::AXNode::Rect> displays_ GUARDED_BY(monitor_);
  std::optional<Press> lastPress_ GUARDED_BY(monitor_);
  double lastWheel_ GUARDED_BY(monitor_) = -std::numeric_limits<double>::infinity();
};

}  // namespace plim_host
