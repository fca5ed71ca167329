#include "Desktop/Windows/Windows.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <iterator>

#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "Desktop/Windows/Displays.h"
#include "Desktop/Windows/WindowActs.h"
#include "Desktop/Windows/WindowList.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

/// Waits on the X server for another window to get the keyboard.
class ActiveWatch : public Windows::Watch {
 public:
  explicit ActiveWatch(std::function<void(uint32_t)> call)
      : call_(std::move(call)), task_("plim.active", [this] { watch(); }) {}

 private:
  void watch() {
    do {
      if (auto x = X11::Connection::open()) listen(*x);
    } while (Base::pause(Base::monotonicClock(), 1));
  }

  void listen(X11::Connection& x) {
    uint32_t mask = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(x, x.root(), XCB_CW_EVENT_MASK, &mask);
    x.synchronise();
    const xcb_atom_t active = x.atom("_NET_ACTIVE_WINDOW");
    call_(X11::activeWindow(x).value_or(0));
    while (auto event = x.waitForEvent()) {
      auto& change = reinterpret_cast<xcb_property_notify_event_t&>(*event);
      const bool isActive = (event->response_type & 0x7F) == XCB_PROPERTY_NOTIFY && change.atom == active;
      if (isActive) call_(X11::activeWindow(x).value_or(0));
    }
  }

  const std::function<void(uint32_t)> call_;
  Base::Task task_;
};

class XWindows : public Windows {
 public:
  std::vector<Window> windows(bool onScreenOnly) override {
    auto x = X11::shared();
    if (!x) return {};
    std::vector<Window> all = readWindows(*x, listedWindows(*x));
    if (onScreenOnly) std::erase_if(all, [](const Window& each) { return !each.onScreen; });
    return all;
  }

  std::optional<Window> window(uint32_t number) override {
    auto x = X11::shared();
    if (!x) return std::nullopt;
    std::vector<xcb_window_t> listed = listedWindows(*x);
    if (std::find(listed.begin(), listed.end(), number) == listed.end()) return std::nullopt;
    return only(readWindows(*x, {number}));
  }

  std::optional<Window> active() override {
    auto x = X11::shared();
    if (!x) return std::nullopt;
    std::optional<Window> window = activeNow(*x);
    if (!window && hadActive_) window = nextActive();
    hadActive_ = window.has_value();
    return window;
  }

  std::unique_ptr<Watch> onActive(std::function<void(uint32_t)> call) override {
    return std::make_unique<ActiveWatch>(std::move(call));
  }

  bool areTiled() override {
    auto x = X11::shared();
    return x && X11::managerKnows(*x, "_NET_WM_STATE") && !X11::managerKnows(*x, "_NET_WM_STATE_MAXIMIZED_HORZ");
  }

  int spaces() override {
    auto x = X11::shared();
    return x ? static_cast<int>(X11::Property(*x, x->root(), "_NET_NUMBER_OF_DESKTOPS").number().value_or(1)) : 1;
  }

  int space() override {
    auto x = X11::shared();
    return x ? static_cast<int>(X11::Property(*x, x->root(), "_NET_CURRENT_DESKTOP").number().value_or(0)) : 0;
  }

  bool isKeyboardApart() override {
    auto x = X11::shared();
    if (!x || !X11::isKeyboardHeld(*x)) return false;
    const std::vector<xcb_window_t> managed = X11::managedWindows(*x);
    std::vector<xcb_window_t> others = listedWindows(*x);
    std::erase_if(others, [&](xcb_window_t each) { return std::ranges::count(managed, each) > 0; });
    std::vector<Window> open = readWindows(*x, others);
    std::erase_if(open, [](const Window& each) { return !each.menu || !each.onScreen || each.pid == getpid(); });
    if (open.empty()) return false;
    const std::vector<pid_t> usual = X11::processesOf(*x, managed);
    return std::ranges::any_of(open, [&](const Window& each) { return std::ranges::count(usual, each.pid) == 0; });
  }

  std::vector<Window> openMenus() override {
    auto x = X11::shared();
    // Some terminals hold the keyboard for themselves, and some programs show what only looks like a menu.
    if (!x || !X11::isKeyboardHeld(*x)) return {};
    std::vector<Window> all = windows(true);
    const std::vector<Display> displays = displaysOf(*x);
    std::erase_if(all, [&](const Window& each) { return !each.menu || coversOne(each.frame, displays); });
    return all;
  }

