#pragma once

#include <memory>
#include <optional>

#include "Base/Threads/Task.h"
#include "PlimHost/Door/RelayDoor.h"

namespace plim_host {

struct Ground;

/// Agents elsewhere come to the remote door through a relay, when the person has switched that on.
class OutsideDoor {
 public:
  /// Without a remote door nobody can come.
  OutsideDoor(const Ground& ground, std::shared_ptr<const PlimMCP::HTTPDoor> remoteDoor);

 private:
  std::optional<PlimLink::RendezvousPoster> poster_;
  std::optional<RelayDoor> door_;
  Base::Task task_;  // ends first
};

}  // namespace plim_host
