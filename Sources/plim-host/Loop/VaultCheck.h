#pragma once

#include <optional>
#include <set>
#include <string>

#include "Base/Threads/Timer.h"
#include "PlimCore/Vault/VaultHealth.h"
#include "PlimHost/Vault/VaultSnapshot.h"

namespace plim_host {

/// How the check of the vault's passwords stands.
struct VaultCheck {
  std::optional<PlimCore::VaultHealthReport> report;  ///< the last one of this run
  /// The items with leaked passwords in the last report that knew of leaks.
  std::optional<std::set<std::string>> breached;
  bool due = false;  ///< wanted and not begun; it waits for the vault to open
  bool running = false;
  std::optional<Base::Timer::Alarm> next;  ///< the daily one, once there was a first
};

/// The vault as the rows show it.
struct VaultShown {
  VaultSnapshot snapshot = {};
  int64_t read = 0;   ///< the number of the reading that it is from
  int64_t reads = 0;  ///< begun so far; a later one counts more, whichever ends first
};

}  // namespace plim_host
