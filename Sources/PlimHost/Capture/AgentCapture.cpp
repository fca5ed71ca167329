#include "PlimHost/Capture/AgentCapture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <exception>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/ShotVeil.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Capture/FieldCovers.h"
#include "PlimHost/Capture/ShotReader.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {
namespace {

using PlimCore::AgentError;
using PlimCore::AXNode;
using PlimMCP::ShotSource;

/// The picture with its longer side cut down to the limit, never enlarged.
Desktop::Picture shrunk(const Desktop::Picture& picture, int64_t longEdge) {
  double factor = static_cast<double>(longEdge) / std::max(picture.width(), picture.height());
  if (factor >= 1) return picture;
  return picture.scaled(static_cast<int>(std::lround(picture.width() * factor)),
                        static_cast<int>(std::lround(picture.height() * factor)));
}

/// Whether the window or one of its popups is the first to show there, of those that agents see.
bool isFirstAt(Desktop::Point point, uint32_t window, const std::vector<Desktop::Window>& popups,
               const std::vector<Desktop::Window>& frontToBack) {
  const auto first = std::ranges::find_if(frontToBack, [&](const Desktop::Window& each) {
    return each.frame.contains(point) && each.alpha > 0 && !isOurs(each.pid);
  });
  if (first == frontToBack.end()) return false;
  return first->number == window || std::ranges::find(popups, first->number, &Desktop::Window::number) != popups.end();
}

/// The smallest rectangle that holds both.
Desktop::Rectangle around(const Desktop::Rectangle& a, const Desktop::Rectangle& b) {
  const double left = std::min(a.x, b.x), top = std::min(a.y, b.y);
  return {left, top, std::max(a.right(), b.right()) - left, std::max(a.bottom(), b.bottom()) - top};
}

struct Slit {
  Desktop::Window window;
  Desktop::Rectangle part;
};

/// What shows of windows between others, or at the edge of the screen, too narrow for a key to look like one.
std::vector<Slit> slits(const std::vector<Desktop::Window>& shown, const std::set<pid_t>& silent,
                        const Desktop::Rectangle& screen) {
  constexpr double narrow = 120;
  std::vector<Slit> all;
  for (const Desktop::Window& window : shown) {
    if (window.layer != 0 || !silent.contains(window.pid)) continue;
    for (const Desktop::Rectangle& each : Desktop::partsShowing(window, shown)) {
      const Desktop::Rectangle part = each.common(screen);
      const bool isCut = part.width < window.frame.width && part.width < narrow;
      if (isCut && part.width > 0 && part.height > 0) all.push_back({window, part});
    }
  }
  return all;
}

/// The part with whole lines of text: a piece of a key does not show that it is one.
Desktop::Rectangle withWholeLines(const Desktop::Rectangle& part, const Desktop::Rectangle& whole) {
  constexpr double line = 40;
  return Desktop::Rectangle{whole.x, part.y - line, whole.width, part.height + 2 * line}.common(whole);
}

/// The part of a picture of that area.
Desktop::Picture cut(const Desktop::Picture& picture, const Desktop::Rectangle& area, const Desktop::Rectangle& part) {
  const double scale = picture.width() / area.width;
  Desktop::Picture out(static_cast<int>(std::lround(part.width * scale)),
                       static_cast<int>(std::lround(part.height * scale)));
  out.fill({0, 0, static_cast<double>(out.width()), static_cast<double>(out.height())}, {});
  out.draw(picture, {std::round((area.x - part.x) * scale), std::round((area.y - part.y) * scale)});
  return out;
}

/// Whether both show the same there; they are pictures of these areas.
bool areSame(const Desktop::Picture& a, const Desktop::Rectangle& areaOfA, const Desktop::Picture& b,
             const Desktop::Rectangle& areaOfB, const Desktop::Rectangle& part) {
  const Desktop::Picture one = cut(a, areaOfA, part), other = cut(b, areaOfB, part);
  if (one.width() != other.width() || one.height() != other.height()) return false;
  for (int y = 0; y < one.height(); y++) {
    if (std::memcmp(one.pixels() + y * one.stride(), other.pixels() + y * other.stride(), size_t(one.width()) * 4) != 0)
      return false;
  }
  return true;
}

}  // namespace

