#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Actions/MenuChoice.h"
#include "PlimCore/Outline/MenuEntry.h"

namespace PlimCore {
struct Action;
}

namespace plim_host {

class AXReader;

/// Titles from the menu bar down. Small letters and "..." fit "File" and "Save As…" too.
using MenuPath = std::vector<std::string>;

/// The items of the menu under a path, or those of all menus, in the application with that bundle id or the one in
/// front. Throws a PlimCore::AgentError.
std::vector<PlimCore::MenuEntry> menus(AXReader& reader, const std::optional<std::string>& app, const MenuPath& under);
/// The item that the action chooses, by its path or with a click in an open menu; missing where it chooses none, and
/// where that cannot be told before its menu opens.
std::optional<PlimCore::MenuChoice> chosen(AXReader& reader, const PlimCore::Action& action,
                                           const std::optional<std::string>& app);
/// Chooses an item of the application in front, whose menus open for it where it needs that. `escape` presses that key,
/// for a menu that would stay open and take the next click for itself. Throws a PlimCore::AgentError, also for an item
/// that nobody could judge before its menu opened, and that is one to ask about.
void pressMenu(AXReader& reader, const MenuPath& path, const std::function<void()>& escape);
/// The same in an application behind. No menu opens there: it would take the keyboard from the person. Notes
/// `StepResult::noDialog` where the item promises a dialog and nothing comes up.
void pressMenuBehind(AXReader& reader, const MenuPath& path, const std::string& app);

}  // namespace plim_host
