#include "PlimHost/Capture/ShotReader.h"

#include "Desktop/Picture.h"
#include "Desktop/TextReader/TextReader.h"
#include "PlimCore/Outline/ShotVeil.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Shared/Errors.h"

namespace plim_host::ShotReader {
namespace {

using PlimCore::AXNode;

/// The box of a part of a line, in whole pixels of the picture; the whole line's where its letters have no sure places.
std::optional<AXNode::Rect> boxOf(const Desktop::TextLine& line, Base::Range part, const Desktop::Picture& picture,
                                  double pad) {
  Desktop::Rectangle box = line.boxOf(part.from, part.size()).value_or(line.box);
  double width = picture.width(), height = picture.height();
  AXNode::Rect share{box.x / width, 1 - box.bottom() / height, box.width / width, box.height / height};
  return PlimCore::ShotVeil::read(share, width, height, pad);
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
                                  const PlimCore::SecretFilter& filter, double pad) {
  std::vector<AXNode::Rect> boxes;
  for (const Desktop::TextLine& line :
       linesOf(reader, picture, {"en-US"}, "could not check the screenshot for keys (", "), so it was not sent")) {
    for (Base::Range run : filter.runs(line.text, PlimCore::TextSource::screenText)) {
      if (auto box = boxOf(line, run, picture, pad)) boxes.push_back(*box);
    }
  }
  return boxes;
}

std::vector<PlimCore::ReadText> find(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                     const std::string& text, bool exact, const std::vector<std::string>& languages) {
  std::vector<PlimCore::ReadText> found;
  for (const Desktop::TextLine& line : linesOf(reader, picture, languages, "could not read the window's text (", ")")) {
    std::optional<Base::Range> match = PlimCore::TextMatch::range(text, line.text, exact);
    std::optional<AXNode::Rect> box = match ? boxOf(line, *match, picture, 0) : std::nullopt;
    if (box) found.push_back({line.text, *box});
  }
  return PlimCore::ReadText::reading(std::move(found));
}

}  // namespace plim_host::ShotReader
