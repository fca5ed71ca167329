#include "Desktop/Keeper/KeyKeeper.h"

#include <poll.h>
#include <sys/socket.h>
#include <xcb/xinput.h>

#include <algorithm>
#include <chrono>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include "Base/Threads/Within.h"
#include "Desktop/Windows/WindowActs.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Devices.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

class Keeper {
 public:
  Keeper(X11::Connection& x, int orders) : x_(x), orders_(orders), devices_(x) {
    const struct {
      xcb_input_event_mask_t head;
      uint32_t mask;
    } presses = {{XCB_INPUT_DEVICE_ALL_MASTER, 1},
                 XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_KEY_PRESS};
    xcb_input_xi_select_events(x, x.root(), 1, &presses.head);
    const uint32_t windows = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    xcb_change_window_attributes(x, x.root(), XCB_CW_EVENT_MASK, &windows);
    x.synchronise();
  }

  void run() {
    pollfd waits[] = {{xcb_get_file_descriptor(x_), POLLIN, 0}, {orders_, POLLIN, 0}};
    do {
      if (isAsking() && Clock::now() >= asksUntil_) forget();
      takeAll();  // and sends all: sending can read a key as well, which would lie there while this waits
      const auto rest = std::chrono::ceil<std::chrono::milliseconds>(asksUntil_ - Clock::now()).count();
      poll(waits, 2, isAsking() ? std::max(0, static_cast<int>(rest)) : -1);
    } while (x_.alive() && (!waits[1].revents || obey()));
    forget();  // a key that waits would be lost
  }

 private:
  bool obey() {
    KeyOrder order;
    if (recv(orders_, &order, sizeof order, 0) != ssize_t{sizeof order}) return false;
    x_.synchronise();
    takeAll();  // what the person did before
    if (order.what == KeyOrder::What::keep) {
      keep(order.window, order.window ? X11::outermost(x_, {order.window}).front() : XCB_NONE, order.home);
    } else if (order.what != KeyOrder::What::answer) {
      letGo();
      hold(order.what != KeyOrder::What::letIn);
    }
    x_.synchronise();
    return send(orders_, "", 1, MSG_NOSIGNAL) == 1;
  }

  void keep(xcb_window_t window, xcb_window_t frame, xcb_window_t home) {
    const bool isHeld = window_ && frame_ == frame;  // not for a moment is it let go of
    if (!isHeld) hold(false);
    window_ = window, frame_ = frame, home_ = home;
    if (!isAsking()) letGo();
    if (!waiting_) asksUntil_ = Clock::now() + longestAsked;
    if (!isHeld) hold(true);
  }

  /// Whether nobody has said yet whose the window is.
  bool isAsking() const { return window_ && !home_; }

  /// Whether keys that would go into the window come here first. Those that the window manager takes never do. They are
  /// caught at its frame: some managers take a window for left when one is let go that was caught at the window itself.
  void hold(bool on) {
    if (!window_) return;
    constexpr uint32_t anyKey = 0, any = XCB_INPUT_MODIFIER_MASK_ANY;
    if (!on) {
      xcb_input_xi_passive_ungrab_device(x_, frame_, anyKey, devices_.keyboard(), 1, XCB_INPUT_GRAB_TYPE_KEYCODE, &any);
      x_.synchronise();
      return;
    }
    if (refused({anyKey}, {&any, 1}).empty()) return;
    // Some managers hold shortcuts of their own there: these keys are caught without what makes a shortcut.
    std::vector<uint32_t> written;
    constexpr uint32_t shortcut = XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1 | XCB_MOD_MASK_4;
    for (uint32_t each = 0; each <= 0xFF; each++) {
      if (!(each & shortcut)) written.push_back(each);
    }
    const xcb_setup_t& setup = *xcb_get_setup(x_);
    std::vector<uint32_t> keys(setup.max_keycode - setup.min_keycode + 1);
    std::iota(keys.begin(), keys.end(), setup.min_keycode);
    refused(refused(keys, {&any, 1}), written);
  }

  /// Catches the keys with any of these modifiers; those that somebody else has there with one of them come back. All
  /// are asked for at once, as this is done for each piece that the host types.
  std::vector<uint32_t> refused(const std::vector<uint32_t>& keys, std::span<const uint32_t> modifiers) {
    constexpr uint32_t presses = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS;
    std::vector<xcb_input_xi_passive_grab_device_cookie_t> asked;
    for (const uint32_t key : keys) {
      asked.push_back(xcb_input_xi_passive_grab_device(
          x_, XCB_CURRENT_TIME, frame_, XCB_NONE, key, devices_.keyboard(), static_cast<uint16_t>(modifiers.size()), 1,
          XCB_INPUT_GRAB_TYPE_KEYCODE, XCB_INPUT_GRAB_MODE_22_SYNC, XCB_INPUT_GRAB_MODE_22_ASYNC, false, &presses,
          modifiers.data()));
    }
    std::vector<uint32_t> others;
    for (size_t i = 0; i < keys.size(); i++) {
      const auto answer = X11_TAKE(x_, input_xi_passive_grab_device, asked[i]);
      if (!answer || answer->num_modifiers > 0) others.push_back(keys[i]);
    }
    return others;
  }

