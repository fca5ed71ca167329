#pragma once

#include <string>

#include "Base/Text/Bytes.h"
#include "System/Loop.h"
#include "System/UDP/UDPSocket.h"

/// Tells whoever asks under which address it sees them.
class STUNServer {
 public:
  explicit STUNServer(const std::string& address = "127.0.0.1", uint16_t port = 0);

  uint16_t port() const { return socket_.port(); }

 private:
  void answer(const System::UDPSocket::Packet& packet);

  System::UDPSocket socket_;
  System::Loop loop_{"stun"};
};
