#pragma once

#include <atomic>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "PlimCore/Reach/PathTable.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimProtocol/Reach/PathPacket.h"
#include "PlimProtocol/Reach/STUN.h"
#include "System/Loop.h"
#include "System/UDP/UDPSocket.h"

/// What lies between a phone's QUIC and the network: one socket towards the host, which can be cut off or replaced
/// while the link knows nothing of it. It sends to one address, or finds the best of several by itself.
class PhoneWay {
 public:
  using Endpoint = PlimCore::Endpoint;

  explicit PhoneWay(std::optional<System::Address> host = std::nullopt) : host_(std::move(host)) {
    loop_.ask([this] {
      loop_.watch(inside_.descriptor(), [this] { fromPhone(); });
      open();
      return true;
    });
  }

  /// Where the phone's QUIC finds the host, on 127.0.0.1.
  uint16_t port() const { return inside_.port(); }

  /// Nothing passes any more, as when the phone's battery is empty.
  void cut() {
    loop_.ask([this] {
      if (outside_) loop_.forget(outside_->descriptor());
      outside_.reset();
      return true;
    });
  }
  /// Datagrams are lost both ways for as long as it holds.
  void hold(bool holds) { holds_ = holds; }
  struct Weather {
    double lost = 0;   ///< of a hundred datagrams, each way
    double delay = 0;  ///< seconds, each way
    double kbps = 0;   ///< that the way to the phone carries; 0 is any number
  };
  void weather(const Weather& weather) {
    loop_.ask([&] {
      weather_ = weather;
      return true;
    });
  }
  /// The phone goes on from another address.
  void move() {
    loop_.ask([this] {
      loop_.forget(outside_->descriptor());
      open();
      if (paths_) apply(paths_->restart(now()));
      return true;
    });
  }

  /// Where a STUN server sees the phone; missing when it does not answer.
  std::optional<PlimProtocol::UDPEndpoint> seen(const System::Address& server) {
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

  /// Tries these ways to the host, now and steadily. What the phone sends before one of them works waits for it.
  void use(const std::string& token, const std::vector<Endpoint>& endpoints) {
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
  /// The way that is in use.
  std::optional<Endpoint> path() {
    return loop_.ask([this] { return paths_ ? paths_->current() : std::nullopt; }).value_or(std::nullopt);
  }

 private:
  using PathPacket = PlimProtocol::PathPacket;
  using Packet = System::UDPSocket::Packet;

  static double now() { return Base::monotonicClock().now(); }

  void open() {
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

  void heard(const Packet& packet) {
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

  /// The phone sends to the host's relay as to any other address; only the table tells them apart.
  Endpoint known(const System::Address& from) const {
    const Endpoint direct{from.host, from.port, false}, relay{from.host, from.port, true};
    return paths_->holds(relay) ? relay : direct;
  }

  void fromPhone() {
    inside_.receiveSome([this](const Packet& packet) {
      quic_ = packet.from;
      waiting_.emplace_back(packet.data);
    });
    sendWaiting();
  }

  void sendWaiting() {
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

  void apply(const PlimCore::PathTable::Effects& effects) {
    for (const auto& effect : effects) {
      if (auto* probe = std::get_if<PlimCore::PathTable::Probe>(&effect); probe && outside_ && !holds_) {
        outside_->send(PathPacket{PathPacket::Kind::probe, token_, probe->tx}.bytes(),
                       {probe->to.host, probe->to.port});
      }
    }
    sendWaiting();
  }

  void tick() {
    apply(paths_->tick(now()));
    tickAt_ = now() + 0.1;
    wake();
  }

  bool isLost() { return chance_(random_) < weather_.lost; }
  void later(double leaves, std::function<void()> arrive) {
    underWay_.emplace(leaves + weather_.delay, std::move(arrive));
    wake();
  }
  void wake() {
    loop_.wakeAt(std::min(tickAt_, underWay_.empty() ? System::Loop::never : underWay_.begin()->first), [this] {
      while (!underWay_.empty() && underWay_.begin()->first <= now()) {
        underWay_.extract(underWay_.begin()).mapped()();
      }
      tickAt_ <= now() ? tick() : wake();
    });
  }

  const std::optional<System::Address> host_;
  std::atomic<bool> holds_ = false;
  System::UDPSocket inside_{"127.0.0.1", 0};
  std::optional<System::UDPSocket> outside_;  // the loop's, as what follows
  std::optional<System::Address> quic_;
  std::deque<std::string> waiting_;
  Weather weather_;
  double busyUntil_ = 0, tickAt_ = System::Loop::never;
  std::mt19937 random_{7};
  std::uniform_real_distribution<double> chance_{0, 100};
  std::multimap<double, std::function<void()>> underWay_;  // by the moment at which each arrives
  std::optional<PlimCore::PathTable> paths_;
  std::string token_, asked_;
  std::optional<PlimProtocol::UDPEndpoint> mapped_;
  System::Loop loop_{"phone way"};  // ends first
};
