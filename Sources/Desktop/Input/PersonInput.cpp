#include "Desktop/Input/PersonInput.h"

#include <xcb/xinput.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>
#include <utility>

#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "Desktop/Geometry.h"
#include "Desktop/Input/OwnPresses.h"
#include "Desktop/X11/Connection.h"
#include "Desktop/X11/Devices.h"

namespace Desktop {

namespace {

using Clock = std::chrono::steady_clock;
using Device = X11::Devices::Number;
using Kind = PersonInput::Kind;

constexpr auto nextLook = std::chrono::milliseconds(500);  // at what lasts
constexpr auto longestHold = std::chrono::minutes(1);      // a remote desktop may leave a key down for good
constexpr double trembling = 4;                            // pixels

/// Whether one of its keys or buttons is down that this program does not hold.
bool holdsSomething(const X11::Devices& devices, Device device, bool forPrograms) {
  return std::ranges::any_of(devices.down(device), [&](const X11::Devices::Down& each) {
    const OwnPresses::Kind kind = each.isKey ? OwnPresses::Kind::key : OwnPresses::Kind::button;
    return !(forPrograms && OwnPresses::holds(kind, each.code));
  });
}

/// Whether a key works in the text with Ctrl too: it chooses, copies, deletes or goes elsewhere there.
bool edits(uint32_t name) {
  constexpr std::string_view letters = "acvxyz";
  constexpr uint32_t ways[] = {0xFF50, 0xFF58}, backspace = 0xFF08, forwardDelete = 0xFFFF;
  return (name < 0x80 && letters.find(static_cast<char>(name)) != letters.npos) ||
         (name >= ways[0] && name < ways[1]) || name == backspace || name == forwardDelete;
}

/// What a key of the keyboard is for, with the modifiers that are held.
PersonInput::Touch keyPress(X11::Connection& x, uint8_t key) {
  constexpr uint32_t functions[] = {0xFFBE, 0xFFE0}, menu = 0xFF67, media = 0x1008FE00;
  constexpr uint32_t returns[] = {0xFF0D, 0xFF8D};
  constexpr uint32_t modifiers[] = {0xFFE1, 0xFFEF}, levels[] = {0xFE01, 0xFE14};
  constexpr uint16_t shortcut = XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1 | XCB_MOD_MASK_4;
  const auto names = xcb_get_keyboard_mapping(x, key, 1);
  const auto held = xcb_query_pointer(x, x.root());
  const auto named = X11_TAKE(x, get_keyboard_mapping, names);
  const auto state = X11_TAKE(x, query_pointer, held);
  if (!named || !state || xcb_get_keyboard_mapping_keysyms_length(named.get()) == 0) return {};
  const uint32_t name = *xcb_get_keyboard_mapping_keysyms(named.get());
  const auto isOf = [&](const uint32_t(&range)[2]) { return name >= range[0] && name < range[1]; };
  if (isOf(modifiers) || isOf(levels)) return {.kind = Kind::holds};
  const uint16_t made = state->mask & shortcut;
  const bool isShortcut =
      (made && !(made == XCB_MOD_MASK_CONTROL && edits(name))) || isOf(functions) || name == menu || name >= media;
  return {.writes = !isShortcut,
          .confirms = std::ranges::count(returns, name) > 0,
          .pointer = {double(state->root_x), double(state->root_y)}};
}

/// Tells movement from a mouse that trembles on its table.
class Movement {
 public:
  /// The pointer was moved for somebody else.
  void forget() { from_.reset(); }

  /// Whether the person's hand has moved the pointer since it was last asked, or in the last second.
  bool goesOn(X11::Connection& x) {
    const auto answer = X11_ASK(x, query_pointer, x.root());
    if (!answer) return false;
    const Point now{double(answer->root_x), double(answer->root_y)};
    const bool moved = from_ && std::max(std::abs(now.x - from_->x), std::abs(now.y - from_->y)) > trembling;
    if (!from_ || moved || Clock::now() > since_ + std::chrono::seconds(1)) {
      from_ = now;
      since_ = Clock::now();
    }
    return moved;
  }

 private:
  std::optional<Point> from_;
  Clock::time_point since_;
};

class Watch : public PersonInput {
 public:
  explicit Watch(std::function<void(const Touch&)> call)
      : call_(std::move(call)), task_("plim.person", [this] { watch(); }) {}

