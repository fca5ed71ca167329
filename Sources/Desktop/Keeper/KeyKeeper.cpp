#include "Desktop/Keeper/KeyKeeper.h"

#include <poll.h>
#include <sys/socket.h>
#include <xcb/xinput.h>

#include <algorithm>
#include <numeric>
#include <span>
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
    } clicks = {{XCB_INPUT_DEVICE_ALL_MASTER, 1}, XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS};
    xcb_input_xi_select_events(x, x.root(), 1, &clicks.head);
    x.synchronise();
  }

  void run() {
    pollfd waits[] = {{xcb_get_file_descriptor(x_), POLLIN, 0}, {orders_, POLLIN, 0}};
    do {
      takeAll();  // and sends all: sending can read a key as well, which would lie there while this waits
      poll(waits, 2, -1);
    } while (x_.alive() && (!waits[1].revents || obey()));
  }

 private:
  bool obey() {
    KeyOrder order;
    if (recv(orders_, &order, sizeof order, 0) != ssize_t{sizeof order}) return false;
    x_.synchronise();
    takeAll();  // what the person did before
    if (order.what == KeyOrder::What::keep) {
      hold(false);
      window_ = order.window;
      frame_ = window_ ? X11::outermost(x_, {window_}).front() : XCB_NONE;
      home_ = order.home;
    }
    if (order.what != KeyOrder::What::answer) hold(order.what != KeyOrder::What::letIn);
    x_.synchronise();
    return send(orders_, "", 1, MSG_NOSIGNAL) == 1;
  }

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
      if ((event->response_type & 0x7F) != XCB_GE_GENERIC) continue;
      const auto type = reinterpret_cast<const xcb_ge_generic_event_t&>(*event).event_type;
      if (type == XCB_INPUT_KEY_PRESS) take(reinterpret_cast<const xcb_input_key_press_event_t&>(*event));
      if (type == XCB_INPUT_RAW_BUTTON_PRESS) {
        take(reinterpret_cast<const xcb_input_raw_button_press_event_t&>(*event));
      }
    }
  }

  /// It goes on to the window that has the keyboard by then.
  void take(const xcb_input_key_press_event_t& key) {
    const bool isTheirs = window_ && !devices_.isForPrograms(key.sourceid) && !isModifier(key.detail);
    const std::optional<uint32_t> desktop = isTheirs ? desktopToLeave() : std::nullopt;
    const xcb_window_t window = window_;
    // A window that goes out of sight lets go of what is caught there, and this key would be lost.
    if (desktop) putOn(window, onAll);
    if (isTheirs) bringHome();
    xcb_input_xi_allow_events(x_, XCB_CURRENT_TIME, key.deviceid, XCB_INPUT_EVENT_MODE_REPLAY_DEVICE, 0, XCB_NONE);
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

  static constexpr uint32_t onAll = 0xffffffff;

  X11::Connection& x_;
  const int orders_;
  X11::Devices devices_;
  xcb_window_t window_ = 0, frame_ = 0, home_ = 0;
};

}  // namespace

void keepKeys(int orders) {
  const std::shared_ptr<X11::Connection> x = X11::Connection::open();
  if (x && x->has(xcb_input_id)) Keeper(*x, orders).run();
}

}  // namespace Desktop
