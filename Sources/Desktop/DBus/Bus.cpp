#include "Desktop/DBus/Bus.h"

namespace Desktop::DBus {

Owned<GDBusConnection> connect(const std::string& address) {
  auto flags = static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                 G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
  return Owned<GDBusConnection>(
      g_dbus_connection_new_for_address_sync(address.c_str(), flags, nullptr, nullptr, nullptr));
}

Owned<GDBusConnection> connect(GBusType type) {
  char* address = g_dbus_address_get_for_bus_sync(type, nullptr, nullptr);
  if (!address) return nullptr;
  Owned<GDBusConnection> connection = connect(std::string(address));
  g_free(address);
  return connection;
}

Owned<GVariant> ask(GDBusConnection* bus, const char* name, const std::string& path, const char* interface,
                    const char* method, GVariant* arguments, const char* answer) {
  return Owned<GVariant>(g_dbus_connection_call_sync(bus, name, path.c_str(), interface, method, arguments,
                                                     G_VARIANT_TYPE(answer), G_DBUS_CALL_FLAGS_NO_AUTO_START, timeout,
                                                     nullptr, nullptr));
}

Owned<GVariant> property(GDBusConnection* bus, const char* name, const std::string& path, const char* interface,
                         const char* property) {
  auto answer =
      ask(bus, name, path, "org.freedesktop.DBus.Properties", "Get", g_variant_new("(ss)", interface, property), "(v)");
  if (!answer) return nullptr;
  GVariant* value = nullptr;
  g_variant_get(answer.get(), "(v)", &value);
  return Owned<GVariant>(value);
}

}  // namespace Desktop::DBus
