#include "Desktop/Windows/WindowActs.h"

#include <xcb/shape.h>
#include <xcb/xcb_icccm.h>

#include <algorithm>
#include <cmath>

#include "Desktop/Windows/WindowList.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

using X11::Property;

/// How long it may take to allow what it forbade before a change.
constexpr auto leave = std::chrono::milliseconds(300);

/// One act on one window, with a connection of its own to hear of every change.
class Act {
 public:
  explicit Act(xcb_window_t window) : x_(X11::Connection::open()), window_(window) {
    if (!x_) return;
    listenTo(x_->root(), XCB_EVENT_MASK_PROPERTY_CHANGE);
    listenTo(window, XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY);
  }

  X11::Connection& x() { return *x_; }
  xcb_window_t window() const { return window_; }

  /// `ok` when the window is there and lets itself be treated so. After a change the manager takes a moment to allow
  /// what it forbade before.
  Code possible(std::initializer_list<std::string_view> actions = {}) {
    if (!x_ || !exists()) return Code::gone;
    auto allows = [&] {
      std::vector<uint32_t> allowed = Property(*x_, window_, "_NET_WM_ALLOWED_ACTIONS").numbers();
      auto may = [&](auto name) { return std::find(allowed.begin(), allowed.end(), x_->atom(name)) != allowed.end(); };
      return allowed.empty() || std::all_of(actions.begin(), actions.end(), may);
    };
    Code code = await(allows, leave);
    return code == Code::noAnswer ? Code::noAttribute : code;
  }

  void ask(std::string_view message, std::initializer_list<uint32_t> data) {
    X11::askManager(*x_, window_, message, data);
  }

  /// Looks again after each change until it is as asked for.
  template <class Done>
  Code await(Done done, std::chrono::steady_clock::duration limit = managersPatience) {
    auto end = std::chrono::steady_clock::now() + limit;
    while (!done()) {
      if (!exists()) return done() ? Code::ok : Code::gone;
      if (!x_->waitForEvent(end)) return done() ? Code::ok : Code::noAnswer;
      while (X11::Owned<xcb_generic_event_t>(xcb_poll_for_event(*x_))) continue;
    }
    return Code::ok;
  }

  /// Whether the manager looks after it: a program may keep a closed window for later.
  bool exists() {
    std::vector<uint32_t> all = X11::managedWindows(*x_);
    return std::find(all.begin(), all.end(), window_) != all.end();
  }
  std::optional<Window> read() {
    std::vector<Window> found = readWindows(*x_, {window_});
    return found.empty() ? std::nullopt : std::optional(found.front());
  }
  /// Waits until the frame has stood still for a moment, for one that is on its way.
  void rest() {
    constexpr auto still = std::chrono::milliseconds(60);
    const auto end = std::chrono::steady_clock::now() + managersPatience;
    std::optional<Window> last = read();
    while (last && std::chrono::steady_clock::now() < end) {
      const auto until = std::chrono::steady_clock::now() + still;
      while (x_->waitForEvent(until)) continue;
      std::optional<Window> now = read();
      if (now && now->frame == last->frame) return;
      last = std::move(now);
    }
  }

  bool hasState(std::string_view name) {
    std::vector<uint32_t> state = Property(*x_, window_, "_NET_WM_STATE").numbers();
    return std::find(state.begin(), state.end(), x_->atom(name)) != state.end();
  }

 private:
  void listenTo(xcb_window_t window, uint32_t events) {
    xcb_change_window_attributes(*x_, window, XCB_CW_EVENT_MASK, &events);
  }

  std::shared_ptr<X11::Connection> x_;
  const xcb_window_t window_;
};

constexpr uint32_t fromPager = 2;
constexpr uint32_t placeByCorner = XCB_GRAVITY_NORTH_WEST | 1 << 8 | 1 << 9 | fromPager << 12;

/// What the program draws around what a person sees as the window, on its four sides.
std::vector<uint32_t> shadowOf(X11::Connection& x, xcb_window_t window) {
  std::vector<uint32_t> shadow = Property(x, window, "_GTK_FRAME_EXTENTS").numbers();
  shadow.resize(4);
  return shadow;
}

