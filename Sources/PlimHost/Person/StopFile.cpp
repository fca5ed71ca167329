#include "PlimHost/Person/StopFile.h"

#include "Base/Files/NotFlushed.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"

namespace plim_host::StopFile {

BASE_FIELDS(Settings) { field("stopped", it.stopped); }

Base::JSONFile<Settings> file() { return PlimCore::PlimFolder::file<Settings>("stop.json"); }

bool load() {
  try {
    return file().read().value_or(Settings()).stopped;
  } catch (const std::exception& error) {
    logLine(std::string("stop.json: ") + error.what() + "; agents stay stopped until it is mended or removed");
    return true;
  }
}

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
