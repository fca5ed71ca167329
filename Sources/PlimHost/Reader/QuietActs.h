#pragma once

#include <string>

#include "PlimCore/Actions/Action.h"

namespace plim_host {

class AXReader;

/// What can be done while the person works, without taking the pointer or the keyboard. Both throw a
/// PlimCore::AgentError that says what to do instead.

/// Presses an element, or sets its value, in an application that is not in front.
void quietly(AXReader& reader, const PlimCore::Action& action);
/// Types, presses a quiet key or chooses a menu item in the application with that bundle id, which is not in front.
void behind(AXReader& reader, const PlimCore::Action& action, const std::string& app);

}  // namespace plim_host
