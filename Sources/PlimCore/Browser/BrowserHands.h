#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

/// Where the person's hand on the picture of a tab meets its page.
namespace PlimCore::BrowserHands {

/// The keys that are played as keys; all else is text.
inline constexpr std::array<std::string_view, 8> keys = {"return", "delete", "tab", "escape",
                                                         "left",   "right",  "up",  "down"};
inline constexpr double mouseForce = 0.5;  ///< of a pressed button

/// The frame of a tab's picture.
struct Viewport {
  double width = 0;  ///< in points of the page, as is the height
  double height = 0;
  double offsetTop = 0;
  double scale = 1;
  bool operator==(const Viewport&) const = default;
};

using Point = std::pair<double, double>;
using Box = std::vector<double>;  ///< x, y, width, height

/// The point of the page under a place of the picture, given as fractions of 0 to 1.
std::optional<Point> point(double x, double y, const Viewport& in);
/// The reverse.
std::optional<Point> fraction(double x, double y, const Viewport& in);
Point scroll(double dx, double dy, const Viewport& in);

/// How long a tap holds the button down.
double held(std::optional<double> seconds, double usual, double most);

/// The box around all boxes; missing when none has a size.
std::optional<Box> around(std::span<const Box> boxes);

/// How much of the picture a card shows around a box.
struct Focus {
  double least;   ///< of the picture's width
  double aspect;  ///< width to height
};
/// The part of the picture to show around a box of the page, as fractions. Missing when the box is not in the picture.
std::optional<Box> focus(const Box& box, const Viewport& in, Focus how);

/// Whether a part is another by more than a hundredth.
bool moved(const std::optional<Box>& from, const std::optional<Box>& to);

}  // namespace PlimCore::BrowserHands
