#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Desktop/Geometry.h"

namespace Desktop {

class Image;

/// Red, green, blue and how opaque, each from 0 to 255.
struct Colour {
  uint8_t red = 0, green = 0, blue = 0, alpha = 255;
};

/// The one type of pictures. Copies are cheap: they share their pixels until one of them changes. Any thread may use a
/// picture, one at a time; nothing here needs a display. Places count in pixels from the top-left corner.
class Picture {
 public:
  /// Without pixels.
  Picture();
  /// All transparent. Sizes below 1 give a picture without pixels.
  Picture(int width, int height);
  Picture(const Picture& other);
  Picture(Picture&& other) noexcept;
  Picture& operator=(Picture other) noexcept;
  ~Picture();

  /// Copies rows of BGRA pixels, `stride` bytes apart, whose colours are multiplied by their alpha. With `opaque` the
  /// fourth byte of a pixel means nothing.
  static Picture ofBGRA(const uint8_t* pixels, int width, int height, size_t stride, bool opaque);
  /// Reads a PNG, a JPEG or another common picture file; missing when it is none.
  static std::optional<Picture> decoded(std::string_view file);

  int width() const;
  int height() const;
  bool empty() const { return width() == 0; }

  /// Rows of BGRA pixels, `stride` bytes apart; the colours are multiplied by the alpha, which is 255 throughout in an
  /// opaque picture. Valid until the picture changes or ends.
  const uint8_t* pixels() const;
  size_t stride() const;

  /// Missing when it has no pixels, or they do not fit the format.
  std::optional<std::string> png() const;
  /// `quality` from 0 to 1.
  std::optional<std::string> jpeg(double quality) const;

  /// Stretched to the size, each side at least 1, with smooth edges.
  Picture scaled(int width, int height) const;

  /// Paints the box in one colour; a pixel that the box only touches is painted too.
  void fill(const Rectangle& box, Colour colour);
  /// Draws another picture over this one, its top-left corner at the place.
  void draw(const Picture& other, const Point& place);

 private:
  explicit Picture(std::unique_ptr<Image> image);

  std::unique_ptr<Image> image_;
};

}  // namespace Desktop
