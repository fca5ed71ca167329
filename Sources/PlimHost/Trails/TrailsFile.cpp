#include "PlimHost/Trails/TrailsFile.h"

namespace plim_host::TrailsFile {

BASE_FIELDS(Settings) { field("run", it.run); }

const PersonFile<Settings>& file() {
  static const PersonFile<Settings> file({.name = "trails.json", .then = "trails do not run"});
  return file;
}

Run load() { return file().load().run; }

}  // namespace plim_host::TrailsFile
