#include "Desktop/Input/KeyMap.h"

#include <xcb/xinput.h>
#define explicit explicit_  // a field of a struct there
#include <xcb/xkb.h>
#undef explicit

#include <algorithm>
#include <cstring>

namespace Desktop {
namespace {

/// How a key stands in the answers and requests of the server, with its keysyms behind it.
using Head = xcb_xkb_key_sym_map_t;
static_assert(sizeof(Head) == 8);

}  // namespace

std::optional<KeyMap> KeyMap::read(X11::Connection& x, uint16_t keyboard) {
  auto answer =
      X11_ASK(x, xkb_get_map, keyboard, XCB_XKB_MAP_PART_KEY_SYMS, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
  if (!answer || answer->nKeySyms == 0) return std::nullopt;
  KeyMap map;
  map.keyboard_ = keyboard;
  map.first_ = answer->firstKeySym;
  const char* at = static_cast<const char*>(xcb_xkb_get_map_map(answer.get()));
  for (int i = 0; i < answer->nKeySyms; i++) {
    Head head;
    std::memcpy(&head, at, sizeof head);
    Key key = {.groups = head.groupInfo, .width = head.width, .keysyms = std::vector<uint32_t>(head.nSyms)};
    std::copy(std::begin(head.kt_index), std::end(head.kt_index), key.types.begin());
    if (head.nSyms) std::memcpy(key.keysyms.data(), at + sizeof head, head.nSyms * 4);
    at += sizeof head + head.nSyms * 4;
    map.keys_.push_back(std::move(key));
  }
  return map;
}

void KeyMap::write(X11::Connection& x, const std::vector<KeyMap>& maps, uint8_t from, uint8_t to) {
  auto begin = [&](const KeyMap& map) { return map.keys_.begin() + (from - map.first_); };
  bool alike = std::all_of(maps.begin(), maps.end(), [&](const KeyMap& each) {
    return std::equal(begin(each), begin(each) + (to - from + 1), begin(maps.front()));
  });
  if (alike) return maps.front().write(x, XCB_XKB_ID_USE_CORE_KBD, from, to);
  for (const KeyMap& each : maps) each.write(x, each.keyboard_, from, to);
}

void KeyMap::write(X11::Connection& x, uint16_t keyboard, uint8_t from, uint8_t to) const {
  std::string bytes;
  uint16_t total = 0;
  for (int code = from; code <= to; code++) {
    const Key& key = (*this)[code];
    Head head = {.groupInfo = key.groups, .width = key.width, .nSyms = static_cast<uint16_t>(key.keysyms.size())};
    std::copy(key.types.begin(), key.types.end(), std::begin(head.kt_index));
    bytes.append(reinterpret_cast<const char*>(&head), sizeof head);
    bytes.append(reinterpret_cast<const char*>(key.keysyms.data()), key.keysyms.size() * 4);
    total += head.nSyms;
  }
  xcb_xkb_set_map(x, keyboard, XCB_XKB_MAP_PART_KEY_SYMS, 0, first(), last(), 0, 0, from, to - from + 1, total, 0, 0, 0,
                  0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, bytes.data());
}

std::optional<uint8_t> KeyMap::find(uint32_t keysym, uint8_t group) const {
  std::optional<uint8_t> elsewhere;
  for (int code = first(); code <= last(); code++) {
    const Key& key = (*this)[code];
    for (int each = 0; each < (key.groups & 0xf); each++) {
      if (key.keysyms[each * key.width] != keysym) continue;
      if (each == group) return code;
      if (!elsewhere) elsewhere = code;
    }
  }
  return elsewhere;
}

std::vector<uint16_t> keyboards(X11::Connection& x) {
  std::vector<uint16_t> found;
  auto answer = x.has(xcb_input_id) ? X11_ASK(x, input_xi_query_device, XCB_INPUT_DEVICE_ALL) : nullptr;
  if (!answer) return {XCB_XKB_ID_USE_CORE_KBD};
  auto each = [&](auto what) {
    for (auto i = xcb_input_xi_query_device_infos_iterator(answer.get()); i.rem; xcb_input_xi_device_info_next(&i)) {
      what(*i.data);
    }
  };
  each([&](const xcb_input_xi_device_info_t& device) {
    if (device.type == XCB_INPUT_DEVICE_TYPE_MASTER_KEYBOARD && found.empty()) found.push_back(device.deviceid);
  });
  each([&](const xcb_input_xi_device_info_t& device) {
    if (device.type == XCB_INPUT_DEVICE_TYPE_SLAVE_KEYBOARD && !found.empty() && device.attachment == found.front()) {
      found.push_back(device.deviceid);
    }
  });
  return found;
}

}  // namespace Desktop
