#include "PlimCore/Settings/LinkPolicy.h"
#include "PlimLink/PathHost.h"

/// The part of the public port that goes through a relay.
namespace PlimLink {

void PathHost::relayDo(const std::function<TURNAllocation::Events(TURNAllocation&)>& step) {
  if (!relay_) return;
  for (TURNAllocation::Event& event : step(relay_->allocation)) apply(std::move(event));
}

void PathHost::apply(TURNAllocation::Event event) {
  if (const auto* send = std::get_if<TURNAllocation::Send>(&event)) {
    if (!relay_) return;
    toRelay_ += static_cast<int64_t>(send->bytes.size());
    const UDPEndpoint& server = relay_->allocation.server();
    outside_.send(send->bytes, {server.address, server.port});
  } else if (const auto* relayed = std::get_if<TURNAllocation::Relayed>(&event)) {
    services_.log("relay: phones may come through " + relayed->address.text());
  } else if (const auto* data = std::get_if<TURNAllocation::Data>(&event)) {
    heard(data->bytes, {data->from.address, data->from.port, true}, std::nullopt);
  } else if (const auto* note = std::get_if<TURNAllocation::Note>(&event)) {
    services_.log("relay: " + note->text);
  } else if (const auto* failed = std::get_if<TURNAllocation::Failed>(&event)) {
    if (auto ended = std::exchange(relay_, std::nullopt)) ended->ended(failed->why);
  }
}

bool PathHost::isRelay(const System::Address& address) const {
  if (!relay_) return false;
  const UDPEndpoint& server = relay_->allocation.server();
  return address.port == server.port && address.host == server.address;
}

void PathHost::relayTick(double now) {
  relayDo([&](TURNAllocation& allocation) { return allocation.tick(now); });
  if (now - relayToldAt_ < policy_.relayUsageEvery) return;
  if (fromRelay_ > 0 || toRelay_ > 0) services_.relayUsage(fromRelay_, toRelay_);
  fromRelay_ = toRelay_ = 0;
  relayToldAt_ = now;
}

std::string PathHost::relay(const PlimProtocol::TURNCredentials& credentials) {
  const auto server = credentials.server();
  if (!server) return "no UDP TURN server in the credentials";
  const std::optional<std::string> address = System::ipv4Of(server->host);
  if (!address) return "cannot resolve " + server->host;
  const auto ended = std::make_shared<Base::Answer<std::string>>();
  loop_.post([=, this] {
    if (relay_) relay_->ended("replaced");
    relay_.reset();
    relay_.emplace(Relay{TURNAllocation({*address, server->port}, {credentials.username, credentials.credential},
                                        policy_, PlimProtocol::STUN::newID),
                         [ended](const std::string& why) { ended->settle(why); }});
    services_.log("relay: allocating on " + server->host + " (" + relay_->allocation.server().text() + ")");
    relayDo([](TURNAllocation& allocation) { return allocation.start(Base::bootClock().now()); });
  });
  return ended->wait().value_or("stopped");
}

std::optional<PathHost::UDPEndpoint> PathHost::relayed() {
  return loop_.ask([this] { return relay_ ? relay_->allocation.relayed() : std::nullopt; }).value_or(std::nullopt);
}

void PathHost::permitRelay(const std::string& address) {
  loop_.post([this, address] {
    relayDo([&](TURNAllocation& allocation) { return allocation.permit(address, Base::bootClock().now()); });
  });
}

void PathHost::releaseRelay() {
  loop_.ask([this] {
    relayDo([](TURNAllocation& allocation) { return allocation.release(Base::bootClock().now()); });
    return true;
  });
}

}  // namespace PlimLink
