#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimCore/Admission/ScreenWait.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// For whom a call waited, in seconds.
struct Waited {
  double person = 0;
  double agent = 0;
  std::string name = {};  ///< of the agent that had the screen last
};

struct ScreenTurn {
  PlimCore::SessionCore::ShellAnswer answer;  ///< of the last attempt
  Waited waited = {};
};

/// One attempt at an action. It is told for whom was waited just before; nobody at the first one.
using Attempt = std::function<PlimCore::SessionCore::ShellAnswer(std::optional<PlimCore::ScreenWait::Kind> after)>;

/// Tries the action again while the screen is taken, for as long as one call may wait. What the last attempt throws
/// comes through.
ScreenTurn screenTurn(CoreRunner& runner, const PlimCore::SessionCore::Request& request, const Attempt& attempt);

/// Runs a shell command for the caller, who can call the tools from inside of it.
PlimCore::SessionCore::ShellAnswer shellInTurn(CoreRunner& runner, const Caller& caller, const std::string& command,
                                               const std::optional<std::string>& summary);

}  // namespace PlimMCP
