#pragma once

#include <functional>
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
/// Chooses an item of the application in front, whose menus open for it where it needs that. `escape` presses that key,
/// for a menu that would stay open and take the next click for itself. Throws a PlimCore::AgentError.
void pressMenu(AXReader& reader, const MenuPath& path, const std::function<void()>& escape);
/// The same in an application behind. No menu opens there: it would take the keyboard from the person. Notes
/// `StepResult::noDialog` where the item promises a dialog and nothing comes up.
void pressMenuBehind(AXReader& reader, const MenuPath& path, const std::string& app);

}  // namespace plim_host
