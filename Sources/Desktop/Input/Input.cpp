#include "Desktop/Input/Input.h"

#include <xcb/xinput.h>
#include <xcb/xtest.h>

#include <algorithm>
#include <cmath>
#include <thread>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Timer.h"
#include "Desktop/Input/DesktopKeys.h"
#include "Desktop/Input/InputMethod.h"
#include "Desktop/Input/KeyTable.h"
#include "Desktop/Input/KeyboardNow.h"
#include "Desktop/Input/Keys.h"
#include "Desktop/Input/LayoutKeys.h"
#include "Desktop/Input/LentKeys.h"
#include "Desktop/Input/OwnPresses.h"
#include "Desktop/Keeper/KeyGuard.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Devices.h"
#include "Desktop/X11/Grab.h"
#include "Desktop/X11/Pointer.h"

namespace Desktop {
namespace {

using Clock = std::chrono::steady_clock;

/// Programs take two presses at one place for a double click when no more time than this lies between them.
constexpr auto doubleClick = std::chrono::milliseconds(520);
constexpr auto byHand = std::chrono::milliseconds(400);  // at least, from a press to a release elsewhere
constexpr double onePlace = 10;                          // pixels
constexpr double wheelStep = 120;                        // pixels that programs scroll for one
constexpr uint16_t shiftKey = 56;                        // in the system's table

/// The key that types a character, in the system's table; missing for those that are typed as text.
std::optional<uint16_t> keyFor(char32_t character) {
  switch (character) {
    case U'\n':
      return 36;
    case U'\t':
      return 48;
    case U'\b':
      return 51;
    default:
      return std::nullopt;
  }
}

/// Line ends as line feeds, and without the control characters that no key types.
std::u32string typeable(std::string_view text) {
  std::u32string points = Base::codePoints(text), kept;
  for (size_t i = 0; i < points.size(); i++) {
    if (points[i] == U'\r') {
      if (i + 1 == points.size() || points[i + 1] != U'\n') kept.push_back(U'\n');
    } else if (keyFor(points[i]) || !Base::isControl(points[i])) {
      kept.push_back(points[i]);
    }
  }
  return kept;
}

/// The bytes of a text of which so many characters were typed.
size_t lengthOf(std::string_view text, size_t typed) {
  const std::u32string points = Base::codePoints(text);
  size_t count = points.size();
  while (count > 0 && typeable(Base::utf8(points.substr(0, count))).size() > typed) count--;
  return Base::utf8(points.substr(0, count)).size();
}

class XInput : public Input {
 public:
  ~XInput() override {
    Base::Monitor::Hold hold(monitor_);
    if (auto x = connection()) lent_.giveBack(*x);
  }

  bool allowed() override { return server() != nullptr; }

  bool move(Point to) override {
    return post([&](X11::Connection& x) {
      OwnPresses::noteMove();
      X11::movePointer(x, to);
    });
  }

  bool button(Point at, Button button, bool down, int count) override {
    bool there = true;
    return post([&](X11::Connection& x) HOLDING(monitor_) {
             if (down) {
               keepApart(at, button, count);
             } else if (button == Button::left) {
               letProgramsAgree(x, at);
             }
             // What is held is let go of wherever the pointer is.
             there = reach(x, at) || !down;
             constexpr uint8_t numbers[] = {1, 3, 2};
             if (there) postButton(x, numbers[static_cast<int>(button)], down);
             hasClicked_ = !down;
           }) &&
           there;
  }

  bool scroll(std::optional<Point> at, double dx, double dy, Scroll how) override {
    bool there = true;
    return post([&](X11::Connection& x) HOLDING(monitor_) {
             there = !at || reach(x, *at);
             if (!there) return;
             turnWheel(x, steps(dy, how, restOfY_), 4, 5);
             turnWheel(x, steps(dx, how, restOfX_), 6, 7);
           }) &&
           there;
  }

  bool key(uint16_t code, bool down, uint64_t modifiers) override {
    return post([&](X11::Connection& x) HOLDING(monitor_) {
      if (isDesktopKey(code)) return down ? desktopKeys_.press(x, code) : void();
      const auto send = [&]() HOLDING(monitor_) { keys_.press(x, code, down, modifiers); };
      down ? void(sendAt(x, nullptr, send)) : send();
    });
  }

