#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimWords/Phrase.h"

namespace plim_host {

/// Holds back what an agent changes in plim's own files with an editor: who may do what stands there. What changes
/// while an agent is at work, and not by this program, is put back until the person agrees, and kept beside it. What
/// the person changes counts at once. Any thread may call.
class SettingsGuard {
 public:
  struct Change {
    std::string file;                        ///< its name
    std::vector<PlimWords::Phrase> loosens;  ///< what agents or others could do, the weightiest first
    std::optional<std::string> difference;   ///< all of it; missing when no card can show it, and nobody can agree
    std::string kept;                        ///< the name of the changed file now; empty when it was taken away
  };
  using Yes = std::function<void(const std::function<void()>& put)>;
  struct Services {
    Base::Path folder;
    /// Whether an agent may have done what happened so many seconds ago.
    std::function<bool(double ago)> isAgentAtWork;
    /// Asks the person, and waits for them. Missing for a no; else it runs what puts the file in place.
    std::function<std::optional<Yes>(const Change&)> agrees;
    std::function<void(const std::string&)> log;
  };
  explicit SettingsGuard(Services services);

  /// To be called before the files count, and whenever something changes in the folder. Waits a moment for whoever is
  /// writing one of them. Throws FileError when a change of an agent's could not be put back; then nothing may count on
  /// the files.
  void look();

  /// Whether the file with these bytes lets agents or others do more than it does now. None are no file.
  bool loosens(const std::string& name, const std::string& bytes);

 private:
  struct Text {
    std::optional<std::string> bytes;          ///< missing where there is no file
    Base::Path link;                           ///< where it leads when it is one
    std::optional<Base::FileMark> unreadable;  ///< a file that is there and cannot be read
    bool operator==(const Text&) const = default;
  };
  struct Known {
    Text text;          ///< that counts
    std::string state;  ///< of the file when that was read; empty when it has to be read again
  };
  struct Found {
    Text text;
    bool isWritten = false;  ///< somebody is not done with it
  };

  struct Later {
    Found changed;
    Base::Path kept;
  };

  static Found read(const Base::Path& file, double until);
  static Found settled(const Base::Path& file, double until);
  void look(const std::string& name, Known& known, double until) HOLDING(monitor_);
  void lookLater() HOLDING(monitor_);
  void seeLast(const std::string& name) HOLDING(monitor_);
  Base::Path nextName(const Base::Path& file, const std::string& name) HOLDING(monitor_);
  Base::Path putBack(const Base::Path& file, const Text& changed, const Text& before) HOLDING(monitor_);
  void put(const Base::Path& file, const Text& text) const;
  void flush(const Base::Path& folder) const;
  void ask(const std::string& name, const Found& changed, const Text& before, const Base::Path& kept) HOLDING(monitor_);
  std::optional<Yes> agrees(const std::string& name, Found& changed, const Text& before, const Base::Path& kept) const;

  const Services services_;
  Base::Monitor monitor_;
  std::map<std::string, Known> known_ GUARDED_BY(monitor_);       // by the names of the files
  std::optional<Base::FileError> failure_ GUARDED_BY(monitor_);   // of the last look
  double restsUntil_ GUARDED_BY(monitor_) = 0;                    // after a failure, by the monotonic clock
  bool isLookDue_ GUARDED_BY(monitor_) = false;                   // then
  std::map<std::string, Base::Path> asked_ GUARDED_BY(monitor_);  // what open questions are about, by the same names
  std::map<std::string, Later> later_ GUARDED_BY(monitor_);       // the newest change since each of them began
  Base::Tasks asking_{"plim.settings"};                           // ends first
};

}  // namespace plim_host
