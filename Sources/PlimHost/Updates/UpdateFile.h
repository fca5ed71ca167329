#pragma once

#include <optional>
#include <string>

#include "Base/Files/JSONFile.h"
#include "PlimCore/Upkeep/MacUpdate.h"

/// How the person wants new releases: the file update.json.
namespace plim_host::UpdateFile {

struct Settings {
  PlimCore::MacUpdate::Mode mode = PlimCore::MacUpdate::Mode::auto_;
  bool operator==(const Settings&) const = default;
};
BASE_JSON(Settings);

Base::JSONFile<Settings> file();

struct Choice {
  std::optional<PlimCore::MacUpdate::Mode> chosen = {};
  std::string problem = {};  ///< why the file cannot be read

  PlimCore::MacUpdate::Mode mode() const { return PlimCore::MacUpdate::mode(chosen, !problem.empty()); }
};
/// Logs a problem when it comes and when it is gone.
Choice read();

}  // namespace plim_host::UpdateFile
