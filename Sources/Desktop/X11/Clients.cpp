#include "Desktop/X11/Clients.h"

#include <xcb/res.h>

#include <algorithm>

#include "Base/Random.h"
#include "Base/Threads/Moment.h"
#include "Desktop/X11/Properties.h"

namespace Desktop::X11 {
namespace {

/// The server answers once for each client, by the part of a window's number that all of the client's have in common;
/// for no window, of all clients.
std::map<uint32_t, pid_t> processesByClient(Connection& connection, const std::vector<xcb_window_t>& windows) {
  std::map<uint32_t, pid_t> ofClient;
  if (windows.empty() || !connection.has(xcb_res_id)) return ofClient;
  std::vector<xcb_res_client_id_spec_t> asked;
  for (xcb_window_t each : windows) asked.push_back({each, XCB_RES_CLIENT_ID_MASK_LOCAL_CLIENT_PID});
  auto answer = X11_ASK(connection, res_query_client_ids, asked.size(), asked.data());
  if (!answer) return ofClient;
  for (auto each = xcb_res_query_client_ids_ids_iterator(answer.get()); each.rem; xcb_res_client_id_value_next(&each)) {
    if (xcb_res_client_id_value_value_length(each.data)) {
      ofClient[each.data->spec.client] = static_cast<pid_t>(*xcb_res_client_id_value_value(each.data));
    }
  }
  return ofClient;
}

}  // namespace

std::vector<xcb_window_t> managedWindows(Connection& connection) {
  std::vector<uint32_t> fromBack = Property(connection, connection.root(), "_NET_CLIENT_LIST_STACKING").numbers();
  // xfwm4 tells the order only once there are two.
  if (fromBack.empty()) fromBack = Property(connection, connection.root(), "_NET_CLIENT_LIST").numbers();
  return {fromBack.rbegin(), fromBack.rend()};
}

std::optional<xcb_window_t> activeWindow(Connection& connection) {
  auto active = Property(connection, connection.root(), "_NET_ACTIVE_WINDOW").number();
  return active.value_or(0) ? active : std::nullopt;
}

bool isKeyboardHeld(Connection& x) {
  // Asked with a window that never shows, so that the question takes nothing from anybody.
  auto answer = X11_ASK(x, grab_keyboard, true, x.hidden(), XCB_CURRENT_TIME, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
  return answer && answer->status == XCB_GRAB_STATUS_ALREADY_GRABBED;
}

std::vector<xcb_window_t> outermost(Connection& connection, std::vector<xcb_window_t> windows) {
  std::vector<size_t> open(windows.size());
  for (size_t i = 0; i < open.size(); i++) open[i] = i;
  while (!open.empty()) {
    std::vector<xcb_query_tree_cookie_t> asked;
    for (size_t each : open) asked.push_back(xcb_query_tree(connection, windows[each]));
    std::vector<size_t> higher;
    for (size_t i = 0; i < open.size(); i++) {
      auto tree = X11_TAKE(connection, query_tree, asked[i]);
      if (!tree || tree->parent == connection.root() || tree->parent == XCB_NONE) continue;
      windows[open[i]] = tree->parent;
      higher.push_back(open[i]);
    }
    open = std::move(higher);
  }
  return windows;
}

void askManager(Connection& connection, xcb_window_t window, std::string_view message,
                std::initializer_list<uint32_t> data) {
  xcb_client_message_event_t event = {};
  event.response_type = XCB_CLIENT_MESSAGE;
  event.format = 32;
  event.window = window;
  event.type = connection.atom(message);
  std::copy_n(data.begin(), std::min<size_t>(data.size(), 5), event.data.data32);
  Base::Moment::changes();
  xcb_send_event(connection, false, connection.root(),
                 XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                 reinterpret_cast<const char*>(&event));
  xcb_flush(connection);
}

bool managerKnows(Connection& connection, std::string_view name) {
  std::vector<uint32_t> known = Property(connection, connection.root(), "_NET_SUPPORTED").numbers();
  return std::find(known.begin(), known.end(), connection.atom(name)) != known.end();
}

std::vector<pid_t> allProcesses(Connection& connection) {
  std::vector<pid_t> all;
  for (const auto& [client, process] : processesByClient(connection, {XCB_NONE})) all.push_back(process);
  return all;
}

std::vector<pid_t> processesOf(Connection& connection, const std::vector<xcb_window_t>& windows) {
  std::vector<pid_t> processes(windows.size(), 0);
  const std::map<uint32_t, pid_t> ofClient = processesByClient(connection, windows);
  uint32_t client = ~xcb_get_setup(connection)->resource_id_mask;
  for (size_t i = 0; i < windows.size(); i++) {
    auto found = ofClient.find(windows[i] & client);
    if (found != ofClient.end()) processes[i] = found->second;
  }
  return processes;
}

bool hasCaughtUp(Connection& connection, xcb_window_t window, std::chrono::steady_clock::duration patience) {
  xcb_atom_t protocols = connection.atom("WM_PROTOCOLS"), ping = connection.atom("_NET_WM_PING");
  std::vector<uint32_t> known = Property(connection, window, "WM_PROTOCOLS").numbers();
  if (std::find(known.begin(), known.end(), ping) == known.end()) return true;
  auto end = std::chrono::steady_clock::now() + patience;
  // It answers to the root, where window managers listen.
  std::shared_ptr<Connection> own = Connection::open();
  if (!own) return false;
  // Qt sends its answer to another kind of listeners than GTK.
  uint32_t events = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
  xcb_change_window_attributes(*own, own->root(), XCB_CW_EVENT_MASK, &events);
  xcb_change_window_attributes(*own, window, XCB_CW_EVENT_MASK, &events);
  xcb_client_message_event_t question = {.response_type = XCB_CLIENT_MESSAGE,
                                         .format = 32,
                                         .window = window,
                                         .type = protocols,
                                         .data = {.data32 = {ping, uint32_t(Base::randomNumber()) | 1, window}}};
  xcb_send_event(*own, false, window, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&question));
  while (Owned<xcb_generic_event_t> event = own->waitForEvent(end)) {
    const int kind = event->response_type & 0x7f;
    // A dialog may close by what was sent to it, and no longer answer.
    if (kind == XCB_UNMAP_NOTIFY && reinterpret_cast<xcb_unmap_notify_event_t*>(event.get())->window == window) {
      return true;
    }
    if (kind != XCB_CLIENT_MESSAGE) continue;
    auto* answer = reinterpret_cast<xcb_client_message_event_t*>(event.get());
    if (std::equal(answer->data.data32, answer->data.data32 + 3, question.data.data32)) return true;
  }
  return false;
}

bool managerHasCaughtUp(Connection& connection, std::chrono::steady_clock::duration patience) {
  constexpr std::string_view question = "_NET_REQUEST_FRAME_EXTENTS";
  if (!managerKnows(connection, question)) return true;
  const auto end = std::chrono::steady_clock::now() + patience;
  const std::shared_ptr<Connection> own = Connection::open();
  if (!own) return false;
  // It writes the answer on the window that was asked about, which never shows.
  const xcb_window_t window = xcb_generate_id(*own);
  const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
  xcb_create_window(*own, 0, window, own->root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT,
                    XCB_CW_EVENT_MASK, &events);
  askManager(*own, window, question, {});
  while (const Owned<xcb_generic_event_t> event = own->waitForEvent(end)) {
    if ((event->response_type & 0x7f) == XCB_PROPERTY_NOTIFY) return true;
  }
  return false;
}

}  // namespace Desktop::X11
