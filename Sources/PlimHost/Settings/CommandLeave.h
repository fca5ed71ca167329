#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "System/Local/LocalLine.h"

/// Sub-commands of this program change files that the running host guards. They take leave from it first: what the
/// person runs counts at once, and where an agent may have run it the host asks the person.
namespace plim_host::CommandLeave {

struct Leave {
  std::optional<std::string> refusal;  ///< why the command must not go on
  std::optional<std::string> by = {};  ///< the key of the paired device on which the person said yes
  bool restarts = false;               ///< the host starts anew in place of all else; its program was replaced
};
/// For a sub-command, before it does anything. `loosens`: agents may do more afterwards, or somebody more may come in.
/// Waits for the person where they have to be asked. From then on the host knows what this process writes.
Leave take(const std::string& command, bool loosens);

struct Services {
  std::function<bool(pid_t)> isAgents;  ///< whether an agent may have run the process
  /// Asks the person, and waits for them. Missing for a no; else the key of the paired device on which they said yes,
  /// empty where it was none.
  std::function<std::optional<std::string>(const std::string& command)> agrees;
  /// Asks the person whether the host is to start anew, as its program was replaced, and has it do so on a yes, once
  /// this has answered.
  std::function<bool()> restarts;
  /// Whether a file of plim's with these bytes lets agents do more, or somebody more in. None are no file.
  std::function<bool(const std::string& file, const std::string& bytes)> loosens;
  std::function<void(const std::string&)> log;
};
/// The host's end. Missing when it cannot listen.
std::unique_ptr<System::LocalLine> give(Services services);

}  // namespace plim_host::CommandLeave
