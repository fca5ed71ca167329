#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimCore/Admission/ActionCheck.h"
#include "PlimCore/Outline/AXFocus.h"
#include "PlimMCP/Runner/Observer.h"

namespace plim_host {

class AXReader;

/// What is in front once it does not change any more; when an application is expected, once it is in front with a
/// window. After a while what is in front then, or once `staysBehind`; missing when nothing is.
std::optional<PlimCore::AXFocus> settledFocus(AXReader& reader, const std::optional<std::string>& expect,
                                              const std::optional<PlimMCP::Observer::Seen>& last = {},
                                              const std::function<bool()>& staysBehind = {});
/// Whether a key has chosen a button of the dialog in front. Waits then until the dialog has acted on it and is gone,
/// as most go, for a while at most.
bool awaitDialog(AXReader& reader);
/// The window that the element lies in, told like a focus; missing when it is gone.
std::optional<PlimCore::AXFocus> surroundings(AXReader& reader, const std::string& element);
/// What is in front now, with the element that an action aims at. Two of them tell whether the action changed anything.
/// `controls`: also of what the window holds.
std::optional<PlimCore::Glance> glance(AXReader& reader, const std::optional<std::string>& target,
                                       bool controls = true);

}  // namespace plim_host
