#include "Desktop/X11/Devices.h"

#include <xcb/xinput.h>

namespace Desktop::X11 {

bool Devices::isForPrograms(Number device) {
  // One that was plugged in since.
  if (!all_.contains(device)) read();
  return all_[device];
}

std::vector<Devices::Down> Devices::down(Number device) const {
  std::vector<Down> all;
  const auto answer = X11_ASK(x_, input_query_device_state, static_cast<uint8_t>(device));
  if (!answer) return all;
  for (auto i = xcb_input_query_device_state_classes_iterator(answer.get()); i.rem; xcb_input_input_state_next(&i)) {
    const bool isKey = i.data->class_id == XCB_INPUT_INPUT_CLASS_KEY;
    if (!isKey && i.data->class_id != XCB_INPUT_INPUT_CLASS_BUTTON) continue;
    // Both have their number first, and the bits after another byte.
    const auto* state = static_cast<const uint8_t*>(xcb_input_input_state_data(i.data));
    for (int code = 0; code < 256; code++) {
      if (state[2 + code / 8] >> (code % 8) & 1) all.push_back({isKey, static_cast<uint8_t>(code)});
    }
  }
  return all;
}

void Devices::read() {
  all_.clear();
  if (!x_.has(xcb_input_id)) return;  // some servers for remote desktops know nothing of devices
  const auto answer = X11_ASK(x_, input_xi_query_device, XCB_INPUT_DEVICE_ALL);
  if (!answer) return;
  for (auto i = xcb_input_xi_query_device_infos_iterator(answer.get()); i.rem; xcb_input_xi_device_info_next(&i)) {
    const bool isSource =
        i.data->type == XCB_INPUT_DEVICE_TYPE_SLAVE_KEYBOARD || i.data->type == XCB_INPUT_DEVICE_TYPE_SLAVE_POINTER;
    if (i.data->type == XCB_INPUT_DEVICE_TYPE_MASTER_KEYBOARD && !keyboard_) keyboard_ = i.data->deviceid;
    const std::string_view name(xcb_input_xi_device_info_name(i.data), i.data->name_len);
    if (isSource) all_[i.data->deviceid] = name.ends_with("XTEST keyboard") || name.ends_with("XTEST pointer");
  }
}

}  // namespace Desktop::X11
