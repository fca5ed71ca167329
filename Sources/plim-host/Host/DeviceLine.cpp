#include "plim-host/Host/DeviceLine.h"

#include <algorithm>
#include <array>

#include "Base/Text/URL.h"
#include "Desktop/Session/Session.h"
#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reach/PortMaps.h"
#include "PlimHost/Reach/PunchDesk.h"
#include "PlimHost/Reach/Reach.h"
#include "PlimHost/Reach/RelayKeeper.h"
#include "PlimHost/Reach/RelayUsage.h"
#include "PlimHost/Reach/Whereabouts.h"
#include "PlimHost/Review/ReviewLetters.h"
#include "PlimLink/DoorClient.h"
#include "PlimProtocol/Messages/AgentNotices.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Devices/Pairing.h"
#include "plim-host/Devices/Pushes.h"
#include "plim-host/Host/Ground.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/StopPresses.h"
#include "plim-host/Options/AgentStop.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {

using PlimCore::LaunchSwitch;

namespace {

/// Whether a device only moves, works what it sees, or tells how its line is.
bool isQuiet(const PlimLink::LinkEvent& event) {
  using enum PlimProtocol::MessageKind;
  constexpr std::array quiet = {action, pointer, scroll, key, ping, pong, keyframeRequest, clientStats, viewport};
  const auto* said = event.get<PlimLink::LinkEvent::Control>();
  return said && std::ranges::find(quiet, said->kind) != quiet.end();
}

bool stopsAgents(const PlimLink::LinkEvent& event) {
  using PlimProtocol::JSONWire::decode;
  const auto* said = event.get<PlimLink::LinkEvent::Control>();
  if (said && said->kind == PlimProtocol::MessageKind::stopAgents) {
    const auto asked = decode<PlimProtocol::AgentsStopped>(said->payload);
    return asked && asked->stopped;
  }
  if (!said || said->kind != PlimProtocol::MessageKind::changeOption) return false;
  const auto change = decode<PlimProtocol::ChangeOption>(said->payload);
  return change && plim_host::stopsAgents(*change);
}

Event linkEvent(const DeviceLine::OnLink& onLink, const DeviceLine::Link& link, PlimLink::LinkEvent event) {
  const bool quiet = isQuiet(event);
  return {"link", [=, event = std::move(event)](Host& host) { onLink(host, link, event); }, quiet};
}

/// Until the loop has read the list.
PairingStore::Devices pairedBefore() {
  try {
    return PairingStore::devices();
  } catch (const std::exception&) {
    return {};
  }
}

Event portMaps(std::vector<PortMapper::Mapping> maps) {
  return {"portMaps", [maps = std::move(maps)](Host& host) {
            if (!host.reach.mapsRead(maps)) return;
            host.broadcast(PlimProtocol::MessageKind::hostAddresses,
                           PlimProtocol::JSONWire::encode(PlimProtocol::HostAddresses{host.reach.addresses()}));
            host.reach.postWhereabouts();
          }};
}

Event rendezvousDue() {
  return {"rendezvousDue", [](Host& host) { host.reach.postWhereabouts(); }};
}

}  // namespace

/// What lies between the internet and the listener.
class DeviceLine::Outside {
 public:
  Outside(const Services& services, const System::QUIC::Port& listener)
      : ground_(services.ground),
        letters_({ground_.policy, services.comments, services.reviewDevices, ground_.wall, logLine}) {
    const Launch& launch = ground_.launch;
    if (launch.on(LaunchSwitch::pathLayer)) openPaths(listener);
    port_ = paths_ ? paths_->port() : listener.port();
    if (launch.on(LaunchSwitch::rendezvous)) meet();
  }
  ~Outside() {
    if (paths_) paths_->releaseRelay();
  }

  uint16_t port() const { return port_; }
  Base::Mailbox<Reach::Addresses>* addresses() { return whereabouts_ ? &whereabouts_->addresses() : nullptr; }

 private:
  void openPaths(const System::QUIC::Port& listener) {
    const uint16_t port = ground_.launch.port;
    try {
      paths_ = std::make_unique<PlimLink::PathHost>(
          port, listener.port(),
          PlimLink::PathHost::Services{ground_.policy, logLine, listener.doorkeeper(),
                                       [this](int64_t from, int64_t to) { usage_.used(from, to); }});
    } catch (const std::exception& problem) {
      throw std::runtime_error("path layer on port " + std::to_string(port) + ": " + problem.what());
    }
  }

  /// Devices elsewhere ask the rendezvous service for this host.
  void meet() {
    const PlimCore::Policy& policy = ground_.policy;
    if (!Base::isSetUp(policy.serviceURL)) {
      return logLine("rendezvous: " + policy.serviceURL + " is not set up; not posting");
    }
    poster_ = PlimLink::RendezvousPoster::make(ground_.launch.identity, policy.serviceURL, ground_.web);
    if (!poster_) return logLine("rendezvous: the identity has no P-256 key to sign with; not posting");
    whereabouts_ = std::make_unique<Whereabouts>(
        Whereabouts::Services{policy, *poster_, port_, logLine, [post = ground_.post] { post(rendezvousDue()); }});
    if (!paths_) return;
    punches_.emplace(PunchDesk::Services{policy, *paths_, ground_.launch.on(LaunchSwitch::relayOnly), logLine});
    door_ = Base::Task("door", [this, &policy] {
      PlimLink::DoorClient{.url = poster_->service().doorURL(poster_->host()),
                           .policy = policy,
                           .prove = [this](const std::string& bytes) { return poster_->prove(bytes); },
                           .punch = [this](const std::string& request) { return punches_->answer(request); },
                           .review = [this](const std::string& letter) { return letters_.take(letter); },
                           .log = logLine,
                           .authorities = ground_.outside->authorities}
          .run();
    });
    relay_ = Base::Task("relay", [this, &policy] { keepRelay(*paths_, *poster_, policy, logLine); });
  }

