#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"

namespace plim_host {

/// Holds back what an agent changes in plim's own files with an editor: who may do what stands there. What changes
/// while an agent works the screen, and not by this program, is put back until the person agrees. What the person
/// changes counts at once. Any thread may call.
class SettingsGuard {
 public:
  struct Services {
    Base::Path folder;
    std::function<bool()> isAgentAtWork;
    std::function<bool(const std::string& file)> agrees;  ///< asks the person, and waits for them
    std::function<void(const std::string&)> log;
  };
  explicit SettingsGuard(Services services);

  /// To be called before the files count, and whenever something changes in the folder.
  void look();

 private:
  void ask(const std::string& name, std::string changed);

  const Services services_;
  Base::Monitor monitor_;
  struct Known {
    std::string text;   ///< that counts
    std::string state;  ///< of the file when it was looked at
  };
  std::map<std::string, Known> known_ GUARDED_BY(monitor_);  // by the names of the files
  Base::Tasks asking_{"plim.settings"};                      // ends first
};

}  // namespace plim_host
