#include "plim-host/Devices/DeviceNews.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "Base/Time/Clock.h"
#include "PlimCore/Remote/Following.h"
#include "PlimHost/Log/Log.h"
#include "PlimLink/QUICLink.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Devices/RemoteDoorNews.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {
namespace {

using PlimProtocol::DisplayInfo;
using PlimProtocol::MessageKind;
using PlimProtocol::WindowInfo;
using PlimProtocol::JSONWire::encode;

int64_t whole(double points) { return std::llround(points); }

WindowInfo info(const CatalogWindow& window) {
  return {.id = window.id,
          .title = window.title,
          .app = window.app,
          .bundleID = window.bundleID,
          .width = whole(window.frame.width),
          .height = whole(window.frame.height)};
}

DisplayInfo info(const Desktop::Display& display) {
  return {.id = display.id,
          .name = display.name,
          .width = whole(display.frame.width),
          .height = whole(display.frame.height),
          .main = display.main,
          .x = whole(display.frame.x),
          .y = whole(display.frame.y),
          .plim = display.own};
}

/// Windows that were there keep their places, so that a list does not jump under the person's finger.
std::vector<CatalogWindow> inOrder(std::vector<CatalogWindow> windows, const std::vector<CatalogWindow>& before) {
  auto ids = [](const std::vector<CatalogWindow>& all) {
    std::vector<uint32_t> ids;
    for (const CatalogWindow& each : all) ids.push_back(each.id);
    return ids;
  };
  const std::vector<uint32_t> order = PlimCore::StableOrder::order(ids(windows), ids(before));
  std::ranges::sort(windows, {}, [&](const CatalogWindow& each) { return std::ranges::find(order, each.id); });
  return windows;
}

void cursorChanged(Host& host, const PlimProtocol::CursorShape& shape) {
  if (!host.desktopShown.cursorShape) {
    logLine(fmt::format("cursor image {:.0f}x{:.0f}, {} bytes", std::trunc(shape.width), std::trunc(shape.height),
                        shape.png.size()));
  }
  host.desktopShown.cursorShape = shape;
  host.broadcast(MessageKind::cursorShape, shape.encoded());
}

/// A device that moves the pointer itself does not hear of it.
void pointerMoved(Host& host, Desktop::Point to) {
  const double x = (to.x - host.desktopShown.area.x) / host.desktopShown.area.width,
               y = (to.y - host.desktopShown.area.y) / host.desktopShown.area.height;
  const double now = Base::monotonicClock().now();
  for (auto& [link, client] : host.clients) {
    if (!client.pointer.read(x, y, now)) continue;
    client.send(MessageKind::macPointer,
                PlimProtocol::MacPointer{static_cast<float>(x), static_cast<float>(y), client.inputs}.encoded());
  }
}

/// A key repeats for as long as it is down, and its end can be lost with the line. Nor does the device hear of
/// anything.
void lookForSilence(Host& host) {
  const double now = Base::monotonicClock().now();
  for (auto& [link, client] : host.clients) {
    const double silence = client.link ? client.link->silence() : 0;
    if (silence <= host.policy.lossAfterSilence / 2) continue;
    if (host.screen && !host.roster.isHeldByOther(link)) host.screen->fellSilent();
    for (double* since : {&client.news.picture, &client.news.turn}) {
      if (*since > now - silence) *since = now;
    }
  }
}

}  // namespace

/// A device gives up a link that is silent for longer.
bool isLate(const Host& host, double since) {
  return Base::monotonicClock().now() < since + host.policy.lossAfterSilence;
}

Event tick(std::optional<PointerSampler::Sample> pointer) {
  return {"tick",
          [pointer = std::move(pointer)](Host& host) {
            host.broadcast(MessageKind::tick, "");
            lookAtRemoteDoor(host);
            lookForSilence(host);
            leaveOldLinks(host);
            if (!pointer) return;
            if (pointer->shape) cursorChanged(host, *pointer->shape);
            if (!host.desktopShown.area.empty()) pointerMoved(host, pointer->location);
          },
          true};
}

Event windowsRead(std::vector<CatalogWindow> windows, std::vector<Desktop::Display> displays) {
  return {"windows",
          [windows = std::move(windows), displays = std::move(displays)](Host& host) {
            host.desktopShown.windows = inOrder(windows, host.desktopShown.windows);
            host.desktopShown.displays = displays;
            std::erase_if(host.desktopShown.thumbnails, [&](const auto& each) {
              return std::ranges::find(host.desktopShown.windows, each.first, &CatalogWindow::id) ==
                     host.desktopShown.windows.end();
            });
            sendWindowList(host);
            if (host.screen) host.screen->listed(host);
          },
          true};
}

void sendWindowList(Host& host) {
  PlimProtocol::WindowList list{.active = host.desktopShown.source,
                                .plimScreen = PlimProtocol::onlyTrue(host.desktopShown.agentScreen.has_value())};
  list.windows.emplace();
  list.displays.emplace();
  for (const CatalogWindow& each : host.desktopShown.windows) list.windows->push_back(info(each));
  for (const Desktop::Display& each : host.desktopShown.displays) list.displays->push_back(info(each));
  if (list == host.desktopShown.windowList) return;
  host.desktopShown.windowList = std::move(list);
  host.broadcast(MessageKind::windowList, encode(host.desktopShown.windowList));
}

Event windowPictured(PlimProtocol::Thumbnail picture) {
  return {"thumbnail",
          [picture = std::move(picture)](Host& host) {
            std::string bytes = picture.encoded();
            std::string& last = host.desktopShown.thumbnails[picture.window];
            if (last == bytes) return;
            last = std::move(bytes);
            host.broadcast(MessageKind::thumbnail, last);
          },
          true};
}

Event copied(std::string text) {
  return {"clipboard",
          [text = std::move(text)](const Host& host) {
            host.broadcast(MessageKind::clipboard, encode(PlimProtocol::ClipboardText{text}));
          },
          true};
}

}  // namespace plim_host
