#include "plim-host/Start/OwnHome.h"

#include <fmt/format.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "System/Keychain/Keychain.h"

namespace plim_host {
namespace {

constexpr uid_t root = 0, unknown = 65534;  // whom a network disk names when it cannot tell
constexpr mode_t ofOthers = 077;

std::string nameOf(uid_t user) {
  const passwd* entry = getpwuid(user);
  return entry ? entry->pw_name : fmt::format("number {}", user);
}

/// What is there and open to others. Links lead elsewhere and stay as they are.
std::optional<mode_t> openMode(const Base::Path& path) {
  struct stat about;
  const bool isOpen = lstat(path.c_str(), &about) == 0 && !S_ISLNK(about.st_mode) && (about.st_mode & ofOthers) != 0;
  return isOpen ? std::optional(about.st_mode & 07777) : std::nullopt;
}

/// Whether others had a right to it, and have none now: some disks keep no rights, and say nothing.
bool close(const Base::Path& path) {
  const std::optional<mode_t> mode = openMode(path);
  return mode && chmod(path.c_str(), *mode & ~ofOthers) == 0 && !openMode(path);
}

}  // namespace

std::optional<std::string> othersHome(const Base::Path& home, uid_t user) {
  struct stat about;
  if (stat(home.c_str(), &about) < 0) return std::nullopt;
  const uid_t owner = about.st_uid;
  if (owner == user || owner == root || owner == unknown) return std::nullopt;
  return fmt::format(
      "{} is the home folder of the user {}, who could not read what plim-host writes there as {}; run it as {}",
      home.string(), nameOf(owner), nameOf(user), nameOf(owner));
}

void requireOwnHome() {
  if (const auto why = othersHome(Base::homeFolder(), geteuid())) fail(*why);
}

int closeToOthers(const Base::Path& folder) {
  close(folder);
  int files = 0;
  std::error_code error;
  for (std::filesystem::directory_iterator each(folder, error), end; !error && each != end; each.increment(error)) {
    std::error_code none;
    const bool isFile = each->is_regular_file(none);
    if (close(each->path()) && isFile) files++;
  }
  return files;
}

void closeOwnFolders() {
  for (const Base::Path& folder : {PlimCore::PlimFolder::path(), System::Keychain::standardFile().parent_path()}) {
    const int files = closeToOthers(folder);
    if (files > 0) {
      logLine(fmt::format("{}: other users of this machine had rights to {} files; they have none any more",
                          folder.string(), files));
    }
    if (openMode(folder)) {
      logLine(folder.string() +
              ": other users of this machine can read what plim keeps there, as this disk keeps no rights. A home on "
              "another disk, or one that is mounted for you alone, keeps them out");
    }
  }
}

bool homeHasLocks() {
  try {
    Base::FileLock::ifFree(PlimCore::PlimFolder::path() / "host.lock");
  } catch (const Base::FileError& error) {
    return error.number != ENOLCK && error.number != EOPNOTSUPP && error.number != ENOSYS && error.number != EINVAL;
  }
  return true;
}

}  // namespace plim_host
