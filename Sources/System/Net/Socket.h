#pragma once

#include <sys/socket.h>
#include <sys/un.h>

#include <atomic>
#include <string>

#include "Base/Files/Files.h"
#include "System/Net/Stream.h"

namespace System {

Address addressOf(const sockaddr_storage& address);
/// Throws NetError when the path is too long for a socket.
sockaddr_un localAddress(const Base::Path& socket);

/// A plain connection, by TCP or within this machine.
class Socket : public Stream {
 public:
  Socket(Base::Descriptor socket, Address peer);

  size_t read(std::span<char> into, const Limit& limit) override;
  std::optional<size_t> readNow(std::span<char> into) override;
  void write(std::string_view bytes, const Limit& limit) override;
  void finish() override;
  void close() override;
  Address peer() const override { return peer_; }
  int descriptor() const override { return socket_.get(); }

  /// Sends as much as goes without a wait, which may be nothing.
  size_t writeNow(std::string_view bytes);
  /// Waits until the socket can be read or written (POLLIN, POLLOUT). Throws NetTimeout or NetStopped.
  void waitUntil(short ready, const Limit& limit) const;

 private:
  [[noreturn]] void fail(int number) const;

  const Base::Descriptor socket_;
  const Address peer_;
  std::atomic<bool> closed_ = false;
};

}  // namespace System
