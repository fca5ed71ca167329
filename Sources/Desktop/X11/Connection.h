#pragma once

#include <xcb/xcb.h>

#include <chrono>
#include <cstdlib>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"

/// The X server, for the .cpp files of this room. Nothing here ends the process: what fails gives nothing back, also
/// when the server is gone.
namespace Desktop::X11 {

struct Free {
  void operator()(void* memory) const { std::free(memory); }
};
/// What XCB gives to be freed. An answer is null when the request failed.
template <class T>
using Owned = std::unique_ptr<T, Free>;

/// The answer to a request of the form `xcb_<name>(connection, ...)`:
///
///     auto tree = X11_ASK(x, query_tree, x.root());
///
/// To have many under way at once, send them first and take the answers later:
///
///     auto cookie = xcb_get_geometry(x, window);
///     auto place = X11_TAKE(x, get_geometry, cookie);
#define X11_TAKE(connection, name, cookie) \
  ::Desktop::X11::Owned<xcb_##name##_reply_t>(xcb_##name##_reply(connection, cookie, nullptr))
#define X11_ASK(connection, name, ...) X11_TAKE(connection, name, xcb_##name(connection __VA_OPT__(, ) __VA_ARGS__))

/// One connection to the X server. Any number of threads may send requests through it at once; but one on which
/// somebody waits for events belongs to that thread alone. A request of an extension that the server lacks ends the
/// connection: ask `has` first.
class Connection {
 public:
  /// Null when there is no server; `why` then says so.
  static std::shared_ptr<Connection> open(std::string* why = nullptr);
  ~Connection() { xcb_disconnect(connection_); }
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  operator xcb_connection_t*() const { return connection_; }
  xcb_screen_t& screen() const { return *screen_; }
  xcb_window_t root() const { return screen_->root; }

  /// False once the server is gone.
  bool alive() const { return !xcb_connection_has_error(connection_); }
  /// Whether the server has an extension, such as `xcb_test_id`. Its version is agreed on already.
  bool has(xcb_extension_t& extension) const;
  /// The number of a name; asked once. 0 when the server is gone.
  xcb_atom_t atom(std::string_view name);
  /// Empty for a number without one.
  std::string name(xcb_atom_t atom);

  /// A window that never shows, for questions that need one.
  xcb_window_t hidden();

  /// Sends what is pending and waits until the server has done it; false when it is gone.
  bool synchronise();

  using Moment = std::chrono::steady_clock::time_point;
  /// Waits for an event; null when `until` has come, when woken or stopped, and when the server is gone.
  Owned<xcb_generic_event_t> waitForEvent(Moment until = Moment::max(), std::stop_token stop = Base::currentStop());
  /// Lets the thread that waits for events go on, or the next wait return at once. Any thread.
  void wake();

 private:
  Connection(xcb_connection_t* connection, xcb_screen_t* screen);
  void agreeOnVersions();

  xcb_connection_t* const connection_;
  xcb_screen_t* const screen_;
  const Base::Descriptor woken_;
  Base::Monitor monitor_;
  std::map<std::string, xcb_atom_t, std::less<>> atoms_ GUARDED_BY(monitor_);
  xcb_window_t hidden_ GUARDED_BY(monitor_) = XCB_NONE;
};

/// The connection that the whole room shares, for requests alone: whoever needs events opens one of its own. Made at
/// first use, and anew when the server came back; tried at most once a second. Null without a server. Keep it for one
/// piece of work only.
std::shared_ptr<Connection> shared();

/// Whether programs of this session show themselves through Wayland, where an X client reaches only some of them.
bool inWaylandSession();

}  // namespace Desktop::X11
