#include "System/Net/Socket.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>

#include <cstring>
#include <thread>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "System/Poll.h"

namespace System {
namespace {

using Base::Descriptor;

/// What a name leads to, or why it leads nowhere.
struct Found {
  std::vector<sockaddr_storage> addresses;
  int failure = 0;
};

Found lookUp(const std::string& host, uint16_t port, int flags) {
  addrinfo hints{.ai_flags = flags | AI_NUMERICSERV, .ai_family = AF_UNSPEC, .ai_socktype = SOCK_STREAM};
  addrinfo* first = nullptr;
  Found found;
  found.failure = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &first);
  if (found.failure) return found;
  for (addrinfo* each = first; each; each = each->ai_next) {
    std::memcpy(&found.addresses.emplace_back(), each->ai_addr, each->ai_addrlen);
  }
  freeaddrinfo(first);
  return found;
}

/// The system's search for a name cannot be ended, so it has a thread that nobody waits for longer than the limit.
Found lookUpWithin(const std::string& host, uint16_t port, const Limit& limit) {
  if (Found found = lookUp(host, port, AI_NUMERICHOST); !found.failure) return found;
  auto answer = std::make_shared<Base::Answer<Found>>();
  std::thread([=] { answer->settle(lookUp(host, port, AI_ADDRCONFIG)); }).detach();
  std::optional<Found> found =
      limit.clock ? answer->wait(*limit.clock, limit.moment, limit.stop) : answer->wait(limit.stop);
  if (found) return *found;
  if (limit.stopped()) throw NetStopped("The search for " + host + " was stopped.");
  throw NetTimeout("The address of " + host + " was not found in time.");
}

socklen_t lengthOf(const sockaddr_storage& address) {
  return address.ss_family == AF_INET6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in);
}

std::string nameOf(const Address& address) { return address.host + " port " + std::to_string(address.port); }

/// A peer that vanished without a word, as when this machine slept or changed its network, is noticed after about two
/// minutes, also while nothing is sent.
void noticeVanishedPeer(int socket) {
  const auto set = [&](int option, int value) { setsockopt(socket, IPPROTO_TCP, option, &value, sizeof value); };
  const int yes = 1;
  setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &yes, sizeof yes);
  set(TCP_KEEPIDLE, 60);
  set(TCP_KEEPINTVL, 15);
  set(TCP_KEEPCNT, 4);
  set(TCP_USER_TIMEOUT, 120'000);  // milliseconds
}

/// The connection, or the number of what went wrong.
std::unique_ptr<Socket> tryConnect(const sockaddr_storage& address, const Limit& limit, int& failure) {
  Descriptor socket(::socket(address.ss_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  failure = 0;
  noticeVanishedPeer(socket.get());
  if (!socket || ::connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), lengthOf(address)) < 0) {
    failure = errno;
  }
  if (failure && failure != EINPROGRESS) return nullptr;
  auto stream = std::make_unique<Socket>(std::move(socket), addressOf(address));
  stream->waitUntil(POLLOUT, limit);
  socklen_t size = sizeof failure;
  getsockopt(stream->descriptor(), SOL_SOCKET, SO_ERROR, &failure, &size);
  return failure ? nullptr : std::move(stream);
}

}  // namespace

sockaddr_un localAddress(const Base::Path& socket) {
  sockaddr_un address{.sun_family = AF_UNIX};
  const std::string path = socket;
  if (path.size() >= sizeof address.sun_path) throw NetError("The path " + path + " is too long for a socket.");
  path.copy(address.sun_path, path.size());
  return address;
}

Address addressOf(const sockaddr_storage& address) {
  if (address.ss_family == AF_UNIX) return {"this machine", 0};
  char text[INET6_ADDRSTRLEN] = "";
  if (address.ss_family == AF_INET6) {
    const auto& six = reinterpret_cast<const sockaddr_in6&>(address);
    inet_ntop(AF_INET6, &six.sin6_addr, text, sizeof text);
    return {text, ntohs(six.sin6_port)};
  }
  const auto& four = reinterpret_cast<const sockaddr_in&>(address);
  inet_ntop(AF_INET, &four.sin_addr, text, sizeof text);
  return {text, ntohs(four.sin_port)};
}

Socket::Socket(Descriptor socket, Address peer) : socket_(std::move(socket)), peer_(std::move(peer)) {
  int yes = 1;
  setsockopt(socket_.get(), IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
}

void Socket::fail(int number) const {
  if (closed_) throw NetStopped("The connection to " + nameOf(peer_) + " was closed.");
  throw NetError(because("The connection to " + nameOf(peer_) + " broke", number));
}

void Socket::waitUntil(short ready, const Limit& limit) const {
  pollfd watched{socket_.get(), ready, 0};
  switch (waitFor({&watched, 1}, limit)) {
    case Woken::ready:
      return;
    case Woken::late:
      throw NetTimeout("The peer " + nameOf(peer_) + " took too long.");
    case Woken::stopped:
      throw NetStopped("Waiting for " + nameOf(peer_) + " was stopped.");
  }
}

std::optional<size_t> Socket::readNow(std::span<char> into) {
  ssize_t count = retried([&] { return recv(socket_.get(), into.data(), into.size(), MSG_DONTWAIT); });
  if (count < 0 && errno == EAGAIN) return std::nullopt;
  if (count < 0) fail(errno);
  if (count == 0 && closed_) fail(0);
  return static_cast<size_t>(count);
}

size_t Socket::read(std::span<char> into, const Limit& limit) {
  while (true) {
    if (std::optional<size_t> count = readNow(into)) return *count;
    waitUntil(POLLIN, limit);
  }
}

size_t Socket::writeNow(std::string_view bytes) {
  ssize_t count = retried([&] { return send(socket_.get(), bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL); });
  if (count < 0 && errno != EAGAIN) fail(errno);
  return count < 0 ? 0 : static_cast<size_t>(count);
}

void Socket::write(std::string_view bytes, const Limit& limit) {
  while (true) {
    bytes.remove_prefix(writeNow(bytes));
    if (bytes.empty()) return;
    waitUntil(POLLOUT, limit);
  }
}

void Socket::finish() { shutdown(socket_.get(), SHUT_WR); }

void Socket::close() {
  closed_ = true;
  shutdown(socket_.get(), SHUT_RDWR);
}

std::unique_ptr<Stream> connect(const Base::Path& socket) {
  const sockaddr_un address = localAddress(socket);
  Descriptor made(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
  if (!made ||
      retried([&] { return ::connect(made.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address); }) < 0) {
    throw NetError(because("Nobody answers at " + socket.string(), errno));
  }
  return std::make_unique<Socket>(std::move(made), Address{"this machine", 0});
}

std::unique_ptr<Stream> connect(const std::string& host, uint16_t port, const Limit& limit) {
  Found found = lookUpWithin(host, port, limit);
  std::string target = nameOf({host, port});
  if (found.failure) throw NetError("No connection to " + target + ": " + gai_strerror(found.failure) + ".");
  int failure = 0;
  for (const sockaddr_storage& each : found.addresses) {
    if (std::unique_ptr<Socket> stream = tryConnect(each, limit, failure)) return stream;
  }
  throw NetError(because("No connection to " + target, failure));
}

}  // namespace System
