#include "plim-host/Start/IDFile.h"

#include <algorithm>

#include "Base/JSON/Record.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimHost/Log/Log.h"

namespace plim_host::IDFile {

struct Saved {
  int64_t next = 0;  ///< the first number that no run has reserved yet
};
BASE_JSON(Saved);
BASE_FIELDS(Saved) { field("next", it.next); }

void startRun(const PlimCore::Policy& policy) {
  auto file = PlimCore::PlimFolder::file<Saved>("ids.json");
  int64_t start = 1;
  try {
    start = std::max<int64_t>(file.read().value_or(Saved()).next, 1);
  } catch (const std::exception& error) {
    logLine("ids: " + file.name() + " unreadable (" + error.what() +
            "); numbering from 1, so ids from before this run may be taken for new ones");
  }
  PlimCore::IDRun::shared().start(start, policy.idRunBlock, [file](int64_t next) {
    try {
      file.write({next});
    } catch (const std::exception& error) {
      logLine("ids: " + file.name() + " not written (" + error.what() +
              "); the next run may give out this run's ids again");
    }
  });
  logLine("ids: this run's snapshots and screenshots start at " + std::to_string(start));
}

}  // namespace plim_host::IDFile
