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

  explicit PhoneWay(std::optional<System::Address> host = std::nullopt);

  /// Where the phone's QUIC finds the host, on 127.0.0.1.
  uint16_t port() const { return inside_.port(); }

  /// Nothing passes any more, as when the phone's battery is empty.
  void cut();
  /// Datagrams are lost both ways for as long as it holds.
  void hold(bool holds) { holds_ = holds; }
  struct Weather {
    double lost = 0;   ///< of a hundred datagrams, each way
    double delay = 0;  ///< seconds, each way
    double kbps = 0;   ///< that the way to the phone carries; 0 is any number
  };
  void weather(const Weather& weather);
  /// The phone goes on from another address.
  void move();

  /// Where a STUN server sees the phone; missing when it does not answer.
  std::optional<PlimProtocol::UDPEndpoint> seen(const System::Address& server);

  /// Tries these ways to the host, now and steadily. What the phone sends before one of them works waits for it.
  void use(const std::string& token, const std::vector<Endpoint>& endpoints);
  /// The way that is in use.
  std::optional<Endpoint> path();

 private:
  using PathPacket = PlimProtocol::PathPacket;
  using Packet = System::UDPSocket::Packet;

  static double now() { return Base::monotonicClock().now(); }

  void open();

  void heard(const Packet& packet);

  /// The phone sends to the host's relay as to any other address; only the table tells them apart.
  Endpoint known(const System::Address& from) const;

  void fromPhone();

  void sendWaiting();

  void apply(const PlimCore::PathTable::Effects& effects);

  void tick();

  bool isLost() { return chance_(random_) < weather_.lost; }
  void later(double leaves, std::function<void()> arrive);
  void wake();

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
