#include "PlimHost/Stream/ScreenFile.h"

namespace plim_host::ScreenFile {

BASE_FIELDS(Settings) {
  field("plimScreen", it.asked, Base::mayBeMissing);
  field("auto", it.automatic, Base::mayBeMissing);
}

namespace {

const PersonFile<Settings>& file() {
  static const PersonFile<Settings> file({.name = "screen.json", .then = "it is as usual"});
  return file;
}

}  // namespace

Settings load() { return file().load(); }

void change(const std::function<void(Settings&)>& change) { file().change(change); }

}  // namespace plim_host::ScreenFile
