#pragma once

#include <sys/types.h>

#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"

namespace plim_host {

class AXReader;

/// What can be done while the person works, without taking the pointer or the keyboard. Both throw a
/// PlimCore::AgentError that says what to do instead.

/// The process of a button in a window behind, which may open a menu when it is pressed; missing for anything else.
/// Throws OpensBehind for what certainly opens one there.
std::optional<pid_t> buttonBehind(AXReader& reader, const std::string& id);

/// Presses an element, or sets its value, in an application that is not in front.
void quietly(AXReader& reader, const PlimCore::Action& action);
/// Types, presses a quiet key or chooses a menu item in the application with that bundle id, which is not in front.
void behind(AXReader& reader, const PlimCore::Action& action, const std::string& app);

}  // namespace plim_host
