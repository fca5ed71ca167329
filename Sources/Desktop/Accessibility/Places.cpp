#include "Desktop/Accessibility/Places.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <algorithm>
#include <cmath>

#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"
#include "Desktop/Accessibility/Walk.h"
#include "Desktop/X11/Connection.h"

namespace Desktop::Places {

namespace {

/// A way up or down through elements is never longer.
constexpr int mostSteps = 100;

/// The window without title bar and borders.
std::optional<Rectangle> inside(uint32_t number) {
  auto x = X11::shared();
  if (!x) return std::nullopt;
  auto size = X11_ASK(*x, get_geometry, number);
  auto place = X11_ASK(*x, translate_coordinates, number, x->root(), 0, 0);
  if (!size || !place) return std::nullopt;
  return Rectangle{double(place->dst_x), double(place->dst_y), double(size->width), double(size->height)};
}

bool near(double a, double b, double slack) { return std::abs(a - b) <= slack; }

/// GTK 4 gives no place, and leaves its shadow out of the size.
constexpr double shadow = 64;

bool fits(const Rectangle& element, const Rectangle& window, Toolkit toolkit) {
  double slack = toolkit == Toolkit::gtk4 ? shadow : 2;
  bool there = toolkit == Toolkit::gtk4 || (near(element.x, window.x, slack) && near(element.y, window.y, slack));
  return there && near(element.width, window.width, slack) && near(element.height, window.height, slack);
}

size_t commonBeginning(std::string_view a, std::string_view b) {
  return std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
}

/// The one whose title begins most like this, whatever the program writes behind it.
std::optional<Window> withTitleLike(const std::vector<Window>& windows, const std::string& title) {
  std::optional<Window> best;
  size_t most = 0;
  for (const Window& each : windows) {
    size_t common = each.title == title ? std::string::npos : commonBeginning(each.title.value_or(""), title);
    if (common <= most) continue;
    best = each;
    most = common;
  }
  return best;
}

/// What the program says lies at a place, as it counts. Each element answers with what lies directly in it.
Element askedFor(Conversation& conversation, Element element, Point point) {
  for (int i = 0; i < mostSteps; i++) {
    std::optional<Element> next;
    conversation.ask(element, Bus::getAccessibleAtPoint,
                     g_variant_new("(iiu)", int(point.x), int(point.y), ATSPI_COORD_TYPE_SCREEN),
                     [&](Code, GVariant* values) { next = Values::element(values); });
    conversation.finish();
    if (!next || *next == element) break;
    element = *next;
  }
  return element;
}

/// Some elements do not know what lies in them, so their contents are looked through as well.
Element innermost(Conversation& conversation, const Root& from, Point point) {
  // Qt has an element for the visible part of a text area, which is as good as the area.
  auto above = Lookup::parent(conversation, from.element).value;
  if (above && isField(Lookup::read(conversation, *above, Detail::glance).properties.role)) return *above;
  Element found = from.element;
  size_t field = 0;  // the level of the field that was found
  for (const Tree::Node& node : walk(conversation, {from}, {.meeting = Rectangle{point.x, point.y, 1, 1}}).nodes) {
    if (!node.properties.frame || (field && node.level > field)) continue;
    found = node.element;
    field = isField(node.properties.role) ? node.level : 0;
  }
  return found;
}

}  // namespace

Element windowAround(Conversation& conversation, Element element) {
  auto windows = Lookup::children(conversation, rootOf(element)).value;
  if (windows.size() == 1) return windows.front().element;
  for (int i = 0; i < mostSteps; i++) {
    auto above = Lookup::parent(conversation, element).value;
    if (!above || above->path() == rootPath) break;
    element = *above;
  }
  return element;
}

std::optional<Window> windowOf(Conversation& conversation, Windows& windows, const Element& window) {
  Properties element = Lookup::read(conversation, window, Detail::full).properties;
  auto pid = Lookup::pidOf(conversation, window);
  if (element.code != Code::ok || !pid) return std::nullopt;
  std::vector<Window> candidates = windows.windows(false);
  std::erase_if(candidates, [&](const Window& each) { return each.pid != *pid; });
  if (element.frame) {
    Toolkit toolkit = toolkitOf(conversation, window);
    std::vector<Window> fitting;
    for (const Window& each : candidates) {
      auto inner = inside(each.number);
      bool fit = fits(*element.frame, each.frame, toolkit) || (inner && fits(*element.frame, *inner, toolkit));
      if (fit) fitting.push_back(each);
    }
    if (fitting.size() == 1) return fitting.front();
    if (!fitting.empty()) candidates = std::move(fitting);
  }
  return withTitleLike(candidates, element.title);
}

Point originOf(Conversation& conversation, Windows& windows, const Element& element) {
  if (!element || toolkitOf(conversation, element) != Toolkit::gtk4) return {};
  Element window = windowAround(conversation, element);
  auto found = windowOf(conversation, windows, window);
  auto outer = found ? inside(found->number) : std::nullopt;
  auto frame = Lookup::read(conversation, window, Detail::full).properties.frame;
  if (!outer || !frame) return {};
  return {outer->x + (outer->width - frame->width) / 2, outer->y + (outer->height - frame->height) / 2};
}

Rectangle moved(const Rectangle& frame, Point by) {
  return {frame.x + by.x, frame.y + by.y, frame.width, frame.height};
}

Reply<std::optional<Element>> at(Conversation& conversation, Windows& windows, const Element& application,
                                 Point point) {
  auto [code, all] = Lookup::children(conversation, application);
  std::vector<Root> there;
  for (const Reading& each : all) {
    Point origin = originOf(conversation, windows, each.element);
    auto frame = Lookup::read(conversation, each.element, Detail::full).properties.frame;
    if (frame && moved(*frame, origin).contains(point)) there.push_back({each.element, origin});
  }
  if (there.empty()) return {code, std::nullopt};
  const Root* front = &there.front();
  if (there.size() > 1) {
    std::vector<Window> order = windows.windows(true);
    auto place = [&](const Root& root) {
      auto window = windowOf(conversation, windows, root.element);
      return std::find_if(order.begin(), order.end(),
                          [&](const Window& each) { return window && each.number == window->number; });
    };
    for (const Root& each : there) {
      if (place(each) < place(*front)) front = &each;
    }
  }
  Element asked = askedFor(conversation, front->element, {point.x - front->origin.x, point.y - front->origin.y});
  return {code, innermost(conversation, {asked, front->origin}, point)};
}

}  // namespace Desktop::Places
