#include "PlimHost/Door/RemoteDoorFile.h"

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"

namespace plim_host::RemoteDoorFile {
namespace {

Base::JSONFile<State> file() { return PlimCore::PlimFolder::file<State>("remote-door.json"); }

}  // namespace

BASE_FIELDS(State) {
  field("url", it.url);
  field("problem", it.problem);
}

void save(const State& state) {
  try {
    file().write(state);
  } catch (const std::exception& error) {
    logLine("remote-door.json: " + std::string(error.what()));
  }
}

std::optional<State> load() {
  try {
    return file().read();
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

std::optional<std::string> address() { return load().value_or(State()).url; }

void clear() { file().remove(); }

}  // namespace plim_host::RemoteDoorFile
