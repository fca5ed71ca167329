#include "PlimHost/Settings/StopFile.h"

#include "Base/Files/NotFlushed.h"

namespace plim_host::StopFile {

BASE_FIELDS(Settings) { field("stopped", it.stopped); }

const PersonFile<Settings>& file() {
  static const PersonFile<Settings> file({.name = "stop.json",
                                          .whenUnreadable = {.stopped = true},
                                          .then = "agents stay stopped until it is mended or removed"});
  return file;
}

bool load() { return file().load().stopped; }

namespace {

/// For a full disk: a file that holds nothing counts as on, and none as off.
bool saveWithoutRoom(bool stopped) {
  if (!stopped) {
    file().remove();
    return !file().changed();
  }
  try {
    Base::writeFile(file().path(), "");
    return true;
  } catch (const Base::FileError&) {
    return false;
  }
}

}  // namespace

void save(bool stopped) {
  try {
    file().write({stopped});
  } catch (const Base::NotFlushed& error) {
    logLine(error.what());
  } catch (const std::exception& error) {
    const bool isKept = saveWithoutRoom(stopped);
    logLine(std::string("stop.json: ") + error.what() + (isKept ? "" : " The switch holds until the host ends."));
  }
}

}  // namespace plim_host::StopFile
