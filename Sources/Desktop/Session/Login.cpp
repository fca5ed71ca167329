#include "Desktop/Session/Login.h"

#include <unistd.h>

namespace Desktop::Login {

using DBus::ask;

std::string sessionPath(GDBusConnection* bus) {
  auto number = [](auto id) { return g_variant_new("(u)", static_cast<guint32>(id)); };
  const char* path = nullptr;
  if (auto answer = ask(bus, service, managerPath, manager, "GetSessionByPID", number(getpid()), "(o)")) {
    g_variant_get(answer.get(), "(&o)", &path);
    return path;
  }
  auto user = ask(bus, service, managerPath, manager, "GetUser", number(getuid()), "(o)");
  if (!user) return "";
  g_variant_get(user.get(), "(&o)", &path);
  auto display = DBus::property(bus, service, path, "org.freedesktop.login1.User", "Display");
  if (!display || !g_variant_is_of_type(display.get(), G_VARIANT_TYPE("(so)"))) return "";
  g_variant_get(display.get(), "(&s&o)", nullptr, &path);
  return path;
}

std::optional<bool> flag(GDBusConnection* bus, const std::string& path, const char* name) {
  auto value = DBus::property(bus, service, path, session, name);
  if (!value || !g_variant_is_of_type(value.get(), G_VARIANT_TYPE_BOOLEAN)) return std::nullopt;
  return g_variant_get_boolean(value.get());
}

}  // namespace Desktop::Login
