#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Reach/PathTable.h"
#include "PlimLink/TURNAllocation.h"
#include "PlimProtocol/Reach/PathPacket.h"
#include "PlimProtocol/Reach/Rendezvous.h"
#include "PlimProtocol/Reach/STUN.h"
#include "System/Loop.h"
#include "System/QUIC/QUIC.h"
#include "System/UDP/UDPSocket.h"

namespace PlimLink {

/// The host's one public UDP port. Probes of paths, answers of STUN servers and of the relay, and the devices' QUIC all
/// come there; QUIC goes on to the listener on this machine, from a socket for each device, and back on the device's
/// best path. Strangers get no such socket: only who begins a connection, or goes on with one from another address, and
/// devices that a punch was asked for. Any thread may call.
class PathHost {
 public:
  using UDPEndpoint = PlimProtocol::UDPEndpoint;

  struct Services {
    const PlimCore::LinkPolicy& policy;
    std::function<void(const std::string&)> log;
    std::shared_ptr<const System::QUIC::Doorkeeper> doorkeeper;  ///< the listener's
    /// Bytes that went through the relay since the last call.
    std::function<void(int64_t fromServer, int64_t toServer)> relayUsage = [](int64_t, int64_t) {};
  };

  /// `quicPort` is the listener's on 127.0.0.1. Throws UDPSocket::Failure when the port cannot be opened.
  PathHost(uint16_t port, uint16_t quicPort, Services services);

  uint16_t port() const { return outside_.port(); }

  /// Opens a way towards a device that said where it is seen; its probes carry the token.
  void punch(const std::string& token, const UDPEndpoint& toward);
  /// Where the internet sees this port; asks a STUN server and waits a moment.
  std::vector<UDPEndpoint> publicEndpoints();

  /// Keeps an address at a relay until that ends, and tells why it did; stopped with the running task.
  std::string relay(const PlimProtocol::TURNCredentials& credentials);
  std::optional<UDPEndpoint> relayed();
  /// Lets a device send through the relay.
  void permitRelay(const std::string& address);
  void releaseRelay();

 private:
  using Endpoint = PlimCore::Endpoint;
  using Line = System::UDPSocket::Line;
  using Packet = System::UDPSocket::Packet;

  struct Peer {
    int id;
    System::UDPSocket hop;             ///< between here and the QUIC listener
    std::optional<std::string> token;  ///< the last that it probed with; missing for one that never did
    PlimCore::PathTable table;
    Endpoint firstHeard;
    Endpoint speaksAt;               ///< where its connection was last heard
    std::map<Endpoint, Line> lines;  ///< on which each of its addresses was last heard, or first probed
    double lastHeard;
    bool isTold = false;  ///< it has its lines in the log
  };
  /// What came of strangers since it was last written.
  struct Strangers {
    int64_t peers = 0, packets = 0;
  };
  struct Relay {
    TURNAllocation allocation;
    std::function<void(const std::string&)> ended;
  };
  struct Oversize {
    int count = 0;
    size_t largest = 0;
  };

  void heardOutside(const Packet& packet);
  void heard(std::string_view data, const Endpoint& from, const std::optional<Line>& line);
  void probed(const PlimProtocol::PathPacket& probe, const Endpoint& from, const std::optional<Line>& line);
  void ponged(const PlimProtocol::PathPacket& pong, const Endpoint& from, const std::optional<Line>& line);
  void quicFrom(std::string_view data, const Endpoint& from, const std::optional<Line>& line);
  void quicTo(const Packet& packet, int id);
  void send(std::string_view bytes, const Endpoint& to, const std::optional<Line>& line);
  void sendProbe(const PlimCore::PathTable::Probe& probe, const Peer& peer);

  Peer* peerBy(const std::string& token);
  bool isOf(const Peer& peer, std::string_view data) const;
  Peer* newPeer(const Endpoint& heard);
  bool makeRoom(const Endpoint& newcomer);
  System::QUIC::Standing standing(const Peer& peer) const;
  void join(Peer& peer, const std::string& token);
  void own(Peer& peer, const Endpoint& address);
  static void note(Peer& peer, const Endpoint& from, const std::optional<Line>& line);
  void apply(const PlimCore::PathTable::Effects& effects, const Peer& peer);
  /// Lines about strangers would fill the disk.
  void tell(Peer& peer);
  void tellPath(const Peer& peer, const std::optional<Endpoint>& path) const;
  void forget(int id, const std::string& why);
  void tick();
  void tellStrangers(double now);

  void relayDo(const std::function<TURNAllocation::Events(TURNAllocation&)>& step);
  void apply(TURNAllocation::Event event);
  bool isRelay(const System::Address& address) const;
  void relayTick(double now);

  const PlimCore::LinkPolicy& policy_;
  const Services services_;
  const System::Address quic_;
  System::UDPSocket outside_;

  // The loop's own.
  std::map<int, std::unique_ptr<Peer>> peers_;
  std::map<Endpoint, int> byAddress_;
  std::map<std::string, int> byToken_;
  int nextID_ = 1;
  PlimProtocol::STUN::Asks stun_;
  std::vector<Line> allLines_;
  Oversize oversize_;
  Strangers strangers_;
  double strangersToldAt_ = 0;
  std::optional<Relay> relay_;
  int64_t fromRelay_ = 0, toRelay_ = 0;  ///< bytes since the last report
  double relayToldAt_ = 0;
  System::Loop loop_{"paths"};
};

}  // namespace PlimLink
