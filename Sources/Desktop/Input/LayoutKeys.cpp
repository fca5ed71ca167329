#include "Desktop/Input/LayoutKeys.h"

#define explicit explicit_  // a field of a struct there
#include <xcb/xkb.h>
#undef explicit

#include "Desktop/Input/KeyMap.h"
#include "Desktop/Input/LentKeys.h"

namespace Desktop {
namespace {

/// The server's numbers of the first ways in which modifiers choose what a key says. Behind the number pad's come
/// those with more levels, whose first two are chosen by Shift as well.
constexpr uint8_t oneLevel = 0, numberPad = 3;

/// Modifiers that change what ordinary keys say; the second belongs to Num Lock.
constexpr uint16_t changing = 0xff & ~XCB_MOD_MASK_2;

/// Missing for dead keys and for those that write nothing.
std::optional<char32_t> characterOf(uint32_t keysym) {
  const bool latin = (keysym >= 0x20 && keysym <= 0x7e) || (keysym >= 0xa0 && keysym <= 0xff);
  if (latin) return keysym;
  const bool other = keysym > 0x1000100 && keysym <= 0x110ffff;
  return other ? std::optional<char32_t>(keysym - 0x1000000) : std::nullopt;
}

}  // namespace

LayoutKeys::LayoutKeys(X11::Connection& x) {
  auto state = X11_ASK(x, xkb_get_state, XCB_XKB_ID_USE_CORE_KBD);
  if (!state || state->group != 0 || state->mods & changing) return;
  std::optional<KeyMap> map = KeyMap::read(x, XCB_XKB_ID_USE_CORE_KBD);
  if (!map) return;
  for (int level : {0, 1}) {
    for (int code = map->first(); code <= map->last(); code++) {
      const KeyMap::Key& key = (*map)[code];
      const uint8_t type = key.types[0];
      if (LentKeys::isLent(key) || !(key.groups & 0xf) || key.width <= level || type == numberPad ||
          (level == 1 && type == oneLevel))
        continue;
      if (auto character = characterOf(key.keysyms[level])) {
        strokes_.try_emplace(*character, Stroke{static_cast<uint8_t>(code), level == 1});
      }
    }
  }
}

std::optional<LayoutKeys::Stroke> LayoutKeys::strokeFor(char32_t character) const {
  auto found = strokes_.find(character);
  return found == strokes_.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace Desktop
