#pragma once

#include <algorithm>
#include <array>
#include <string_view>

#include "Desktop/Windows/Windows.h"

namespace plim_host::HiddenWindows {

/// The host's own windows that no agent and no device sees; each gets its title before it is shown.
constexpr std::string_view pillTitle = "plim agent pill";
constexpr std::string_view recoveryTitle = "plim recovery code";
constexpr std::string_view joinTitle = "plim join code";
constexpr std::string_view vaultTitle = "plim vault";

/// Whether it is one of them, in the process with that number.
inline bool holds(const Desktop::Window& window, pid_t own) {
  constexpr std::array titles = {pillTitle, recoveryTitle, joinTitle, vaultTitle};
  return window.pid == own && window.title && std::ranges::find(titles, *window.title) != titles.end();
}

}  // namespace plim_host::HiddenWindows
