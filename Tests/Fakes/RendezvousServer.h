#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "Base/Random.h"
#include "Base/Threads/Monitor.h"
#include "Fakes/WebSocketPeer.h"
#include "PlimLink/SignedRecord.h"
#include "PlimProtocol/Reach/Punch.h"
#include "PlimProtocol/Reach/RelayLine.h"
#include "PlimProtocol/Reach/Rendezvous.h"

/// The rendezvous service: keeps where hosts are, holds their doors open and carries devices' requests to them, and
/// gives out the credentials of a relay. It believes only what a host has signed.
class RendezvousServer {
 public:
  explicit RendezvousServer(std::optional<System::Identity> identity = {}, const std::string& address = "127.0.0.1",
                            uint16_t port = 0)
      : server_([this](const auto& request) { return answer(request); }, std::move(identity), address, port,
                [this](const auto& request, auto& stream) { door(request, stream); }) {}

  std::string address() const { return server_.address(); }
  uint16_t port() const { return server_.port(); }

  /// Where a host said it is.
  std::optional<PlimProtocol::HostWhereabouts> whereabouts(const std::string& host) const {
    std::lock_guard hold(lock_);
    const auto found = hosts_.find(host);
    return found == hosts_.end() ? std::nullopt : std::optional(found->second);
  }
  bool isOpen(const std::string& host) const {
    std::lock_guard hold(lock_);
    return doors_.contains(host);
  }
  /// Asks the host over its door, as for a device; missing without a door, or when the host does not answer.
  std::optional<std::string> ask(const std::string& host, const std::string& what, const std::string& request) {
    const auto answer = std::make_shared<Base::Answer<std::string>>();
    const PlimProtocol::DoorMessage::Ask ask{Base::randomUUID(), request};
    {
      std::lock_guard hold(lock_);
      const auto door = doors_.find(host);
      if (door == doors_.end()) return std::nullopt;
      answers_[ask.id] = answer;
      const bool punches = what == "punch";
      door->second->send(PlimProtocol::JSONWire::encode(
          PlimProtocol::DoorMessage{.punch = punches ? std::optional(ask) : std::nullopt,
                                    .review = punches ? std::nullopt : std::optional(ask)}));
    }
    return answer->wait(Base::monotonicClock(), Base::monotonicClock().now() + 10);
  }

  /// Given to every host that asks.
  PlimProtocol::TURNCredentials relay;
  /// The name of a host's door for agents is below it; without one there are no doors.
  std::string domain;
  /// Puts what a host says for its certificate into the DNS, or takes it out.
  std::function<void(const std::string& name, const std::optional<std::string>& proof)> publish = [](const auto&,
                                                                                                     const auto&) {};

 private:
  template <class Record>
  static std::optional<Record> signedBy(const std::string& host, const std::string& body) {
    const auto record = PlimProtocol::JSONWire::decode<PlimProtocol::SignedRecord>(body);
    auto verified = record ? PlimLink::verified<Record>(*record) : std::nullopt;
    if (!verified || verified->key != host) return std::nullopt;
    return std::move(verified->value);
  }

  WebServer::Answer answer(const WebServer::Request& request) {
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

  void door(const WebServer::Request& request, System::Stream& stream) {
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

  mutable std::mutex lock_;
  std::map<std::string, PlimProtocol::HostWhereabouts> hosts_;  // guarded by lock_, as what follows
  std::map<std::string, std::shared_ptr<WebSocketPeer>> doors_;
  std::map<std::string, std::shared_ptr<Base::Answer<std::string>>> answers_;
  WebServer server_;  // ends first
};
