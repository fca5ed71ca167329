#pragma once

#include <sys/types.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"

/// The approval queue's companion program on this machine announces its door in a file. The file lies where agents
/// never write.
namespace plim_host::QueueSeat {

/// Where that file can lie: older companions write the second one.
std::vector<Base::Path> files();

struct Door {
  enum class State {
    missing,     ///< there is no file
    unreadable,  ///< or others can change it, so that it proves nothing
    unusable,    ///< it names no door on this machine
    open
  };

  State state = State::missing;
  std::string url;           ///< without "/" at the end
  std::optional<pid_t> pid;  ///< of the program

  /// The program is known to have ended: whoever listens there now is somebody else.
  bool isGone() const;
  /// Somebody listens there, and none of them is a program that `isAgents` knows.
  bool isTrusted(const std::function<bool(pid_t)>& isAgents) const;
  /// For logs.
  std::string process() const;
};
/// The first door that can be used, or else why there is none.
Door look(const std::vector<Base::Path>& files);

}  // namespace plim_host::QueueSeat