struct AgentCapture::Subject {
  Desktop::Subject subject;
  Desktop::Rectangle frame;
};

AgentCapture::Subject AgentCapture::subjectOf(const ShotSource& source,
                                              const std::optional<Desktop::Rectangle>& region) const {
  if (auto* asked = std::get_if<ShotSource::Window>(&source.value)) {
    std::optional<Desktop::Window> window = services_.windows.window(asked->id);
    if (!window || isOurs(window->pid)) {
      throw AgentError("no window " + std::to_string(asked->id) + "; list_apps with app shows the current ids");
    }
    return {{Desktop::Subject::Kind::window, asked->id}, window->frame};
  }
  std::vector<Desktop::Display> displays = services_.windows.displays();
  auto of = [](const Desktop::Display& display) {
    return Subject{{Desktop::Subject::Kind::display, display.id}, display.frame};
  };
  if (auto* asked = std::get_if<ShotSource::Display>(&source.value)) {
    auto found = std::ranges::find(displays, asked->id, &Desktop::Display::id);
    if (found == displays.end()) {
      throw AgentError("no display " + std::to_string(asked->id) + "; status lists the displays");
    }
    return of(*found);
  }
  if (displays.empty()) throw AgentError("this computer has no display now");
  std::optional<Desktop::Point> shown = region ? std::optional(region->center()) : frontCenter();
  auto found = std::ranges::find_if(displays, [&](const auto& each) { return shown && each.frame.contains(*shown); });
  return of(found == displays.end() ? displays.front() : *found);
}

std::optional<Desktop::Point> AgentCapture::frontCenter() const {
  std::optional<Desktop::Window> active = services_.windows.active();
  return active ? std::optional(active->frame.center()) : std::nullopt;
}

std::optional<uint32_t> AgentCapture::frontWindow(const std::string& bundleID) const {
  for (const Desktop::Window& window : services_.windows.windows(true)) {
    if (window.layer != 0) continue;
    std::optional<Desktop::App> app = services_.apps.ofPid(window.pid);
    if (app && app->id == bundleID) return window.number;
  }
  return std::nullopt;
}

AgentCapture::Over AgentCapture::popupsOver(uint32_t window, const Desktop::Rectangle& frame) const {
  const std::vector<Desktop::Window> all = services_.windows.windows(true);
  const auto its = std::ranges::find(all, window, &Desktop::Window::number);
  Over over{{}, frame};
  if (its == all.end()) return over;
  std::copy_if(all.begin(), its, std::back_inserter(over.popups),
               [&](const Desktop::Window& each) { return each.pid == its->pid && each.layer > 0; });
  for (const Desktop::Window& each : over.popups) over.area = around(over.area, each.frame);
  return over;
}

AgentCapture::Plain AgentCapture::plain(uint32_t window) const {
  const Subject subject = subjectOf({ShotSource::Window{window}}, std::nullopt);
  const Over over = popupsOver(window, subject.frame);
  return {picturing(subject, over), {over.area.x, over.area.y}};
}

/// The part of the screen with the subject and what lies over it, and nothing else.
Desktop::Picture AgentCapture::picturing(const Subject& subject, const Over& over) const {
  const Desktop::Rectangle &area = over.area, alone = area.common(subject.frame);
  Desktop::Picture picture = services_.capture.still({subject.subject, alone});
  if (over.popups.empty()) return picture;
  Desktop::Picture whole(static_cast<int>(area.width), static_cast<int>(area.height));
  whole.fill({0, 0, area.width, area.height}, {});
  whole.draw(picture, {alone.x - area.x, alone.y - area.y});
  for (size_t i = over.popups.size(); i-- > 0;) {
    const Desktop::Window& popup = over.popups[i];
    try {
      whole.draw(services_.capture.still({{Desktop::Subject::Kind::window, popup.number}}),
                 {popup.frame.x - area.x, popup.frame.y - area.y});
    } catch (const Desktop::CaptureError&) {
      // It has closed meanwhile.
    }
  }
  return whole;
}

