#include "plim-host/Devices/MacMenus.h"

#include "Desktop/Apps/Apps.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Menus.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {
namespace {

using PlimProtocol::MacMenu;

MacMenu read(AXReader& reader, const std::vector<std::string>& path) {
  MacMenu menu{.path = path};
  if (auto front = reader.services().apps.front(); front && !front->name.empty()) menu.app = front->name;
  try {
    for (PlimCore::MenuEntry& entry : menus(reader, std::nullopt, path)) {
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
  host.work.start([&reader = host.reader, post = host.post, path = std::move(path), link] {
    post({"macMenu", [link, menu = read(reader, path)](Host& host) {
            auto client = host.clients.find(link);
            if (client == host.clients.end()) return;
            client->second.send(PlimProtocol::MessageKind::macMenu, PlimProtocol::JSONWire::encode(menu));
          }});
  });
}

}  // namespace plim_host
