#include "Desktop/X11/Connection.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>
#include <xcb/composite.h>
#include <xcb/damage.h>
#include <xcb/randr.h>
#include <xcb/xfixes.h>
#include <xcb/xinput.h>
#define explicit explicit_  // a field of a struct there
#include <xcb/xkb.h>
#undef explicit

namespace Desktop::X11 {
namespace {

using Clock = std::chrono::steady_clock;

xcb_screen_t* screenOf(xcb_connection_t* connection, int number) {
  xcb_screen_iterator_t each = xcb_setup_roots_iterator(xcb_get_setup(connection));
  for (; each.rem > 1 && number > 0; number--) xcb_screen_next(&each);
  return each.data;
}

int millisecondsUntil(Clock::time_point until) {
  if (until == Clock::time_point::max()) return -1;
  auto left = std::chrono::ceil<std::chrono::milliseconds>(until - Clock::now()).count();
  return static_cast<int>(std::clamp<int64_t>(left, 0, 1'000'000));
}

}  // namespace

std::shared_ptr<Connection> Connection::open(std::string* why) {
  int number = 0;
  xcb_connection_t* connection = [&] {
    // What looks for the key to the display keeps the name of its file in one place for all threads.
    static std::mutex oneAtATime;
    std::lock_guard hold(oneAtATime);
    return xcb_connect(nullptr, &number);
  }();
  if (xcb_connection_has_error(connection)) {
    xcb_disconnect(connection);
    const char* display = getenv("DISPLAY");
    if (why) *why = display ? "the display " + std::string(display) + " does not answer" : "there is no display";
    return nullptr;
  }
  std::shared_ptr<Connection> made(new Connection(connection, screenOf(connection, number)));
  if (!made->woken_) {
    if (why) *why = "no descriptor is left to wait with";
    return nullptr;
  }
  made->agreeOnVersions();
  return made;
}

Connection::Connection(xcb_connection_t* connection, xcb_screen_t* screen)
    : connection_(connection), screen_(screen), woken_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

/// The server refuses requests of some extensions before this.
void Connection::agreeOnVersions() {
  xcb_extension_t* all[] = {&xcb_composite_id, &xcb_damage_id, &xcb_input_id,
                            &xcb_randr_id,     &xcb_xfixes_id, &xcb_xkb_id};
  for (xcb_extension_t* each : all) xcb_prefetch_extension_data(connection_, each);
  auto forget = [&](unsigned sequence) { xcb_discard_reply(connection_, sequence); };
  if (has(xcb_composite_id)) forget(xcb_composite_query_version(connection_, 0, 4).sequence);
  if (has(xcb_damage_id)) forget(xcb_damage_query_version(connection_, 1, 1).sequence);
  if (has(xcb_input_id)) forget(xcb_input_xi_query_version(connection_, 2, 2).sequence);
  if (has(xcb_randr_id)) forget(xcb_randr_query_version(connection_, 1, 5).sequence);
  if (has(xcb_xfixes_id)) forget(xcb_xfixes_query_version(connection_, 5, 0).sequence);
  if (has(xcb_xkb_id)) forget(xcb_xkb_use_extension(connection_, 1, 0).sequence);
}

bool Connection::has(xcb_extension_t& extension) const {
  const xcb_query_extension_reply_t* about = xcb_get_extension_data(connection_, &extension);
  return about && about->present;
}

xcb_atom_t Connection::atom(std::string_view name) {
  {
    Base::Monitor::Hold hold(monitor_);
    auto known = atoms_.find(name);
    if (known != atoms_.end()) return known->second;
  }
  auto answer = X11_ASK(connection_, intern_atom, false, name.size(), name.data());
  if (!answer) return XCB_ATOM_NONE;
  Base::Monitor::Hold hold(monitor_);
  return atoms_[std::string(name)] = answer->atom;
}

xcb_window_t Connection::hidden() {
  Base::Monitor::Hold hold(monitor_);
  if (hidden_ == XCB_NONE) {
    hidden_ = xcb_generate_id(connection_);
    xcb_create_window(connection_, 0, hidden_, root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT,
                      0, nullptr);
  }
  return hidden_;
}

std::string Connection::name(xcb_atom_t atom) {
  auto answer = X11_ASK(connection_, get_atom_name, atom);
  if (!answer) return "";
  return std::string(xcb_get_atom_name_name(answer.get()), xcb_get_atom_name_name_length(answer.get()));
}

bool Connection::synchronise() { return X11_ASK(connection_, get_input_focus) != nullptr; }

void Connection::wake() {
  uint64_t one = 1;
  [[maybe_unused]] ssize_t written = write(woken_.get(), &one, sizeof one);
}

Owned<xcb_generic_event_t> Connection::waitForEvent(Moment until, std::stop_token stop) {
  std::stop_callback onStop(stop, [this] { wake(); });
  while (!stop.stop_requested()) {
    xcb_flush(connection_);  // reads what comes meanwhile, for which the socket wakes nobody any more
    if (Owned<xcb_generic_event_t> event{xcb_poll_for_event(connection_)}) return event;
    if (!alive()) return nullptr;
    pollfd waits[] = {{xcb_get_file_descriptor(connection_), POLLIN, 0}, {woken_.get(), POLLIN, 0}};
    int ready = poll(waits, 2, millisecondsUntil(until));
    uint64_t count;
    if (waits[1].revents && read(woken_.get(), &count, sizeof count) > 0) return nullptr;
    if (ready == 0 && Clock::now() >= until) return nullptr;
  }
  return nullptr;
}

std::shared_ptr<Connection> shared() {
  static std::mutex lock;
  static std::shared_ptr<Connection> connection;  // guarded by lock, as is the next
  static Clock::time_point tried = Clock::time_point::min();

  std::lock_guard hold(lock);
  if (connection && connection->alive()) {
    while (Owned<xcb_generic_event_t> event{xcb_poll_for_event(*connection)}) continue;
    if (connection->alive()) return connection;
  }
  if (tried != Clock::time_point::min() && Clock::now() - tried < std::chrono::seconds(1)) return nullptr;
  tried = Clock::now();
  connection = Connection::open();
  return connection;
}

bool inWaylandSession() {
  const char* display = getenv("WAYLAND_DISPLAY");
  return display && *display;
}

}  // namespace Desktop::X11
