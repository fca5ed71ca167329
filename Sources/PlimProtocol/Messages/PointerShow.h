#pragma once

#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "PlimProtocol/Messages/Browser.h"

/// How the agent's pointer is drawn over the pictures of its tab.
namespace PlimProtocol::PointerShow {

// Moments of the drawing.

struct Glide {
  double x = 0, y = 0;
  double over = 0;  ///< seconds; 0 is a jump
  bool operator==(const Glide&) const = default;
};
struct Press {
  int times = 1;
  bool right = false;
  bool operator==(const Press&) const = default;
};
struct Wheel {
  double dx = 0, dy = 0;
  bool operator==(const Wheel&) const = default;
};
struct Keys {
  int64_t count = 1;
  bool operator==(const Keys&) const = default;
};
struct Hold {
  double seconds = 0;
  bool operator==(const Hold&) const = default;
};
using Beat = std::variant<Glide, Press, Wheel, Keys, Hold>;

/// In seconds.
struct Timing {
  double base = 0.18;
  double perUnit = 0.5;  ///< for the picture's whole width or height
  double most = 0.7;
  double pressHold = 0.12;
  double wheelHold = 0.35;
  double keysHold = 0.5;
};

struct Point {
  double x = 0, y = 0;
};

/// What to draw for a step, beginning where the pointer is drawn now; nothing for a step without its place.
std::vector<Beat> beats(const BrowserPointer& step, const std::optional<Point>& from, const Timing& timing = {});

/// The steps with the seconds after which each is due.
std::vector<std::pair<double, BrowserPointer>> script(const std::vector<BrowserPointer>& steps);

/// Steps that show the person what the pointer looks like.
struct Tutorial {
  std::string id;
  std::string title;
  std::vector<BrowserPointer> steps;
  bool operator==(const Tutorial&) const = default;
};
BASE_JSON(Tutorial);
const std::vector<Tutorial>& tutorials();

}  // namespace PlimProtocol::PointerShow
