#pragma once

#include <QColor>

/// The colours of the host's own windows, which are dark.
namespace plim_host::Shade {

inline constexpr QRgb background = qRgb(11, 12, 14);
inline constexpr QRgb surface = qRgb(21, 23, 27);  ///< panels, cards and rows
inline constexpr QRgb raised = qRgb(30, 33, 38);   ///< controls on them
inline constexpr QRgb text = qRgb(242, 243, 245);
inline constexpr QRgb secondary = qRgb(164, 170, 180);
inline constexpr QRgb tertiary = qRgb(138, 145, 156);
inline constexpr QRgb mint = qRgb(110, 240, 194);  ///< done, current, confirm
inline constexpr QRgb onMint = qRgb(6, 35, 26);
inline constexpr QRgb amber = qRgb(255, 181, 71);  ///< warning and waiting
inline constexpr QRgb onAmber = qRgb(42, 26, 0);
inline constexpr QRgb line = qRgb(42, 46, 53);
inline constexpr QRgb strongLine = qRgb(58, 63, 71);

/// What is seen of a colour that is not wholly opaque, from 0 to 1, over another.
constexpr QRgb over(QRgb color, double opacity, QRgb below) {
  auto mixed = [=](int (*part)(QRgb)) { return int(part(color) * opacity + part(below) * (1 - opacity) + 0.5); };
  return qRgb(mixed(qRed), mixed(qGreen), mixed(qBlue));
}

/// Around what can be pressed or written in: at least 3 : 1 against each ground, for weak eyes.
inline constexpr QRgb edge = over(tertiary, 0.75, surface);

}  // namespace plim_host::Shade
