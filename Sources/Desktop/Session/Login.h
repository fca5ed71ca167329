#pragma once

#include <optional>
#include <string>

#include "Desktop/DBus/Bus.h"

/// The login service, for the .cpp files of this folder.
namespace Desktop::Login {

constexpr const char* service = "org.freedesktop.login1";
constexpr const char* manager = "org.freedesktop.login1.Manager";
constexpr const char* managerPath = "/org/freedesktop/login1";
constexpr const char* session = "org.freedesktop.login1.Session";

/// The session that this process belongs to. One that the person's service manager started belongs to none: then the
/// session with the person's display. Empty without a login service.
std::string sessionPath(GDBusConnection* bus);

/// A yes or no that the service keeps of a session; missing when it does not say.
std::optional<bool> flag(GDBusConnection* bus, const std::string& path, const char* name);

}  // namespace Desktop::Login
