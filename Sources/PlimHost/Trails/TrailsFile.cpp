#include "PlimHost/Trails/TrailsFile.h"

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/StandingTrouble.h"

namespace plim_host::TrailsFile {

BASE_FIELDS(Settings) { field("run", it.run); }

Base::JSONFile<Settings> file() { return PlimCore::PlimFolder::file<Settings>("trails.json"); }

Run load() {
  try {
    return file().read().value_or(Settings()).run;
  } catch (const std::exception& error) {
    logStanding(std::string("trails.json: ") + error.what() + "; trails do not run");
    return Run::off;
  }
}

}  // namespace plim_host::TrailsFile
