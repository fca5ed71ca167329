#include "PlimHost/Reach/Whereabouts.h"

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {

Whereabouts::Whereabouts(Services services)
    : services_(std::move(services)),
      backoff_(services_.policy.rendezvousRetryFirstDelay, services_.policy.rendezvousRetryMaxDelay),
      posts_("whereabouts", [this] { post(); }),
      reposts_("reposts", [this] {
        do services_.due();
        while (Base::pause(Base::bootClock(), services_.policy.rendezvousRepost));
      }) {}

void Whereabouts::post() {
  while (std::optional<Reach::Addresses> addresses = addresses_.take()) {
    while (auto newer = addresses_.takeNow()) addresses = std::move(newer);
    retry_ = {};
    const std::string line = tell(*addresses);
    if (line != said_) services_.log("rendezvous: " + line);
    said_ = line;
  }
}

/// Gives what came of it.
std::string Whereabouts::tell(const Reach::Addresses& addresses) {
  at_ = std::max(static_cast<int64_t>(services_.wall.since1970()), at_ + 1);
  try {
    services_.poster.post({addresses, services_.port, at_});
    backoff_.succeeded();
    return "posted " + Base::joined(addresses, ", ");
  } catch (const std::exception& problem) {
    retry_ = Base::Task("repost", [this, wait = backoff_.failed()] {
      if (Base::pause(Base::bootClock(), wait)) services_.due();
    });
    return std::string(problem.what()) + "; trying again";
  }
}

}  // namespace plim_host
