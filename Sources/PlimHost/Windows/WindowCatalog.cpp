#include "PlimHost/Windows/WindowCatalog.h"

#include <algorithm>
#include <map>

#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {

std::vector<CatalogWindow> WindowCatalog::read(Desktop::Windows& windows, Desktop::Apps& apps,
                                               const PlimCore::Policy& policy) {
  std::map<pid_t, std::optional<Desktop::App>> owners;
  std::map<uint32_t, Desktop::App> others;    // by window, of processes that are several applications
  for (Desktop::App& app : apps.running()) {  // all from one list of windows
    if (owners.emplace(*app.pid, app).second) continue;
    for (uint32_t window : apps.windowsOf(app)) others.emplace(window, app);
  }
  std::vector<CatalogWindow> all;
  for (Desktop::Window& window : windows.windows(false)) {
    const double side = std::min(window.frame.width, window.frame.height);
    bool known = window.onScreen || !window.title.value_or("").empty();
    const bool isPlims = isHost(window.pid) || isFilling(window.pid);
    if (window.layer != 0 || side < policy.switcherMinWindowSide || !known || isPlims) continue;
    auto owner = owners.find(window.pid);
    if (owner == owners.end()) owner = owners.emplace(window.pid, apps.ofPid(window.pid)).first;
    const auto other = others.find(window.number);
    const std::optional<Desktop::App>& app = other == others.end() ? owner->second : other->second;
    if (!app || !app->regular) continue;
    all.push_back({window.number, std::move(window.title), Base::unlessEmpty(app->name), Base::unlessEmpty(app->id),
                   window.pid, window.frame, window.onScreen});
  }
  return all;
}

std::optional<std::string> WindowPictures::thumbnail(Desktop::Capture& capture, uint32_t window, int side) {
  try {
    Desktop::Picture picture = capture.still({.subject = {Desktop::Subject::Kind::window, window}});
    const int longest = std::max(picture.width(), picture.height());
    auto part = [&](int length) { return std::max(length * side / longest, 1); };
    if (longest > side) picture = picture.scaled(part(picture.width()), part(picture.height()));
    constexpr double quality = 0.6;
    return picture.jpeg(quality);
  } catch (const Desktop::CaptureError&) {
    return std::nullopt;
  }
}

std::optional<std::string> WindowPictures::icon(Desktop::Apps& apps, const std::string& bundleID, int side) {
  auto picture = apps.icon(bundleID, 2 * side);
  return picture ? picture->png() : std::nullopt;
}

}  // namespace plim_host