  void takeAll() {
    while (const X11::Owned<xcb_generic_event_t> event{xcb_poll_for_event(x_)}) {
      const int kind = event->response_type & 0x7F;
      if (kind == XCB_REPARENT_NOTIFY) framed_ = reinterpret_cast<const xcb_reparent_notify_event_t&>(*event).parent;
      if (kind == XCB_MAP_NOTIFY) take(reinterpret_cast<const xcb_map_notify_event_t&>(*event));
      if (kind != XCB_GE_GENERIC) continue;
      const auto type = reinterpret_cast<const xcb_ge_generic_event_t&>(*event).event_type;
      if (type == XCB_INPUT_KEY_PRESS) take(reinterpret_cast<const xcb_input_key_press_event_t&>(*event));
      if (type == XCB_INPUT_RAW_BUTTON_PRESS) {
        take(reinterpret_cast<const xcb_input_raw_button_press_event_t&>(*event));
      }
      if (type == XCB_INPUT_RAW_KEY_PRESS &&
          !devices_.isForPrograms(reinterpret_cast<const xcb_input_raw_key_press_event_t&>(*event).sourceid)) {
        writesUntil_ = Clock::now() + longestRest;
      }
    }
  }

  /// A window that comes up while the person writes gets none of that before the host has said whose it is.
  void take(const xcb_map_notify_event_t& shown) {
    const bool isManaged = !shown.override_redirect || shown.window == framed_;
    if (isManaged && (!window_ || isAsking()) && Clock::now() < writesUntil_)
      keep(shown.window, shown.window, XCB_NONE);
  }

  void take(const xcb_input_key_press_event_t& key) {
    const bool isTheirs = window_ && !devices_.isForPrograms(key.sourceid) && !isModifier(key.detail);
    if (!isTheirs || !isAsking()) return pass(key.deviceid, isTheirs);
    waiting_ = key.deviceid;
    asksUntil_ = Clock::now() + longestWait;
  }

  /// The key that waited to hear whose the window is, and all behind it.
  void letGo() {
    if (const auto keyboard = std::exchange(waiting_, std::nullopt)) pass(*keyboard, window_ && home_);
  }

  /// The key that is held up goes on to the window that has the keyboard by then.
  void pass(xcb_input_device_id_t keyboard, bool isTheirs) {
    const std::optional<uint32_t> desktop = isTheirs ? desktopToLeave() : std::nullopt;
    const xcb_window_t window = window_;
    // A window that goes out of sight lets go of what is caught there, and this key would be lost.
    if (desktop) putOn(window, onAll);
    if (isTheirs) bringHome();
    xcb_input_xi_allow_events(x_, XCB_CURRENT_TIME, keyboard, XCB_INPUT_EVENT_MODE_REPLAY_DEVICE, 0, XCB_NONE);
    x_.synchronise();
    if (desktop) putOn(window, *desktop);
  }

  /// That of the window; missing when the person's own shows together with it.
  std::optional<uint32_t> desktopToLeave() {
    const auto desktopOf = [&](xcb_window_t each) { return X11::Property(x_, each, "_NET_WM_DESKTOP").number(); };
    const std::optional<uint32_t> its = desktopOf(window_), theirs = desktopOf(home_);
    return its == theirs || its == onAll || theirs == onAll ? std::nullopt : its;
  }

  void putOn(xcb_window_t window, uint32_t desktop) {
    constexpr uint32_t fromPager = 2;
    X11::askManager(x_, window, "_NET_WM_DESKTOP", {desktop, fromPager});
    x_.synchronise();
  }

  /// Who clicks into the window wants to be there.
  void take(const xcb_input_raw_button_press_event_t& button) {
    constexpr uint32_t wheel = 4;
    if (!window_ || button.detail >= wheel || devices_.isForPrograms(button.sourceid)) return;
    const auto pointer = X11_ASK(x_, query_pointer, x_.root());
    if (pointer && pointer->child == frame_) forget();
  }

  /// It may begin a shortcut that leads elsewhere.
  bool isModifier(uint32_t key) {
    const auto all = X11_ASK(x_, get_modifier_mapping);
    if (!all) return false;
    const xcb_keycode_t* first = xcb_get_modifier_mapping_keycodes(all.get());
    return std::count(first, first + xcb_get_modifier_mapping_keycodes_length(all.get()), key) > 0;
  }

  void forget() {
    hold(false);
    window_ = 0;
    letGo();
  }

  void bringHome() {
    forget();
    if (raiseWindow(home_) == Code::gone) return;
    // The manager calls it active a moment before it has the keyboard, which nobody may have while desktops change.
    const auto isThere = [&] {
      const auto now = X11_ASK(x_, get_input_focus);
      if (!now || now->focus <= XCB_INPUT_FOCUS_POINTER_ROOT) return false;
      const std::vector<xcb_window_t> frames = X11::outermost(x_, {now->focus, X11::activeWindow(x_).value_or(home_)});
      return frames[0] == frames[1] && frames[0] != frame_;
    };
    if (!Base::within(0.5, 0.002, isThere)) {
      xcb_set_input_focus(x_, XCB_INPUT_FOCUS_PARENT, home_, XCB_CURRENT_TIME);
    }
  }

  using Clock = std::chrono::steady_clock;
  static constexpr uint32_t onAll = 0xffffffff;
  static constexpr std::chrono::milliseconds longestRest{2000}, longestAsked{5000}, longestWait{500};

  X11::Connection& x_;
  const int orders_;
  X11::Devices devices_;
  xcb_window_t window_ = 0, frame_ = 0, home_ = 0;
  xcb_window_t framed_ = 0;  ///< what the manager last put a window into
  Clock::time_point asksUntil_, writesUntil_;
  std::optional<xcb_input_device_id_t> waiting_;  ///< the keyboard of a key that waits for an answer
};

}  // namespace

void keepKeys(int orders) {
  const std::shared_ptr<X11::Connection> x = X11::Connection::open();
  if (x && x->has(xcb_input_id)) Keeper(*x, orders).run();
}

}  // namespace Desktop
