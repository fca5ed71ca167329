#include "Desktop/Input/Keys.h"

#include <xcb/xtest.h>
#define explicit explicit_  // a field of a struct there
#include <xcb/xkb.h>
#undef explicit

#include <algorithm>
#include <thread>

#include "Base/Threads/Moment.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Input/KeyMap.h"
#include "Desktop/Input/KeyTable.h"
#include "Desktop/Input/OwnPresses.h"
#include "Desktop/X11/Clients.h"

namespace Desktop {
namespace {

struct ModifierKey {
  uint64_t flag;
  uint16_t code;       ///< of the left one, in the system's table
  uint32_t heldState;  ///< the bit that the server shows while one is held
};
constexpr ModifierKey modifierKeys[] = {
    {Modifier::control | Modifier::command, 59, XCB_MOD_MASK_CONTROL},
    {Modifier::option, 58, XCB_MOD_MASK_1},
    {Modifier::shift, 56, XCB_MOD_MASK_SHIFT},
};

/// The left modifier that does the same as a key; the key's own code for any other.
uint16_t leftOf(uint16_t code) {
  switch (code) {
    case 54:
    case 55:
    case 62:
      return 59;
    case 60:
      return 56;
    case 61:
      return 58;
    default:
      return code;
  }
}
bool isModifier(uint16_t code) {
  return std::any_of(std::begin(modifierKeys), std::end(modifierKeys),
                     [&](const ModifierKey& each) { return each.code == leftOf(code); });
}

/// Where the key is on the layout in use.
std::optional<uint8_t> codeHere(X11::Connection& x, uint16_t code) {
  std::optional<PlacedKey> key = placedKey(code);
  if (!key || !key->says) return key ? std::optional(key->place) : std::nullopt;
  auto state = X11_ASK(x, xkb_get_state, XCB_XKB_ID_USE_CORE_KBD);
  std::optional<KeyMap> map = KeyMap::read(x, XCB_XKB_ID_USE_CORE_KBD);
  return state && map ? map->find(key->says, state->group).value_or(key->place) : key->place;
}

void lockCaps(X11::Connection& x, bool on) {
  xcb_xkb_latch_lock_state(x, XCB_XKB_ID_USE_CORE_KBD, XCB_MOD_MASK_LOCK, on ? XCB_MOD_MASK_LOCK : 0, false, 0, 0,
                           false, 0);
}

}  // namespace

void postKey(X11::Connection& x, uint8_t code, bool down) {
  OwnPresses::note(OwnPresses::Kind::key, code, down);
  Base::Moment::changes();
  xcb_test_fake_input(x, down ? XCB_KEY_PRESS : XCB_KEY_RELEASE, code, XCB_CURRENT_TIME, XCB_NONE, 0, 0, 0);
}

CapsLockOff::CapsLockOff(X11::Connection& x) : x_(x) {
  auto state = X11_ASK(x, xkb_get_state, XCB_XKB_ID_USE_CORE_KBD);
  wasOn_ = state && state->lockedMods & XCB_MOD_MASK_LOCK;
  if (wasOn_) lockCaps(x_, false);
}
CapsLockOff::~CapsLockOff() {
  if (wasOn_) lockCaps(x_, true);
}

void Keys::press(X11::Connection& x, uint16_t code, bool down, uint64_t modifiers) {
  if (!down) {
    auto held = down_.find(code);
    std::optional<uint8_t> here = held != down_.end() ? held->second : codeHere(x, code);
    // A window manager that shows its windows until the modifier is let go has to learn of the key while that is held.
    if (!with_[code].empty()) X11::managerHasCaughtUp(x, std::chrono::milliseconds(300));
    if (held != down_.end()) down_.erase(held);
    // Two keys of the table can be one key here: it stays down while either is.
    bool stillHeld = std::any_of(down_.begin(), down_.end(), [&](const auto& each) { return each.second == here; });
    if (here && !stillHeld) postKey(x, *here, false);
    std::vector<uint8_t> with = std::move(with_[code]);
    with_.erase(code);
    for (size_t i = with.size(); i-- > 0;) postKey(x, with[i], false);
    return;
  }
  std::optional<uint8_t> here = codeHere(x, code);
  if (!here) return;
  auto state = X11_ASK(x, query_pointer, x.root());
  for (const ModifierKey& each : modifierKeys) {
    bool held = state && state->mask & each.heldState;
    if (!(modifiers & each.flag) || held || each.code == leftOf(code)) continue;
    with_[code].push_back(placedKey(each.code)->place);
    postKey(x, with_[code].back(), true);
    if (each.flag != Modifier::option) continue;
    // Qt opens no menu for a letter that comes before it has seen to Alt.
    x.synchronise();
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
  }
  down_[code] = *here;
  postKey(x, *here, true);
}

Keys::Released::Released(X11::Connection& x, const Keys& keys) : x_(x) {
  for (auto [code, here] : keys.down_) {
    if (isModifier(code)) codes_.push_back(here);
  }
  for (const auto& [code, with] : keys.with_) codes_.insert(codes_.end(), with.begin(), with.end());
  for (uint8_t each : codes_) postKey(x_, each, false);
}

Keys::Released::~Released() {
  for (uint8_t each : codes_) postKey(x_, each, true);
}

}  // namespace Desktop
