#include "PlimHost/Updates/UpdateFile.h"

#include <mutex>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"

namespace plim_host::UpdateFile {

BASE_FIELDS(Settings) { field("mode", it.mode); }

Base::JSONFile<Settings> file() { return PlimCore::PlimFolder::file<Settings>("update.json"); }

Choice read() {
  static std::mutex lock;
  static std::string last;  // problem; guarded by lock
  Choice choice;
  try {
    const std::optional<Settings> settings = file().read();
    if (settings) choice.chosen = settings->mode;
  } catch (const std::exception& error) {
    choice.problem = error.what();
  }
  std::lock_guard hold(lock);
  if (choice.problem != last) {
    logLine("update.json: " +
            (choice.problem.empty() ? "readable again" : choice.problem + "; updates are off until it is fixed"));
  }
  last = choice.problem;
  return choice;
}

}  // namespace plim_host::UpdateFile
