#pragma once

#include <functional>

#include "PlimHost/Person/PersonFile.h"

/// Whether agents have a display of their own: the file screen.json.
namespace plim_host::ScreenFile {

struct Settings {
  bool asked = false;     ///< the person wants it
  bool automatic = true;  ///< it is there where no monitor is attached
  bool operator==(const Settings&) const = default;
};
BASE_JSON(Settings);

/// As usual when the file cannot be read.
Settings load();
/// Throws what keeps it from being saved.
void change(const std::function<void(Settings&)>& change);

}  // namespace plim_host::ScreenFile
