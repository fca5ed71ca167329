#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace Desktop {

/// A picture as video encoders take it: brightness in full, colour at half the width and height (4:2:0), video range,
/// BT.709.
struct Planes {
  /// Both even and above 0; the content is left open.
  Planes(int width, int height)
      : width(width),
        height(height),
        bytes(new uint8_t[size_t(width) * height + 2 * size_t(width / 2) * (height / 2)]) {}

  const uint8_t* y() const { return bytes.get(); }
  const uint8_t* u() const { return y() + size_t(width) * height; }
  const uint8_t* v() const { return u() + size_t(width / 2) * (height / 2); }

  const int width;  ///< the length of a row of `y`; rows of `u` and `v` are half as long
  const int height;
  const std::unique_ptr<uint8_t[]> bytes;
};

/// Makes planes out of rows of BGRA pixels, whose alpha counts for nothing. For one thread at a time.
class PlaneMaker {
 public:
  /// Throws std::runtime_error when the library for it is not there.
  PlaneMaker();
  ~PlaneMaker();

  /// `width` and `height` are those of the planes: the picture is stretched to them.
  std::unique_ptr<Planes> make(const uint8_t* pixels, int pixelWidth, int pixelHeight, size_t stride, int width,
                               int height);

 private:
  struct Scaler;
  std::unique_ptr<Scaler> scaler_;
};

}  // namespace Desktop
