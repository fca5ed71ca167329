#pragma once

#include "PlimMCP/Runner/CoreRunner.h"

/// Screen work that an agent did once, kept to be done again.
namespace PlimMCP {

/// Why none runs, whatever the agent keeps.
constexpr const char* trailsAreOff =
    "running trails is off on this computer until the person turns it on (plim's settings, Agent > Replay screen "
    "work); keeping works";

/// Throws ToolFailure where there is none.
TrailDoor& trailsOf(const CoreRunner& runner);

/// The trails tool: lists them, shows one, or keeps the caller's last actions as one.
ToolResult listTrails(CoreRunner& runner, const Call& call);
/// The trails tool when it runs one.
ToolResult runTrail(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
