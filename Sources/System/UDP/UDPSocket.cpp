#include "System/UDP/UDPSocket.h"

#include <arpa/inet.h>
#include <net/if.h>
#include <netdb.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>

#include "System/Net/LocalAddresses.h"
#include "System/Poll.h"

namespace System {
namespace {

std::string textOf(in_addr address) {
  char text[INET_ADDRSTRLEN] = "";
  inet_ntop(AF_INET, &address, text, sizeof text);
  return text;
}

constexpr size_t lineSize = CMSG_SPACE(sizeof(in_pktinfo));

std::optional<UDPSocket::Line> lineOf(msghdr& message) {
  for (cmsghdr* each = CMSG_FIRSTHDR(&message); each; each = CMSG_NXTHDR(&message, each)) {
    if (each->cmsg_level != IPPROTO_IP || each->cmsg_type != IP_PKTINFO) continue;
    in_pktinfo info;
    std::memcpy(&info, CMSG_DATA(each), sizeof info);
    return UDPSocket::Line{textOf(info.ipi_addr), static_cast<uint32_t>(info.ipi_ifindex)};
  }
  return std::nullopt;
}

/// Asks that the datagram leave from the line; `room` holds the request.
bool attach(msghdr& message, char* room, const UDPSocket::Line& line) {
  in_pktinfo info{.ipi_ifindex = static_cast<int>(line.interface)};
  if (inet_pton(AF_INET, line.address.c_str(), &info.ipi_spec_dst) != 1) return false;
  message.msg_control = room;
  message.msg_controllen = lineSize;
  cmsghdr* header = CMSG_FIRSTHDR(&message);
  *header = {CMSG_LEN(sizeof info), IPPROTO_IP, IP_PKTINFO};
  std::memcpy(CMSG_DATA(header), &info, sizeof info);
  return true;
}

}  // namespace

std::optional<sockaddr_in> socketAddress(const std::string& address, uint16_t port) {
  sockaddr_in made{.sin_family = AF_INET, .sin_port = htons(port)};
  if (inet_pton(AF_INET, address.c_str(), &made.sin_addr) != 1) return std::nullopt;
  return made;
}

Address addressOf(const sockaddr_in& address) { return {textOf(address.sin_addr), ntohs(address.sin_port)}; }

std::vector<UDPSocket::Line> lines() {
  std::vector<UDPSocket::Line> found;
  for (const LocalAddresses::Interface& each : LocalAddresses::interfaces()) {
    found.push_back({each.address, if_nametoindex(each.name.c_str())});
  }
  return found;
}

std::optional<std::string> ipv4Of(const std::string& name) {
  const addrinfo hints{.ai_family = AF_INET, .ai_socktype = SOCK_DGRAM};
  addrinfo* found = nullptr;
  if (getaddrinfo(name.c_str(), nullptr, &hints, &found) != 0 || !found) return std::nullopt;
  const std::unique_ptr<addrinfo, void (*)(addrinfo*)> owned(found, freeaddrinfo);
  return textOf(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr);
}

UDPSocket::UDPSocket(const std::string& address, uint16_t port)
    : socket_(::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
  if (!socket_) throw Failure(std::string("socket: ") + std::strerror(errno));
  const int on = 1, buffer = 4'194'304;  // bursts of video wait there; the system may give less
  setsockopt(socket_.get(), IPPROTO_IP, IP_PKTINFO, &on, sizeof on);
  setsockopt(socket_.get(), SOL_SOCKET, SO_RCVBUF, &buffer, sizeof buffer);
  setsockopt(socket_.get(), SOL_SOCKET, SO_SNDBUF, &buffer, sizeof buffer);
  std::optional<sockaddr_in> own = socketAddress(address, port);
  if (!own) throw Failure("not an IPv4 address: " + address);
  if (bind(socket_.get(), reinterpret_cast<sockaddr*>(&*own), sizeof *own) < 0) {
    throw Failure("bind " + address + ":" + std::to_string(port) + ": " + std::strerror(errno));
  }
  socklen_t length = sizeof *own;
  getsockname(socket_.get(), reinterpret_cast<sockaddr*>(&*own), &length);
  port_ = ntohs(own->sin_port);
}

std::optional<UDPSocket::Packet> UDPSocket::receive() {
  sockaddr_in from{};
  iovec room{buffer_.get(), largest};
  alignas(cmsghdr) char control[lineSize];
  msghdr message{.msg_name = &from,
                 .msg_namelen = sizeof from,
                 .msg_iov = &room,
                 .msg_iovlen = 1,
                 .msg_control = control,
                 .msg_controllen = sizeof control};
  const ssize_t count = retried([&] { return recvmsg(socket_.get(), &message, 0); });
  if (count < 0) return std::nullopt;
  return Packet{{buffer_.get(), static_cast<size_t>(count)}, addressOf(from), lineOf(message)};
}

void UDPSocket::send(std::string_view bytes, const Address& to, const std::optional<Line>& line) const {
  std::optional<sockaddr_in> target = socketAddress(to.host, to.port);
  if (!target) return;
  iovec piece{const_cast<char*>(bytes.data()), bytes.size()};
  alignas(cmsghdr) char control[lineSize] = {};
  msghdr message{.msg_name = &*target, .msg_namelen = sizeof *target, .msg_iov = &piece, .msg_iovlen = 1};
  if (line && !attach(message, control, *line)) return;
  retried([&] { return sendmsg(socket_.get(), &message, 0); });
}

}  // namespace System
