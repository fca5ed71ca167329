#pragma once

#include <memory>
#include <string>

#include "Base/Files/Files.h"
#include "System/Net/Stream.h"

namespace System {

/// The connection ended, or was never made.
struct WebSocketClosed : NetError {
  WebSocketClosed(const std::string& what, int code) : NetError(what), code(code) {}
  int code;  ///< with which the server closed it; 0 without one
};

/// A client's WebSocket for text messages. It connects by itself; one thread may receive while others send.
class WebSocket {
 public:
  static constexpr int goingAway = 1001;

  /// `authorities` is a PEM file of the certificates that the server is checked against, in place of the system's.
  explicit WebSocket(const std::string& url, const Base::Path& authorities = {});
  /// Closes it with the code for a client that leaves.
  ~WebSocket();

  /// The next message; waits for the connection too. Throws WebSocketClosed, NetTimeout and NetStopped.
  std::string receive(const Limit& limit = {});
  /// Returns at once; dropped once the connection has ended.
  void send(std::string text);

 private:
  class Connection;
  std::unique_ptr<Connection> connection_;
};

}  // namespace System
