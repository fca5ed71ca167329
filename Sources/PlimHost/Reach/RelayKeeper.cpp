#include "PlimHost/Reach/RelayKeeper.h"

#include "Base/Text/URL.h"
#include "PlimCore/Reach/Backoff.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {

void keepRelay(PlimLink::PathHost& paths, const PlimLink::RendezvousPoster& poster, const PlimCore::Policy& policy,
               const std::function<void(const std::string&)>& log) {
  const Base::Clock& clock = Base::bootClock();
  PlimCore::Backoff backoff(policy.doorRetryFirstDelay, policy.doorRetryMaxDelay);
  while (!Base::currentStop().stop_requested()) {
    try {
      const auto now = static_cast<int64_t>(Base::systemWallClock().since1970());
      const PlimProtocol::TURNCredentials credentials = poster.turn({now, policy.turnCredentialTTL});
      const double began = clock.now();
      log("relay: ended, " + paths.relay(credentials));
      if (clock.now() - began > policy.doorRetryMaxDelay) {
        backoff.succeeded();
        continue;
      }
    } catch (const std::exception& problem) {
      const std::optional<Base::URL> service = Base::URL::parse(policy.serviceURL);
      log("relay: no TURN credentials from " + (service ? service->host.value_or("") : "") + ", " + problem.what());
    }
    Base::pause(clock, backoff.failed());
  }
}

}  // namespace plim_host
