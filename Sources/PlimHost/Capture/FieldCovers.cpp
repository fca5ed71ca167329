#include "PlimHost/Capture/FieldCovers.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>

#include "Desktop/Capture/Capture.h"
#include "PlimCore/Outline/ShotVeil.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {
namespace {

using Desktop::Picture;
using Desktop::Rectangle;

uint32_t pixel(const Picture& picture, int x, int y) {
  uint32_t value = 0;
  std::memcpy(&value, picture.pixels() + y * picture.stride() + size_t(x) * sizeof value, sizeof value);
  return value;
}

/// The part of a picture, in its pixels.
Picture cut(const Picture& picture, const Rectangle& part) {
  return Picture::ofBGRA(picture.pixels() + size_t(part.y) * picture.stride() + size_t(part.x) * 4, int(part.width),
                         int(part.height), picture.stride(), true);
}

/// Calls `work` with the pixels of both at each place until it gives false.
template <class Work>
bool eachPixel(const Picture& a, const Picture& b, Work work) {
  for (int y = 0; y < a.height(); y++) {
    for (int x = 0; x < a.width(); x++) {
      if (!work(pixel(a, x, y), pixel(b, x, y))) return false;
    }
  }
  return true;
}

/// Whether most of what is drawn in one picture stands in the other too, whatever the ground is.
bool shows(const Picture& picture, const Picture& drawn) {
  std::unordered_map<uint32_t, size_t> colours;
  eachPixel(drawn, drawn, [&](uint32_t its, uint32_t) { return ++colours[its] > 0; });
  const uint32_t ground = std::ranges::max_element(colours, {}, [](const auto& each) { return each.second; })->first;
  size_t all = 0, same = 0;
  eachPixel(drawn, picture, [&](uint32_t its, uint32_t there) {
    all += its != ground;
    same += its != ground && its == there;
    return true;
  });
  return all > 0 && 2 * same >= all;
}

}  // namespace

FieldCovers::FieldCovers(Desktop::Capture& capture, Picture& picture, const Rectangle& area,
                         std::vector<Desktop::Window> shown)
    : capture_(capture), picture_(picture), seen_(picture), area_(area), shown_(std::move(shown)) {
  std::erase_if(shown_, [](const Desktop::Window& each) { return isOurs(each.pid); });
}

std::vector<PlimCore::AXNode::Rect> FieldCovers::cover(const std::vector<Covers::Frame>& frames, double pad) {
  std::vector<PlimCore::AXNode::Rect> covered;
  const double width = picture_.width(), height = picture_.height();
  for (const Covers::Frame& frame : frames) {
    for (const auto& its :
         PlimCore::ShotVeil::pixels({frame}, {area_.x, area_.y, area_.width / width, width, height}, pad)) {
      const Rectangle box{its.x, its.y, its.width, its.height};
      const std::vector<Patch> patches = before(box, frame.window);
      double open = 0;
      picture_.fill(box, {});
      for (const Patch& each : patches) {
        picture_.draw(each.picture, each.place);
        open += double(each.picture.width()) * each.picture.height();
      }
      if (open < box.width * box.height) covered.push_back(its);
    }
  }
  return covered;
}

/// What the picture shows now of windows in front of that one, where it can stay.
std::vector<FieldCovers::Patch> FieldCovers::before(const Rectangle& box, uint32_t window) const {
  std::vector<Patch> patches;
  const auto behind = std::ranges::find(shown_, window, &Desktop::Window::number);
  const bool isWhole =
      area_.width == picture_.width() && area_.x == std::floor(area_.x) && area_.y == std::floor(area_.y);
  if (behind == shown_.end() || !isWhole) return patches;
  for (auto each = shown_.begin(); each != behind; ++each) {
    // GTK 4 tells what is in its popovers as a part of the window.
    const bool isPopover = each->layer > 0 && each->pid == behind->pid;
    if (isPopover || each->alpha < 1 || !each->frame.meets(behind->frame)) continue;
    for (const Rectangle& shows : Desktop::partsShowing(*each, shown_)) {
      const Rectangle part = Rectangle{shows.x - area_.x, shows.y - area_.y, shows.width, shows.height}.common(box);
      if (!part.empty() && isClean(part, each->number, window))
        patches.push_back({cut(picture_, part), {part.x, part.y}});
    }
  }
  return patches;
}

/// Whether a window alone shows in that part: its own picture is the same, still, and nothing of the one behind is in
/// it. A window that has drawn nothing yet holds what was there before.
bool FieldCovers::isClean(const Rectangle& part, uint32_t window, uint32_t behind) const {
  const Picture seen = cut(seen_, part);
  const auto alone = [&](uint32_t number) {
    const Rectangle place{part.x + area_.x, part.y + area_.y, part.width, part.height};
    return capture_.still({.subject = {Desktop::Subject::Kind::window, number}, .area = place, .ownOnly = true});
  };
  const auto isAsLarge = [&](const Picture& other) {
    return other.width() == seen.width() && other.height() == seen.height();
  };
  try {
    const Picture own = alone(window), other = alone(behind);
    return isAsLarge(own) && isAsLarge(other) && eachPixel(own, seen, std::equal_to()) && !shows(seen, other);
  } catch (const Desktop::CaptureError&) {
    return false;
  }
}

}  // namespace plim_host
