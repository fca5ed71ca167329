#pragma once

#include <functional>
#include <string>

#include "PlimCore/Reach/Backoff.h"
#include "PlimHost/Reach/Reach.h"
#include "PlimLink/RendezvousPoster.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Tells the rendezvous service where this machine is: at once when there are new addresses, each hour, and again after
/// a failure.
class Whereabouts {
 public:
  struct Services {
    const PlimCore::Policy& policy;
    PlimLink::RendezvousPoster poster;
    uint16_t port = 0;  ///< at which devices reach this machine
    std::function<void(const std::string&)> log;
    std::function<void()> due;  ///< asks for the addresses; any thread calls it
    const Base::WallClock& wall = Base::systemWallClock();
  };
  explicit Whereabouts(Services services);

  /// Takes the addresses; of those that wait only the newest are posted.
  Base::Mailbox<Reach::Addresses>& addresses() { return addresses_; }

 private:
  void post();
  std::string tell(const Reach::Addresses& addresses);

  const Services services_;
  Base::Mailbox<Reach::Addresses> addresses_;
  // The posting task's own.
  PlimCore::Backoff backoff_;
  std::string said_;
  int64_t at_ = 0;
  Base::Task retry_, posts_, reposts_;
};

}  // namespace plim_host
