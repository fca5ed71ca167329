#pragma once

#include <optional>

#include "PlimCore/Upkeep/HostPulse.h"

/// The mark of this run in the file host-run.json, by which the next run knows how it ended. Any thread may call.
namespace plim_host::HostRunFile {

/// The mark of the run that goes on or was the last, when there is one that can be read.
std::optional<PlimCore::HostRunMark> last();
/// Begins this run's mark; gives the one before.
std::optional<PlimCore::HostRunMark> begin(double now);
void alive(double now);
/// Nothing where no run has begun, as in the sub-commands.
void ended(PlimCore::HostRunMark::End end);

}  // namespace plim_host::HostRunFile
