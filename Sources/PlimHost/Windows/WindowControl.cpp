#include "PlimHost/Windows/WindowControl.h"

#include <fmt/format.h>

#include <algorithm>

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Windows/RaiseInTime.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Action.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host::WindowControl {

namespace {

using PlimCore::WindowCommand;

/// What a command asks of the window, by the name under which its refusal is told.
struct Request {
  const char* name;
  Desktop::Code code;
};

struct Carrier {
  Desktop::Windows& windows;
  const uint32_t id;
  const Desktop::Window& now;

  Request operator()(const WindowCommand::Focus&) const { return {"AXRaise", Desktop::raiseInTime(windows, id)}; }
  Request operator()(const WindowCommand::Close&) const { return {"AXCloseButton", windows.close(id)}; }
  Request operator()(const WindowCommand::Minimize&) const { return {"AXMinimized", windows.minimise(id, true)}; }
  Request operator()(const WindowCommand::Zoom&) const { return {"AXZoomButton", windows.zoom(id)}; }
  Request operator()(const WindowCommand::Fullscreen&) const {
    return {"AXFullScreen", windows.fullScreen(id, !now.fullScreen)};
  }
  Request operator()(const WindowCommand::Move& to) const { return {"AXPosition", windows.move(id, {to.x, to.y})}; }
  Request operator()(const WindowCommand::Resize& to) const {
    return {"AXSize", windows.resize(id, {to.width, to.height})};
  }
};

bool changesFrame(const WindowCommand& command) {
  return std::holds_alternative<WindowCommand::Zoom>(command.value) ||
         std::holds_alternative<WindowCommand::Move>(command.value) ||
         std::holds_alternative<WindowCommand::Resize>(command.value);
}

}  // namespace

Failure Failure::noWindow(uint32_t id) {
  return Failure(fmt::format("no window {}; list_apps with app shows the current ids", id));
}

Failure Failure::notOnAX(uint32_t id) {
  return Failure(fmt::format(
      "window {} is not in its app's accessibility windows (Accessibility permission, or a window AX cannot see)", id));
}

Failure Failure::refused(const std::string& what, Desktop::Code code) {
  return Failure(fmt::format("the app refused {}: {}", what, meaning(code)));
}

pid_t owner(Desktop::Windows& windows, uint32_t id) {
  auto window = windows.window(id);
  if (!window || window->pid <= 0) throw Failure::noWindow(id);
  return window->pid;
}

std::optional<Desktop::Element> element(Desktop::Accessibility& accessibility, uint32_t id, pid_t pid) {
  auto application = accessibility.application(pid);
  if (!application) return std::nullopt;
  const std::vector<Desktop::Element> windows = accessibility.windows(*application).value;
  const auto numbers = accessibility.windowNumbers(windows);
  const auto found = std::ranges::find(numbers, std::optional(id));
  return found == numbers.end() ? std::nullopt : std::optional(windows[found - numbers.begin()]);
}

std::optional<Desktop::Window> dialogOver(const std::vector<Desktop::Window>& all, uint32_t id) {
  auto window = std::ranges::find(all, id, &Desktop::Window::number);
  if (window == all.end()) return std::nullopt;
  auto dialog = std::ranges::find_if(all, [&](const Desktop::Window& each) { return each.blocks(*window); });
  return dialog == all.end() ? std::nullopt : std::optional(*dialog);
}

void perform(Desktop::Windows& windows, const WindowCommand& command, uint32_t id) {
  auto window = windows.window(id);
  if (!window) throw Failure::noWindow(id);
  if (isOurs(window->pid)) throw Failure::notOnAX(id);
  Request request = std::visit(Carrier{windows, id, *window}, command.value);
  if (request.code == Desktop::Code::gone) throw Failure::noWindow(id);
  if (request.code == Desktop::Code::ok) return;
  if (window->fullScreen && changesFrame(command)) {
    throw Failure("the window fills the whole screen; the command fullscreen ends that first");
  }
  if (changesFrame(command) && windows.areTiled()) throw Failure("this window manager places windows itself");
  throw Failure::refused(request.name, request.code);
}

}  // namespace plim_host::WindowControl
