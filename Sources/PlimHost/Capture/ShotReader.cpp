#include "PlimHost/Capture/ShotReader.h"

#include <algorithm>

#include "Desktop/Picture.h"
#include "Desktop/TextReader/TextReader.h"
#include "PlimCore/Outline/ShotVeil.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Shared/Errors.h"

namespace plim_host::ShotReader {
namespace {

using PlimCore::AXNode;

/// The box of a part of a line, in whole pixels of the picture; the whole line's where its letters have no sure places.
std::optional<AXNode::Rect> boxOf(const Desktop::TextLine& line, Base::Range part, double width, double height,
                                  double pad) {
  Desktop::Rectangle box = line.boxOf(part.from, part.size()).value_or(line.box);
  AXNode::Rect share{box.x / width, 1 - box.bottom() / height, box.width / width, box.height / height};
  return PlimCore::ShotVeil::read(share, width, height, pad);
}

/// About where the part is: good enough to aim at, while `boxOf` has to be sure to cover it.
AXNode::Rect placeOf(const Desktop::TextLine& line, Base::Range part) {
  std::optional<Desktop::Rectangle> box;
  for (const Desktop::TextLine::Mark& mark : line.marks) {
    if (mark.from + mark.length <= part.from || mark.from >= part.from + part.size()) continue;
    const double right = std::max(box ? box->right() : 0, mark.box.right());
    const double bottom = std::max(box ? box->bottom() : 0, mark.box.bottom());
    const double x = std::min(box ? box->x : mark.box.x, mark.box.x),
                 y = std::min(box ? box->y : mark.box.y, mark.box.y);
    box = Desktop::Rectangle{x, y, right - x, bottom - y};
  }
  const Desktop::Rectangle& place = box ? *box : line.box;
  return {place.x, place.y, place.width, place.height};
}

std::vector<Desktop::TextLine> linesOf(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                       const std::vector<std::string>& languages, std::string_view before,
                                       std::string_view after) {
  try {
    return reader.recognise(picture, languages);
  } catch (const std::exception& error) {
    throw PlimCore::AgentError(std::string(before) + error.what() + std::string(after));
  }
}

}  // namespace

std::vector<AXNode::Rect> secrets(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                  const PlimCore::SecretFilter& filter, double pad, const PlaceOf& placeOf) {
  std::vector<AXNode::Rect> boxes;
  PlimCore::TextSource source = PlimCore::TextSource::screenText;
  for (const Desktop::TextLine& line :
       linesOf(reader, picture, {"en-US"}, "could not check the screenshot for keys (", "), so it was not sent")) {
    source.place = placeOf(line.box);
    for (Base::Range run : filter.runs(line.text, source)) {
      if (auto box = boxOf(line, run, picture.width(), picture.height(), pad)) boxes.push_back(*box);
    }
  }
  return boxes;
}

std::vector<Desktop::TextLine> read(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                    const std::vector<std::string>& languages) {
  return linesOf(reader, picture, languages, "could not read the window's text (", ")");
}

std::vector<PlimCore::ReadText> find(const std::vector<Desktop::TextLine>& lines, int width, int height,
                                     const std::string& text, bool exact) {
  std::vector<PlimCore::ReadText> found;
  for (const Desktop::TextLine& line : lines) {
    std::optional<Base::Range> match = PlimCore::TextMatch::range(text, line.text, exact);
    std::optional<AXNode::Rect> box = match ? boxOf(line, *match, width, height, 0) : std::nullopt;
    if (box) found.push_back({line.text, *box});
  }
  return PlimCore::ReadText::reading(std::move(found));
}

}  // namespace plim_host::ShotReader
