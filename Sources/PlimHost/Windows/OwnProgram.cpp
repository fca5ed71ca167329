#include "PlimHost/Windows/OwnProgram.h"

#include <unistd.h>

#include "PlimBrowserEngine/Pipe/Chrome.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Shared/Errors.h"
#include "System/Processes/Programs.h"

namespace plim_host {
namespace {

/// The name alone: another copy of plim, or one that an update has replaced, lies elsewhere and shows the same windows.
std::string nameOf(pid_t process) {
  constexpr std::string_view replaced = " (deleted)";
  std::string name = System::programOf(process).filename();
  if (name.ends_with(replaced)) name.resize(name.size() - replaced.size());
  return name;
}

}  // namespace

bool isHost(pid_t process) {
  static const std::string own = nameOf(getpid());
  return process == getpid() || (process > 0 && nameOf(process) == own);
}

bool isFilling(pid_t process) { return process > 0 && nameOf(process) == "plim-autofill"; }

bool isLentBrowser(pid_t process) {
  static const Base::Path profile = PlimBrowserEngine::profileIn(PlimCore::PlimFolder::path());
  return PlimBrowserEngine::showsProfile(process, profile);
}

bool isOurs(pid_t process) { return isHost(process) || isFilling(process) || isLentBrowser(process); }

void refuseOurs(pid_t process) {
  if (!isOurs(process)) return;
  if (isLentBrowser(process)) {
    throw PlimCore::TargetError(PlimCore::TargetError::Kind::notFound,
                                "the person has the plim browser in that window now, and what they do there is not "
                                "for agents; tabs shows with_person until they finish");
  }
  throw PlimCore::TargetError(
      PlimCore::TargetError::Kind::notFound,
      "plim's own windows are not read by agents; its options are the person's (\"Settings…\" in plim's panel, or on "
      "their phone)");
}

}  // namespace plim_host
