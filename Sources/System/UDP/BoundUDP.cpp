#include "System/UDP/BoundUDP.h"

#include <sys/socket.h>

#include <algorithm>
#include <cerrno>

#include "System/Poll.h"
#include "System/UDP/UDPSocket.h"

namespace System::BoundUDP {
namespace {

[[noreturn]] void fail(const std::string& what) { throw Failure("socket: " + what + std::to_string(errno)); }

Base::Descriptor socketTo(const Question& question) {
  Base::Descriptor made(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  if (!made) fail("open: ");
  const std::string& name = question.interface;
  if (setsockopt(made.get(), SOL_SOCKET, SO_BINDTODEVICE, name.c_str(), static_cast<socklen_t>(name.size())) < 0) {
    fail("bind to " + name + ": ");
  }
  const std::optional<sockaddr_in> server = socketAddress(question.host, question.port);
  if (!server) throw Failure("socket: address " + question.host);
  if (connect(made.get(), reinterpret_cast<const sockaddr*>(&*server), sizeof *server) < 0) {
    fail("connect " + question.host + ": ");
  }
  return made;
}

}  // namespace

std::string exchange(const Question& question) {
  const Base::Descriptor socket = socketTo(question);
  double wait = question.firstWait;
  for (int64_t left = std::max<int64_t>(question.tries, 1); left > 0; left--, wait *= 2) {
    const ssize_t sent = send(socket.get(), question.bytes.data(), question.bytes.size(), 0);
    if (sent < 0 && errno == ECONNREFUSED) throw NoAnswer();
    if (sent != static_cast<ssize_t>(question.bytes.size())) fail("send: ");
    pollfd watched[] = {{socket.get(), POLLIN, 0}};
    const Woken woken = waitFor(watched, Limit::in(wait));
    if (woken == Woken::stopped) break;
    if (woken == Woken::late) continue;
    char answer[548];
    const ssize_t count = recv(socket.get(), answer, sizeof answer, 0);
    if (count > 0) return {answer, static_cast<size_t>(count)};
    if (count < 0 && errno == ECONNREFUSED) break;
  }
  throw NoAnswer();
}

}  // namespace System::BoundUDP
