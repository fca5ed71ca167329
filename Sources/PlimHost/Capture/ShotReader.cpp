#include "PlimHost/Capture/ShotReader.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "Base/Text/Text.h"
#include "Desktop/Picture.h"
#include "Desktop/TextReader/TextReader.h"
#include "PlimCore/Outline/ShotVeil.h"
#include "PlimCore/Secrets/PasswordValues.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/SecretWords.h"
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

/// The texts of a line that stand apart, as the names below the icons of files do.
std::vector<Base::Range> columns(const Desktop::TextLine& line) {
  constexpr double widestSpace = 0.8;  // between words, in heights of the line
  std::vector<Base::Range> found;
  double end = 0;
  for (const Desktop::TextLine::Mark& mark : line.marks) {
    const bool goesOn = !found.empty() && mark.box.x - end < widestSpace * line.box.height;
    if (!goesOn) found.push_back({mark.from, mark.from});
    found.back().to = mark.from + mark.length;
    end = mark.box.right();
  }
  return found;
}

/// Where the line holds the text. One that is to be exact may also stand apart from the rest of the line.
std::optional<Base::Range> match(const std::string& text, const Desktop::TextLine& line, bool exact) {
  std::optional<Base::Range> found = PlimCore::TextMatch::range(text, line.text, exact);
  if (found || !exact) return found;
  for (Base::Range part : columns(line)) {
    if (PlimCore::TextMatch::range(text, part.of(line.text), true)) return part;
  }
  return std::nullopt;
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

using Lines = std::span<const Desktop::TextLine>;

double widthOfLetter(const Desktop::TextLine& line) {
  return line.box.width / static_cast<double>(std::max<size_t>(line.text.size(), 1));
}

/// The next line of the same block: right below, and beginning at the same place.
bool follows(const Desktop::TextLine& next, const Desktop::TextLine& line) {
  const double letter = 1.5 * widthOfLetter(line);
  return next.box.y > line.box.y && next.box.y < line.box.bottom() + line.box.height &&
         std::abs(next.box.x - line.box.x) < letter;
}

/// Whether what was read stands as far apart as the icons of a toolbar, or farther: by that share of the line's height.
bool standsApart(const Desktop::TextLine& line, Base::Range part, double share = 1.0 / 3) {
  constexpr size_t fewest = 8;
  double gaps = 0;
  size_t count = 0;
  std::optional<double> end;
  for (const Desktop::TextLine::Mark& mark : line.marks) {
    if (mark.from < part.from || mark.from >= part.to) continue;
    if (end) gaps += std::max(mark.box.x - *end, 0.0);
    end = std::max(end.value_or(0), mark.box.right());
    count++;
  }
  return count >= fewest && gaps / static_cast<double>(count - 1) > line.box.height * share;
}

/// How many characters two texts have in common, in the same order.
size_t inCommon(std::string_view a, std::string_view b) {
  std::vector<size_t> row(b.size() + 1);
  for (char each : a) {
    size_t before = 0;
    for (size_t i = 1; i <= b.size(); i++) {
      const size_t above = row[i];
      row[i] = each == b[i - 1] ? before + 1 : std::max(above, row[i - 1]);
      before = above;
    }
  }
  return row.back();
}

/// Whether the part is no text but a row of icons: letters read the same again when they are larger, icons do not.
bool isIcons(Desktop::TextReader& reader, const Desktop::Picture& picture, const Desktop::TextLine& line,
             Base::Range part) {
  if (!standsApart(line, part)) return false;
  const double margin = line.box.height / 2;
  const Desktop::Rectangle wide{std::floor(line.box.x - margin), std::floor(line.box.y - margin),
                                std::ceil(line.box.width + 2 * margin), std::ceil(line.box.height + 2 * margin)};
  const Desktop::Rectangle its = wide.common({0, 0, double(picture.width()), double(picture.height())});
  const auto alone = Desktop::Picture::ofBGRA(picture.pixels() + size_t(its.y) * picture.stride() + size_t(its.x) * 4,
                                              int(its.width), int(its.height), picture.stride(), true);
  std::string again;
  for (const Desktop::TextLine& each :
       linesOf(reader, alone.scaled(alone.width() * 3 / 2, alone.height() * 3 / 2), {"en-US"},
               "could not check the screenshot for keys (", "), so it was not sent")) {
    again += each.text;
  }
  const std::string_view read = part.of(line.text);
  return !again.empty() && 2 * inCommon(read, again) < read.size();
}

/// Lines that go on at the edge of a narrow window, where a key is broken into pieces that look like nothing. Calls
/// `work` with each such stretch of two and more. Letters in boxes of their own, as in a puzzle, are no line.
template <class Work>
void eachWrapped(Lines lines, const PlaceOf& placeOf, Work work) {
  size_t begin = 0;
  for (size_t i = 0; i < lines.size(); i++) {
    const std::optional<double> edge = placeOf(lines[i].box).edge;
    const bool isBroken = edge && lines[i].box.right() > *edge - 2.5 * widthOfLetter(lines[i]) &&
                          !standsApart(lines[i], {0, lines[i].text.size()}, 0.8);
    if (isBroken && i + 1 < lines.size() && follows(lines[i + 1], lines[i])) continue;
    if (i > begin) work(lines.subspan(begin, i + 1 - begin));
    begin = i + 1;
  }
}

/// Where the line's label ends, when it is one for a secret, as "Password:"; 0 for others.
size_t endOfSecretLabel(const Desktop::TextLine& line) {
  constexpr size_t longest = 40;
  const size_t colon = line.text.find(':');
  const std::string_view label = Base::trimmed(std::string_view(line.text).substr(0, colon));
  const bool isOne = colon < longest && PlimCore::SecretWords::isSecretFieldLabel(label);
  return isOne ? colon + 1 : 0;
}

/// The line in the field to the right of a label, or null.
const Desktop::TextLine* fieldOf(Lines lines, const Desktop::TextLine& label) {
  const double widest = 10 * label.box.height;  // a button behind an empty field is further away
  const Desktop::TextLine* nearest = nullptr;
  for (const Desktop::TextLine& each : lines) {
    const double gap = each.box.x - label.box.right();
    const double rise = std::abs(each.box.center().y - label.box.center().y);
    if (gap < 0 || gap > widest || 2 * rise > label.box.height) continue;
    if (!nearest || each.box.x < nearest->box.x) nearest = &each;
  }
  return nearest;
}

/// Calls `work` with what stands in fields for secrets, as part of a line. Some programs tell nothing of their fields,
/// so that only the label in the picture shows what they are for.
void eachSecretField(Lines lines, const std::function<void(const Desktop::TextLine&, Base::Range)>& work) {
  using namespace PlimCore::PasswordValues;
  for (const Desktop::TextLine& line : lines) {
    const size_t end = endOfSecretLabel(line);
    if (end == 0) continue;
    const bool isAlone = Base::trimmed(line.text.substr(end)).empty();
    const Desktop::TextLine* field = isAlone ? fieldOf(lines, line) : &line;
    if (!field) continue;
    const Base::Range part{isAlone ? 0 : end, field->text.size()};
    const std::string_view value = Base::trimmed(part.of(field->text));
    if (mayBePassword(value, Stands::asArgument) && (isAlone || Base::words(value).size() == 1)) work(*field, part);
  }
}

}  // namespace

