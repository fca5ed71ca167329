#pragma once

#include <string_view>

#include "Desktop/Windows/Windows.h"

/// plim's own windows that no agent and no device sees: a code that lets a phone in, the vault and all of its dialogs,
/// a tab into which the person types what is not for agents.
namespace plim_host::HiddenWindows {

/// Their mark. A window has it before it is shown, and whatever it opens takes it over (`hideFromPictures`).
constexpr std::string_view role = "plim-hidden";

/// The title of the one that only tells what agents do; no title bar shows it.
constexpr std::string_view pillTitle = "plim agent pill";

/// Whether it is one of them, in any process of plim.
bool holds(const Desktop::Window& window);

}  // namespace plim_host::HiddenWindows
