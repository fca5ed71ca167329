#include "Desktop/Keeper/KeyKeeper.h"

#include <poll.h>
#include <sys/socket.h>
#include <xcb/xinput.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include "Base/Threads/Within.h"
#include "Desktop/Windows/WindowActs.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Devices.h"
#include "Desktop/X11/Grab.h"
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
      expire();
      takeAll();  // and sends all: sending can read a key as well, which would lie there while this waits
      poll(waits, 2, rest());
    } while (x_.alive() && (!waits[1].revents || obey()));
    forget();  // a key that waits would be lost
  }

 private:
  using Clock = std::chrono::steady_clock;

  /// A window that gets none of the person's keys.
  struct Held {
    xcb_window_t window, frame;
    xcb_window_t home = XCB_NONE;  ///< where they go; none while nobody has said yet whose the window is
    Clock::time_point until = Clock::time_point::max();

    bool isAsking() const { return !home; }
  };
  using Which = std::function<bool(const Held&)>;

  /// Milliseconds until one of them is let go of.
  int rest() const {
    auto next = Clock::time_point::max();
    for (const Held& each : held_) next = std::min(next, each.until);
    if (next == Clock::time_point::max()) return -1;
    return std::max(0, static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(next - Clock::now()).count()));
  }

  void expire() {
    const auto now = Clock::now();
    forget([=](const Held& each) { return now >= each.until && each.isAsking(); });
    for (Held& each : held_) {
      if (now >= each.until) each.home = XCB_NONE, each.until = Clock::time_point::max();
    }
  }

  bool obey() {
    KeyOrder order;
    if (recv(orders_, &order, sizeof order, 0) != ssize_t{sizeof order}) return false;
    x_.synchronise();
    takeAll();  // what the person did before
    if (order.what == KeyOrder::What::keep) {
      const std::vector<xcb_window_t> frames = X11::outermost(x_, {order.window, order.home});
      if (order.home || !order.window) letBe(order.home ? frames[1] : XCB_NONE);
      if (order.window) keep({order.window, frames[0], order.home});
    } else if (order.what != KeyOrder::What::answer) {
      const bool isOn = order.what != KeyOrder::What::letIn;
      if (waiting_) pass(*std::exchange(waiting_, std::nullopt), nullptr);
      if (!isOn) open_ = focus();
      if (isHeld(open_)) hold(open_, isOn);
    }
    x_.synchronise();
    return send(orders_, "", 1, MSG_NOSIGNAL) == 1;
  }

  /// The person is in that window, and each other one is asked about: a document that is open already comes up again
  /// when a command opens it once more. Without a frame they may be in any.
  void letBe(xcb_window_t frame) {
    theirs_ = frame;
    forget([=](const Held& each) { return !frame || each.frame == frame; });
    for (Held& each : held_) leave(each);
    if (waiting_ && focus() == frame) pass(*std::exchange(waiting_, std::nullopt), nullptr);
    if (!frame) return;
    for (const xcb_window_t other : X11::outermost(x_, X11::managedWindows(x_))) {
      if (other != frame && !isHeld(other)) keep({other, other});
    }
  }

  /// An agent's, behind the person's again. Some programs bring theirs up more than once.
  static void leave(Held& its) {
    if (!its.isAsking()) its.until = std::min(its.until, Clock::now() + longestLeft);
  }

  /// The frame of the window that has the keyboard.
  xcb_window_t focus() {
    const auto now = X11_ASK(x_, get_input_focus);
    return now && now->focus > XCB_INPUT_FOCUS_POINTER_ROOT ? X11::outermost(x_, {now->focus}).front() : XCB_NONE;
  }
  bool isHeld(xcb_window_t frame) const { return std::ranges::count(held_, frame, &Held::frame) > 0; }

  void keep(Held its) {
    // They are at home in one window, and in front of it lies one of an agent's.
    for (Held& each : held_) its.isAsking() ? void() : leave(each);
    const auto before = std::ranges::find(held_, its.frame, &Held::frame);  // not for a moment is it let go of
    const bool isWaiting = waiting_ && waiting_->frame == its.frame;
    if (before == held_.end()) {
      hold(its.frame, true);
      held_.push_back(its);
    } else {
      if (its.isAsking() && isWaiting) its.until = before->until;
      *before = its;
    }
    if (its.home && isWaiting) pass(*std::exchange(waiting_, std::nullopt), &its);
  }

  /// Whether keys that would go into the window in that frame come here first. Those that the window manager takes
  /// never do. They are caught at the frame: some managers take a window for left when one is let go that was caught at
  /// the window itself.
  void hold(xcb_window_t frame, bool on) {
    constexpr uint32_t anyKey = 0, any = XCB_INPUT_MODIFIER_MASK_ANY;
    if (!on) {
      xcb_input_xi_passive_ungrab_device(x_, frame, anyKey, devices_.keyboard(), 1, XCB_INPUT_GRAB_TYPE_KEYCODE, &any);
      x_.synchronise();
      return;
    }
    if (refused(frame, {anyKey}, {&any, 1}).empty()) return;
    // Some managers hold shortcuts of their own there: these keys are caught without what makes a shortcut.
    std::vector<uint32_t> written;
    constexpr uint32_t shortcut = XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1 | XCB_MOD_MASK_4;
    for (uint32_t each = 0; each <= 0xFF; each++) {
      if (!(each & shortcut)) written.push_back(each);
    }
    const xcb_setup_t& setup = *xcb_get_setup(x_);
    std::vector<uint32_t> keys(setup.max_keycode - setup.min_keycode + 1);
    std::iota(keys.begin(), keys.end(), setup.min_keycode);
    // For a moment the server may hold all of them for one of these programs that has just come to harm, and lets go of
    // them in the midst of this.
    std::vector<uint32_t> left = keys;
    Base::within(0.5, 0.005, [&] {
      const size_t before = left.size();
      left = refused(frame, refused(frame, left, {&any, 1}), written);
      const bool isHeld = left.empty() || (left.size() == before && before < keys.size());
      return isHeld || !X11_ASK(x_, get_geometry, frame);
    });
  }

  /// Catches the keys with any of these modifiers; those that somebody else has there with one of them come back. All
  /// are asked for at once, as this is done for each piece that the host types.
  std::vector<uint32_t> refused(xcb_window_t frame, const std::vector<uint32_t>& keys,
                                std::span<const uint32_t> modifiers) {
    constexpr uint32_t presses = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS;
    std::vector<xcb_input_xi_passive_grab_device_cookie_t> asked;
    for (const uint32_t key : keys) {
      asked.push_back(xcb_input_xi_passive_grab_device(
          x_, XCB_CURRENT_TIME, frame, XCB_NONE, key, devices_.keyboard(), static_cast<uint16_t>(modifiers.size()), 1,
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
      if (kind == XCB_REPARENT_NOTIFY) comesUp(reinterpret_cast<const xcb_reparent_notify_event_t&>(*event).parent);
      if (kind == XCB_MAP_NOTIFY) take(reinterpret_cast<const xcb_map_notify_event_t&>(*event));
      if (kind == XCB_DESTROY_NOTIFY) {
        const xcb_window_t gone = reinterpret_cast<const xcb_destroy_notify_event_t&>(*event).window;
        forget([=](const Held& each) { return each.frame == gone; });
      }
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

  /// A window that comes up while the person writes gets none of that before the host has said whose it is. The manager
  /// puts it into its frame a moment before it shows it.
  void comesUp(xcb_window_t frame) {
    const bool isOther = frame != x_.root() && frame != theirs_ && !isHeld(frame);
    if (isOther && Clock::now() < writesUntil_) keep({frame, frame});
  }

  /// Some managers have no frames.
  void take(const xcb_map_notify_event_t& shown) {
    if (!shown.override_redirect) comesUp(shown.window);
  }

  void take(const xcb_input_key_press_event_t& key) {
    const auto its = std::ranges::find(held_, key.event, &Held::frame);
    const bool isTheirs = its != held_.end() && !devices_.isForPrograms(key.sourceid) && !isModifier(key.detail);
    const Key pressed{key.deviceid, key.event};
    // A dialog may close with the key before this one, and the host says where they are then.
    if (isTheirs && std::ranges::count(X11::managedWindows(x_), its->home) == 0) its->home = XCB_NONE;
    if (!isTheirs || !its->isAsking()) return pass(pressed, isTheirs ? &*its : nullptr);
    waiting_ = pressed;
    its->until = Clock::now() + longestWait;
  }

  /// A key that is held up, with all behind it.
  struct Key {
    xcb_input_device_id_t keyboard;
    xcb_window_t frame;
  };

  /// It goes on to the window that has the keyboard by then, which is the person's where it was held up on its way into
  /// `from`.
  void pass(const Key& key, const Held* from) {
    const std::optional<Held> left = from ? std::optional(*from) : std::nullopt;
    const std::optional<uint32_t> desktop = left ? desktopToLeave(*left) : std::nullopt;
    // A window that goes out of sight lets go of what is caught there, and this key would be lost.
    if (desktop) putOn(left->window, onAll);
    const auto letGo = [&] {
      xcb_input_xi_allow_events(x_, XCB_CURRENT_TIME, key.keyboard, XCB_INPUT_EVENT_MODE_REPLAY_DEVICE, 0, XCB_NONE);
      x_.synchronise();
    };
    if (!left || !bringHome(*left, letGo)) letGo();
    if (desktop) putOn(left->window, *desktop);
  }

  /// That of the window; missing when the person's own shows together with it.
  std::optional<uint32_t> desktopToLeave(const Held& left) {
    const auto desktopOf = [&](xcb_window_t each) { return X11::Property(x_, each, "_NET_WM_DESKTOP").number(); };
    const std::optional<uint32_t> its = desktopOf(left.window), theirs = desktopOf(left.home);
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
    if (held_.empty() || button.detail >= wheel || devices_.isForPrograms(button.sourceid)) return;
    const auto pointer = X11_ASK(x_, query_pointer, x_.root());
    if (pointer) forget([&](const Held& each) { return each.frame == pointer->child; });
  }

  /// It may begin a shortcut that leads elsewhere.
  bool isModifier(uint32_t key) {
    const auto all = X11_ASK(x_, get_modifier_mapping);
    if (!all) return false;
    const xcb_keycode_t* first = xcb_get_modifier_mapping_keycodes(all.get());
    return std::count(first, first + xcb_get_modifier_mapping_keycodes_length(all.get()), key) > 0;
  }

  void forget(const Which& which = [](const Held&) { return true; }) {
    const auto first = std::ranges::stable_partition(held_, std::not_fn(which)).begin();
    const std::vector<Held> gone(first, held_.end());
    held_.erase(first, held_.end());
    for (const Held& each : gone) {
      hold(each.frame, false);
      if (waiting_ && waiting_->frame == each.frame) pass(*std::exchange(waiting_, std::nullopt), nullptr);
    }
  }

  /// Has the key go on there; false when that window does not get the keyboard in time.
  bool bringHome(const Held& from, const std::function<void()>& letGo) {
    const xcb_window_t frame = from.frame, home = from.home;
    for (Held& each : held_) leave(each);
    // The manager calls it active a moment before it has the keyboard, which nobody may have while desktops change.
    const auto isThere = [&] {
      const xcb_window_t now = focus(), active = X11::activeWindow(x_).value_or(home);
      return now && now != frame && now == X11::outermost(x_, {active}).front();
    };
    // Meanwhile the next window may take it, or the manager misses a request while it gives the keyboard to another.
    // All that the person types waits for this, so it is asked again soon.
    const auto end = Clock::now() + longestWay;
    for (Code code = Code::noAnswer; Clock::now() < end;) {
      code = raiseWindow(home, nextRequest);
      if (code == Code::gone) break;
      if (code == Code::noAnswer && Clock::now() < end - longestWay / 2) continue;
      if (!Base::within(0.1, 0.002, isThere)) {
        xcb_set_input_focus(x_, XCB_INPUT_FOCUS_PARENT, home, XCB_CURRENT_TIME);
      }
      const X11::Grab alone(x_);  // or another one takes the keyboard between this look and the key
      const xcb_window_t now = focus();
      takeAll();
      if (isHeld(now)) continue;
      letGo();
      return true;
    }
    return false;
  }

  static constexpr uint32_t onAll = 0xffffffff;
  static constexpr std::chrono::milliseconds longestRest{2000}, longestWait{500}, longestLeft{1500}, longestWay{2000},
      nextRequest{60};

  X11::Connection& x_;
  const int orders_;
  X11::Devices devices_;
  std::vector<Held> held_;
  xcb_window_t theirs_ = XCB_NONE;  ///< the frame in which the person is
  xcb_window_t open_ = XCB_NONE;    ///< that into which the host types
  Clock::time_point writesUntil_;
  std::optional<Key> waiting_;  ///< to hear whose the window is
};

}  // namespace

void keepKeys(int orders) {
  const std::shared_ptr<X11::Connection> x = X11::Connection::open();
  if (x && x->has(xcb_input_id)) Keeper(*x, orders).run();
}

}  // namespace Desktop
