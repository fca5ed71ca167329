#include "Desktop/Accessibility/Places.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <algorithm>
#include <cmath>

#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Popovers.h"
#include "Desktop/Accessibility/Values.h"
#include "Desktop/Accessibility/Walk.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {
namespace {

/// A way up or down through elements is never longer.
constexpr int mostSteps = 100;

/// The windows without title bars and borders, each at its place.
std::vector<std::optional<Rectangle>> contentsOf(const std::vector<const Window*>& windows) {
  std::vector<std::optional<Rectangle>> all(windows.size());
  auto x = X11::shared();
  if (!x) return all;
  std::vector<xcb_get_geometry_cookie_t> sizes;
  std::vector<xcb_translate_coordinates_cookie_t> places;
  for (const Window* each : windows) {
    sizes.push_back(xcb_get_geometry(*x, each->number));
    places.push_back(xcb_translate_coordinates(*x, each->number, x->root(), 0, 0));
  }
  for (size_t i = 0; i < windows.size(); i++) {
    auto size = X11_TAKE(*x, get_geometry, sizes[i]);
    auto place = X11_TAKE(*x, translate_coordinates, places[i]);
    if (size && place)
      all[i] = Rectangle{double(place->dst_x), double(place->dst_y), double(size->width), double(size->height)};
  }
  return all;
}

bool near(double a, double b, double slack) { return std::abs(a - b) <= slack; }

/// That some leave out of the size.
constexpr double shadow = 64;

/// How a program counts if the rectangle that it tells is this one of the screen.
struct Fit {
  Ground ground;
  int quality = 0;  ///< 1 when width and height agree, 2 when the size does, 3 when the place does too
};

double factorOf(double its, double ours, double steps) { return std::max(std::round(ours / its * steps), 1.0) / steps; }

Fit fitWith(double factor, const Rectangle& told, const Rectangle& lies, const Habits& habits) {
  const double width = told.width * factor, height = told.height * factor;
  auto isAsLarge = [&](double slack) { return near(width, lies.width, slack) && near(height, lies.height, slack); };
  if (habits.tellsPlacesInWindow) {
    const Point corner = {lies.x + (lies.width - width) / 2, lies.y + (lies.height - height) / 2};
    // It counts from within the window's border, and leaves that out twice.
    const Point inside = {2 * told.x, 2 * told.y};
    return {{.told = inside, .lies = corner, .factor = factor},
            isAsLarge(2 * factor)        ? 3
            : isAsLarge(shadow * factor) ? 2
                                         : 1};
  }
  // What differs by a rounding is the same.
  const double slack = 2 * factor;
  const bool there = near(told.x * factor, lies.x, slack) && near(told.y * factor, lies.y, slack);
  if (isAsLarge(slack) && there) return {{.factor = factor}, 3};
  if (factor == 1 && !isAsLarge(slack)) return {{}, 1};
  return {{{told.x, told.y}, {lies.x, lies.y}, factor}, isAsLarge(slack) ? 2 : 1};
}

/// Some programs follow the size of the desktop's letters, which is set in dots for an inch, 96 of them for a factor of
/// 1.
Fit fit(const Rectangle& told, const Rectangle& lies, const Habits& habits) {
  const double factor = factorOf(told.width, lies.width, habits.stepsOfFactor);
  const bool isOne = factor == factorOf(told.height, lies.height, habits.stepsOfFactor);
  const Fit plain = isOne ? fitWith(factor, told, lies, habits) : Fit();
  if (!habits.followsLetters || plain.quality > 1) return plain;
  constexpr double dots = 96;
  const bool isWide = told.width > told.height;
  const double fine = isWide ? factorOf(told.width, lies.width, dots) : factorOf(told.height, lies.height, dots);
  // A window that is just taking another size looks so too.
  constexpr double least = 0.03;
  const Fit its = std::abs(fine - factor) < least ? Fit() : fitWith(fine, told, lies, habits);
  return its.quality > 1 ? its : plain;
}

size_t commonBeginning(std::string_view a, std::string_view b) {
  return std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
}

/// What the program says lies at a place, as it counts. Each element answers with what lies directly in it.
Element askedFor(Conversation& conversation, Element element, Point point) {
  for (int i = 0; i < mostSteps; i++) {
    std::optional<Element> next;
    conversation.ask(element, Bus::getAccessibleAtPoint,
                     g_variant_new("(iiu)", int(point.x), int(point.y), conversation.coordinates(element)),
                     [&](Code, GVariant* values) { next = Values::element(values); });
    conversation.finish();
    if (!next || *next == element) break;
    element = *next;
  }
  return element;
}

/// Whether it is of a page that a browser shows, or that page.
bool isOfPage(Conversation& conversation, Element element) {
  for (int i = 0; i < mostSteps; i++) {
    if (Lookup::read(conversation, element, Detail::glance).properties.role == "AXWebArea") return true;
    const auto above = Lookup::parent(conversation, element).value;
    if (!above || above->path() == rootPath) return false;
    element = *above;
  }
  return false;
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
  const std::vector<Reading> windows = Lookup::windows(conversation, rootOf(element)).value;
  if (windows.size() == 1) return windows.front().element;
  for (int i = 0; i < mostSteps && std::ranges::count(windows, element, &Reading::element) == 0; i++) {
    auto above = Lookup::parent(conversation, element).value;
    if (!above || above->path() == rootPath) break;
    element = *above;
  }
  return element;
}

bool isInClosedWindow(Conversation& conversation, Element element) {
  if (!habitsOf(conversation, element).keepsClosedWindows) return false;
  const auto [code, windows] = Lookup::windows(conversation, rootOf(element));
  for (int i = 0; i < mostSteps && code == Code::ok; i++) {
    if (std::ranges::count(windows, element, &Reading::element) > 0) return false;
    const auto [reached, above] = Lookup::parent(conversation, element);
    if (reached == Code::noAnswer) return false;
    if (!above || above->path() == rootPath) return true;
    element = *above;
  }
  return false;
}

const std::vector<Window>& Places::all() {
  if (!all_) all_ = windows_.windows(false);
  return *all_;
}

std::vector<Places::Listed> Places::listed(int32_t pid) {
  std::vector<const Window*> its;
  for (const Window& each : all()) {
    if (each.pid == pid) its.push_back(&each);
  }
  const std::vector<std::optional<Rectangle>> contents = contentsOf(its);
  std::vector<Listed> listed;
  for (size_t i = 0; i < its.size(); i++)
    listed.push_back({its[i], its[i]->frame, contents[i].value_or(its[i]->frame)});
  return listed;
}

/// How a program counts that draws the desktop's background, which is on no list.
std::optional<Ground> Places::onBackground(const Rectangle& told, const Habits& habits) {
  std::vector<Rectangle> backgrounds;
  for (const Display& each : windows_.displays()) backgrounds.push_back(each.frame);
  if (auto x = X11::shared()) {
    if (auto all = X11_ASK(*x, get_geometry, x->root()))
      backgrounds.push_back({0, 0, double(all->width), double(all->height)});
  }
  for (const Rectangle& each : backgrounds) {
    if (const Fit its = fit(told, each, habits); its.quality == 3) return its.ground;
  }
  return std::nullopt;
}

/// Among the windows that are where the program says, else among those as large, else among all, the one whose title
/// begins most like the element's, whatever the program writes behind it.
Places::Found Places::match(const Told& told, const std::vector<Listed>& listed, const Habits& habits) {
  Found best;
  std::pair<int, size_t> most = {0, 0};
  for (const Listed& each : listed) {
    Fit fits;
    for (const Rectangle& lies : {each.content, each.frame}) {
      const Fit its = told.frame ? fit(*told.frame, lies, habits) : Fit();
      if (its.quality > fits.quality) fits = its;
    }
    const std::string title = each.window->title.value_or("");
    const size_t common = title == told.title ? std::string::npos : commonBeginning(title, told.title);
    const std::pair rank = {fits.quality > 1 ? fits.quality : 0, common};
    if (rank <= most) continue;
    most = rank;
    best = {each.window->number, fits.quality > 0 ? std::optional(fits.ground) : std::nullopt};
  }
  if (most.first < 2 && told.frame) {
    if (auto background = onBackground(*told.frame, habits)) best.ground = background;
  }
  return best;
}

void Places::ask(const Element& window, Told& told) {
  conversation_.get(window, Bus::name, [&told](Code, GVariant* values) { told.title = Values::text(values); });
  conversation_.ask(window, Bus::getExtents, g_variant_new("(u)", conversation_.coordinates(window)),
                    [&told](Code, GVariant* values) { told.frame = Values::frame(values); });
}

void Places::look(Program& program, const std::vector<Element>& windows) {
  std::vector<Told> told(windows.size());
  for (size_t i = 0; i < windows.size(); i++) ask(windows[i], told[i]);
  conversation_.finish();
  find(program, windows, std::move(told));
}

void Places::find(Program& program, const std::vector<Element>& windows, std::vector<Told> told) {
  const auto pid = windows.empty() ? std::nullopt : Lookup::pidOf(conversation_, windows.front());
  if (!pid) return;
  const Habits& habits = habitsOf(conversation_, windows.front());
  if (habits.tellsPlacesInWindow) {  // they may have been asked as others are
    for (size_t i = 0; i < windows.size(); i++) ask(windows[i], told[i]);
    conversation_.finish();
  }
  const std::vector<Listed> listed = this->listed(*pid);
  for (size_t i = 0; i < windows.size(); i++) {
    const bool isPlaced = told[i].frame || !habits.tellsNoWindowPlace;
    if (!isPlaced) told[i].frame = firstFrameIn(windows[i]);
    Found found = match(told[i], listed, habits);
    const auto its = std::ranges::find_if(
        listed, [&](const Listed& each) { return found.ground && found.number == each.window->number; });
    if (!isPlaced && its != listed.end()) found.frame = its->content;
    program.windows[windows[i]] = std::move(found);
  }
}

/// Of a window whose program tells no place: what fills it comes first.
std::optional<Rectangle> Places::firstFrameIn(const Element& window) {
  const std::vector<Reading> inside = Lookup::children(conversation_, window, Detail::full).value;
  const auto first =
      std::ranges::find_if(inside, [](const Reading& each) { return each.properties.frame.has_value(); });
  return first == inside.end() ? std::nullopt : first->properties.frame;
}

void Places::ask(const std::vector<Element>& elements) {
  for (const Element& each : elements) {
    if (!each) continue;
    const auto [known, isNew] = programs_.try_emplace(each.program());
    if (!isNew) continue;
    conversation_.ask(rootOf(each), Bus::getChildren, nullptr, [this, &its = known->second](Code, GVariant* values) {
      its.listed = Values::elements(values);
      its.told.resize(its.listed.size());
      for (size_t i = 0; i < its.listed.size(); i++) ask(its.listed[i], its.told[i]);
    });
  }
}

Places::Program& Places::programOf(const Element& element) {
  ask(std::vector{element});
  Program& program = programs_[element.program()];
  if (std::exchange(program.isKnown, true)) return program;
  conversation_.finish();
  find(program, program.listed, std::move(program.told));
  bool same = true;
  for (const auto& [window, found] : program.windows) {
    if (!found.ground) continue;  // hidden, or nothing of the desktop's
    same &= !program.ground || program.ground == found.ground;
    program.ground = found.ground;
  }
  if (!same) program.ground.reset();
  return program;
}

std::optional<uint32_t> Places::windowOf(const Element& window) {
  if (!window) return std::nullopt;
  Program& program = programOf(window);
  if (!program.windows.contains(window)) look(program, {window});
  return program.windows[window].number;
}

std::vector<Element> Places::openMenus(const Element& application) {
  const auto pid = Lookup::pidOf(conversation_, application);
  const bool any = pid && std::ranges::any_of(all(), [&](const Window& each) {
                     return each.pid == *pid && each.layer > 0 && each.onScreen;
                   });
  if (!any) return {};
  constexpr uint32_t roles[] = {ATSPI_ROLE_POPUP_MENU, ATSPI_ROLE_MENU, ATSPI_ROLE_LIST, ATSPI_ROLE_LIST_BOX};
  std::vector<Reading> shown;
  for (const Element& each : conversation_.line().known(application.program(), &Line::Known::shown)) {
    read(conversation_, each, Detail::glance, [&](Reading& reading) {
      if (reading.shown && std::ranges::count(roles, reading.role) > 0) shown.push_back(std::move(reading));
    });
  }
  conversation_.finish();
  const Habits& habits = habitsOf(conversation_, application);
  std::vector<Listed> popups = listed(*pid);
  std::erase_if(popups, [](const Listed& each) { return each.window->layer == 0 || !each.window->onScreen; });
  std::vector<Element> open;
  for (const Reading& each : shown) {
    const auto told = Lookup::read(conversation_, each.element, Detail::full).properties.frame;
    const bool isOne = told && std::ranges::any_of(popups, [&](const Listed& popup) {
                         return fit(*told, popup.content, habits).quality == 3;
                       });
    if (isOne) open.push_back(each.element);
  }
  return open;
}

std::vector<Rectangle> Places::popupsOf(const Element& element) {
  if (!element || !habitsOf(conversation_, element).tellsNoPopupPlace) return {};
  const auto pid = Lookup::pidOf(conversation_, rootOf(element));
  std::vector<Rectangle> open;
  for (const Listed& each : pid ? listed(*pid) : std::vector<Listed>()) {
    if (each.window->layer > 0 && each.window->onScreen) open.push_back(each.content);
  }
  return open;
}

std::optional<Ground> Places::groundOf(const Element& element) {
  const std::optional<Ground> ground = groundOfWindow(element);
  if (!ground) return ground;
  const bool mayBeInPage = ground->factor != 1 && habitsOf(conversation_, element).pagesCountPixels;
  if (mayBeInPage && isOfPage(conversation_, element)) return ground->ofPages();
  const Habits& habits = habitsOf(conversation_, element);
  if (!habits.tellsPlacesInWindow) return ground;
  const std::vector<Rectangle> popovers = popupsOf(element);
  if (popovers.empty() && !habits.countsPagesTwice) return ground;
  std::vector<Laid> way;
  std::optional<Element> each = element;
  for (int i = 0; i < mostSteps && each && each->path() != rootPath; i++) {
    const Level& level = levelOf(*each);
    way.push_back(level.its);
    each = level.above;
  }
  std::optional<Ground> its = ground;
  for (size_t i = way.size() - 1; i > 0 && its; i--) {
    const Rectangle &holder = way[i].frame, &frame = way[i - 1].frame;
    way[i - 1].offset = {frame.x - holder.x, frame.y - holder.y};
    its = groundIn(way[i - 1], way[i], *its, popovers, habits);
  }
  return its;
}

const Places::Level& Places::levelOf(const Element& element) {
  const auto [known, isNew] = levels_.try_emplace(element);
  Level& level = known->second;
  if (!isNew) return level;
  conversation_.ask(element, Bus::getExtents, g_variant_new("(u)", conversation_.coordinates(element)),
                    [&](Code, GVariant* values) { level.its.frame = Values::frame(values).value_or(Rectangle()); });
  conversation_.get(element, Bus::name,
                    [&](Code, GVariant* values) { level.its.isPopover = isPopoverNamed(Values::text(values)); });
  conversation_.get(element, Bus::parent, [&](Code, GVariant* values) { level.above = Values::element(values); });
  conversation_.finish();
  return level;
}

std::optional<Ground> Places::groundOfWindow(const Element& element) {
  if (!element) return std::nullopt;
  Program& program = programOf(element);
  if (auto known = program.windows.find(element); known != program.windows.end() && known->second.ground)
    return known->second.ground;
  if (program.ground) return program.ground;
  const Element window = windowAround(conversation_, element);
  if (!program.windows.contains(window)) look(program, {window});
  return program.windows[window].ground;
}

std::optional<Rectangle> Places::onScreen(const Element& element, const std::optional<Rectangle>& told) {
  if (!told && element) {
    const auto& windows = programOf(element).windows;
    const auto its = windows.find(element);
    return its == windows.end() ? std::nullopt : its->second.frame;
  }
  const std::optional<Ground> ground = told ? groundOf(element) : std::nullopt;
  return ground ? std::optional(ground->onScreen(*told)) : std::nullopt;
}

Reply<std::optional<Element>> Places::at(const Element& application, Point point) {
  ask(std::vector{application});
  auto [code, windows] = Lookup::windows(conversation_, application, Detail::full);
  std::optional<Root> front;
  size_t place = 0;
  for (const Reading& each : windows) {
    const std::optional<Ground> ground = groundOf(each.element);
    const auto frame = onScreen(each.element, each.properties.frame);
    if (!ground || !frame || !frame->contains(point)) continue;
    const auto number = windowOf(each.element);
    const size_t its =
        std::ranges::find_if(all(), [&](const Window& window) { return window.onScreen && window.number == number; }) -
        all().begin();
    if (front && its >= place) continue;
    front = Root{each.element, *ground};
    place = its;
  }
  if (!front) return {code, std::nullopt};
  // A program that counts in its pages in another way than around them asks them as if it did not.
  const Habits& habits = habitsOf(conversation_, application);
  const bool isAskable = habits.knowsWhatLiesAt && (front->ground->factor == 1 || !habits.pagesCountPixels);
  const Element asked =
      isAskable ? askedFor(conversation_, front->element, front->ground->within(point)) : front->element;
  return {code, innermost(conversation_, {asked, front->ground}, point)};
}

}  // namespace Desktop
