#pragma once

#include "PlimHost/Person/PersonFile.h"

/// Whether agents may run the trails that they kept: the file trails.json.
namespace plim_host::TrailsFile {

enum class Run { on, off };
constexpr auto textsOf(Run) { return Base::texts<Run>({{Run::on, "on"}, {Run::off, "off"}}); }

struct Settings {
  Run run = Run::off;
  bool operator==(const Settings&) const = default;
};
BASE_JSON(Settings);

const PersonFile<Settings>& file();

/// The person's choice now. While there is none, or it cannot be read, no trail runs.
Run load();

}  // namespace plim_host::TrailsFile
