#include "Fakes/PersonsDevices.h"

#include <gtest/gtest.h>
#include <sys/uio.h>
#include <xcb/xcbext.h>
#include <xcb/xinput.h>
#include <xcb/xtest.h>

#include <filesystem>
#include <fstream>

#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Grab.h"
#include "System/Processes/Programs.h"

PersonsDevices::PersonsDevices() {
  EXPECT_TRUE(x_->has(xcb_input_id) && x_->has(xcb_test_id));
  const auto all = X11_ASK(*x_, input_xi_query_device, XCB_INPUT_DEVICE_ALL);
  for (auto i = xcb_input_xi_query_device_infos_iterator(all.get()); i.rem; xcb_input_xi_device_info_next(&i)) {
    const std::string_view name(xcb_input_xi_device_info_name(i.data), i.data->name_len);
    if (name.find("XTEST") != name.npos) continue;
    if (i.data->type == XCB_INPUT_DEVICE_TYPE_SLAVE_KEYBOARD) keyboard_ = i.data->deviceid;
    if (i.data->type == XCB_INPUT_DEVICE_TYPE_SLAVE_POINTER) mouse_ = i.data->deviceid;
  }
  EXPECT_TRUE(keyboard_ && mouse_);
}

void PersonsDevices::type(std::initializer_list<uint8_t> codes) {
  for (const uint8_t each : codes) {
    for (const bool down : {true, false}) key(each, down);
  }
}

void PersonsDevices::click() {
  for (const bool down : {true, false}) send(buttonPress, mouse_, 1, down);
}

/// The library sends no movement of a single device, which takes two events in one request.
void PersonsDevices::moveMouse(int32_t dx) {
  struct {
    xcb_test_fake_input_request_t request;
    xcb_input_device_valuator_event_t places;
  } both = {};
  both.request.type = firstEvent() + XCB_INPUT_DEVICE_MOTION_NOTIFY;
  both.request.detail = true;  // relative
  both.request.deviceid = mouse_;
  both.places = {.response_type = firstEvent(), .device_id = mouse_, .num_valuators = 2, .valuators = {dx, 0}};
  iovec parts[3] = {{}, {}, {&both, sizeof both}};  // the library writes the first two
  xcb_protocol_request_t protocol = {1, &xcb_test_id, XCB_TEST_FAKE_INPUT, true};
  xcb_send_request(*x_, 0, parts + 2, &protocol);
  x_->synchronise();
}

bool PersonsDevices::areKeysWatched(uint32_t window) {
  window = Desktop::X11::outermost(*x_, {window}).front();
  const Desktop::X11::Grab alone(*x_);  // who watches them must not meet this question
  constexpr uint32_t any = XCB_INPUT_MODIFIER_MASK_ANY, presses = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS;
  const auto refused = X11_ASK(*x_, input_xi_passive_grab_device, XCB_CURRENT_TIME, window, XCB_NONE, 0,
                               XCB_INPUT_DEVICE_ALL_MASTER, 1, 1, XCB_INPUT_GRAB_TYPE_KEYCODE,
                               XCB_INPUT_GRAB_MODE_22_ASYNC, XCB_INPUT_GRAB_MODE_22_ASYNC, false, &presses, &any);
  if (!refused || refused->num_modifiers > 0) return refused != nullptr;
  xcb_input_xi_passive_ungrab_device(*x_, window, 0, XCB_INPUT_DEVICE_ALL_MASTER, 1, XCB_INPUT_GRAB_TYPE_KEYCODE, &any);
  return false;
}

pid_t PersonsDevices::keeper() {
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    std::ifstream children(thread.path() / "children");
    for (pid_t each = 0; children >> each;) {
      if (System::programOf(each).filename() == "plim-keys") return each;
    }
  }
  return 0;
}

uint8_t PersonsDevices::firstEvent() { return xcb_get_extension_data(*x_, &xcb_input_id)->first_event; }

void PersonsDevices::send(int press, uint8_t device, uint8_t what, bool down) {
  xcb_test_fake_input(*x_, firstEvent() + press + !down, what, 0, XCB_NONE, 0, 0, device);
  x_->synchronise();
}
