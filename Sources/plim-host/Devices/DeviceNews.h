#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Desktop/Windows/Windows.h"
#include "PlimHost/Stream/PointerSampler.h"
#include "PlimHost/Windows/WindowCatalog.h"
#include "PlimProtocol/Messages/Windows.h"
#include "plim-host/Loop/Event.h"

/// What the host sees on the desktop and tells its devices.
namespace plim_host {

/// The host is alive; missing without a display.
Event tick(std::optional<PointerSampler::Sample> pointer);
Event windowsRead(std::vector<CatalogWindow> windows, std::vector<Desktop::Display> displays);
/// Whether what a device sends now was meant for what was there before; `since` is of its `Client::News`.
bool isLate(const Host& host, double since);
/// Devices get the list of windows and displays when it has changed.
void sendWindowList(Host& host);
Event windowPictured(PlimProtocol::Thumbnail picture);
Event copied(std::string text);

}  // namespace plim_host