/// Whether the one is the other, or a dialog of it.
bool belongsTo(X11::Connection& x, xcb_window_t dialog, xcb_window_t window) {
  for (int depth = 0; depth < 8 && dialog; depth++) {
    if (dialog == window) return true;
    dialog = Property(x, dialog, "WM_TRANSIENT_FOR").number().value_or(0);
  }
  return false;
}

std::vector<xcb_window_t> dialogsOf(X11::Connection& x, xcb_window_t window) {
  std::vector<xcb_window_t> all = X11::managedWindows(x);
  std::erase_if(all, [&](xcb_window_t each) { return each == window || !belongsTo(x, each, window); });
  return all;
}

/// The sizes that a program lets its window have, inside of the frame. A terminal grows in steps.
struct Sizes {
  Size least{1, 1}, most{32767, 32767}, steps{1, 1};

  Sizes(X11::Connection& x, xcb_window_t window) {
    xcb_size_hints_t hints;
    if (!xcb_icccm_get_wm_normal_hints_reply(x, xcb_icccm_get_wm_normal_hints(x, window), &hints, nullptr)) return;
    auto take = [&](uint32_t flag, Size& size, int32_t width, int32_t height) {
      if (hints.flags & flag) size = {std::max(1.0, double(width)), std::max(1.0, double(height))};
    };
    take(XCB_ICCCM_SIZE_HINT_P_MIN_SIZE, least, hints.min_width, hints.min_height);
    take(XCB_ICCCM_SIZE_HINT_P_MAX_SIZE, most, hints.max_width, hints.max_height);
    take(XCB_ICCCM_SIZE_HINT_P_RESIZE_INC, steps, hints.width_inc, hints.height_inc);
  }
  Size nearest(Size to) const {
    auto within = [](double least, double size, double most) {
      return std::max(std::min(std::round(size), most), least);
    };
    return {within(least.width, to.width, most.width), within(least.height, to.height, most.height)};
  }
};

/// The state comes first, and the new frame after it.
Code changeState(Act& act, bool on, std::string_view first, std::string_view second = {}) {
  X11::Connection& x = act.x();
  const std::optional<Window> before = act.read();
  act.ask("_NET_WM_STATE", {on, x.atom(first), second.empty() ? 0 : x.atom(second), fromPager});
  const Code code =
      act.await([&] { return act.hasState(first) == on && (second.empty() || act.hasState(second) == on); });
  if (code != Code::ok) return code;
  act.await([&] { return before && act.read().value_or(*before).frame != before->frame; }, leave);
  act.rest();
  return code;
}

constexpr std::string_view wide = "_NET_WM_STATE_MAXIMIZED_HORZ", high = "_NET_WM_STATE_MAXIMIZED_VERT";

/// A state in which it fills the screen, without a shadow: its program takes that away a moment later.
Code fill(Act& act, bool on, std::string_view first, std::string_view second = {}) {
  const Code code = changeState(act, on, first, second);
  const auto isBare = [&] { return std::ranges::count(shadowOf(act.x(), act.window()), 0u) == 4; };
  if (code != Code::ok || !on || isBare()) return code;
  act.await(isBare, leave);
  act.rest();
  return code;
}

/// Many managers hold a zoomed window where it is. Tells whether it was one.
bool letGo(Act& act) {
  const bool isZoomed = act.hasState(wide) && act.hasState(high);
  if (isZoomed || act.hasState(wide) || act.hasState(high)) changeState(act, false, wide, high);
  return isZoomed;
}

/// A full-screen window that has the keyboard lies above all others but its own dialogs, so this one becomes one of
/// them.
void belongToFullScreen(X11::Connection& x, xcb_window_t window, bool on) {
  const uint32_t active = on ? X11::activeWindow(x).value_or(0) : 0;
  const std::vector<Window> front = readWindows(x, {active});
  const bool belongs = active != window && !front.empty() && front.front().fullScreen;
  if (!belongs && !Property(x, window, "WM_TRANSIENT_FOR").number()) return;
  // Some managers lift only what calls itself a dialog so high, and only when it is raised.
  const xcb_atom_t kind = x.atom(belongs ? "_NET_WM_WINDOW_TYPE_DIALOG" : "_NET_WM_WINDOW_TYPE_NORMAL");
  xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, x.atom("_NET_WM_WINDOW_TYPE"), XCB_ATOM_ATOM, 32, 1, &kind);
  if (!belongs) return void(xcb_delete_property(x, window, XCB_ATOM_WM_TRANSIENT_FOR));
  const uint32_t above = XCB_STACK_MODE_ABOVE;
  xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW, 32, 1, &active);
  xcb_configure_window(x, window, XCB_CONFIG_WINDOW_STACK_MODE, &above);
}

}  // namespace

