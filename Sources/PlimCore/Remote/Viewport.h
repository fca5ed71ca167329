#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "PlimCore/Outline/AXNode.h"

namespace PlimCore {

struct CorePolicy;

/// How a device fits the desktop's picture into its pane, zooms it, and lets it follow the pointer. Places in the
/// picture are shares of it, all else is in points.
class Viewport {
 public:
  struct Size {
    double width = 0, height = 0;
  };
  using Rect = AXNode::Rect;

  explicit Viewport(const CorePolicy& policy) : policy_(policy) {}

  bool zoomed() const { return zoomed_; }
  /// Zooms in on the pointer, or out.
  void zoom(bool on);
  /// One level in or out.
  void step(int direction, Size pane, Size video);
  void pointer(double x, double y, Size pane, Size video);

  /// How much larger than fitted the picture is.
  double level(Size pane, Size video) const;
  /// Where the picture lies in the pane.
  Rect picture(Size pane, Size video) const;

 private:
  std::pair<double, double> center(const Rect& picture, Size pane) const;

  const CorePolicy& policy_;
  bool zoomed_ = false;
  std::optional<double> chosen_;                   // a level that the person stepped to
  std::pair<double, double> center_ = {0.5, 0.5};  // shown in the middle of the pane
  std::pair<double, double> pointer_ = {0.5, 0.5};
};

/// How far the pointer may go, in shares of the picture: the other displays lie beside it.
struct PadReach {
  using Frame = AXNode::Rect;  ///< in points of the desktop

  double minX = 0, minY = 0, maxX = 1, maxY = 1;

  static PadReach displays(const std::vector<Frame>& frames, const Frame& streamed);
  std::pair<double, double> clamp(double x, double y) const;
  /// The nearest place that lies on a display; all in points of the desktop.
  static std::pair<double, double> onDisplay(double x, double y, const std::vector<Frame>& frames);

  bool operator==(const PadReach&) const = default;
};

}  // namespace PlimCore
