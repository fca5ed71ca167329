#pragma once

#include <string>
#include <vector>

#include "Base/Files/Files.h"
#include "PlimCore/Session/Interfaces.h"

namespace plim_host {

/// What a login shell is started with to run a command. Plain text that is not too long is an argument; all else goes
/// through a private file, which goes with this object, and before with the command (plim-shell sees to that).
class CommandText {
 public:
  /// `folder` takes the file. Throws FileError when it cannot be made.
  CommandText(const std::string& command, const Base::Path& folder);
  ~CommandText();
  CommandText(const CommandText&) = delete;
  CommandText& operator=(const CommandText&) = delete;

  const std::vector<std::string>& arguments() const { return arguments_; }
  const PlimCore::Environment& environment() const { return environment_; }

  static constexpr std::string_view pathVariable = "PLIM_SHELL_COMMAND_FILE";

 private:
  std::vector<std::string> arguments_;
  PlimCore::Environment environment_;
  Base::Path file_;
};

}  // namespace plim_host
