#include "PlimHost/Stream/ScreenFile.h"

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"

namespace plim_host::ScreenFile {

BASE_FIELDS(Settings) {
  field("plimScreen", it.asked, Base::mayBeMissing);
  field("auto", it.automatic, Base::mayBeMissing);
}

namespace {

Base::JSONFile<Settings> file() { return PlimCore::PlimFolder::file<Settings>("screen.json"); }

}  // namespace

Settings load() {
  try {
    return file().read().value_or(Settings());
  } catch (const std::exception& error) {
    logLine(std::string("screen.json: ") + error.what());
    return {};
  }
}

void change(const std::function<void(Settings&)>& change) { file().change({}, change); }

}  // namespace plim_host::ScreenFile
