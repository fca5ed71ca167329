#include "plim-host/Host/OutsideDoor.h"

#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimHost/Log/Log.h"
#include "plim-host/Devices/RemoteDoorNews.h"
#include "plim-host/Host/Ground.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {

OutsideDoor::OutsideDoor(const Ground& ground, std::shared_ptr<const PlimMCP::HTTPDoor> remoteDoor) {
  RemoteDoorFile::clear();  // an earlier run's address would mislead
  if (!remoteDoor || !ground.launch.on(PlimCore::LaunchSwitch::mcpRelay)) return;
  if (const std::string missing = RelayDoor::missingService(ground.policy); !missing.empty()) {
    logLine("mcp relay: " + missing + " is not set up; no relay");
    return;
  }
  poster_ = PlimLink::RendezvousPoster::make(ground.launch.identity, ground.policy.serviceURL, ground.web);
  if (!poster_) {
    logLine("mcp relay: the identity has no P-256 key to sign with; no relay");
    return;
  }
  door_.emplace(RelayDoor::Services{.policy = ground.policy,
                                    .poster = *poster_,
                                    .web = ground.web,
                                    .door = std::move(remoteDoor),
                                    .log = logLine,
                                    .state = [post = ground.post](const auto& why) { post(relayLine(why)); }});
  task_ = Base::Task("outside door", [this] { door_->run(); });
}

}  // namespace plim_host
