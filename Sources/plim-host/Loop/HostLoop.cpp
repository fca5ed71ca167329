#include "plim-host/Loop/HostLoop.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Remote/Following.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/HostRunFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {

namespace {

void lookSoon(Host& host) {
  if (host.lookDue) return;
  constexpr double rests = 20;  // times as long as a look took
  const double wait = std::max(host.policy.lookAfter, rests * host.lookTook);
  host.lookDue = host.timer.after(wait, [post = host.post] {
    post({"look",
          [](Host& host) {
            host.lookDue.reset();
            const double began = Base::monotonicClock().now();
            host.look(host);
            host.lookTook = Base::monotonicClock().now() - began;
          },
          true});
  });
}

}  // namespace

void HostLoop::run(Host& host) {
  auto show = [&] {
    for (const auto& face : host.faces) Base::runGuarded("windows", [&] { face(host); });
  };
  show();
  while (std::optional<Event> event = events_.take()) {
    timed(*event, host.policy, Base::monotonicClock(), [&] {
      Base::runGuarded(event->name, [&] { event->handle(host); });
      show();
      if (!event->isQuiet) lookSoon(host);
    });
  }
}

void timed(const Event& event, const PlimCore::Policy& policy, const Base::Clock& clock,
           const std::function<void()>& handling) {
  double began = clock.now();
  handling();
  double took = clock.now() - began;
  if (took > policy.hostTurnSlow) {
    logLine(fmt::format("slow: the host loop spent {} ms on {}", static_cast<int64_t>(took * 1000), event.name));
  }
}

PlimProtocol::Goodbye stopGoodbye() {
  return {.reason = PlimProtocol::Goodbye::quit, .message = "plim stopped on the computer."};
}

Event stop(std::function<void()> end) {
  return {"stop", [end = std::move(end)](Host& host) {
            if (!host.roster.stop()) return;
            logLine("stopping");
            HostRunFile::ended({PlimCore::HostRunMark::Stopped()});
            if (host.clients.empty()) return end();
            host.broadcast(PlimProtocol::MessageKind::goodbye, PlimProtocol::JSONWire::encode(stopGoodbye()));
            host.goodbye = host.timer.after(host.policy.goodbyeFlush, end);
          }};
}

}  // namespace plim_host
