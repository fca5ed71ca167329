#include "plim-host/Start/OldPlaces.h"

#include <optional>

#include "Base/Files/PersonFolders.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {
namespace {

namespace fs = std::filesystem;

bool isThere(const Base::Path& path) { return fs::symlink_status(path).type() > fs::file_type::not_found; }

void move(const Base::Path& before, const Base::Path& now) {
  const Base::Path link = before.string() + ".moved";
  if (!isThere(before) && isThere(link)) return fs::rename(link, before);  // the last start ended in between
  if (!isThere(before) || fs::is_symlink(before)) return;
  if (isThere(now) && !(fs::is_directory(now) && fs::is_empty(now))) {
    return logLine(before.string() + " stays: " + now.string() + " is there already");
  }
  Base::makeFolders(now.parent_path(), 0700);
  fs::remove(link);
  fs::create_symlink(now, link);
  fs::rename(before, now);
  fs::rename(link, before);
  logLine(before.string() + " is now " + now.string());
}

}  // namespace

void moveOldPlaces() {
  const Base::Path home = Base::homeFolder(), settings = home / "Library/Application Support/plim";
  using namespace Base::PersonFolders;
  const std::pair<Base::Path, Base::Path> moves[] = {
      {settings, config() / "plim"},
      {home / "Library/LaunchAgents/app.plim.mac.plist", config() / "plim/app.plim.mac.plist"},
      {home / "Library/Keychains", data() / "plim/keychains"},
      {home / "Applications/plim.app", data() / "plim/plim.app"},
      {home / "Library/Logs/plim", state() / "plim"}};
  try {
    std::optional<Base::FileLock> unused;
    if (fs::is_directory(settings) && !(unused = Base::FileLock::ifFree(settings / "host.lock"))) return;
    for (const auto& [before, now] : moves) {
      try {
        move(before, now);
      } catch (const fs::filesystem_error& error) {
        logLine(before.string() + " stays: " + error.code().message());
      }
    }
  } catch (const std::exception& error) {
    logLine(std::string("plim's earlier folders stay: ") + error.what());
  }
}

}  // namespace plim_host
