#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "Base/Threads/Timer.h"
#include "PlimCore/Vault/VaultHealth.h"
#include "PlimHost/Vault/VaultSnapshot.h"

namespace plim_host {

class NotesRead;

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
  std::shared_ptr<const VaultSnapshot> snapshot = std::make_shared<const VaultSnapshot>();  ///< anew when it differs
  int64_t reading = 0;                                           ///< how many readings are on their way
  std::map<std::string, std::shared_ptr<NotesRead>> notes = {};  ///< by the keys of the devices that read them
};

}  // namespace plim_host
