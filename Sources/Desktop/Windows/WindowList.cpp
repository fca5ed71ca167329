#include "Desktop/Windows/WindowList.h"

#include <xcb/shape.h>

#include <algorithm>
#include <unordered_set>

#include "Base/Text/Text.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

using X11::Property;

/// Windows directly on the root that the manager does not look after, from front to back.
std::vector<xcb_window_t> unmanaged(X11::Connection& x, const std::vector<xcb_window_t>& clients) {
  auto tree = X11_ASK(x, query_tree, x.root());
  if (!tree) return {};
  const xcb_window_t* children = xcb_query_tree_children(tree.get());
  std::vector<xcb_window_t> all(children, children + xcb_query_tree_children_length(tree.get()));
  std::vector<xcb_get_window_attributes_cookie_t> asked;
  std::vector<xcb_get_geometry_cookie_t> askedPlaces;
  for (xcb_window_t each : all) {
    asked.push_back(xcb_get_window_attributes(x, each));
    askedPlaces.push_back(xcb_get_geometry(x, each));
  }
  std::vector<xcb_window_t> frames = X11::outermost(x, clients);
  std::unordered_set<xcb_window_t> managed(frames.begin(), frames.end());

  std::vector<xcb_window_t> found;
  for (size_t i = all.size(); i-- > 0;) {
    auto about = X11_TAKE(x, get_window_attributes, asked[i]);
    auto place = X11_TAKE(x, get_geometry, askedPlaces[i]);
    // Programs keep helpers of their own beyond the upper left corner.
    bool reachesScreen = place && place->x + place->width > 0 && place->y + place->height > 0;
    if (about && reachesScreen && about->map_state == XCB_MAP_STATE_VIEWABLE &&
        about->_class == XCB_WINDOW_CLASS_INPUT_OUTPUT && !managed.contains(all[i])) {
      found.push_back(all[i]);
    }
  }
  return found;
}

/// Takes the margins out of two properties that list left, right, top and bottom.
Margins margins(std::vector<uint32_t> frame, std::vector<uint32_t> shadow) {
  frame.resize(4);
  shadow.resize(4);
  auto side = [&](int i) { return static_cast<double>(frame[i]) - static_cast<double>(shadow[i]); };
  return {side(0), side(1), side(2), side(3)};
}

std::string asText(std::string bytes) {
  while (!bytes.empty() && bytes.back() == 0) bytes.pop_back();
  if (Base::isValidUTF8(bytes)) return bytes;
  std::u32string points;  // the older property is Latin-1
  for (char each : bytes) points.push_back(static_cast<unsigned char>(each));
  return Base::utf8(points);
}

/// All that is asked about one window, under way at once with that of the others.
class Asked {
 public:
  Asked(X11::Connection& x, xcb_window_t number)
      : x_(x),
        number_(number),
        title_(x, number, "_NET_WM_NAME"),
        oldTitle_(x, number, "WM_NAME"),
        names_(x, number, "WM_CLASS"),
        role_(x, number, "WM_WINDOW_ROLE"),
        type_(x, number, "_NET_WM_WINDOW_TYPE"),
        state_(x, number, "_NET_WM_STATE"),
        desktop_(x, number, "_NET_WM_DESKTOP"),
        dialogOf_(x, number, "WM_TRANSIENT_FOR"),
        opacity_(x, number, "_NET_WM_WINDOW_OPACITY"),
        frame_(x, number, "_NET_FRAME_EXTENTS"),
        shadow_(x, number, "_GTK_FRAME_EXTENTS"),
        attributes_(xcb_get_window_attributes(x, number)),
        size_(xcb_get_geometry(x, number)),
        place_(xcb_translate_coordinates(x, number, x.root(), 0, 0)) {}

  std::optional<Window> take(std::optional<uint32_t> currentDesktop) {
    auto attributes = X11_TAKE(x_, get_window_attributes, attributes_);
    auto size = X11_TAKE(x_, get_geometry, size_);
    auto place = X11_TAKE(x_, translate_coordinates, place_);
    if (!attributes || !size || !place) return std::nullopt;
    Margins around = margins(frame_.numbers(), shadow_.numbers());
    double border = attributes->override_redirect ? size->border_width : 0;
    Window window{.number = number_};
    window.frame = {place->dst_x - border - around.left, place->dst_y - border - around.top,
                    size->width + 2 * border + around.left + around.right,
                    size->height + 2 * border + around.top + around.bottom};
    std::vector<uint32_t> types = type_.numbers();
    if (isOne(types, {"_NET_WM_WINDOW_TYPE_DESKTOP"})) return std::nullopt;
    bool plain = types.empty() || isOne(types, {"_NET_WM_WINDOW_TYPE_NORMAL", "_NET_WM_WINDOW_TYPE_DIALOG",
                                                "_NET_WM_WINDOW_TYPE_UTILITY"});
    window.layer = attributes->override_redirect || !plain;
    window.menu = (attributes->override_redirect && (plain || isOne(types, {"_NET_WM_WINDOW_TYPE_MENU"}))) ||
                  isOne(types, {"_NET_WM_WINDOW_TYPE_POPUP_MENU", "_NET_WM_WINDOW_TYPE_DROPDOWN_MENU",
                                "_NET_WM_WINDOW_TYPE_COMBO"});
    window.alpha = opacity_.number().value_or(0xffffffff) / 4294967295.0;
    takeNames(window);
    takeState(window, currentDesktop, attributes->map_state == XCB_MAP_STATE_VIEWABLE);
    return window;
  }

