#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <variant>
#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Remote/Viewport.h"
#include "PlimDevice/Remote/DesktopGestures.h"
#include "PlimDevice/Remote/Pointing.h"

namespace PlimCore {

/// What touches on the desktop's picture do. The device tells what its own recognisers see, and carries out what this
/// answers, in order. Places are shares of the picture, times seconds on one monotonic clock.
///
/// In direct mode a finger acts where it lands; in trackpad mode, and on the touch pad, it moves the drawn pointer.
/// Three fingers and more belong to the desktop's own gestures.
class TouchRules {
 public:
  using Point = PicturePoint;
  struct Touch {
    double x = 0, y = 0;              ///< shares of the surface that was touched
    double pointsX = 0, pointsY = 0;  ///< the same place in points of the device's screen
    bool operator==(const Touch&) const = default;
  };
  struct Velocity {
    double x = 0, y = 0;
  };
  enum class Mode { direct, trackpad };
  enum class Surface { picture, pad };
  enum class Phase { began, moved, ended, cancelled };
  enum class Press { move, down, up, firstDown };
  enum class Button { left, right };
  enum class ScrollPhase { began, changed, ended };
  enum class Feel { held, tap };

  struct Pointer {
    Press press;
    Button button;
    Point at;
    bool operator==(const Pointer&) const = default;
  };
  struct Scroll {
    Point at;
    double dx;
    double dy;
    ScrollPhase phase;
    bool operator==(const Scroll&) const = default;
  };
  struct Coast {
    Momentum momentum;
    Point at;
    bool operator==(const Coast&) const = default;
  };
  struct StopCoast {
    bool operator==(const StopCoast&) const = default;
  };
  using Effect = std::variant<Pointer, Scroll, Coast, Action, Feel, StopCoast>;
  using Effects = std::vector<Effect>;

  explicit TouchRules(const CorePolicy& policy) : policy_(policy) {}

  Mode mode() const { return mode_; }
  bool zoomed() const { return zoomed_; }
  bool padShown() const { return padShown_; }
  bool grabArmed() const { return grabArmed_; }
  const PadReach& reach() const { return reach_; }
  const DrawnPointer& pointer() const { return pointer_; }
  const std::optional<LoupePress>& loupe() const { return loupe_; }

  // The device's switches.
  Effects setMode(Mode mode);
  void setZoomed(bool zoomed) { zoomed_ = zoomed; }
  Effects showPad(bool shown);
  void setReach(const PadReach& reach) { reach_ = reach; }
  /// The next pan of one finger drags.
  Effects armGrab(bool armed);
  void macPointer(Point at) { pointer_.macMoved(at); }

  // Touches.
  Effects tap(Surface surface, const Touch& touch, double now);
  Effects twoFingerTap(Surface surface, const Touch& touch);
  Effects pan(Phase phase, Surface surface, int fingers, const Touch& touch, std::optional<Velocity> velocity);
  Effects hold(Phase phase, Surface surface, const Touch& touch, double now);
  /// While a hold lasts, again and again.
  Effects holdTick(double now);
  /// Whether a press that begins now is a quick press: one right after a tap, which drags.
  bool quickPressMayBegin(double now) const;
  Effects quickPress(Phase phase, const Touch& touch, double now);
  /// So many fingers are on the glass now.
  Effects fingers(int count);
  /// Where they are, in points of the device's screen.
  Effects fingersAt(double x, double y);
  Effects desktop(DesktopGestures::Gesture gesture);

  // Other input of the person.
  Effects text(const std::string& text);
  Effects key();
  Effects halt() const { return {StopCoast{}}; }

 private:
  struct Scrolling {
    Surface surface;
    std::optional<Point> at;  // missing until the first movement
    Touch last;
  };
  struct Moving {
    Touch last;
  };
  struct Dragging {
    Surface surface;
    Touch last;
  };
  using Pan = std::variant<std::monostate, Scrolling, Moving, Dragging>;
  struct QuickPress {
    Point start;
    Touch touch;
    double since;
    bool dragging;
  };
  struct Place {
    double x, y;
  };

  bool relative(Surface surface) const { return surface == Surface::pad || mode_ == Mode::trackpad; }
  /// The drawn pointer's place, else the touch when it lies in the picture.
  std::optional<Point> aim(Surface surface, const Touch& touch) const;
  /// The drawn pointer's place, else the nearest in the picture.
  std::optional<Point> grip(Surface surface, const Touch& touch) const;
  void ownInput();
  Effects switchPad(bool on);
  Effects click(Button button, Point at);
  Effects moveBy(const Touch& from, const Touch& to);
  Effects moveTo(const Touch& to);

  Effects beginPan(Surface surface, int fingers, const Touch& touch);
  Effects movePan(const Touch& touch);
  Effects scroll(Scrolling& pan, const Touch& touch);
  Effects endPan(Phase phase, const Touch& touch, std::optional<Velocity> velocity);
  Effects padHold(Phase phase, const Touch& touch);
  Effects loupeHold(Phase phase, const Touch& touch, double now);
  Effects sent(const std::vector<LoupePress::Send>& sends);
  Effects crowded(int count);

  const CorePolicy& policy_;
  Mode mode_ = Mode::direct;
  bool zoomed_ = false;
  bool padShown_ = false;
  PadReach reach_;
  bool grabArmed_ = false;
  DrawnPointer pointer_;
  std::optional<LoupePress> loupe_;
  Pan pan_;
  std::optional<Touch> held_;  // a hold on the pad, with the finger's last place
  std::optional<QuickPress> quick_;
  int crowd_ = 0;    // the most fingers since the glass was last empty
  int onGlass_ = 0;  // the fingers on it now
  std::optional<Place> swipeFrom_;
  bool swiped_ = false;  // a desktop swipe was made since the glass was last empty
  double lastTapAt_ = -std::numeric_limits<double>::infinity();
  DesktopGestures desktop_;
};

}  // namespace PlimCore
