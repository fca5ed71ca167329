#pragma once

#include <algorithm>
#include <array>
#include <string_view>

#include "Desktop/Windows/Windows.h"
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host::HiddenWindows {

/// The host's own windows that no agent and no device sees; each gets its title before it is shown.
constexpr std::string_view pillTitle = "plim agent pill";
constexpr std::string_view recoveryTitle = "plim recovery code";
constexpr std::string_view joinTitle = "plim join code";
constexpr std::string_view vaultTitle = "plim vault";  ///< also of its dialogs and menus
constexpr std::string_view valueTitle = "plim vault value";
constexpr std::string_view ownerTitle = "plim owner";  ///< of another process of this program, too
/// In Korean, as its phrase. The window belongs to another process of this program.
constexpr std::string_view pairTitle = "plim 기기 추가";

/// The same. These show a tab of the agents' browser, also while the person types into it what is not for agents.
constexpr std::string_view watchTitle = "에이전트 탭 지켜보기", turnTitle = "에이전트 탭 · %@";

/// Whether it shows the code that lets a phone in, and belongs to this program.
bool isPairing(const Desktop::Window& window);
/// Whether the person chooses a login in it, to be filled into a program.
bool isFillSheet(const Desktop::Window& window);
/// Whether it has a title of those that show a tab.
bool showsTab(const Desktop::Window& window);

/// Whether it is one of them, in the process with that number.
inline bool holds(const Desktop::Window& window, pid_t own) {
  constexpr std::array titles = {pillTitle, recoveryTitle, joinTitle, vaultTitle, valueTitle, ownerTitle};
  const bool isTitled = window.title && std::ranges::find(titles, *window.title) != titles.end();
  return (isTitled && (window.pid == own || isOurs(window.pid))) || isPairing(window) || isFillSheet(window) ||
         (window.pid == own && showsTab(window));
}

}  // namespace plim_host::HiddenWindows
