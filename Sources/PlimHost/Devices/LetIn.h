#pragma once

#include <string>
#include <vector>

#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Person/ReviewLink.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimVault/Shared/E2EStore.h"

namespace plim_host {

/// What a paired device let in, for the day on which it is lost.
struct LetIn {
  using Seats = std::vector<PlimVault::E2EStore::Seat>;
  /// A credential that it approved.
  struct Agent {
    std::string id;
    std::string name;
  };

  std::vector<Agent> keys;
  std::vector<Agent> signIns;
  std::vector<Agent> handoffs;  ///< keys of programs that hand secrets over
  std::vector<Guards::Loosened> guards;
  Seats seats;  ///< in the shared vault: its own, which is known by its name, and those that it let in
  std::vector<PlimCore::ReviewDevice> apps;  ///< on it, known by its name: they send comments

  /// `seats` are all of the shared vault, `items` those of the vault; null when they could not be read.
  static LetIn by(const PlimCore::DeviceRoster::Device& device, const Seats& seats,
                  const std::vector<PlimCore::KeptSecret>* items);

  /// A short name for each.
  std::vector<PlimWords::Phrase> names() const;
  /// Ends all of it, and gives the names of what stayed; the log says why. `shared` may be null without seats, `vault`
  /// where no guard concerns it.
  std::vector<PlimWords::Phrase> takeBack(PlimVault::E2EStore* shared, PlimCore::SecretStore* vault) const;
};

}  // namespace plim_host
