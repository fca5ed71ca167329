#pragma once

#include <cstdint>
#include <optional>

#include "Desktop/Geometry.h"
#include "PlimProtocol/Messages/Input.h"

namespace Desktop {
class Capture;
struct Cursor;
class Input;
}  // namespace Desktop

namespace plim_host {

/// Where the pointer is, and how it looks when that has changed: the captured picture is without it.
class PointerSampler {
 public:
  struct Sample {
    Desktop::Point location;
    std::optional<PlimProtocol::CursorShape> shape;  ///< missing when it is the same as before
  };

  PointerSampler(Desktop::Input& input, Desktop::Capture& capture) : input_(input), capture_(capture) {}

  /// Missing without a display.
  std::optional<Sample> sample();

 private:
  std::optional<PlimProtocol::CursorShape> changedShape(const Desktop::Cursor& cursor);

  Desktop::Input& input_;
  Desktop::Capture& capture_;
  std::optional<uint32_t> last_;  // the shape that was given out
};

}  // namespace plim_host
