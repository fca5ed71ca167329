#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Texts/ReadText.h"

namespace PlimMCP {

/// Where on the screen a picture was taken, to turn its pixels into points.
struct ShotGeometry {
  double originX = 0;  ///< the point of the screen at the picture's top left
  double originY = 0;
  double pointsPerPixel = 1;
  bool operator==(const ShotGeometry&) const = default;
};

/// What a picture is taken of.
struct ShotSource {
  struct Display {
    uint32_t id;
    bool operator==(const Display&) const = default;
  };
  struct Window {
    uint32_t id;
    bool operator==(const Window&) const = default;
  };
  /// The display with the front window, or with the middle of the region.
  struct Front {
    bool operator==(const Front&) const = default;
  };

  std::variant<Front, Display, Window> value;
  bool operator==(const ShotSource&) const = default;
};

struct Capture {
  std::string png;
  int64_t width = 0;  ///< in pixels
  int64_t height = 0;
  ShotGeometry geometry;
  int64_t hidden = 0;      ///< how many secrets were covered in black
  bool unchecked = false;  ///< windows that could not be checked for secrets were covered whole
  bool operator==(const Capture&) const = default;
};

/// Lines found in a picture.
struct TextRead {
  ShotGeometry geometry;
  std::vector<PlimCore::ReadText> found;
  bool operator==(const TextRead&) const = default;
};

}  // namespace PlimMCP
