#include "PlimHost/Updates/AppBundle.h"

#include <unistd.h>

#include "Base/Files/JSONFile.h"
#include "PlimCore/Upkeep/MacUpdate.h"
#include "PlimHost/Service/HostService.h"
#include "System/Processes/Programs.h"

namespace plim_host {

BASE_FIELDS(AppBundle::Info) {
  field("PlimBuild", it.PlimBuild);
  field("PlimCommit", it.PlimCommit);
}

const std::optional<AppBundle>& AppBundle::own() {
  static const std::optional<AppBundle> own = [] {
    const Base::Path program = System::programOf(getpid());
    const bool isInApp = HostService::isInApp(program.string());
    return isInApp ? std::optional(AppBundle{program.parent_path().parent_path().parent_path()}) : std::nullopt;
  }();
  return own;
}

AppBundle::Info AppBundle::info() const {
  try {
    return Base::JSONFile<Info>(path / "Contents/Info.json").read().value_or(Info());
  } catch (const std::exception&) {
    return {};
  }
}

std::optional<int64_t> AppBundle::build() const { return PlimCore::MacUpdate::build(info().PlimBuild); }

}  // namespace plim_host
