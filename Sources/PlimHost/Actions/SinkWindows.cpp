#include "PlimHost/Actions/SinkWindows.h"

#include <algorithm>

#include "Desktop/Apps/Apps.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Windows/KeyboardWatch.h"
#include "PlimHost/Windows/ScreenOwner.h"

namespace plim_host {

std::vector<Desktop::Point> pointsOf(const PlimCore::Action& action) {
  std::vector<Desktop::Point> points;
  for (const PlimCore::Target* target : action.targets()) {
    if (target->point()) points.push_back({target->point()->x, target->point()->y});
  }
  return points;
}

std::optional<uint32_t> mainWindow(const std::vector<Desktop::Window>& all, uint32_t number) {
  constexpr int mostLevels = 10;
  auto its = std::ranges::find(all, number, &Desktop::Window::number);
  for (int i = 0; its != all.end() && its->belongsTo != 0 && i < mostLevels; i++) {
    its = std::ranges::find(all, its->belongsTo, &Desktop::Window::number);
  }
  return its == all.end() || its->modal || its->layer != 0 ? std::nullopt : std::optional(its->number);
}

PlimCore::AppWindows windowsOf(const SinkServices& services, const std::string& id) {
  PlimCore::AppWindows its;
  const std::optional<Desktop::App> front = services.apps.front();
  const bool isInFront = front && front->id == id;
  const std::optional<Desktop::App> app = isInFront ? front : services.apps.withId(id);
  if (!app || !app->pid) return its;
  const std::vector<Desktop::Window> all = services.windows.windows(false);
  for (const Desktop::Window& each : all) {
    const std::optional<uint32_t> main = each.pid == app->pid ? mainWindow(all, each.number) : std::nullopt;
    if (!main) continue;
    double& touched = its.all.try_emplace(*main, PlimCore::AppWindows::never).first->second;
    touched = std::max(touched, services.keyboard.touched(each.number));
  }
  std::optional<uint32_t> keyboard;
  if (isInFront) {
    keyboard = services.windows.active().value_or(Desktop::Window()).number;
  } else if (const std::optional<Desktop::Element> field = focusedElement(services.reader, id)) {
    keyboard = services.reader.windowOf(*field);
  }
  const auto first = std::ranges::find_if(all, [&](const auto& each) { return its.all.contains(each.number); });
  if (!keyboard && first != all.end()) keyboard = first->number;
  if (keyboard) its.keyboard = mainWindow(all, *keyboard);
  return its;
}

std::optional<uint32_t> windowOf(const SinkServices& services, const PlimCore::Action& action) {
  const PlimCore::Action::Names elements = action.elementIDs();
  const std::vector<Desktop::Point> points = pointsOf(action);
  std::optional<uint32_t> number;
  if (!elements.empty()) {
    const std::optional<Desktop::Element> element = services.reader.element(elements.back());
    if (element) number = services.reader.windowOf(*element);
  } else if (!points.empty()) {
    const auto there = ScreenOwner(services.windows, services.apps).window(points.back());
    if (there) number = there->number;
  }
  return number ? mainWindow(services.windows.windows(false), *number) : std::nullopt;
}

}  // namespace plim_host
