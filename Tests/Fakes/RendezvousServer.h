#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "Fakes/WebSocketPeer.h"
#include "PlimLink/SignedRecord.h"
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
  std::optional<PlimProtocol::HostWhereabouts> whereabouts(const std::string& host) const;
  bool isOpen(const std::string& host) const;
  /// Asks the host over its door, as for a device; missing without a door, or when the host does not answer.
  std::optional<std::string> ask(const std::string& host, const std::string& what, const std::string& request);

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

  WebServer::Answer answer(const WebServer::Request& request);

  void door(const WebServer::Request& request, System::Stream& stream);

  mutable std::mutex lock_;
  std::map<std::string, PlimProtocol::HostWhereabouts> hosts_;  // guarded by lock_, as what follows
  std::map<std::string, std::shared_ptr<WebSocketPeer>> doors_;
  std::map<std::string, std::shared_ptr<Base::Answer<std::string>>> answers_;
  WebServer server_;  // ends first
};
