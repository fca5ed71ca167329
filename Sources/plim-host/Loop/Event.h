#pragma once

#include <functional>
#include <string_view>

namespace plim_host {

struct Host;

/// Something that changes the host's live state, told to its loop by whoever saw it happen. Each subject has functions
/// that make its own.
struct Event {
  std::string_view name;              ///< for the log; a literal
  std::function<void(Host&)> handle;  ///< never waits: work that takes time is started, and posts what came of it
  /// It changes nothing that somebody may be shown elsewhere, as pictures, pings and pointer moves do not. After any
  /// other event the host looks whether what it shows is still true.
  bool isQuiet = false;
};

/// For what changed without an event: a file that another program wrote, or something that time alone ended.
inline Event lookAnew() {
  return {"lookAnew", [](Host&) {}};
}

/// The sending end of the host's one stream of events: any thread may post, and never waits.
using Post = std::function<void(Event)>;

}  // namespace plim_host
