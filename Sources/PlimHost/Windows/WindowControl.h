#pragma once

#include <sys/types.h>

#include <cstdint>
#include <optional>

#include "Desktop/Accessibility/Element.h"
#include "PlimCore/Shared/Errors.h"

namespace Desktop {
class Accessibility;
struct Window;
class Windows;
}  // namespace Desktop

namespace PlimCore {
struct WindowCommand;
}

namespace plim_host {

/// Works one window by its number. Our own windows are out of reach.
namespace WindowControl {

struct Failure : PlimCore::AgentError {
  using AgentError::AgentError;

  static Failure noWindow(uint32_t id);
  static Failure notOnAX(uint32_t id);
  static Failure refused(const std::string& what, Desktop::Code code);
};

/// The process that owns it. Throws Failure.
pid_t owner(Desktop::Windows& windows, uint32_t id);
/// The window in the outline of its process; missing when that does not show it.
std::optional<Desktop::Element> element(Desktop::Accessibility& accessibility, uint32_t id, pid_t pid);
/// The dialog until whose end the window waits; missing when it can be worked.
std::optional<Desktop::Window> dialogOver(const std::vector<Desktop::Window>& all, uint32_t id);
/// Throws Failure unless the window is as asked for afterwards.
void perform(Desktop::Windows& windows, const PlimCore::WindowCommand& command, uint32_t id);

}  // namespace WindowControl

}  // namespace plim_host
