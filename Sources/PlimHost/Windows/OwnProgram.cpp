#include "PlimHost/Windows/OwnProgram.h"

#include <unistd.h>

#include "PlimCore/Shared/Errors.h"
#include "System/Processes/Programs.h"

namespace plim_host {
namespace {

/// Also after the file was replaced by a newer one.
std::string pathOf(pid_t process) {
  constexpr std::string_view replaced = " (deleted)";
  std::string path = System::programOf(process);
  if (path.ends_with(replaced)) path.resize(path.size() - replaced.size());
  return path;
}

}  // namespace

bool isHost(pid_t process) {
  static const std::string own = pathOf(getpid());
  return process == getpid() || (process > 0 && pathOf(process) == own);
}

bool isFilling(pid_t process) {
  static const std::string filling = System::companion("plim-autofill");
  return process > 0 && pathOf(process) == filling;
}

bool isOurs(pid_t process) { return isHost(process) || isFilling(process); }

void refuseOurs(pid_t process) {
  if (!isOurs(process)) return;
  throw PlimCore::TargetError(
      PlimCore::TargetError::Kind::notFound,
      "plim's own windows are not read or worked by agents; its options are the person's (the phone's settings or the "
      "Mac's menu bar)");
}

}  // namespace plim_host
