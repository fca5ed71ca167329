#include "PlimLink/PathHost.h"

#include <algorithm>
#include <cmath>

#include "PlimCore/Settings/LinkPolicy.h"

namespace PlimLink {

using PlimCore::PathKind;
using PlimCore::PathTable;
using PlimProtocol::PathPacket;

namespace {

/// Relays and routers forget this machine while it sleeps.
double now() { return Base::bootClock().now(); }
/// At which the loop is woken: it does not count sleep.
double wakeIn(double seconds) { return Base::monotonicClock().now() + seconds; }

/// Addresses of one peer that are kept in mind.
constexpr size_t mostAddresses = 32;
constexpr double strangersEvery = 60;

std::string phone(int id) { return "path: phone " + std::to_string(id); }

}  // namespace

PathHost::PathHost(uint16_t port, uint16_t quicPort, Services services)
    : policy_(services.policy),
      services_(std::move(services)),
      quic_{"127.0.0.1", quicPort},
      outside_("0.0.0.0", port) {
  loop_.post([this] {
    loop_.watch(outside_.descriptor(),
                [this] { outside_.receiveSome([this](const Packet& packet) { heardOutside(packet); }); });
    strangersToldAt_ = now();
    loop_.wakeAt(wakeIn(policy_.pathTick), [this] { tick(); });
  });
}

void PathHost::heardOutside(const Packet& packet) {
  if (isRelay(packet.from)) {
    fromRelay_ += static_cast<int64_t>(packet.data.size());
    return relayDo([&](TURNAllocation& allocation) { return allocation.heard(packet.data, now()); });
  }
  heard(packet.data, {packet.from.host, packet.from.port, false}, packet.line);
}

void PathHost::heard(std::string_view data, const Endpoint& from, const std::optional<Line>& line) {
  const PathPacket packet = PathPacket::read(data);
  switch (packet.kind) {
    case PathPacket::Kind::stun:
      return stun_.heard(data);
    case PathPacket::Kind::probe:
      return probed(packet, from, line);
    case PathPacket::Kind::pong:
      return ponged(packet, from, line);
    case PathPacket::Kind::quic:
      return quicFrom(data, from, line);
  }
}

void PathHost::probed(const PathPacket& probe, const Endpoint& from, const std::optional<Line>& line) {
  send(PathPacket{PathPacket::Kind::pong, probe.token, probe.tx}.bytes(), from, line);
  const auto owner = byAddress_.find(from);
  Peer* peer = peerBy(probe.token);
  Peer* there = owner == byAddress_.end() ? nullptr : peers_.at(owner->second).get();
  // Anybody in its network can send under a phone's address: one that probes itself keeps its place.
  // And one that dials anew from there keeps it until it is known, since its old connection may count as alive still.
  const bool isKnown = there && standing(*there) == System::QUIC::Standing::trusted;
  if (there && there != peer && (there->token ? isKnown : peer && !isKnown)) return;
  if (!peer && there) join(*(peer = there), probe.token);
  if (!peer) return;
  note(*peer, from, line);
  // An address that stayed silent for a while is no candidate any more, though it is the peer's still.
  if (owner != byAddress_.end() && owner->second == peer->id && peer->table.holds(from)) return;
  own(*peer, from);
  apply(peer->table.add(from, PathKind::direct, now()), *peer);
}

void PathHost::ponged(const PathPacket& pong, const Endpoint& from, const std::optional<Line>& line) {
  Peer* peer = peerBy(pong.token);
  if (!peer) return;
  note(*peer, from, line);
  apply(peer->table.pong(pong.tx, from, now()), *peer);
}

void PathHost::quicFrom(std::string_view data, const Endpoint& from, const std::optional<Line>& line) {
  const auto found = byAddress_.find(from);
  Peer* peer = found == byAddress_.end() ? nullptr : peers_.at(found->second).get();
  bool isIts = peer && isOf(*peer, data);
  if (!isIts && !(peer && from == peer->speaksAt)) {
    const System::QUIC::Verdict verdict = services_.doorkeeper->judge(data, {from.host, from.port});
    if (!verdict.answer.empty()) send(verdict.answer, from, line);
    peer = verdict.welcome ? newPeer(from) : nullptr;
    if (!peer) {
      strangers_.packets++;
      return;
    }
    isIts = true;
  }
  note(*peer, from, line);
  if (isIts) {
    peer->speaksAt = from;
    if (line) peer->lines[from] = *line;
    apply(peer->table.heard(from, now()), *peer);
  }
  peer->hop.send(data, quic_);
}

void PathHost::quicTo(const Packet& packet, int id) {
  const auto found = peers_.find(id);
  if (found == peers_.end() || packet.from != quic_) return;
  if (packet.data.size() > static_cast<size_t>(policy_.pathPacketLimit)) {
    oversize_.count++;
    oversize_.largest = std::max(oversize_.largest, packet.data.size());
    return;
  }
  const Peer& peer = *found->second;
  const Endpoint& to = peer.table.current() ? *peer.table.current() : peer.firstHeard;
  const auto line = peer.lines.find(to);
  send(packet.data, to, line == peer.lines.end() ? std::nullopt : std::optional(line->second));
}

void PathHost::send(std::string_view bytes, const Endpoint& to, const std::optional<Line>& line) {
  if (!to.relayed) return outside_.send(bytes, {to.host, to.port}, line);
  const std::optional<std::string> wrapped = relay_ ? relay_->allocation.send(bytes, {to.host, to.port}) : std::nullopt;
  if (wrapped) apply(TURNAllocation::Send{*wrapped});
}

/// Anybody can send under a phone's address, and claim one beside it with a probe. What comes is the phone's only when
/// it belongs to its connection.
bool PathHost::isOf(const Peer& peer, std::string_view data) const {
  using System::QUIC::Standing;
  return services_.doorkeeper->sender(data) == Standing::trusted || standing(peer) != Standing::trusted;
}

PathHost::Peer* PathHost::peerBy(const std::string& token) {
  const auto found = byToken_.find(token);
  return found == byToken_.end() ? nullptr : peers_.at(found->second).get();
}

void PathHost::note(Peer& peer, const Endpoint& from, const std::optional<Line>& line) {
  peer.lastHeard = now();
  if (line) peer.lines.try_emplace(from, *line);
}

void PathHost::join(Peer& peer, const std::string& token) {
  if (peer.token) byToken_.erase(*peer.token);
  peer.token = token;
  byToken_[token] = peer.id;
}

void PathHost::own(Peer& peer, const Endpoint& address) {
  if (peer.lines.size() > mostAddresses) {
    const auto isOld = [&](const Endpoint& each) { return each != peer.firstHeard && !peer.table.holds(each); };
    std::erase_if(peer.lines, [&](const auto& each) { return isOld(each.first); });
    std::erase_if(byAddress_, [&](const auto& each) { return each.second == peer.id && isOld(each.first); });
  }
  byAddress_[address] = peer.id;
}

System::QUIC::Standing PathHost::standing(const Peer& peer) const {
  return services_.doorkeeper->standing({"127.0.0.1", peer.hop.port()});
}

bool PathHost::makeRoom(const Endpoint& newcomer) {
  if (peers_.size() < static_cast<size_t>(policy_.pathPeers)) return true;
  std::vector<int> ids;
  std::vector<System::QUIC::Guest> guests;
  for (const auto& [id, peer] : peers_) {
    ids.push_back(id);
    guests.push_back({standing(*peer), peer->firstHeard.host, peer->lastHeard});
  }
  const std::optional<size_t> gone = System::QUIC::whoGoes(guests);
  if (gone) forget(ids[*gone], "made room for " + newcomer.text());
  return gone.has_value();
}

PathHost::Peer* PathHost::newPeer(const Endpoint& heard) {
  if (!makeRoom(heard)) return nullptr;
  const int id = nextID_++;
  try {
    peers_[id] = std::unique_ptr<Peer>(new Peer{.id = id,
                                                .hop = System::UDPSocket("127.0.0.1", 0),
                                                .token = {},
                                                .table = PathTable(policy_, true),
                                                .firstHeard = heard,
                                                .speaksAt = heard,
                                                .lines = {},
                                                .lastHeard = now()});
  } catch (const System::UDPSocket::Failure& problem) {
    peers_.erase(id);
    services_.log("path: no loopback socket for " + heard.text() + ": " + problem.what());
    return nullptr;
  }
  Peer& peer = *peers_.at(id);
  loop_.watch(peer.hop.descriptor(),
              [this, id, &peer] { peer.hop.receiveSome([this, id](const Packet& packet) { quicTo(packet, id); }); });
  byAddress_[heard] = id;
  return &peer;
}

void PathHost::tell(Peer& peer) {
  if (std::exchange(peer.isTold, true)) return;
  services_.log(phone(peer.id) + " from " + peer.firstHeard.text() + (peer.token ? "" : ", no probes"));
  if (peer.table.current()) tellPath(peer, peer.table.current());
}

void PathHost::apply(const PathTable::Effects& effects, const Peer& peer) {
  for (const auto& effect : effects) {
    if (const auto* probe = std::get_if<PathTable::Probe>(&effect)) {
      sendProbe(*probe, peer);
      continue;
    }
    if (peer.isTold) tellPath(peer, std::get<PathTable::Use>(effect).path);
  }
}

void PathHost::tellPath(const Peer& peer, const std::optional<Endpoint>& path) const {
  services_.log(phone(peer.id) + " on " +
                (path ? path->text() + (path->relayed ? " through the relay" : "")
                      : "no trusted path, " + peer.firstHeard.text()));
}

void PathHost::sendProbe(const PathTable::Probe& probe, const Peer& peer) {
  if (!peer.token) return;
  const std::string bytes = PathPacket{PathPacket::Kind::probe, *peer.token, probe.tx}.bytes();
  const auto known = peer.lines.find(probe.to);
  if (probe.to.relayed || allLines_.empty() || known != peer.lines.end()) {
    return send(bytes, probe.to, known == peer.lines.end() ? std::nullopt : std::optional(known->second));
  }
  // Nobody knows yet on which of this machine's networks the device can be reached.
  for (const Line& line : allLines_) send(bytes, probe.to, line);
}

void PathHost::forget(int id, const std::string& why) {
  const auto found = peers_.find(id);
  loop_.forget(found->second->hop.descriptor());
  std::erase_if(byAddress_, [&](const auto& each) { return each.second == id; });
  if (found->second->token) byToken_.erase(*found->second->token);
  if (found->second->isTold) {
    services_.log(phone(id) + " forgotten, " + why);
  } else {
    strangers_.peers++;
  }
  peers_.erase(found);
}

void PathHost::tick() {
  const double now = PlimLink::now();
  loop_.wakeAt(wakeIn(policy_.pathTick), [this] { tick(); });
  if (oversize_.count > 0) {
    services_.log("path: " + std::to_string(oversize_.count) + " packets from QUIC over " +
                  std::to_string(policy_.pathPacketLimit) + " bytes dropped, largest " +
                  std::to_string(oversize_.largest));
    oversize_ = {};
  }
  relayTick(now);
  tellStrangers(now);
  for (auto each = peers_.begin(); each != peers_.end();) {
    const auto& [id, peer] = *each++;
    if (now - peer->lastHeard > policy_.pathPeerIdle) {
      forget(id, "quiet for " + std::to_string(std::lround(policy_.pathPeerIdle)) + " s");
    } else {
      if (!peer->isTold && standing(*peer) == System::QUIC::Standing::trusted) tell(*peer);
      apply(peer->table.tick(now), *peer);
    }
  }
}

void PathHost::tellStrangers(double now) {
  if (now - strangersToldAt_ < strangersEvery) return;
  strangersToldAt_ = now;
  const Strangers since = std::exchange(strangers_, {});
  if (since.peers == 0 && since.packets == 0) return;
  services_.log("path: in the last minute " + std::to_string(since.peers) + " strangers came and went, and " +
                std::to_string(since.packets) + " packets of others were turned away");
}

void PathHost::punch(const std::string& token, const UDPEndpoint& toward) {
  loop_.post([this, token, to = Endpoint{toward.address, toward.port, false}, lines = System::lines()] {
    allLines_ = lines;
    Peer* peer = peerBy(token);
    if (!peer && (peer = newPeer(to))) join(*peer, token);
    if (!peer) return;
    tell(*peer);
    own(*peer, to);
    apply(peer->table.add(to, PathKind::direct, now()), *peer);
  });
}

std::vector<PathHost::UDPEndpoint> PathHost::publicEndpoints() {
  const std::optional<std::string> server = System::ipv4Of(policy_.stunHost);
  if (!server) {
    services_.log("path: cannot resolve " + policy_.stunHost);
    return {};
  }
  const std::vector<std::string> ids = loop_
                                           .ask([&, lines = System::lines()] {
                                             std::vector<std::string> asked;
                                             for (const Line& line : lines) {
                                               const auto [id, request] = stun_.ask();
                                               outside_.send(request, {*server, policy_.stunPort}, line);
                                               asked.push_back(id);
                                             }
                                             return asked;
                                           })
                                           .value_or(std::vector<std::string>());
  const Base::Clock& clock = Base::monotonicClock();
  for (const double end = clock.now() + policy_.punchStunWait; clock.now() < end;) {
    if (!loop_.ask([&] { return stun_.waiting(ids); }).value_or(false) || !Base::pause(clock, 0.01)) break;
  }
  std::vector<UDPEndpoint> found;
  for (const UDPEndpoint& each : loop_.ask([&] { return stun_.take(ids); }).value_or(std::vector<UDPEndpoint>())) {
    if (std::ranges::find(found, each) == found.end()) found.push_back(each);
  }
  return found;
}

}  // namespace PlimLink
