#include "Desktop/X11/Devices.h"

#include <xcb/xinput.h>

namespace Desktop::X11 {

bool Devices::isForPrograms(Number device) {
  // One that was plugged in since.
  if (!all_.contains(device)) read();
  return all_[device];
}

void Devices::read() {
  all_.clear();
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
