#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Outline/MenuEntry.h"

namespace plim_host {

class AXReader;

/// Titles from the menu bar down. Small letters and "..." fit "File" and "Save As…" too.
using MenuPath = std::vector<std::string>;

/// The items of the menu under a path, or those of all menus, in the application with that bundle id or the one in
/// front. Throws a PlimCore::AgentError.
std::vector<PlimCore::MenuEntry> menus(AXReader& reader, const std::optional<std::string>& app, const MenuPath& under);
/// Chooses an item; in the application in front when no bundle id is given. Throws a PlimCore::AgentError. True when
/// the menu then waits for Escape, and would take the next click for itself: office programs have such.
bool pressMenu(AXReader& reader, const MenuPath& path, const std::optional<std::string>& app = std::nullopt);

}  // namespace plim_host
