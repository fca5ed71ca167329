#pragma once

#include <string>
#include <string_view>

namespace Desktop {

/// The id of an installed application, by the name of its desktop file without ".desktop". Every id has a dot, and the
/// browsers have those that the settings name.
std::string idOfDesktopFile(std::string_view name);

/// The ids of programs that ask the person for a password, and for a permission.
inline constexpr std::string_view passwords = "com.apple.SecurityAgent",
                                  permissions = "com.apple.UserNotificationCenter";

/// The id that all programs share which ask the person for a password or a permission, by the name of the program file;
/// empty for others.
std::string_view idOfPrompt(std::string_view program);

}  // namespace Desktop
