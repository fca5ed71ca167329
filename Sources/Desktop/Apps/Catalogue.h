#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"

namespace Desktop {

/// What a desktop file says of an application.
struct InstalledApp {
  std::string id;
  std::string name;         ///< in the person's language
  std::string file;         ///< the desktop file
  std::string fileName;     ///< its name without ".desktop"
  std::string windowClass;  ///< empty when it names none
  std::string program;      ///< as its command begins
  std::string icon;         ///< a file, or a name among the theme's
  bool listed = false;      ///< for the person's menus
  bool plain = false;       ///< it starts the program with nothing but files: others of the program lead to parts of it
  bool emulates = false;    ///< it is a terminal itself
  bool terminal = false;    ///< it is one, or runs in one
  bool keepsPasswords = false;
  bool browses = false;
};

/// The installed applications. Any thread.
class Catalogue {
 public:
  using All = std::shared_ptr<const std::vector<InstalledApp>>;

  /// Read anew only when a folder of desktop files changed.
  All all();

 private:
  Base::Monitor monitor_;
  All all_ GUARDED_BY(monitor_);
  std::string state_ GUARDED_BY(monitor_);  // of the folders when they were read
};

/// Null when none has it. Valid as long as `apps`.
const InstalledApp* withId(const Catalogue::All& apps, std::string_view id);

/// The id of the one that a name means: its id, what people see, or its command. None when several have it.
std::optional<std::string> called(const Catalogue::All& apps, std::string_view name);

/// Those of the person's menus that may be meant by a name that none has, else all: nobody can guess their ids.
std::vector<std::string> nearest(const std::vector<InstalledApp>& apps, std::string_view name);

/// Where a command's program lies; empty when it is not there.
std::string fullPath(const std::string& program);

}  // namespace Desktop