/// The application that shows there: that of the window alone, or of the one in front.
AgentCapture::Place AgentCapture::placeAt(const std::vector<Desktop::Window>& shown, std::optional<uint32_t> only,
                                          Desktop::Point point) const {
  const auto its = std::ranges::find_if(shown, [&](const Desktop::Window& each) {
    return only ? each.number == *only : each.frame.contains(point) && !isOurs(each.pid);
  });
  const std::optional<Desktop::App> app = its == shown.end() ? std::nullopt : services_.apps.ofPid(its->pid);
  return {{.app = app ? Base::unlessEmpty(app->id) : std::nullopt},
          its == shown.end() ? std::nullopt : std::optional(its->frame.right())};
}

std::map<uint32_t, Desktop::Rectangle> AgentCapture::framesOf(std::optional<uint32_t> window) const {
  std::map<uint32_t, Desktop::Rectangle> frames;
  for (const Desktop::Window& each : services_.windows.windows(!window)) {
    const bool counts = window ? each.number == *window : each.layer == 0 && !isOurs(each.pid);
    if (counts) frames.emplace(each.number, each.frame);
  }
  return frames;
}

/// The secrets in a slit of a window, on the screen, as its whole lines tell them; missing where the window cannot be
/// read as the picture of that area shows it.
std::optional<std::vector<AXNode::Rect>> AgentCapture::secretsIn(const Desktop::Window& window,
                                                                 const Desktop::Rectangle& slit,
                                                                 const Desktop::Picture& picture,
                                                                 const Desktop::Rectangle& area) const {
  const Desktop::Rectangle lines = withWholeLines(slit, window.frame);
  Desktop::Picture own;
  try {
    own = services_.capture.still({{Desktop::Subject::Kind::window, window.number}, lines});
  } catch (const Desktop::CaptureError&) {
    return std::nullopt;
  }
  if (own.width() != lines.width || own.height() != lines.height || !areSame(picture, area, own, lines, slit)) {
    return std::nullopt;
  }
  const std::optional<Desktop::App> app = services_.apps.ofPid(window.pid);
  const ShotReader::Shown shown{{.app = app ? Base::unlessEmpty(app->id) : std::nullopt}, lines.width};
  std::vector<AXNode::Rect> found;
  for (const AXNode::Rect& box :
       ShotReader::secrets(services_.reader, own, services_.filter, services_.policy.agentShotReadPad,
                           [&](const auto&) { return shown; })) {
    const Desktop::Rectangle its =
        Desktop::Rectangle{lines.x + box.x, lines.y + box.y, box.width, box.height}.common(slit);
    if (!its.empty()) found.push_back({its.x, its.y, its.width, its.height});
  }
  return found;
}

AgentCapture::Still AgentCapture::still(const ShotSource& source, const std::optional<Desktop::Rectangle>& region,
                                        int64_t longEdge, bool pointer) const {
  const auto* own = std::get_if<ShotSource::Window>(&source.value);
  const std::optional<uint32_t> window = own ? std::optional(own->id) : std::nullopt;
  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + 3 * services_.policy.agentSettleMax;
  constexpr int enough = 3;  // then they do not move, but are told elsewhere than they lie
  for (int looks = 1;; looks++) {
    // What has moved meanwhile shows beside its cover.
    const std::map<uint32_t, Desktop::Rectangle> before = framesOf(window);
    const Subject subject = subjectOf(source, region);
    const bool isThere = !window || (before.contains(*window) && before.at(*window) == subject.frame);
    try {
      if (isThere) {
        Still still = once(subject, source, region, longEdge, pointer);
        if (framesOf(window) == before && (!still.moved || looks >= enough)) return still;
      }
    } catch (const Desktop::CaptureError&) {
      if (looks > 1 && framesOf(window) == before) throw;
    }
    if (clock.now() >= end || !Base::pause(clock, services_.policy.agentSettleStep)) {
      throw AgentError("windows there keep moving, so that no picture could be checked for keys; try again");
    }
  }
}

