#include "Desktop/Input/InputMethod.h"

#include <algorithm>
#include <filesystem>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

bool runs(GDBusConnection* bus, const char* name) {
  auto answer = DBus::ask(bus, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "NameHasOwner",
                          g_variant_new("(s)", name), "(b)");
  gboolean has = false;
  if (answer) g_variant_get(answer.get(), "(b)", &has);
  return has;
}

/// Fcitx tells whether it changes what is typed.
bool fcitxIsOn(GDBusConnection* bus) {
  constexpr int active = 2;
  auto answer =
      DBus::ask(bus, "org.fcitx.Fcitx5", "/controller", "org.fcitx.Fcitx.Controller1", "State", nullptr, "(i)");
  int state = active;
  if (answer) g_variant_get(answer.get(), "(i)", &state);
  return state == active;
}

/// Where IBus answers: it has a bus of its own for each display, and writes down where. Empty when it tells nowhere.
std::string busOfIBus() {
  std::string address;
  std::filesystem::file_time_type newest;
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator(Base::homeFolder() / ".config/ibus/bus", none)) {
    const auto written = each.last_write_time(none);
    if (!address.empty() && written < newest) continue;
    newest = written;
    const std::string text = Base::readFile(each.path()).value_or("");
    for (std::string_view line : Base::lines(text)) {
      constexpr std::string_view name = "IBUS_ADDRESS=";
      if (line.starts_with(name)) address = line.substr(name.size());
    }
  }
  return address;
}

/// It is on unless what it runs is a keyboard layout alone.
bool ibusIsOn() {
  const std::string address = busOfIBus();
  auto bus = address.empty() ? nullptr : DBus::connect(address);
  constexpr const char* name = "org.freedesktop.IBus";
  auto engine = bus ? DBus::property(bus.get(), name, "/org/freedesktop/IBus", name, "GlobalEngine") : nullptr;
  if (!engine) return true;
  char* text = g_variant_print(engine.get(), false);  // "<('IBusEngineDesc', {}, 'xkb:us::eng', …"
  const bool layout = std::string_view(text).find("'xkb:") != std::string_view::npos;
  g_free(text);
  return !layout;
}

/// Whether one of the older kind runs. The names of those that are gone stay in the list.
bool serves(X11::Connection& x) {
  const std::vector<uint32_t> known = X11::Property(x, x.root(), "XIM_SERVERS").numbers();
  return std::ranges::any_of(known, [&](uint32_t name) {
    auto answer = X11_ASK(x, get_selection_owner, name);
    return answer && answer->owner != XCB_NONE;
  });
}

}  // namespace

bool InputMethod::isOn(X11::Connection& x) {
  if (!session_ || g_dbus_connection_is_closed(session_.get())) session_ = DBus::connect(G_BUS_TYPE_SESSION);
  if (session_ && runs(session_.get(), "org.fcitx.Fcitx5")) return fcitxIsOn(session_.get());
  if (session_ && runs(session_.get(), "org.freedesktop.IBus")) return ibusIsOn();
  return serves(x);
}

}  // namespace Desktop
