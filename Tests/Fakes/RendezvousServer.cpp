#include "Fakes/RendezvousServer.h"

#include "Base/Random.h"
#include "PlimProtocol/Reach/Punch.h"
#include "PlimProtocol/Reach/RelayLine.h"

std::optional<PlimProtocol::HostWhereabouts> RendezvousServer::whereabouts(const std::string& host) const {
  std::lock_guard hold(lock_);
  const auto found = hosts_.find(host);
  return found == hosts_.end() ? std::nullopt : std::optional(found->second);
}

bool RendezvousServer::isOpen(const std::string& host) const {
  std::lock_guard hold(lock_);
  return doors_.contains(host);
}

std::optional<std::string> RendezvousServer::ask(const std::string& host, const std::string& what,
                                                 const std::string& request) {
  const auto answer = std::make_shared<Base::Answer<std::string>>();
  const PlimProtocol::DoorMessage::Ask ask{Base::randomUUID(), request};
  {
    std::lock_guard hold(lock_);
    const auto door = doors_.find(host);
    if (door == doors_.end()) return std::nullopt;
    answers_[ask.id] = answer;
    const bool punches = what == "punch";
    door->second->send(PlimProtocol::JSONWire::encode(PlimProtocol::DoorMessage{
        .punch = punches ? std::optional(ask) : std::nullopt, .review = punches ? std::nullopt : std::optional(ask)}));
  }
  return answer->wait(Base::monotonicClock(), Base::monotonicClock().now() + 10);
}

WebServer::Answer RendezvousServer::answer(const WebServer::Request& request) {
  const std::vector<std::string_view> path = Base::split(request.path, '/');
  if (path.size() < 3 || path[0] != "v1" || path[1] != "hosts") return {404};
  const std::string host(path[2]), what(path.size() > 3 ? path[3] : "");
  if (what.empty() && request.method == "GET") {
    const auto found = whereabouts(host);
    return found ? WebServer::Answer{200, PlimProtocol::JSONWire::encode(*found)} : WebServer::Answer{404};
  }
  if (what.empty() && request.method == "PUT") {
    const auto told = signedBy<PlimProtocol::HostWhereabouts>(host, request.body);
    std::lock_guard hold(lock_);
    if (!told || (hosts_.contains(host) && hosts_[host].at >= told->at)) return {403, "not the host's, or old"};
    hosts_[host] = *told;
    return {204};
  }
  if (what == "turn") {
    if (!signedBy<PlimProtocol::TURNRequest>(host, request.body)) return {403};
    return relay.urls.empty() ? WebServer::Answer{503, "no relay"}
                              : WebServer::Answer{200, PlimProtocol::JSONWire::encode(relay)};
  }
  if (what == "name" && !domain.empty()) {
    const auto asked = signedBy<PlimProtocol::DoorNameRequest>(host, request.body);
    if (!asked) return {403};
    const std::string name = PlimProtocol::MCPRelay::doorName(host, domain);
    publish(name, asked->acme);
    return {200, PlimProtocol::JSONWire::encode(PlimProtocol::DoorNameAnswer{name})};
  }
  if (what == "punch" || what == "review") {
    const std::optional<std::string> said = ask(host, what, request.body);
    return said ? WebServer::Answer{200, *said} : WebServer::Answer{504, "the host does not answer"};
  }
  return {404};
}

void RendezvousServer::door(const WebServer::Request& request, System::Stream& stream) {
  const std::vector<std::string_view> path = Base::split(request.path, '/');
  const std::string host(path.size() == 4 ? path[2] : ""), challenge = Base::hex(Base::randomBytes(16));
  const auto peer = std::make_shared<WebSocketPeer>(request, stream);
  peer->send(PlimProtocol::JSONWire::encode(PlimProtocol::DoorMessage{.challenge = challenge}));
  while (std::optional<std::string> text = peer->receive()) {
    const auto reply = PlimProtocol::JSONWire::decode<PlimProtocol::DoorReply>(*text);
    if (!reply) continue;  // a ping
    std::lock_guard hold(lock_);
    if (reply->proof) {
      const std::string signedText = std::string(PlimProtocol::punchProofPrefix) + challenge;
      const bool isHost = PlimLink::KeyFingerprint::ofKey(reply->proof->key.bytes) == host &&
                          System::signedBy(reply->proof->key.bytes, reply->proof->signature.bytes, signedText);
      if (!isHost) break;
      doors_[host] = peer;
      peer->send(PlimProtocol::JSONWire::encode(PlimProtocol::DoorMessage{.open = true}));
    } else if (reply->answer && answers_.contains(reply->answer->id)) {
      answers_[reply->answer->id]->settle(reply->answer->body);
    }
  }
  std::lock_guard hold(lock_);
  if (doors_.contains(host) && doors_[host] == peer) doors_.erase(host);
}
