#include "PlimHost/Windows/ScreenOwner.h"

#include <unistd.h>

#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Windows/HiddenWindows.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {

std::optional<Desktop::Window> ScreenOwner::window(Desktop::Point point) const {
  for (Desktop::Window& each : windows_.windows(true)) {
    if (HiddenWindows::holds(each)) continue;  // presses for agents go through it
    if (each.pid > 0 && each.alpha > 0 && each.frame.contains(point)) return std::move(each);
  }
  return std::nullopt;
}

std::optional<ScreenOwner::Owner> ScreenOwner::at(Desktop::Point point) const {
  std::optional<Desktop::Window> window = this->window(point);
  if (!window) return std::nullopt;
  auto app = apps_.ofPid(window->pid);
  std::string name = !window->owner.empty() ? window->owner : "pid " + std::to_string(window->pid);
  return Owner{window->pid, std::move(name), app ? app->id : ""};
}

void ScreenOwner::checkHandsOff(Desktop::Point point, const PlimCore::Policy& policy) const {
  if (auto owner = at(point)) checkHandsOff({.pid = owner->pid, .id = owner->bundleID, .name = owner->name}, policy);
}

void ScreenOwner::checkHandsOff(uint32_t window, const PlimCore::Policy& policy) const {
  std::optional<Desktop::Window> its = windows_.window(window);
  auto app = its && its->pid > 0 ? apps_.ofPid(its->pid) : std::nullopt;
  if (app) checkHandsOff(*app, policy);
}

void ScreenOwner::checkHandsOff(const std::string& bundleID, const PlimCore::Policy& policy) const {
  checkHandsOff(apps_.withId(bundleID).value_or(Desktop::App{.id = bundleID, .name = bundleID}), policy);
}

void ScreenOwner::checkHandsOff(const Desktop::App& app, const PlimCore::Policy& policy) {
  refuseOurs(app.pid.value_or(0));
  if (policy.agentHandsOffApps.contains(app.id)) throw PlimCore::HandsOff(app.name);
}

void ScreenOwner::refuseOurApp(const std::string& bundleID) const {
  const std::optional<Desktop::App> app = apps_.withId(bundleID);
  refuseOurs(app ? app->pid.value_or(0) : bundleID == ownBundleID ? getpid() : 0);
}

void ScreenOwner::checkUncovered(Desktop::Point point, pid_t pid, const std::string& id) const {
  auto owner = at(point);
  if (!owner || owner->pid == pid) return;
  throw PlimCore::TargetError(PlimCore::TargetError::Kind::covered, id + " is under a window of " + owner->name);
}

}  // namespace plim_host
