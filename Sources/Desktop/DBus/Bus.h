#pragma once

#include <gio/gio.h>

#include <memory>
#include <string>

/// The message buses on which the desktop's services answer, for the .cpp files of this room.
namespace Desktop::DBus {

struct Unref {
  void operator()(GVariant* value) const { g_variant_unref(value); }
  void operator()(GDBusConnection* connection) const { g_object_unref(connection); }
  void operator()(GUnixFDList* list) const { g_object_unref(list); }
  void operator()(GMainContext* context) const { g_main_context_unref(context); }
};
template <class T>
using Owned = std::unique_ptr<T, Unref>;

/// Null when there is no such bus. Unlike the library's own connection it does not end the process when the bus goes.
Owned<GDBusConnection> connect(GBusType type);
Owned<GDBusConnection> connect(const std::string& address);

constexpr int timeout = 1000;  ///< milliseconds

/// The values of the answer, which have the type `answer`; null when there is none. No service is started for the
/// question.
Owned<GVariant> ask(GDBusConnection* bus, const char* name, const std::string& path, const char* interface,
                    const char* method, GVariant* arguments, const char* answer);
/// The value of a property; null when there is none.
Owned<GVariant> property(GDBusConnection* bus, const char* name, const std::string& path, const char* interface,
                         const char* property);

}  // namespace Desktop::DBus
