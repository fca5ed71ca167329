#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "PlimHost/History/OwnPanel.h"

namespace plim_host {

struct Host;
enum class MenuCommand;
class VaultWindows;

/// This machine's own screen, where only its owner is asked and the words of the shared vault are shown. Both may wait
/// and are not called on the loop; they throw where there is no window after all.
struct OwnScreen {
  /// Who picks something here, in the words of the log.
  static constexpr const char* who = ownPanel;

  std::function<VaultWindows&()> words;
  std::function<std::optional<std::string>(const std::string& reason)> confirm;  ///< gives why not
  std::function<void()> welcome = {};  ///< has the person try their phone as a trackpad
  /// What the rows of the panel do, on the loop. A row without an entry is not shown.
  std::map<MenuCommand, std::function<void(Host&)>> commands = {};
};

}  // namespace plim_host
