#include "System/Net/Listener.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>

#include "System/Net/Socket.h"
#include "System/Net/SocketOwner.h"
#include "System/Net/TLS.h"
#include "System/Poll.h"

namespace System {
namespace {

using Base::Descriptor;

sockaddr_storage numeric(const std::string& host, uint16_t port) {
  sockaddr_storage address{};
  auto& four = reinterpret_cast<sockaddr_in&>(address);
  auto& six = reinterpret_cast<sockaddr_in6&>(address);
  if (inet_pton(AF_INET, host.c_str(), &four.sin_addr) == 1) {
    four.sin_family = AF_INET;
    four.sin_port = htons(port);
  } else if (inet_pton(AF_INET6, host.c_str(), &six.sin6_addr) == 1) {
    six.sin6_family = AF_INET6;
    six.sin6_port = htons(port);
  } else {
    throw NetError("Nobody can listen at " + host + ": it is no address in numbers.");
  }
  return address;
}

/// Root may do anything anyway, and containers on this machine's network call as it.
bool isOwn(const Address& peer, uint16_t port) {
  const std::optional<uid_t> owner = ownerOfSocket(peer.host, static_cast<uint16_t>(peer.port), port);
  return owner == getuid() || owner == 0u;
}

/// Connections that wait to be taken.
constexpr int backlog = 128;

}  // namespace

Listener::Listener(const std::string& address, uint16_t port, std::optional<Identity> identity)
    : identity_(std::move(identity)) {
  sockaddr_storage place = numeric(address, port);
  socket_ = Descriptor(socket(place.ss_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  int yes = 1;
  setsockopt(socket_.get(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  socklen_t size = place.ss_family == AF_INET6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in);
  if (!socket_ || bind(socket_.get(), reinterpret_cast<sockaddr*>(&place), size) < 0 ||
      listen(socket_.get(), backlog) < 0) {
    std::string name = "Port " + std::to_string(port) + " of " + address;
    if (errno == EADDRINUSE) throw NetError(name + " is taken by another program.");
    throw NetError(because(name + " cannot be listened at", errno));
  }
  getsockname(socket_.get(), reinterpret_cast<sockaddr*>(&place), &size);
  port_ = addressOf(place).port;
}

Listener::Listener(const Base::Path& socket) {
  const sockaddr_un place = localAddress(socket);
  socket_ = Descriptor(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  unlink(socket.c_str());
  if (!socket_ || bind(socket_.get(), reinterpret_cast<const sockaddr*>(&place), sizeof place) < 0 ||
      listen(socket_.get(), backlog) < 0) {
    throw NetError(because(socket.string() + " cannot be listened at", errno));
  }
}

Listener::~Listener() = default;

std::unique_ptr<Stream> Listener::acceptNow() {
  sockaddr_storage peer{};
  Descriptor socket;
  do {
    socklen_t size = sizeof peer;
    socket = Descriptor(retried([&] {
      return accept4(socket_.get(), reinterpret_cast<sockaddr*>(&peer), &size, SOCK_CLOEXEC | SOCK_NONBLOCK);
    }));
    if (!socket) {
      // Whoever came may have gone again.
      if (errno == EAGAIN || errno == ECONNABORTED) return nullptr;
      if (errno == EINVAL) throw NetStopped("Port " + std::to_string(port_) + " is not listened at any more.");
      throw NetError(because("A connection at port " + std::to_string(port_) + " cannot be taken", errno));
    }
  } while (onlyOwn_ && !isOwn(addressOf(peer), port_));
  auto stream = std::make_unique<Socket>(std::move(socket), addressOf(peer));
  if (identity_) return encrypted(std::move(stream), *identity_);
  return stream;
}

std::unique_ptr<Stream> Listener::accept(const Limit& limit) {
  while (true) {
    if (std::unique_ptr<Stream> stream = acceptNow()) return stream;
    pollfd watched{socket_.get(), POLLIN, 0};
    Woken woken = waitFor({&watched, 1}, limit);
    if (woken == Woken::late) throw NetTimeout("Nobody connected to port " + std::to_string(port_) + " in time.");
    if (woken == Woken::stopped) throw NetStopped("Waiting at port " + std::to_string(port_) + " was stopped.");
  }
}

void Listener::close() { shutdown(socket_.get(), SHUT_RDWR); }

}  // namespace System
