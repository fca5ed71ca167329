#pragma once

#include "PlimHost/Person/PersonFile.h"

/// Whether the person has stopped all agents: the file stop.json. It outlives the host, so that agents who were told to
/// wait for the person still wait after a crash or an update.
namespace plim_host::StopFile {

struct Settings {
  bool stopped = false;
  bool operator==(const Settings&) const = default;
};
BASE_JSON(Settings);

const PersonFile<Settings>& file();

/// The switch as it was left. One that cannot be read counts as on, and the log says so.
bool load();

/// The log tells when it cannot be written.
void save(bool stopped);

}  // namespace plim_host::StopFile
