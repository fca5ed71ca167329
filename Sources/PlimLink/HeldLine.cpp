#include "PlimLink/HeldLine.h"

#include "Base/Threads/Task.h"

namespace PlimLink {

void HeldLine::run(const std::string& name, PlimCore::Backoff backoff, const Services& services,
                   const std::function<Ended()>& hold) {
  while (!Base::currentStop().stop_requested()) {
    const Ended ended = hold();
    if (ended.wasIn) backoff.succeeded();
    const double wait = backoff.failed();
    services.log(name + ": " + ended.why + "; again in " + std::to_string(static_cast<int64_t>(wait)) + " s");
    services.sleep(wait);
  }
}

}  // namespace PlimLink