Code keepWindowInView(uint32_t number, bool on) {
  Act act(number);
  if (Code code = act.possible(); code != Code::ok) return code;
  belongToFullScreen(act.x(), number, on);
  constexpr uint32_t onAll = 0xffffffff;
  const uint32_t here = Property(act.x(), act.x().root(), "_NET_CURRENT_DESKTOP").number().value_or(0);
  act.ask("_NET_WM_DESKTOP", {here, fromPager});  // some managers know no window that is on all
  if (on) act.ask("_NET_WM_DESKTOP", {onAll, fromPager});
  // One that floats already is on all of i3's only with this.
  act.ask("_NET_WM_STATE", {on, act.x().atom("_NET_WM_STATE_STICKY"), 0, fromPager});
  return changeState(act, on, "_NET_WM_STATE_ABOVE");
}

std::shared_ptr<const void> letThroughWindows(const std::vector<uint32_t>& windows) {
  const std::shared_ptr<X11::Connection> x = windows.empty() ? nullptr : X11::shared();
  if (!x || !x->has(xcb_shape_id)) return nullptr;
  std::vector<xcb_window_t> all(windows.begin(), windows.end());
  for (const xcb_window_t frame : X11::outermost(*x, all)) {
    if (std::ranges::find(all, frame) == all.end()) all.push_back(frame);
  }
  // Whoever lists windows leaves out what takes no clicks at all: it takes those on a pixel beside it, where it is not.
  constexpr xcb_rectangle_t beside{-1, -1, 1, 1};
  for (const xcb_window_t each : all) {
    xcb_shape_rectangles(*x, XCB_SHAPE_SO_SET, XCB_SHAPE_SK_INPUT, XCB_CLIP_ORDERING_UNSORTED, each, 0, 0, 1, &beside);
  }
  x->synchronise();
  return {x.get(), [x, all](const void*) {
            for (const xcb_window_t each : all) {
              xcb_shape_mask(*x, XCB_SHAPE_SO_SET, XCB_SHAPE_SK_INPUT, each, 0, 0, XCB_NONE);
            }
            x->synchronise();
          }};
}

Code raiseWindow(uint32_t number, std::chrono::milliseconds patience) {
  Act act(number);
  if (Code code = act.possible(); code != Code::ok) return code;
  X11::Connection& x = act.x();
  const bool wasHidden = act.hasState("_NET_WM_STATE_HIDDEN");
  // Not every manager switches desktops for a window that is asked to the front.
  std::optional<uint32_t> desktop = Property(x, number, "_NET_WM_DESKTOP").number();
  constexpr uint32_t onAll = 0xffffffff;
  if (desktop && *desktop != onAll && desktop != Property(x, x.root(), "_NET_CURRENT_DESKTOP").number()) {
    X11::askManager(x, x.root(), "_NET_CURRENT_DESKTOP", {*desktop, XCB_CURRENT_TIME});
  }
  act.ask("_NET_ACTIVE_WINDOW", {fromPager, XCB_CURRENT_TIME, 0});
  // A window that waits for a dialog hands the keyboard on to it, and with some managers to any other of its dialogs.
  const auto holds = [&](bool any) {
    const std::vector<Window> active = readWindows(x, {X11::activeWindow(x).value_or(0)});
    if (active.empty()) return false;
    return active[0].number == number || ((any || active[0].modal) && belongsTo(x, active[0].number, number));
  };
  Code code = act.await([&] { return holds(false); }, patience);
  if (code == Code::noAnswer && holds(true)) code = Code::ok;
  if (code == Code::ok && wasHidden) act.rest();
  return code;
}

