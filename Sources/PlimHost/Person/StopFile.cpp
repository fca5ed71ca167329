#include "PlimHost/Person/StopFile.h"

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

void save(bool stopped) {
  try {
    file().write({stopped});
  } catch (const std::exception& error) {
    logLine(std::string("stop.json: ") + error.what() + "; the switch holds until the host ends");
  }
}

}  // namespace plim_host::StopFile
