#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Desktop/Geometry.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimHost/Actions/SinkServices.h"

/// In which windows the actions of agents are.
namespace plim_host {

/// The points of the screen at which the action aims.
std::vector<Desktop::Point> pointsOf(const PlimCore::Action& action);
/// The window itself, or the one that it is a dialog of. Missing for a dialog of all of its program, and for menus.
std::optional<uint32_t> mainWindow(const std::vector<Desktop::Window>& all, uint32_t number);
/// As `PlimCore::InputSink` has them.
PlimCore::AppWindows windowsOf(const SinkServices& services, const std::string& id);
std::optional<uint32_t> windowOf(const SinkServices& services, const PlimCore::Action& action);

}  // namespace plim_host
