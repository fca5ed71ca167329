#pragma once

namespace plim_host {

/// How records and the log call this machine's own panel, where they name the device on which the person did something.
inline constexpr const char* ownPanel = "plim's panel";

}  // namespace plim_host