  const Ground& ground_;
  RelayUsage usage_{ground_.policy, logLine};
  ReviewLetters letters_;
  std::unique_ptr<PlimLink::PathHost> paths_;
  uint16_t port_ = 0;
  std::optional<PlimLink::RendezvousPoster> poster_;
  std::unique_ptr<Whereabouts> whereabouts_;
  std::optional<PunchDesk> punches_;
  Base::Task door_, relay_;
};

DeviceLine::DeviceLine(const Services& services)
    : services_(services),
      turns_(services.ground.post),
      gate_({[this](const Link& link, PlimLink::LinkEvent event) {
               const bool stops = stopsAgents(event);
               Event told = linkEvent(services_.onLink, link, std::move(event));
               turns_.put(link->number, stops ? services_.stops->press(std::move(told)) : std::move(told));
             },
             [this](const Link& link, StrangerGate::Wish wish) {
               services_.ground.post(strangerPairs(link, std::move(wish)));
             }},
            pairedBefore()) {
  open();
  if (problem_.empty()) return;
  if (!services_.hasAgents) fail(problem_);  // there is nothing else to serve
  logLine(problem_ + "; devices cannot connect. Tried again until they can");
}

/// Leaves the reason where that did not work.
void DeviceLine::open() {
  problem_.clear();
  try {
    listen();
    outside_ = std::make_unique<Outside>(services_, *listener_);
    logLine("devices on port " + std::to_string(outside_->port()));
  } catch (const std::exception& problem) {
    listener_.reset();
    problem_ = problem.what();
  }
}

void DeviceLine::listen() {
  const Launch& launch = services_.ground.launch;
  const bool behindPaths = launch.on(LaunchSwitch::pathLayer);
  // The host shows pictures and never takes any.
  const auto serve = [&](const char* address, uint16_t port) {
    return PlimLink::QUICLink::serve(
        {.address = address,
         .port = port,
         .identity = launch.identity,
         .idle = services_.ground.policy.linkIdle,
         .receivesVideo = false,
         .isBehind = behindPaths},
        [this](const Link& link, PlimLink::LinkEvent event) { gate_.happened(link, std::move(event)); });
  };
  const auto serveInside = [&] {
    try {
      return serve("127.0.0.1", launch.port == 0 ? 0 : services_.ground.policy.quicLoopbackPort);
    } catch (const std::exception&) {
      return serve("127.0.0.1", 0);  // the host of another user has it, and nobody else has to know ours
    }
  };
  try {
    listener_ = behindPaths ? serveInside() : serve("0.0.0.0", launch.port);
  } catch (const std::exception& problem) {
    throw std::runtime_error(std::string("quic listener: ") + problem.what());
  }
}

DeviceLine::~DeviceLine() {
  listener_.reset();  // its farewells pass through the paths
}

uint16_t DeviceLine::port() const { return outside_ ? outside_->port() : services_.ground.launch.port; }

void DeviceLine::joins(Host& host) {
  host.pairedChanged = [this](const auto& devices) { gate_.knows(devices.devices()); };
  readDevices(host);
  const Ground& ground = services_.ground;
  host.pushes = makePushes(ground.launch.identity, ground.policy.serviceURL,
                           Desktop::computerName().value_or("computer"), ground.web);
  host.notify = pushNotice;
  noteAudience(host);
  outside_ ? opened(host) : tryLater(host);
}

/// Devices reach the host from now on.
void DeviceLine::opened(Host& host) {
  const Ground& ground = services_.ground;
  host.reach.closedPort = 0;
  host.reach.rendezvous = outside_->addresses();
  if (!ground.launch.on(LaunchSwitch::mapPort)) return;
  host.reach.mapping = Base::Task("port maps", [port = outside_->port(), &policy = ground.policy, post = ground.post] {
    keepPortMapped(port, policy, logLine, [&](auto maps) { post(portMaps(std::move(maps))); });
  });
}

void DeviceLine::tryLater(Host& host) {
  constexpr double pause = 5;
  host.reach.closedPort = port();
  again_ = host.timer.after(pause, [this, post = services_.ground.post] {
    post({"devicesPort", [this](Host& host) {
            open();
            outside_ ? opened(host) : tryLater(host);
          }});
  });
}

void DeviceLine::leaves(Host& host) {
  again_ = {};
  host.pairedChanged = [](const auto&) {};
  host.reach.unmap([](const PortMapper::Mapping& map) { PortMapper::unmap(map, map.port); });
  host.reach.rendezvous = nullptr;
}

}  // namespace plim_host