  bool shellHasKeyboard() override {
    auto x = X11::shared();
    if (!x || X11::activeWindow(*x)) return false;
    const auto manager = X11::Property(*x, x->root(), "_NET_SUPPORTING_WM_CHECK").number();
    const auto focus = X11_ASK(*x, get_input_focus);
    if (!manager || !focus || focus->focus <= XCB_INPUT_FOCUS_POINTER_ROOT || focus->focus == x->root()) return false;
    // While no window has the keyboard, managers keep it in a tiny one of their own.
    const auto size = X11_ASK(*x, get_geometry, focus->focus), screen = X11_ASK(*x, get_geometry, x->root());
    const bool isLarge = size && screen && size->width >= screen->width && size->height >= screen->height;
    const std::vector<pid_t> processes = X11::processesOf(*x, {*manager, focus->focus});
    return isLarge && processes[0] > 0 && processes[0] == processes[1];
  }

  Code raise(uint32_t number) override { return raiseWindow(number); }
  Code minimise(uint32_t number, bool on) override { return minimiseWindow(number, on); }
  Code move(uint32_t number, Point to) override { return moveWindow(number, to); }
  Code resize(uint32_t number, Size to) override { return resizeWindow(number, to); }
  Code close(uint32_t number) override { return closeWindow(number); }
  Code zoom(uint32_t number) override { return zoomWindow(number); }
  Code fullScreen(uint32_t number, bool on) override { return setFullScreen(number, on); }
  Code keepInView(uint32_t number, bool on) override { return keepWindowInView(number, on); }

  std::shared_ptr<const void> letThrough(const std::vector<uint32_t>& windows) override {
    return letThroughWindows(windows);
  }

  std::vector<Display> displays() override { return displays_.list(); }
  std::vector<std::string> cannotMakeDisplay(int width, int height) override {
    return displays_.missingFor(width, height);
  }
  uint32_t makeDisplay(const std::string& name, int width, int height) override {
    return displays_.make(name, width, height);
  }
  void removeDisplay(uint32_t id) override { displays_.remove(id); }

 private:
  static std::optional<Window> activeNow(X11::Connection& x) {
    std::optional<xcb_window_t> number = X11::activeWindow(x);
    return number ? only(readWindows(x, {*number})) : std::nullopt;
  }

  /// When a window closes, nobody has the keyboard until the manager has passed it on.
  static std::optional<Window> nextActive() {
    auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(200);
    std::shared_ptr<X11::Connection> x = X11::Connection::open();
    if (!x) return std::nullopt;
    uint32_t mask = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(*x, x->root(), XCB_CW_EVENT_MASK, &mask);
    std::optional<Window> window;
    while (!(window = activeNow(*x)) && x->waitForEvent(end)) continue;
    return window;
  }

  static std::optional<Window> only(const std::vector<Window>& found) {
    return found.empty() ? std::nullopt : std::optional(found.front());
  }

  Displays displays_;
  std::atomic<bool> hadActive_ = false;  ///< at the last look
};

}  // namespace

bool Window::blocks(const Window& other) const {
  const bool its = belongsTo == other.number || (belongsTo == 0 && other.belongsTo != number);
  return modal && onScreen && other.pid == pid && other.number != number && its;
}

namespace {

/// What a window leaves of some parts of the screen.
std::vector<Rectangle> uncovered(const std::vector<Rectangle>& parts, const Window& window) {
  if (window.alpha < 1) return parts;
  std::vector<Rectangle> left;
  for (const Rectangle& part : parts) {
    if (!window.frame.meets(part)) {
      left.push_back(part);
      continue;
    }
    const Rectangle common = window.frame.common(part);
    const Rectangle around[] = {{part.x, part.y, part.width, common.y - part.y},
                                {part.x, common.bottom(), part.width, part.bottom() - common.bottom()},
                                {part.x, common.y, common.x - part.x, common.height},
                                {common.right(), common.y, part.right() - common.right(), common.height}};
    std::ranges::copy_if(around, std::back_inserter(left), [](const Rectangle& each) { return !each.empty(); });
  }
  return left;
}

}  // namespace

std::vector<Window> showingIn(const Rectangle& area, const std::vector<Window>& frontToBack) {
  std::vector<Window> showing;
  std::vector<Rectangle> open = {area};  // what no window covers yet
  for (const Window& window : frontToBack) {
    if (std::ranges::any_of(open, [&](const Rectangle& part) { return window.frame.meets(part); })) {
      showing.push_back(window);
    }
    open = uncovered(open, window);
  }
  return showing;
}

std::vector<Rectangle> partsShowing(const Window& window, const std::vector<Window>& frontToBack) {
  std::vector<Rectangle> parts = {window.frame};
  for (const Window& each : frontToBack) {
    if (each.number == window.number) break;
    parts = uncovered(parts, each);
  }
  return parts;
}

std::unique_ptr<Windows> makeWindows() { return std::make_unique<XWindows>(); }

}  // namespace Desktop
