#pragma once

#include <vector>

#include "Desktop/Picture.h"
#include "Desktop/Windows/Windows.h"
#include "PlimHost/Reader/SecretFrames.h"

namespace Desktop {
class Capture;
}  // namespace Desktop

namespace plim_host {

/// Covers fields in a picture of a part of the screen. What lies in front of them stays to be seen where it is certain
/// that the picture shows nothing else there: a window can let through what lies behind it, or be on its way.
class FieldCovers {
 public:
  /// `shown`: the windows from front to back; none when each frame is to be covered whole. The picture is changed.
  FieldCovers(Desktop::Capture& capture, Desktop::Picture& picture, const Desktop::Rectangle& area,
              std::vector<Desktop::Window> shown);

  /// Gives the boxes of which something is covered, in pixels; `pad` is how much wider than the frames they are.
  std::vector<PlimCore::AXNode::Rect> cover(const std::vector<Covers::Frame>& frames, double pad);

 private:
  struct Patch {
    Desktop::Picture picture;
    Desktop::Point place;
  };
  std::vector<Patch> before(const Desktop::Rectangle& box, uint32_t window) const;
  bool isClean(const Desktop::Rectangle& part, uint32_t window, uint32_t behind) const;

  Desktop::Capture& capture_;
  Desktop::Picture& picture_;
  const Desktop::Picture seen_;  ///< the picture without covers
  const Desktop::Rectangle area_;
  std::vector<Desktop::Window> shown_;
};

}  // namespace plim_host
