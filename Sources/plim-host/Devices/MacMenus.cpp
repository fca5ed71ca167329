#include "plim-host/Devices/MacMenus.h"

#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Menus.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {
namespace {

using PlimProtocol::MacMenu;

MacMenu read(AXReader& reader, uint32_t shown, const std::vector<std::string>& path) {
  MacMenu menu{.path = path};
  const AXReader::Services& services = reader.services();
  const std::optional<Desktop::Window> window = shown ? services.windows.window(shown) : std::nullopt;
  const std::optional<Desktop::App> app = window ? services.apps.ofPid(window->pid) : services.apps.front();
  if (app && !app->name.empty()) menu.app = app->name;
  try {
    const auto id = window && app ? std::optional(app->id) : std::nullopt;
    for (PlimCore::MenuEntry& entry : menus(reader, id, path)) {
      menu.items.push_back(
          {std::move(entry.path), entry.enabled.value_or(true), std::move(entry.shortcut), entry.submenu});
    }
  } catch (const std::exception& error) {
    logLine("menu " + Base::toJSON(path).encoded() + ": " + error.what());
    menu.problem = error.what();
  }
  return menu;
}

}  // namespace

void sendMenu(Host& host, std::vector<std::string> path, uint64_t link) {
  const uint32_t shown = host.screen ? host.screen->shown() : 0;
  host.work.start([&reader = host.reader, post = host.post, shown, path = std::move(path), link] {
    post({"macMenu", [link, menu = read(reader, shown, path)](Host& host) {
            const Client* client = host.client(link);
            if (client) client->send(PlimProtocol::MessageKind::macMenu, PlimProtocol::JSONWire::encode(menu));
          }});
  });
}

}  // namespace plim_host
