#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Desktop/Geometry.h"
#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Texts/ReadText.h"

namespace Desktop {
class Picture;
class TextReader;
struct TextLine;
}  // namespace Desktop
namespace PlimCore {
class SecretFilter;
}

/// Reads the text in pictures. Boxes are in pixels of the picture.
namespace plim_host::ShotReader {

/// What shows in a part of the picture.
struct Shown {
  PlimCore::TextPlace place;  ///< an application or a site
  /// Where its window ends on the right, when lines may be broken there that are one.
  std::optional<double> edge = {};
};
using PlaceOf = std::function<Shown(const Desktop::Rectangle&)>;
/// Where secrets can be read in the picture; `pad` widens each box by that share of its height. Throws when the text
/// could not be looked for: then nobody may see the picture.
std::vector<PlimCore::AXNode::Rect> secrets(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                            const PlimCore::SecretFilter& filter, double pad, const PlaceOf& placeOf);

/// All lines of a window's picture, without what stands in fields for secrets. Throws.
std::vector<Desktop::TextLine> read(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                    const std::vector<std::string>& languages);
/// Those that hold the text, as a person reads them, with its place. One that is `exact` is the whole line, or stands
/// apart from the rest of it.
std::vector<PlimCore::ReadText> find(const std::vector<Desktop::TextLine>& lines, const std::string& text, bool exact);

}  // namespace plim_host::ShotReader