AgentCapture::Still AgentCapture::once(const Subject& subject, const ShotSource& source,
                                       const std::optional<Desktop::Rectangle>& region, int64_t longEdge,
                                       bool pointer) const {
  Desktop::Rectangle area = region ? region->common(subject.frame) : subject.frame;
  if (area.width < 1 || area.height < 1) throw AgentError("the region is outside what was captured");

  // The fields are looked for while the picture is taken and read.
  const auto* own = std::get_if<ShotSource::Window>(&source.value);
  const std::optional<uint32_t> window = own ? std::optional(own->id) : std::nullopt;
  const Over over =
      window && !region ? popupsOver(*window, area) : Over{{}, region ? withWholeLines(area, subject.frame) : area};
  const Desktop::Rectangle wanted = region ? area : over.area;
  area = over.area;
  Covers covers;
  std::exception_ptr problem;  // without it a picture would go out with nothing covered
  Base::Task looking("plim.secrets", [&] {
    try {
      covers = services_.covers(area, window);
    } catch (...) {
      problem = std::current_exception();
    }
  });
  Desktop::Picture picture = picturing(subject, over);
  const PlimCore::Policy& policy = services_.policy;
  const std::vector<Desktop::Window> shown = services_.windows.windows(!window);
  const double perPixel = area.width / picture.width();
  const auto placeOf = [&](const Desktop::Rectangle& box) {
    const Desktop::Point middle = box.center();
    Place place = placeAt(shown, window, {area.x + middle.x * perPixel, area.y + middle.y * perPixel});
    if (place.right) place.right = (*place.right - area.x) / perPixel;
    return ShotReader::Shown{std::move(place.text), place.right};
  };
  std::vector<AXNode::Rect> boxes =
      ShotReader::secrets(services_.reader, picture, services_.filter, policy.agentShotReadPad, placeOf);
  looking.join();
  if (problem) std::rethrow_exception(problem);
  if (window && !covers.unchecked.empty()) {
    throw AgentError(
        "could not check the screenshot for keys (its application did not tell all that shows there, or where), so it "
        "was not sent");
  }
  double width = picture.width(), height = picture.height();
  auto inPicture = [&](const std::vector<AXNode::Rect>& frames) {
    return PlimCore::ShotVeil::pixels(frames, {area.x, area.y, area.width / width, width, height},
                                      policy.agentShotVeilPad);
  };
  std::vector<AXNode::Rect> narrow;
  for (const Slit& each : window ? std::vector<Slit>() : slits(shown, covers.silent, subject.frame)) {
    const Desktop::Rectangle part = each.part.common(area);
    if (part.empty()) continue;
    if (const auto secrets = secretsIn(each.window, part, picture, area)) {
      std::ranges::copy(*secrets, std::back_inserter(narrow));
    } else {
      covers.unchecked.push_back({part.x, part.y, part.width, part.height});
    }
  }
  FieldCovers fields(services_.capture, picture, area, window ? std::vector<Desktop::Window>() : shown);
  fields.cover(covers.persons, policy.agentShotVeilPad);
  const std::vector<AXNode::Rect> secrets = fields.cover(covers.secrets, policy.agentShotVeilPad);
  std::ranges::copy(inPicture(narrow), std::back_inserter(boxes));
  for (const auto& each : {boxes, inPicture(covers.unchecked)}) {
    for (const AXNode::Rect& box : each) picture.fill({box.x, box.y, box.width, box.height}, {});
  }
  std::ranges::copy(secrets, std::back_inserter(boxes));
  if (region) {
    std::erase_if(boxes, [&](const AXNode::Rect& box) {
      const double perPixel = area.width / width;
      return !wanted.meets(
          {area.x + box.x * perPixel, area.y + box.y * perPixel, box.width * perPixel, box.height * perPixel});
    });
    picture = cut(picture, area, wanted);
    area = wanted;
  }
  // Only now: it would cover a part of what is read.
  const std::optional<Desktop::Cursor> cursor = pointer ? services_.capture.cursor() : std::nullopt;
  if (cursor && (!window || isFirstAt(cursor->place, *window, over.popups, services_.windows.windows(true)))) {
    picture.draw(cursor->picture,
                 {cursor->place.x - cursor->hotSpot.x - area.x, cursor->place.y - cursor->hotSpot.y - area.y});
  }
  picture = shrunk(picture, longEdge);
  return {picture,
          {area.x, area.y, area.width / picture.width()},
          static_cast<int64_t>(PlimCore::ShotVeil::distinct(boxes)),
          !covers.unchecked.empty(),
          covers.moved};
}

}  // namespace plim_host
