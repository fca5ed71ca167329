#include "Desktop/Input/PersonInput.h"

#include <xcb/xinput.h>

#include <algorithm>
#include <map>
#include <string_view>
#include <utility>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "Desktop/Input/OwnPresses.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

namespace {

/// Whether a device stands for what programs send instead of for something that a person can touch.
bool isForPrograms(X11::Connection& x, xcb_input_device_id_t device) {
  auto answer = X11_ASK(x, input_xi_query_device, device);
  if (!answer) return false;
  auto info = xcb_input_xi_query_device_infos_iterator(answer.get());
  if (!info.rem) return false;
  std::string_view name(xcb_input_xi_device_info_name(info.data), info.data->name_len);
  return name.ends_with("XTEST keyboard") || name.ends_with("XTEST pointer");
}

/// What a key of the keyboard is for, with the modifiers that are held.
PersonPress pressOf(X11::Connection& x, uint8_t key) {
  constexpr uint32_t functions[] = {0xFFBE, 0xFFE0}, menu = 0xFF67, media = 0x1008FE00;
  constexpr uint32_t returns[] = {0xFF0D, 0xFF8D};
  constexpr uint16_t shortcut = XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1 | XCB_MOD_MASK_4;
  const auto names = xcb_get_keyboard_mapping(x, key, 1);
  const auto held = xcb_query_pointer(x, x.root());
  const auto named = X11_TAKE(x, get_keyboard_mapping, names);
  const auto state = X11_TAKE(x, query_pointer, held);
  if (!named || !state || xcb_get_keyboard_mapping_keysyms_length(named.get()) == 0) return {};
  const uint32_t name = *xcb_get_keyboard_mapping_keysyms(named.get());
  const bool isFunction = name >= functions[0] && name < functions[1];
  const bool isShortcut = (state->mask & shortcut) != 0 || isFunction || name == menu || name >= media;
  return {.writes = !isShortcut,
          .confirms = std::ranges::count(returns, name) > 0,
          .pointer = {double(state->root_x), double(state->root_y)}};
}

class Watch : public PersonInput {
 public:
  explicit Watch(std::function<void(const PersonPress&)> call)
      : call_(std::move(call)), task_("plim.person", [this] { watch(); }) {}

 private:
  void watch() {
    do {
      if (auto x = X11::Connection::open(); x && x->has(xcb_input_id)) listen(*x);
    } while (Base::pause(Base::monotonicClock(), 1));
  }

  void listen(X11::Connection& x) {
    struct {
      xcb_input_event_mask_t head;
      uint32_t mask;
    } wanted = {{XCB_INPUT_DEVICE_ALL_MASTER, 1},
                XCB_INPUT_XI_EVENT_MASK_RAW_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS};
    xcb_input_xi_select_events(x, x.root(), 1, &wanted.head);
    x.synchronise();
    std::map<xcb_input_device_id_t, bool> forPrograms;
    while (auto event = x.waitForEvent()) {
      if ((event->response_type & 0x7F) != XCB_GE_GENERIC) continue;
      // Keys and buttons have the same form.
      auto& press = reinterpret_cast<xcb_input_raw_key_press_event_t&>(*event);
      if (press.event_type != XCB_INPUT_RAW_KEY_PRESS && press.event_type != XCB_INPUT_RAW_BUTTON_PRESS) continue;
      auto [known, isNew] = forPrograms.try_emplace(press.sourceid);
      if (isNew) known->second = isForPrograms(x, press.sourceid);
      const bool isKey = press.event_type == XCB_INPUT_RAW_KEY_PRESS;
      const OwnPresses::Kind kind = isKey ? OwnPresses::Kind::key : OwnPresses::Kind::button;
      if (known->second && OwnPresses::take(kind, static_cast<uint8_t>(press.detail))) continue;
      PersonPress told = isKey ? pressOf(x, static_cast<uint8_t>(press.detail)) : PersonPress();
      told.throughProgram = known->second;
      call_(told);
    }
  }

  const std::function<void(const PersonPress&)> call_;
  Base::Task task_;
};

}  // namespace

std::unique_ptr<PersonInput> watchPerson(std::function<void(const PersonPress&)> call) {
  return std::make_unique<Watch>(std::move(call));
}

}  // namespace Desktop
