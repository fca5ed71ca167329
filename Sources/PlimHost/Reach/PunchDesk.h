#pragma once

#include <functional>
#include <string>

#include "PlimLink/PathHost.h"
#include "PlimProtocol/Reach/Punch.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Answers devices elsewhere that ask for a way to this machine. Any thread.
class PunchDesk {
 public:
  /// References outlive the desk.
  struct Services {
    const PlimCore::Policy& policy;
    PlimLink::PathHost& paths;
    bool relayOnly = false;
    std::function<void(const std::string&)> log;
    const Base::WallClock& wall = Base::systemWallClock();
  };
  explicit PunchDesk(Services services) : services_(std::move(services)) {}

  /// `request` is a signed PunchRequest as JSON, the answer a PunchAnswer. Takes as long as a STUN server.
  std::string answer(const std::string& request) const;

 private:
  PlimProtocol::PunchAnswer punch(const std::string& request) const;

  const Services services_;
};

}  // namespace plim_host
