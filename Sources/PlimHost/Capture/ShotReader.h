#pragma once

#include <string>
#include <vector>

#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Texts/ReadText.h"

namespace Desktop {
class Picture;
class TextReader;
}  // namespace Desktop
namespace PlimCore {
class SecretFilter;
}

/// Reads the text in pictures. Boxes are in pixels of the picture.
namespace plim_host::ShotReader {

/// Where secrets can be read in the picture; `pad` widens each box by that share of its height. Throws when the text
/// could not be looked for: then nobody may see the picture.
std::vector<PlimCore::AXNode::Rect> secrets(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                            const PlimCore::SecretFilter& filter, double pad);

/// The lines that hold the text, as a person reads them. Throws.
std::vector<PlimCore::ReadText> find(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                     const std::string& text, bool exact, const std::vector<std::string>& languages);

}  // namespace plim_host::ShotReader