std::vector<AXNode::Rect> secrets(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                  const PlimCore::SecretFilter& filter, double pad, const PlaceOf& placeOf) {
  std::vector<AXNode::Rect> boxes;
  PlimCore::TextSource source = PlimCore::TextSource::screenText;
  const auto cover = [&](const Desktop::TextLine& line, Base::Range part) {
    if (auto box = boxOf(line, part, picture.width(), picture.height(), pad)) boxes.push_back(*box);
  };
  const std::vector<Desktop::TextLine> lines =
      linesOf(reader, picture, {"en-US"}, "could not check the screenshot for keys (", "), so it was not sent");
  for (const Desktop::TextLine& line : lines) {
    source.place = placeOf(line.box).place;
    for (Base::Range run : filter.runs(line.text, source)) {
      if (!isIcons(reader, picture, line, run)) cover(line, run);
    }
  }
  eachSecretField(lines, cover);
  eachWrapped(lines, placeOf, [&](Lines wrapped) {
    std::string text;
    for (const Desktop::TextLine& line : wrapped) text += line.text;
    source.place = placeOf(wrapped.front().box).place;
    for (Base::Range run : filter.runs(text, source)) {
      size_t at = 0;
      for (const Desktop::TextLine& line : wrapped) {
        const Base::Range part{std::max(run.from, at), std::min(run.to, at + line.text.size())};
        if (part.from < part.to) cover(line, {part.from - at, part.to - at});
        at += line.text.size();
      }
    }
  });
  return boxes;
}

std::vector<Desktop::TextLine> read(Desktop::TextReader& reader, const Desktop::Picture& picture,
                                    const std::vector<std::string>& languages) {
  std::vector<Desktop::TextLine> lines = linesOf(reader, picture, languages, "could not read the window's text (", ")");
  std::vector<std::pair<size_t, size_t>> hidden;  // lines, and where their secrets begin
  eachSecretField(lines, [&](const Desktop::TextLine& line, Base::Range part) {
    hidden.emplace_back(&line - lines.data(), part.from);
  });
  for (const auto& [at, from] : hidden) {
    lines[at].text.resize(std::min(from, lines[at].text.size()));  // two labels can have one line
    std::erase_if(lines[at].marks, [&](const Desktop::TextLine::Mark& mark) { return mark.from >= from; });
  }
  return lines;
}

std::vector<PlimCore::ReadText> find(const std::vector<Desktop::TextLine>& lines, const std::string& text, bool exact) {
  std::vector<PlimCore::ReadText> found;
  for (const Desktop::TextLine& line : lines) {
    if (auto part = match(text, line, exact)) found.push_back({line.text, placeOf(line, *part)});
  }
  return PlimCore::ReadText::reading(std::move(found));
}

}  // namespace plim_host::ShotReader
