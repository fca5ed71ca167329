#include "PlimHost/Door/RelayDoor.h"

#include <fmt/format.h>

#include "Base/Text/URL.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Door/MCPListener.h"
#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimLink/ACMEClient.h"
#include "PlimLink/RelayClient.h"

namespace plim_host {
namespace {

std::string addressOf(const DoorCertificate& certificate) { return "https://" + certificate.name() + "/mcp"; }

}  // namespace

RelayDoor::RelayDoor(Services services)
    : services_(std::move(services)),
      backoff_(services_.policy.doorRetryFirstDelay, services_.policy.doorRetryMaxDelay) {}

std::string RelayDoor::missingService(const PlimCore::Policy& policy) {
  for (const std::string& each : {policy.serviceURL, "https://" + policy.mcpRelayHost, policy.acmeDirectory}) {
    if (!Base::isSetUp(each)) return Base::URL::parse(each)->host.value_or(each);
  }
  return {};
}

PlimWords::Phrase RelayDoor::unreached(const PlimCore::Policy& policy, const std::string& why) {
  return PlimWords::phrase("%@ 중계 서버(%@)에 닿지 못해요: %@. 다시 열리면 알려 드릴게요.", policy.serviceDomain,
                           policy.mcpRelayHost, why);
}

void RelayDoor::run() {
  while (!Base::currentStop().stop_requested()) {
    try {
      serve(usable());
    } catch (const std::exception& problem) {
      const double wait = backoff_.failed();
      services_.log(fmt::format("mcp relay: {}; again in {} s", problem.what(), static_cast<int64_t>(wait)));
      services_.state(problem.what());
      RemoteDoorFile::save({.problem = problem.what()});
      Base::pause(Base::bootClock(), wait);
    }
  }
}

/// Until the certificate has ended and there was no new one.
void RelayDoor::serve(DoorCertificate certificate) {
  const PlimCore::Policy& policy = services_.policy;
  open(certificate);
  backoff_.succeeded();
  PlimLink::RelayClient relay({.policy = policy,
                               .key = services_.poster.publicKey(),
                               .sign = [this](const std::string& bytes) { return services_.poster.sign(bytes); },
                               .port = [this] { return port_.load(); },
                               .log = services_.log,
                               .state = services_.state});
  Base::Task line("mcp relay", [&] { relay.run(); });
  // An authority takes only a few failed checks of a name in an hour.
  constexpr double longestRetry = 3600;
  PlimCore::Backoff renewal(policy.doorRetryFirstDelay, longestRetry);
  // One that ends before the next look is looked at more often.
  const auto untilNextLook = [&] {
    return certificate.isGood(policy.mcpRelayRenewCheck) ? policy.mcpRelayRenewCheck : policy.mcpRelayRenewCheck / 12;
  };
  double wait = 0;
  do {
    wait = untilNextLook();
    if (!certificate.isDue(policy.mcpRelayRenewBefore)) continue;
    services_.log("mcp relay: the certificate for " + certificate.name() + " is due; renewing");
    try {
      certificate = ordered(DoorCertificate(name()));
      open(certificate);
      renewal.succeeded();
      wait = untilNextLook();
    } catch (const std::exception& problem) {
      if (!certificate.isGood(0)) return;
      wait = std::min(wait, renewal.failed());
      services_.log(fmt::format("mcp relay: {}; the old certificate serves on; again in {} s", problem.what(),
                                static_cast<int64_t>(wait)));
    }
  } while (Base::pause(Base::bootClock(), wait));
}

/// New agents get this certificate; those who are there go on with theirs.
void RelayDoor::open(const DoorCertificate& certificate) {
  // Some may still be on their way to the newest of the old.
  if (!servers_.empty()) {
    std::erase_if(servers_, [&](const auto& each) { return each != servers_.back() && each->connections() == 0; });
  }
  servers_.push_back(MCPListener::serveTLS(certificate.identity(), services_.door, services_.log));
  port_ = servers_.back()->port();
  services_.log(fmt::format("mcp relay: {}, TLS on 127.0.0.1:{}", addressOf(certificate), port_.load()));
  RemoteDoorFile::save({.url = addressOf(certificate)});
}

/// The certificate that is there for as long as it can be used, else a new one.
DoorCertificate RelayDoor::usable() const {
  std::optional<DoorCertificate> found;
  try {
    found.emplace(name());
  } catch (const std::exception& problem) {
    found = DoorCertificate::last();
    if (!found || !found->isGood(0)) throw;
    services_.log(fmt::format("mcp relay: {}; the door keeps its name", problem.what()));
  }
  return found->isGood(0) ? *found : ordered(*found);
}

DoorCertificate RelayDoor::ordered(const DoorCertificate& certificate) const {
  const std::optional<Base::URL> authority = Base::URL::parse(services_.policy.acmeDirectory);
  services_.log(fmt::format("mcp relay: asking {} for a certificate for {}",
                            authority ? authority->host.value_or("the CA") : "the CA", certificate.name()));
  const PlimLink::ACMEClient client{PlimLink::ACMEClient::accountKey(DoorCertificate::accountFile()), services_.policy,
                                    services_.web, services_.log};
  certificate.install(client.certificate(certificate.name(), certificate.request(),
                                         [this](const std::optional<std::string>& proof) { name(proof); }));
  return certificate;
}

/// The door's name, which the service gives; it publishes the proof that an authority asks for.
std::string RelayDoor::name(const std::optional<std::string>& proof) const {
  return services_.poster.doorName({static_cast<int64_t>(Base::systemWallClock().since1970()), proof}).name;
}

}  // namespace plim_host
