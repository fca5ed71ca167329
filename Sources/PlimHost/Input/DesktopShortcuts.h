#pragma once

#include <optional>
#include <vector>

#include "Desktop/Input/Input.h"
#include "PlimCore/Actions/Action.h"

namespace plim_host::DesktopShortcuts {

/// The first enabled shortcut that performs the action here; missing when each of them is off.
std::optional<Desktop::HotKey> shortcutFor(PlimCore::DesktopAction action, const std::vector<Desktop::HotKey>& table);

}  // namespace plim_host::DesktopShortcuts