Code minimiseWindow(uint32_t number, bool on) {
  Act act(number);
  if (Code code = act.possible({"_NET_WM_ACTION_MINIMIZE"}); code != Code::ok) return code;
  if (on) {
    act.ask("WM_CHANGE_STATE", {XCB_ICCCM_WM_STATE_ICONIC});
  } else {
    xcb_map_window(act.x(), number);
  }
  return act.await([&] { return act.hasState("_NET_WM_STATE_HIDDEN") == on; });
}

Code moveWindow(uint32_t number, Point to, bool staysZoomed) {
  Act act(number);
  if (Code code = act.possible(); code != Code::ok) return code;
  const bool wasZoomed = letGo(act);
  if (Code code = act.possible({"_NET_WM_ACTION_MOVE"}); code != Code::ok) return code;
  // The manager places its frame; what a person sees as the window begins behind a shadow where the program draws one.
  const std::vector<uint32_t> shadow = shadowOf(act.x(), number);
  const std::optional<Window> before = act.read();
  auto left = static_cast<int32_t>(std::lround(to.x)), top = static_cast<int32_t>(std::lround(to.y));
  act.ask("_NET_MOVERESIZE_WINDOW", {placeByCorner, left - shadow[0], top - shadow[2]});
  const Code code = act.await([&] {
    std::optional<Window> now = act.read();
    return now && now->frame.x == left && now->frame.y == top;
  });
  // Managers keep windows on the screen and off its panels: it lies as near as it may then.
  const std::optional<Window> now = act.read();
  if (wasZoomed && staysZoomed) return fill(act, true, wide, high);
  const bool moved = now && before && now->frame != before->frame;
  return code == Code::noAnswer && moved ? Code::ok : code;
}

Code resizeWindow(uint32_t number, Size to) {
  Act act(number);
  if (Code code = act.possible(); code != Code::ok) return code;
  letGo(act);
  if (Code code = act.possible({"_NET_WM_ACTION_RESIZE"}); code != Code::ok) return code;
  const Margins around = marginsOf(act.x(), number);
  const Size frame{around.left + around.right, around.top + around.bottom};
  const Sizes sizes(act.x(), number);
  const Size size = sizes.nearest({to.width - frame.width, to.height - frame.height});
  // Without its place some managers move a window by its title bar.
  const Rectangle now = act.read().value_or(Window()).frame;
  const std::vector<uint32_t> shadow = shadowOf(act.x(), number);
  act.ask("_NET_MOVERESIZE_WINDOW", {placeByCorner | 1 << 10 | 1 << 11, static_cast<int32_t>(now.x) - shadow[0],
                                     static_cast<int32_t>(now.y) - shadow[2], static_cast<uint32_t>(size.width),
                                     static_cast<uint32_t>(size.height)});
  return act.await([&] {
    std::optional<Window> now = act.read();
    return now && std::abs(now->frame.width - frame.width - size.width) < sizes.steps.width &&
           std::abs(now->frame.height - frame.height - size.height) < sizes.steps.height;
  });
}

Code closeWindow(uint32_t number) {
  Act act(number);
  if (Code code = act.possible({"_NET_WM_ACTION_CLOSE"}); code != Code::ok) return code;
  std::vector<xcb_window_t> before = dialogsOf(act.x(), number);
  act.ask("_NET_CLOSE_WINDOW", {XCB_CURRENT_TIME, fromPager});
  // A program that asks first, about unsaved work for example, has taken the request too.
  return act.await([&] { return !act.exists() || dialogsOf(act.x(), number).size() > before.size(); });
}

Code zoomWindow(uint32_t number) {
  Act act(number);
  if (Code code = act.possible({"_NET_WM_ACTION_MAXIMIZE_HORZ", "_NET_WM_ACTION_MAXIMIZE_VERT"}); code != Code::ok) {
    return code;
  }
  return fill(act, !(act.hasState(wide) && act.hasState(high)), wide, high);
}

Code setFullScreen(uint32_t number, bool on) {
  Act act(number);
  if (Code code = act.possible({"_NET_WM_ACTION_FULLSCREEN"}); code != Code::ok) return code;
  return fill(act, on, "_NET_WM_STATE_FULLSCREEN");
}

}  // namespace Desktop
