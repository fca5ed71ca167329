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
};

/// The sending end of the host's one stream of events: any thread may post, and never waits.
using Post = std::function<void(Event)>;

}  // namespace plim_host
