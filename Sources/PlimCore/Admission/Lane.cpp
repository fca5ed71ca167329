#include "PlimCore/Admission/Lane.h"

#include <fmt/format.h>

#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/PlimBrowser.h"

namespace PlimCore {
namespace {

std::string message(const AgentLane& lane, const std::optional<LaneBusy::Running>& running, double waited) {
  std::string earlier = running ? fmt::format("an earlier {} there has run {:.0f} s and is still running",
                                              running->action, running->seconds)
                                : "an earlier action there was still running";
  return fmt::format(
      "this call waited {:.0f} s for {}: {}. Nothing was sent. Retry when it ends; work elsewhere goes on meanwhile "
      "(reads, another tab, the shell)",
      waited, lane.description(), earlier);
}

}  // namespace

AgentLane AgentLane::of(const Action& action, const std::optional<std::string>& app,
                        const std::optional<std::string>& holder) {
  switch (surfaceOf(action, app)) {
    case AgentSurface::screen:
      return screen();
    case AgentSurface::disk:
      return own(holder);
    case AgentSurface::browser:
      break;
  }
  if (std::optional<std::string> aimed = PlimBrowser::tab(app)) return AgentLane::tab(*aimed);
  auto* open = action.as<Action::OpenURL>();
  if (std::optional<std::string> opened = open ? PlimBrowser::tab(open->bundleID) : std::nullopt) {
    return AgentLane::tab(*opened);
  }
  return own(holder);
}

std::string AgentLane::description() const {
  if (kind == Kind::tab) return "plim browser tab " + name;
  return kind == Kind::own ? "off the screen" : "the screen";
}

std::string AgentLane::shortText() const {
  if (kind == Kind::tab) return "tab " + name;
  return kind == Kind::own ? "own" : "screen";
}

LaneBusy::LaneBusy(AgentLane lane, std::optional<Running> running, double waited)
    : AgentError(message(lane, running, waited)), lane(std::move(lane)), running(std::move(running)), waited(waited) {}

}  // namespace PlimCore