 private:
  bool isOne(const std::vector<uint32_t>& atoms, std::initializer_list<std::string_view> names) {
    return std::any_of(names.begin(), names.end(),
                       [&](auto name) { return std::find(atoms.begin(), atoms.end(), x_.atom(name)) != atoms.end(); });
  }

  void takeNames(Window& window) {
    window.title = title_.bytes();
    if (!window.title) window.title = oldTitle_.bytes();
    if (window.title) window.title = asText(*window.title);
    window.role = asText(role_.bytes().value_or(""));
    // Two names, each with a zero behind it; the second is the program's.
    std::string names = names_.bytes().value_or("");
    size_t end = names.find('\0');
    if (end != std::string::npos) window.owner = asText(names.substr(end + 1));
  }

  void takeState(Window& window, std::optional<uint32_t> currentDesktop, bool viewable) {
    std::vector<uint32_t> state = state_.numbers();
    window.minimised = isOne(state, {"_NET_WM_STATE_HIDDEN"});
    window.fullScreen = isOne(state, {"_NET_WM_STATE_FULLSCREEN"});
    window.modal = isOne(state, {"_NET_WM_STATE_MODAL"});
    window.belongsTo = dialogOf_.number().value_or(0);
    if (window.belongsTo == x_.root()) window.belongsTo = 0;
    std::optional<uint32_t> desktop = desktop_.number();
    bool here = !desktop || !currentDesktop || *desktop == *currentDesktop || *desktop == 0xffffffff;
    window.onScreen = viewable && here && !window.minimised;
  }

  X11::Connection& x_;
  xcb_window_t number_;
  Property title_, oldTitle_, names_, role_, type_, state_, desktop_, dialogOf_, opacity_, frame_, shadow_;
  xcb_get_window_attributes_cookie_t attributes_;
  xcb_get_geometry_cookie_t size_;
  xcb_translate_coordinates_cookie_t place_;
};

/// Whether clicks fall through the whole window, as through the layer that a compositor draws on.
std::vector<bool> letsClicksThrough(X11::Connection& x, const std::vector<Window>& windows) {
  std::vector<bool> answers(windows.size(), false);
  if (!x.has(xcb_shape_id)) return answers;
  std::vector<xcb_shape_get_rectangles_cookie_t> asked;
  for (const Window& each : windows) asked.push_back(xcb_shape_get_rectangles(x, each.number, XCB_SHAPE_SK_INPUT));
  for (size_t i = 0; i < windows.size(); i++) {
    auto region = X11_TAKE(x, shape_get_rectangles, asked[i]);
    answers[i] = region && region->rectangles_len == 0;
  }
  return answers;
}

}  // namespace

std::vector<xcb_window_t> listedWindows(X11::Connection& x) {
  std::vector<xcb_window_t> clients = X11::managedWindows(x);
  std::vector<xcb_window_t> all = unmanaged(x, clients);
  all.insert(all.end(), clients.begin(), clients.end());
  return all;
}

std::vector<Window> readWindows(X11::Connection& x, const std::vector<xcb_window_t>& numbers) {
  Property desktop(x, x.root(), "_NET_CURRENT_DESKTOP");
  std::vector<Asked> asked;
  asked.reserve(numbers.size());
  for (xcb_window_t each : numbers) asked.emplace_back(x, each);
  std::vector<pid_t> processes = X11::processesOf(x, numbers);
  std::optional<uint32_t> currentDesktop = desktop.number();

  std::vector<Window> windows;
  for (size_t i = 0; i < asked.size(); i++) {
    std::optional<Window> window = asked[i].take(currentDesktop);
    if (!window) continue;
    window->pid = processes[i];
    windows.push_back(std::move(*window));
  }
  std::vector<bool> through = letsClicksThrough(x, windows);
  size_t at = 0;
  std::erase_if(windows, [&](const Window&) { return through[at++]; });
  return windows;
}

Margins marginsOf(X11::Connection& x, xcb_window_t window) {
  Property frame(x, window, "_NET_FRAME_EXTENTS"), shadow(x, window, "_GTK_FRAME_EXTENTS");
  return margins(frame.numbers(), shadow.numbers());
}

}  // namespace Desktop
