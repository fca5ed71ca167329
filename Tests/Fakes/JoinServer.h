#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <optional>

#include "Fakes/TestIdentity.h"
#include "Fakes/WebServer.h"
#include "PlimVault/Book/JoinBox.h"
#include "System/HTTPS/Client.h"

/// The mailboxes of the rendezvous service, over HTTPS.
class JoinServer {
 public:
  /// Answers the ask in the mailbox of that name; missing until the other end has.
  using Device = std::function<std::optional<std::string>(const std::string& id, const std::string& ask)>;

  explicit JoinServer(Device device) : device_(std::move(device)) {}

  std::string address() const { return server_.address(); }
  const System::HTTPS::Client& web() const { return web_; }
  std::vector<WebServer::Request> requests() const { return server_.requests(); }

  std::atomic<int> taken = 204;  ///< the answer to an ask

 private:
  WebServer::Answer answer(const WebServer::Request& request);

  const Device device_;
  std::mutex lock_;
  std::map<std::string, PlimVault::JoinBox> boxes_;  // guarded by lock_
  const TestIdentity files_;
  const System::HTTPS::Client web_{files_.certificate()};
  WebServer server_{[this](const WebServer::Request& request) { return answer(request); }, files_.identity()};
};
