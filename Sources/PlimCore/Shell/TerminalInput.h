#pragma once

#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Admission.h"
#include "PlimCore/Shell/ShellSettings.h"

/// What agents put into a terminal runs as commands, so the shell setting of their door holds for it.
namespace PlimCore::TerminalInput {

/// The one command that the action types and starts; missing for all of which nobody can say what would run: single
/// keys, pieces of a line, what is pasted or dropped.
std::optional<std::string> command(const Action& action);

Admission admit(const Action& action, AgentDoor door, const ShellSettings& settings);

}  // namespace PlimCore::TerminalInput
