#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Desktop/Picture.h"

namespace Desktop {

/// The pixels of a picture that has some, and what is done with them. What the functions mean stands with Picture's.
///
/// They make up a library of their own: it brings some 40 others with it, for which a program that draws nothing would
/// wait at each start.
class Image {
 public:
  virtual ~Image() = default;

  virtual std::unique_ptr<Image> copy() const = 0;
  virtual int width() const = 0;
  virtual int height() const = 0;
  virtual const uint8_t* pixels() const = 0;
  virtual size_t stride() const = 0;
  virtual std::optional<std::string> png() const = 0;
  virtual std::optional<std::string> jpeg(double quality) const = 0;
  virtual std::unique_ptr<Image> scaled(int width, int height) const = 0;
  virtual void fill(const Rectangle& box, Colour colour) = 0;
  virtual void draw(const Image& other, const Point& place) = 0;
};

/// Makes them.
class Images {
 public:
  virtual ~Images() = default;

  virtual std::unique_ptr<Image> transparent(int width, int height) const = 0;
  virtual std::unique_ptr<Image> ofBGRA(const uint8_t* pixels, int width, int height, size_t stride,
                                        bool opaque) const = 0;
  /// Null when the file is no picture.
  virtual std::unique_ptr<Image> decoded(std::string_view file) const = 0;
};

/// What the library gives under the name "desktopImages".
using OpenImages = const Images*();

}  // namespace Desktop
