#include "Fakes/PhoneWay.h"

PhoneWay::PhoneWay(std::optional<System::Address> host) : host_(std::move(host)) {
  loop_.ask([this] {
    loop_.watch(inside_.descriptor(), [this] { fromPhone(); });
    open();
    return true;
  });
}

void PhoneWay::cut() {
  loop_.ask([this] {
    if (outside_) loop_.forget(outside_->descriptor());
    outside_.reset();
    return true;
  });
}

void PhoneWay::weather(const Weather& weather) {
  loop_.ask([&] {
    weather_ = weather;
    return true;
  });
}

void PhoneWay::move() {
  loop_.ask([this] {
    loop_.forget(outside_->descriptor());
    open();
    if (paths_) apply(paths_->restart(now()));
    return true;
  });
}

std::optional<PlimProtocol::UDPEndpoint> PhoneWay::seen(const System::Address& server) {
  const std::string id = PlimProtocol::STUN::newID();
  for (int tries = 0; tries < 5; tries++) {
    const auto found = loop_.ask([&] {
      if (const auto mapped = std::exchange(mapped_, std::nullopt)) return mapped;
      asked_ = id;
      outside_->send(PlimProtocol::STUN::bindingRequest(id), server);
      return mapped_;
    });
    if (found && *found) return *found;
    Base::pause(Base::monotonicClock(), 0.2);
  }
  return std::nullopt;
}

void PhoneWay::use(const std::string& token, const std::vector<Endpoint>& endpoints) {
  loop_.ask([&] {
    token_ = token;
    paths_.emplace(PlimCore::Policy::standard());
    for (const Endpoint& each : endpoints) {
      apply(paths_->add(each, each.relayed ? PlimCore::PathKind::relay : PlimCore::PathKind::direct, now()));
    }
    tick();
    return true;
  });
}

std::optional<PlimCore::Endpoint> PhoneWay::path() {
  return loop_.ask([this] { return paths_ ? paths_->current() : std::nullopt; }).value_or(std::nullopt);
}

void PhoneWay::open() {
  outside_.emplace("0.0.0.0", 0);
  loop_.watch(outside_->descriptor(), [this] {
    outside_->receiveSome([this](const Packet& packet) {
      if (holds_ || isLost()) return;
      if (weather_.delay == 0 && weather_.kbps == 0) return heard(packet);
      if (weather_.kbps > 0) {
        constexpr double longestQueue = 0.3;
        if (busyUntil_ > now() + longestQueue) return;
        busyUntil_ = std::max(now(), busyUntil_) + double(packet.data.size()) * 8 / 1000 / weather_.kbps;
      }
      later(std::max(now(), busyUntil_), [this, data = std::string(packet.data), from = packet.from] {
        heard({data, from, {}});
      });
    });
  });
}

void PhoneWay::heard(const Packet& packet) {
  const PathPacket read = PathPacket::read(packet.data);
  switch (read.kind) {
    case PathPacket::Kind::probe:
      return outside_->send(PathPacket{PathPacket::Kind::pong, read.token, read.tx}.bytes(), packet.from);
    case PathPacket::Kind::pong:
      if (paths_) apply(paths_->pong(read.tx, known(packet.from), now()));
      return;
    case PathPacket::Kind::stun:
      try {
        mapped_ = PlimProtocol::STUN::mapped(packet.data, asked_);
      } catch (const PlimProtocol::STUN::Failure&) {
      }
      return;
    case PathPacket::Kind::quic:
      if (quic_) inside_.send(packet.data, *quic_);
  }
}

PlimCore::Endpoint PhoneWay::known(const System::Address& from) const {
  const Endpoint direct{from.host, from.port, false}, relay{from.host, from.port, true};
  return paths_->holds(relay) ? relay : direct;
}

void PhoneWay::fromPhone() {
  inside_.receiveSome([this](const Packet& packet) {
    quic_ = packet.from;
    waiting_.emplace_back(packet.data);
  });
  sendWaiting();
}

void PhoneWay::sendWaiting() {
  std::optional<System::Address> to = host_;
  if (paths_ && paths_->current()) to = System::Address{paths_->current()->host, paths_->current()->port};
  while (to && !waiting_.empty()) {
    const auto send = [this, bytes = std::move(waiting_.front()), to = *to] {
      if (outside_ && !holds_) outside_->send(bytes, to);
    };
    waiting_.pop_front();
    if (isLost()) continue;
    weather_.delay == 0 ? send() : later(now(), send);
  }
  while (waiting_.size() > static_cast<size_t>(PlimCore::Policy::standard().pathEarlyPackets)) waiting_.pop_front();
}

void PhoneWay::apply(const PlimCore::PathTable::Effects& effects) {
  for (const auto& effect : effects) {
    if (auto* probe = std::get_if<PlimCore::PathTable::Probe>(&effect); probe && outside_ && !holds_) {
      outside_->send(PathPacket{PathPacket::Kind::probe, token_, probe->tx}.bytes(), {probe->to.host, probe->to.port});
    }
  }
  sendWaiting();
}

void PhoneWay::tick() {
  apply(paths_->tick(now()));
  tickAt_ = now() + 0.1;
  wake();
}

void PhoneWay::later(double leaves, std::function<void()> arrive) {
  underWay_.emplace(leaves + weather_.delay, std::move(arrive));
  wake();
}

void PhoneWay::wake() {
  loop_.wakeAt(std::min(tickAt_, underWay_.empty() ? System::Loop::never : underWay_.begin()->first), [this] {
    while (!underWay_.empty() && underWay_.begin()->first <= now()) {
      underWay_.extract(underWay_.begin()).mapped()();
    }
    tickAt_ <= now() ? tick() : wake();
  });
}
