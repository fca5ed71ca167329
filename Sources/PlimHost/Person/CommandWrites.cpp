#include "PlimHost/Person/CommandWrites.h"

#include "Base/Files/OwnWrites.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "System/Net/Stream.h"
#include "System/Processes/Programs.h"

namespace plim_host::CommandWrites {
namespace {

/// Each of plim's folders has a host of its own.
std::string place() { return PlimCore::PlimFolder::path() / "commands"; }

/// The same program, and not where an agent may have told it what to do.
bool isPersons(pid_t process) {
  return System::runs(process, System::programOf(getpid())) && !System::isInAgentShell(process);
}

}  // namespace

void tell() {
  Base::tellWrites([](const Base::Path& file, std::string_view bytes) {
    if (file.parent_path() != PlimCore::PlimFolder::path()) return;
    try {
      System::LocalLine::call(place(), isPersons, {file.filename(), std::string(bytes)});
    } catch (const System::NetError&) {
      // No host runs.
    }
  });
}

std::unique_ptr<System::LocalLine> listen() {
  try {
    return std::make_unique<System::LocalLine>(
        place(), isPersons,
        [](const System::LocalLine::Call& call) {
          Base::noteWrite(PlimCore::PlimFolder::path() / call.method, call.bytes);
          return std::string();
        },
        logLine);
  } catch (const System::NetError& error) {
    logLine(std::string("what sub-commands change may wait for a card: ") + error.what());
    return nullptr;
  }
}

}  // namespace plim_host::CommandWrites
