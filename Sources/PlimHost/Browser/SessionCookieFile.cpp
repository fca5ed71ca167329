#include "PlimHost/Browser/SessionCookieFile.h"

#include <sqlite3.h>

#include <filesystem>
#include <memory>

#include "Base/Time/Clock.h"
#include "PlimCore/Browser/SessionCookies.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "System/Library.h"

namespace plim_host::SessionCookieFile {

namespace {

#define SQL_FUNCTION(name) decltype(sqlite3_##name)* const name = loaded.get<decltype(sqlite3_##name)>("sqlite3_" #name)

struct SQLite {
  const System::Library loaded{"libsqlite3.so.0"};
  SQL_FUNCTION(open_v2);
  SQL_FUNCTION(close);
  SQL_FUNCTION(errmsg);
  SQL_FUNCTION(busy_timeout);
  SQL_FUNCTION(exec);
  SQL_FUNCTION(changes);
};

#undef SQL_FUNCTION

const SQLite& library() {
  static const SQLite functions;
  return functions;
}

struct Close {
  void operator()(sqlite3* store) const { library().close(store); }
};

std::string reasonOf(sqlite3* store) { return store ? library().errmsg(store) : "no memory"; }

void log(const std::string& line) { logLine("browser: " + line); }

}  // namespace

void keep(const Base::Path& profile, const PlimCore::Policy& policy) {
  const std::string path = std::filesystem::path(profile) / "Default" / "Cookies";
  std::error_code none;
  if (!std::filesystem::exists(path, none)) return;
  sqlite3* opened = nullptr;
  const int result = library().open_v2(path.c_str(), &opened, SQLITE_OPEN_READWRITE, nullptr);
  std::unique_ptr<sqlite3, Close> store(opened);
  if (result != SQLITE_OK) {
    return log("session cookies not kept: cannot open " + path + " (" + reasonOf(opened) + ")");
  }
  constexpr int patience = 2000;
  library().busy_timeout(opened, patience);
  const std::string update = PlimCore::SessionCookies::keep(Base::systemWallClock().since1970(), policy);
  if (library().exec(opened, update.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK) {
    return log("session cookies not kept: " + reasonOf(opened));
  }
  if (const int kept = library().changes(opened); kept > 0) {
    log("kept " + std::to_string(kept) + " session cookies for the next turn");
  }
}

}  // namespace plim_host::SessionCookieFile
