#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"
#include "PlimCore/Outline/AXNode.h"

namespace PlimCore {

/// Which parts of a picture are covered because secrets show there. Frames are in points of the desktop, boxes in whole
/// pixels of the picture from its top left corner.
namespace ShotVeil {

using Rect = AXNode::Rect;

/// A picture and the stretch of the desktop that it shows.
struct Shot {
  double x = 0;  ///< of its top left corner, in points
  double y = 0;
  double pointsPerPixel = 1;
  double width = 0;  ///< in pixels
  double height = 0;
};

/// The frames that cover secret ranges of a field's value: one for each, or the whole field when the value has several
/// lines or a range cannot be placed. `frameOf` gives the frame of a range of the value, where it can.
std::vector<Rect> valueBoxes(const std::vector<Base::Range>& spans, std::string_view value, const Rect& field,
                             const std::function<std::optional<Rect>(Base::Range)>& frameOf);

/// The boxes of frames that show in the picture, `pad` points wider on every side.
std::vector<Rect> pixels(const std::vector<Rect>& frames, const Shot& shot, double pad);

/// The box of a piece of text that was read in a picture. The reader gives it in shares of the picture's size, from its
/// bottom left corner; `pad` is a share of the text's height. Nothing when nothing of it is in the picture.
std::optional<Rect> read(const Rect& share, double width, double height, double pad);

/// How many secrets the boxes cover: one that lies half on another shows the same.
size_t distinct(const std::vector<Rect>& boxes);

/// What an agent reads beside a picture with that many covered.
std::string note(size_t count);

}  // namespace ShotVeil

}  // namespace PlimCore
