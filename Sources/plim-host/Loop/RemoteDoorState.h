#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "Base/Threads/Timer.h"
#include "PlimCore/Reach/RelayLineWatch.h"
#include "PlimCore/Remote/RemoteDoorWatch.h"
#include "PlimProtocol/Messages/AgentNotices.h"

namespace plim_host {

/// The door for agents from elsewhere, and the line to their relay.
struct RemoteDoorState {
  PlimCore::RemoteDoorWatch watch = {};
  std::optional<PlimProtocol::RemoteDoor> told = {};
  std::function<int64_t()> countSignIns = [] { return 0; };  ///< those that stand
  PlimCore::RelayLineWatch line = {};
  Base::Timer::Alarm lineLook = {};  ///< when an outage of that line has lasted long enough to be told
};

}  // namespace plim_host