  void settle() override {
    Base::Monitor::Hold hold(monitor_);
    auto x = connection();
    if (x && std::exchange(hasClicked_, false)) X11::awaitPresses(*x);
    const std::optional<xcb_window_t> reader = x ? X11::activeWindow(*x) : std::nullopt;
    if (reader) X11::hasCaughtUp(*x, *reader, std::chrono::milliseconds(300));
  }

  void keepComposed() override {
    Base::Monitor::Hold hold(monitor_);
    auto x = connection();
    if (!x || !method_.isOn(*x)) return;
    const auto reader = X11_ASK(*x, get_input_focus);
    if (!reader || reader->focus <= XCB_INPUT_FOCUS_POINTER_ROOT) return;
    xcb_set_input_focus(*x, XCB_INPUT_FOCUS_NONE, XCB_NONE, XCB_CURRENT_TIME);
    x->synchronise();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    {
      const X11::Grab grab(*x);
      const auto now = X11_ASK(*x, get_input_focus);
      if (!now || now->focus != XCB_NONE) return;  // the person went to another window
      xcb_set_input_focus(*x, reader->revert_to, reader->focus, XCB_CURRENT_TIME);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }

  bool type(std::string_view text) override {
    const std::u32string all = typeable(text);
    size_t typed = 0;
    return post([&](X11::Connection& x) HOLDING(monitor_) { typed = typeAll(x, all, nullptr); }) && typed == all.size();
  }

  Keyboard keyboard() override {
    auto x = X11::shared();
    return x ? keyboardNow(*x) : Keyboard();
  }

  bool keyAt(const Keyboard& there, uint16_t code, uint64_t modifiers) override {
    if (isDesktopKey(code)) return key(code, true, modifiers);
    bool sent = false;
    return post([&](X11::Connection& x) HOLDING(monitor_) {
             sent = sendAt(x, &there, [&]() HOLDING(monitor_) { keys_.press(x, code, true, modifiers); });
           }) &&
           sent;
  }

  size_t typeAt(const Keyboard& there, std::string_view text) override {
    const std::u32string all = typeable(text);
    size_t typed = 0;
    const bool taken = post([&](X11::Connection& x) HOLDING(monitor_) { typed = typeAll(x, all, &there); });
    return !taken ? 0 : typed == all.size() ? text.size() : lengthOf(text, typed);
  }

  void keepOut(uint32_t window, uint32_t home) override {
    if (const auto x = server(); x && x->has(xcb_input_id)) guard_.keepOut(window, home);
  }

  std::shared_ptr<const void> prepare(std::string_view text) override {
    Base::Monitor::Hold hold(monitor_);
    if (auto x = connection()) {
      readLayout(*x);
      lend(*x, typeable(text));
    }
    prepared_++;
    return std::shared_ptr<const void>(this, [this](const void*) {
      Base::Monitor::Hold hold(monitor_);
      prepared_--;
    });
  }

  std::optional<Point> pointer() override {
    auto x = X11::shared();
    auto answer = x ? X11_ASK(*x, query_pointer, x->root()) : nullptr;
    return answer ? std::optional(Point{double(answer->root_x), double(answer->root_y)}) : std::nullopt;
  }

  std::vector<HotKey> hotKeys() override {
    auto x = X11::shared();
    return desktopKeys(x.get());
  }

 private:
  /// The connection, when events can be made on it.
  static std::shared_ptr<X11::Connection> server() {
    auto x = X11::inWaylandSession() ? nullptr : X11::shared();
    return x && x->has(xcb_test_id) ? x : nullptr;
  }

  /// Lets go of what a crashed process held: a key would repeat for ever.
  static void letGo(X11::Connection& x) {
    const X11::Devices devices(x);
    for (const auto& [device, isForPrograms] : devices.all()) {
      for (const X11::Devices::Down& each : isForPrograms ? devices.down(device) : std::vector<X11::Devices::Down>()) {
        xcb_test_fake_input(x, each.isKey ? XCB_KEY_RELEASE : XCB_BUTTON_RELEASE, each.code, XCB_CURRENT_TIME, XCB_NONE,
                            0, 0, 0);
      }
    }
  }

  /// The same for making them. Keys that a crashed process left lent or down are in order again.
  std::shared_ptr<X11::Connection> connection() HOLDING(monitor_) {
    auto x = server();
    if (!x) return nullptr;
    if (x != last_.lock()) {
      lent_.forget();
      lent_.tidy(*x);
      letGo(*x);
      keys_ = Keys();
      last_ = x;
    }
    return x;
  }

  template <class Work>
  bool post(Work work) {
    Base::Monitor::Hold hold(monitor_);
    auto x = connection();
    if (!x) return false;
    work(*x);
    return x->synchronise();
  }

  /// Whether the pointer has come there; a hand on the mouse may have moved it on.
  static bool reach(X11::Connection& x, Point to) {
    OwnPresses::noteMove();
    return X11::reachesWithPointer(x, to) || X11::reachesWithPointer(x, to);
  }
  static void postButton(X11::Connection& x, uint8_t number, bool down) {
    OwnPresses::note(OwnPresses::Kind::button, number, down);
    Base::Moment::changes();
    xcb_test_fake_input(x, down ? XCB_BUTTON_PRESS : XCB_BUTTON_RELEASE, number, XCB_CURRENT_TIME, XCB_NONE, 0, 0, 0);
  }

  bool nearPress(Point at) const HOLDING(monitor_) {
    return std::abs(at.x - pressedAt_.x) <= onePlace && std::abs(at.y - pressedAt_.y) <= onePlace;
  }

  /// What is carried somewhere lands only once the program there has agreed to take it, over several messages after the
  /// pointer has come. A person's hand is slower than that.
  void letProgramsAgree(X11::Connection& x, Point at) const HOLDING(monitor_) {
    if (nearPress(at) || Clock::now() > pressedWhen_ + byHand) return;
    for (int i = 0; i < 4; i++) {
      OwnPresses::noteMove();
      X11::movePointer(x, {at.x + i % 2, at.y});
      x.synchronise();
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
  }

  /// Programs tell the presses of a double click apart by their time, which the server counts in milliseconds.
  void keepApart(Point at, Button button, int count) HOLDING(monitor_) {
    if (count > 1) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    if (count <= 1 && nearPress(at) && button == pressed_) std::this_thread::sleep_until(pressedWhen_ + doubleClick);
    pressed_ = button;
    pressedAt_ = at;
    pressedWhen_ = Clock::now();
  }

  /// How many steps of the wheel an amount is; `rest` keeps what is left of one.
  static int steps(double amount, Scroll how, double& rest) {
    amount = std::clamp(amount, -1e6, 1e6);
    if (how == Scroll::whole) {
      rest = 0;
      double nearest = std::round(amount / wheelStep);
      return static_cast<int>(nearest != 0 || amount == 0 ? nearest : std::copysign(1, amount));
    }
    rest += amount;
    int whole = static_cast<int>(rest / wheelStep);
    rest -= whole * wheelStep;
    return whole;
  }
  static void turnWheel(X11::Connection& x, int steps, uint8_t back, uint8_t on) {
    for (int i = 0; i < std::abs(steps); i++) {
      postButton(x, steps < 0 ? back : on, true);
      postButton(x, steps < 0 ? back : on, false);
    }
  }

  /// Sends keys unless the keyboard has gone elsewhere, which nobody can do in between.
  template <class Send>
  bool sendAt(X11::Connection& x, const Keyboard* there, Send send) HOLDING(monitor_) {
    const KeyGuard::Open open(guard_);
    std::optional<X11::Grab> grab;
    if (there) grab.emplace(x);
    if (there && !isStillAt(x, *there)) return false;
    send();
    return there || x.synchronise();
  }

  /// How many characters went out, from the first on.
  size_t typeAll(X11::Connection& x, std::u32string_view text, const Keyboard* there) HOLDING(monitor_) {
    const std::stop_token stop = there ? std::stop_token() : Base::currentStop();
    Keys::Released released(x, keys_);
    readLayout(x);
    CapsLockOff capsLockOff(x);
    for (size_t typed = 0; typed < text.size();) {
      const std::u32string_view piece = text.substr(typed, lend(x, text.substr(typed)));
      size_t sent = 0;
      const auto send = [&]() HOLDING(monitor_) {
        for (; sent < piece.size() && !stop.stop_requested(); sent++) typeOne(x, piece[sent]);
        lent_.typed(x);
      };
      if (piece.empty() || !sendAt(x, there, send)) return typed;
      typed += sent;
      if (sent < piece.size()) return typed;
    }
    return text.size();
  }

  /// A character goes out on the key that a person would press for it, as long as that is certain to say it: pages and
  /// fields look at the keys themselves.
  void readLayout(X11::Connection& x) HOLDING(monitor_) { layout_ = method_.isOn(x) ? LayoutKeys() : LayoutKeys(x); }
  bool hasKey(char32_t character) const HOLDING(monitor_) { return keyFor(character) || layout_.strokeFor(character); }

  /// Gets keys ready for the beginning of the text and answers how far it goes.
  size_t lend(X11::Connection& x, std::u32string_view text) HOLDING(monitor_) {
    std::u32string letters;
    std::copy_if(text.begin(), text.end(), std::back_inserter(letters),
                 [&](char32_t each) HOLDING(monitor_) { return !hasKey(each); });
    if (letters.empty()) return text.size();
    size_t ready = lent_.lend(x, letters);
    if (lent_.any() && !watched_) {
      watched_ = true;
      watchLentKeys();
    }
    if (ready == letters.size()) return text.size();
    size_t at = 0;
    for (; ready > 0 || hasKey(text[at]); at++) ready -= !hasKey(text[at]);
    return at;
  }

  void typeOne(X11::Connection& x, char32_t character) HOLDING(monitor_) {
    if (std::optional<uint16_t> key = keyFor(character)) {
      keys_.press(x, *key, true, 0);
      keys_.press(x, *key, false, 0);
    } else if (std::optional<LayoutKeys::Stroke> stroke = layout_.strokeFor(character)) {
      const uint8_t shift = placedKey(shiftKey)->place;
      if (stroke->shift) postKey(x, shift, true);
      postKey(x, stroke->code, true);
      postKey(x, stroke->code, false);
      if (stroke->shift) postKey(x, shift, false);
    } else {
      postKey(x, lent_.keyOf(character), true);
      postKey(x, lent_.keyOf(character), false);
    }
  }

  /// Gives the keys back once nothing is being typed any more.
  void watchLentKeys() HOLDING(monitor_) {
    alarm_ = timer_.after(0.3, [this] {
      Base::Monitor::Hold hold(monitor_);
      auto x = connection();
      if (x && lent_.any() && (prepared_ || !lent_.hasBeenRead(*x, std::chrono::milliseconds(50)))) {
        return watchLentKeys();
      }
      if (x) lent_.giveBack(*x);
      watched_ = false;
    });
  }

  KeyGuard guard_;
  Base::Monitor monitor_;  // keeps the events of one call together
  std::weak_ptr<X11::Connection> last_ GUARDED_BY(monitor_);
  InputMethod method_ GUARDED_BY(monitor_);
  LayoutKeys layout_ GUARDED_BY(monitor_);
  LentKeys lent_ GUARDED_BY(monitor_);
  Keys keys_ GUARDED_BY(monitor_);
  DesktopKeys desktopKeys_ GUARDED_BY(monitor_);
  int prepared_ GUARDED_BY(monitor_) = 0;         // texts that are being typed in pieces
  bool watched_ GUARDED_BY(monitor_) = false;     // the alarm will see to the lent keys
  bool hasClicked_ GUARDED_BY(monitor_) = false;  // and nobody has waited until that came to its program
  Button pressed_ GUARDED_BY(monitor_) = Button::left;
  Point pressedAt_ GUARDED_BY(monitor_){-1000, -1000};
  Clock::time_point pressedWhen_ GUARDED_BY(monitor_);
  double restOfX_ GUARDED_BY(monitor_) = 0, restOfY_ GUARDED_BY(monitor_) = 0;

  Base::Timer timer_{Base::monotonicClock()};
  Base::Timer::Alarm alarm_;  // set by its own call, or when it is not
};

}  // namespace

std::unique_ptr<Input> makeInput() { return std::make_unique<XInput>(); }

}  // namespace Desktop
