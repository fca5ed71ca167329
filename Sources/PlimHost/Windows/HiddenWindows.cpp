#include "PlimHost/Windows/HiddenWindows.h"

#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host::HiddenWindows {

bool holds(const Desktop::Window& window) { return window.role == role ? isOurs(window.pid) : isFilling(window.pid); }

}  // namespace plim_host::HiddenWindows
