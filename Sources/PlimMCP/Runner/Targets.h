#pragma once

#include <string>

#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/Tools/ToolArguments.h"

/// Where an action aims, put into terms of the screen.
namespace PlimMCP {

/// The arguments of a call with the id of each application that they call by its name or command, also in the steps of
/// a batch and in the check of a trail. Whatever is decided about a call goes by ids.
JSON::Object withApps(const CoreRunner& runner, JSON::Object arguments);

/// The action with its points on the screen, not in the pixels of a screenshot. Throws ToolFailure "stale_snapshot"
/// when the screenshot is not kept any more.
PlimCore::Action onDisplay(const CoreRunner& runner, DecodedAction decoded);

/// Throws ArgumentError when an element lies in another application than the one that the call names.
void checkElementsApp(const CoreRunner& runner, const PlimCore::Action& action, const JSON::Object& arguments);

/// The application of the first element that the action names, as far as it is known.
std::optional<std::string> elementsApp(const CoreRunner& runner, const PlimCore::Action& action);

/// The application in which the action acts, or the tab of the agent browser: as its element, window or address tells,
/// else the one for which the call says it is. Missing when nobody can tell.
std::optional<std::string> workplace(const CoreRunner& runner, const PlimCore::Action& action,
                                     const std::optional<std::string>& said);

/// A name for a new tab of the agent browser; none is given twice.
std::string newTab(PlimCore::AgentDoor door);

}  // namespace PlimMCP
