#include "PlimHost/Reader/AXPin.h"

#include <algorithm>

#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host::AXPin {

namespace {

/// The frontmost application window there that is not ours.
std::optional<Desktop::Window> windowAt(Desktop::Windows& windows, Desktop::Point point) {
  for (Desktop::Window& each : windows.windows(true)) {
    if (each.layer == 0 && each.frame.contains(point) && !isOurs(each.pid)) return std::move(each);
  }
  return std::nullopt;
}

/// What an element lies in, the outermost first and no further than its window.
std::vector<std::string> pathOf(AXReader& reader, Desktop::Element element) {
  std::vector<std::string> path;
  while (std::ssize(path) < reader.policy().commentPathDepth) {
    auto parent = reader.accessibility().parent(element).value;
    if (!parent) break;
    Desktop::Properties it = reader.accessibility().read(*parent);
    if (it.role == "AXApplication") break;
    path.push_back(it.label().empty() ? it.role : it.role + " \"" + it.label() + "\"");
    if (it.role == "AXWindow") break;
    element = *parent;
  }
  std::ranges::reverse(path);
  return path;
}

}  // namespace

Found at(AXReader& reader, Desktop::Point point, bool path) {
  Found found;
  auto window = windowAt(reader.services().windows, point);
  if (!window) return found;
  auto app = reader.services().apps.ofPid(window->pid);
  if (app) found.app = Base::unlessEmpty(app->id);
  found.appName = Base::unlessEmpty(app && !app->name.empty() ? app->name : window->owner);
  found.window = window->title;
  auto application = reader.accessibility().application(window->pid);
  auto element = application ? reader.accessibility().at(*application, point).value : std::nullopt;
  if (!element) return found;
  Desktop::Properties it = reader.accessibility().read(*element);
  PlimCore::PinnedElement& pinned = found.element.emplace(PlimCore::PinnedElement{.role = it.role});
  pinned.label = Base::unlessEmpty(it.label());
  if (it.role != "AXSecureTextField") pinned.value = it.value;  // agents read it
  pinned.identifier = it.identifier;
  if (it.frame) pinned.frame = PlimCore::PinRect{it.frame->x, it.frame->y, it.frame->width, it.frame->height};
  if (path) pinned.path = pathOf(reader, *element);
  return found;
}

}  // namespace plim_host::AXPin
