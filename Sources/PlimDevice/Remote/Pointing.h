#pragma once

#include <optional>
#include <utility>
#include <vector>

namespace PlimWords {
struct Phrase;
}

/// What a device that shows the desktop's picture does with its pointer. Places are shares of the picture, times
/// seconds on one monotonic clock.
namespace PlimCore {

struct CorePolicy;

struct PicturePoint {
  float x = 0, y = 0;
  bool operator==(const PicturePoint&) const = default;
};

/// Where the device draws the pointer, and whether it does.
class DrawnPointer {
 public:
  using Point = PicturePoint;

  const std::optional<Point>& at() const { return at_; }
  bool shown() const { return shown_; }

  /// The touch pad is on or off: with it the pointer always shows.
  void pad(bool on);
  /// The desktop's own pointer went there.
  void macMoved(Point to);
  void moved(Point to) { at_ = to; }
  /// The person touched the picture or typed.
  void ownInput();

  bool operator==(const DrawnPointer&) const = default;

 private:
  std::optional<Point> at_;
  bool shown_ = false;
  bool pad_ = false;
};

/// A press under the magnifier: the finger aims, stays still until the button goes down, may drag, and lifts.
class LoupePress {
 public:
  struct Send {
    enum class Kind { down, move, up };

    Kind kind;
    PicturePoint at;
    bool operator==(const Send&) const = default;
  };
  enum class Stage { aiming, grabbed, dragging };

  LoupePress(PicturePoint at, double now, const CorePolicy& policy);

  PicturePoint at() const { return at_; }
  bool grabbed() const { return stage_ != Stage::aiming; }
  Stage stage() const { return stage_; }
  static PlimWords::Phrase name(Stage stage);

  std::vector<Send> moved(PicturePoint to, double now);
  std::vector<Send> tick(double now);
  std::vector<Send> lifted();

  bool operator==(const LoupePress&) const = default;

 private:
  PicturePoint at_;
  Stage stage_ = Stage::aiming;
  PicturePoint stillAt_;
  double stillSince_;
  double hold_;
  double slop_;
};

/// A scroll that goes on by itself after the finger left, slower and slower. Shares of the picture a second.
class Momentum {
 public:
  /// Missing when it is too slow to begin.
  static std::optional<Momentum> of(double dx, double dy, const CorePolicy& policy);

  double dx() const { return dx_; }
  double dy() const { return dy_; }
  bool isDone() const;
  /// How far it goes within these seconds.
  std::pair<double, double> step(double seconds);

  bool operator==(const Momentum&) const = default;

 private:
  Momentum(double dx, double dy, const CorePolicy& policy);

  double dx_, dy_;
  double decayPerMs_;
  double stopSpeed_;
};

}  // namespace PlimCore
