#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"

namespace plim_host {

/// Holds back what an agent changes in plim's own files with an editor: who may do what stands there. What changes
/// while an agent is at work, and not by this program, is put back until the person agrees. What the person changes
/// counts at once. Any thread may call.
class SettingsGuard {
 public:
  struct Change {
    std::string file;   ///< its name
    std::string lines;  ///< that are new, as far as a person may read them
  };
  struct Services {
    Base::Path folder;
    /// Whether an agent may have done what happened so many seconds ago.
    std::function<bool(double ago)> isAgentAtWork;
    std::function<bool(const Change&)> agrees;  ///< asks the person, and waits for them
    std::function<void(const std::string&)> log;
  };
  explicit SettingsGuard(Services services);

  /// To be called before the files count, and whenever something changes in the folder. Throws FileError when a change
  /// of an agent's could not be put back; then nothing may count on the files.
  void look();

 private:
  struct Text {
    std::string bytes;  ///< empty without a file
    Base::Path link;    ///< where it leads when it is one
    bool operator==(const Text&) const = default;
  };
  struct Known {
    Text text;          ///< that counts
    std::string state;  ///< of the file when that was read; empty when it has to be read again
  };

  static Text read(const Base::Path& file);
  static void put(const Base::Path& file, const Text& text);
  void look(const std::string& name, Known& known) HOLDING(monitor_);
  void ask(const std::string& name, Text changed, const Text& before) HOLDING(monitor_);

  const Services services_;
  Base::Monitor monitor_;
  std::map<std::string, Known> known_ GUARDED_BY(monitor_);  // by the names of the files
  std::set<std::string> asked_ GUARDED_BY(monitor_);         // files with an open question
  Base::Tasks asking_{"plim.settings"};                      // ends first
};

}  // namespace plim_host
