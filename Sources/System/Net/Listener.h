#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "Base/Files/Files.h"
#include "System/Limit.h"
#include "System/Net/Identity.h"
#include "System/Net/Stream.h"

namespace System {

/// Takes TCP connections at one address of this machine; with an identity they speak TLS, at least version 1.2. Or
/// those of programs on this machine, at a socket in a folder.
class Listener {
 public:
  /// Listens at once; port 0 lets the system choose one. Throws NetError, as when another program has the port.
  Listener(const std::string& address, uint16_t port, std::optional<Identity> identity = std::nullopt);
  /// In the place of a socket that an earlier listener left there. Throws NetError.
  explicit Listener(const Base::Path& socket);
  ~Listener();

  uint16_t port() const { return port_; }
  /// Takes connections of this account's programs and of root's alone; others are closed at once.
  void onlyOwn() { onlyOwn_ = true; }
  /// The next connection. The TLS greetings are exchanged by its first read or write, so that a slow peer holds up
  /// nobody else. Throws NetTimeout when the limit came first, NetStopped when stopped or closed, and NetError.
  std::unique_ptr<Stream> accept(const Limit& limit = {});
  /// The same without any wait; null when nobody has come.
  std::unique_ptr<Stream> acceptNow();
  /// No more connections; who waits for one goes on at once. Those that were made live on.
  void close();

  /// Readable when somebody has come.
  int descriptor() const { return socket_.get(); }

 private:
  Base::Descriptor socket_;
  uint16_t port_ = 0;
  bool onlyOwn_ = false;
  std::optional<Identity> identity_;
};

}  // namespace System