 private:
  void watch() {
    do {
      if (auto x = X11::Connection::open(); x && x->has(xcb_input_id)) Listening(*this, *x).listen();
    } while (Base::pause(Base::monotonicClock(), 1));
  }

  /// To one display server, until that is gone.
  class Listening {
   public:
    Listening(const Watch& watch, X11::Connection& x) : call_(watch.call_), x_(x), devices_(x) {}

    void listen() {
      const std::stop_token stop = Base::currentStop();
      select(true);
      while (!stop.stop_requested() && x_.alive()) {
        const auto event = x_.waitForEvent(std::min(nextHold_, nextMove_));
        if (event && (event->response_type & 0x7F) == XCB_GE_GENERIC) {
          // Keys, buttons and movements have the same form.
          take(reinterpret_cast<xcb_input_raw_key_press_event_t&>(*event));
        }
        const auto now = Clock::now();
        if (now >= nextMove_) select(true);
        if (now >= nextHold_) lookAtHolds();
      }
    }

   private:
    /// A mouse tells of a thousand movements in a second, of which the first is enough for a while.
    void select(bool movement) {
      struct {
        xcb_input_event_mask_t head;
        uint32_t mask;
      } wanted = {{XCB_INPUT_DEVICE_ALL_MASTER, 1},
                  XCB_INPUT_XI_EVENT_MASK_RAW_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS};
      if (movement) wanted.mask |= XCB_INPUT_XI_EVENT_MASK_RAW_MOTION;
      xcb_input_xi_select_events(x_, x_.root(), 1, &wanted.head);
      x_.synchronise();
      movement_.forget();
      nextMove_ = movement ? Clock::time_point::max() : Clock::now() + nextLook;
    }

    void take(const xcb_input_raw_key_press_event_t& event) {
      const bool forPrograms = devices_.isForPrograms(event.sourceid);
      if (event.event_type == XCB_INPUT_RAW_MOTION) {
        if (forPrograms && OwnPresses::hasMoved()) return movement_.forget();
        if (nextMove_ != Clock::time_point::max() || !movement_.goesOn(x_)) return;
        select(false);
        return tell({.kind = Kind::moved, .throughProgram = forPrograms});
      }
      const bool isKey = event.event_type == XCB_INPUT_RAW_KEY_PRESS;
      if (!isKey && event.event_type != XCB_INPUT_RAW_BUTTON_PRESS) return;
      const OwnPresses::Kind kind = isKey ? OwnPresses::Kind::key : OwnPresses::Kind::button;
      if (forPrograms && OwnPresses::take(kind, static_cast<uint8_t>(event.detail))) {
        if (nextHold_ == Clock::time_point::max()) touched_ = Clock::now();
        nextHold_ = std::min(nextHold_, Clock::now() + nextLook);  // a device of the person's may hold it
        return;
      }
      const bool isWheel = !isKey && event.detail >= 4 && event.detail <= 7;
      Touch touch = isKey ? keyPress(x_, static_cast<uint8_t>(event.detail))
                          : Touch{.kind = isWheel ? Kind::moved : Kind::button};
      touch.throughProgram = forPrograms;
      tell(touch);
    }

    void tell(const Touch& touch) {
      touched_ = Clock::now();
      nextHold_ = touched_ + nextLook;
      call_(touch);
    }

    /// No event comes of a key that is held, however often it repeats.
    void lookAtHolds() {
      const auto holds = std::ranges::find_if(
          devices_.all(), [&](const auto& each) { return holdsSomething(devices_, each.first, each.second); });
      const bool lasts = holds != devices_.all().end() && Clock::now() < touched_ + longestHold;
      nextHold_ = lasts ? Clock::now() + nextLook : Clock::time_point::max();
      if (lasts) call_({.kind = Kind::holds, .throughProgram = holds->second});
    }

    const std::function<void(const Touch&)>& call_;
    X11::Connection& x_;
    X11::Devices devices_;
    Movement movement_;
    Clock::time_point touched_ = Clock::now();
    Clock::time_point nextHold_ = Clock::now();  // something may be down already
    Clock::time_point nextMove_ = Clock::time_point::max();
  };

  const std::function<void(const Touch&)> call_;
  Base::Task task_;
};

}  // namespace

std::unique_ptr<PersonInput> watchPerson(std::function<void(const PersonInput::Touch&)> call) {
  return std::make_unique<Watch>(std::move(call));
}

}  // namespace Desktop
