#pragma once

#include <netinet/in.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Files/Files.h"
#include "System/Net/Stream.h"

namespace System {

/// An IPv4 UDP socket that never waits. One thread at a time receives; any may send.
class UDPSocket {
 public:
  struct Failure : std::runtime_error {
    using std::runtime_error::runtime_error;
  };

  /// Where a datagram arrived, or where one is to leave: one of this machine's addresses and its interface.
  struct Line {
    std::string address;
    uint32_t interface = 0;
    bool operator==(const Line&) const = default;
  };
  struct Packet {
    std::string_view data;  ///< until the next one is received
    Address from;
    std::optional<Line> line;
  };

  /// `address` is one of this machine's in numbers, "0.0.0.0" for all; port 0 lets the system choose one.
  UDPSocket(const std::string& address, uint16_t port);

  uint16_t port() const { return port_; }
  /// Readable when a datagram has come.
  int descriptor() const { return socket_.get(); }

  /// The next datagram; missing when none has come.
  std::optional<Packet> receive();
  /// Hands on what has come, in order; no more at a time than leaves others their turn.
  template <class Take>
  void receiveSome(Take take) {
    for (int left = 100; left > 0; left--) {
      const std::optional<Packet> packet = receive();
      if (!packet) return;
      take(*packet);
    }
  }
  /// Sends a datagram, from a line when one is given. What cannot be sent is lost, as on the way.
  void send(std::string_view bytes, const Address& to, const std::optional<Line>& line = std::nullopt) const;

 private:
  static constexpr size_t largest = 65'536;

  Base::Descriptor socket_;
  uint16_t port_ = 0;
  std::unique_ptr<char[]> buffer_{new char[largest]};
};

/// The address in the form of the system's calls; missing unless it is IPv4 in numbers.
std::optional<sockaddr_in> socketAddress(const std::string& address, uint16_t port);
Address addressOf(const sockaddr_in& address);

/// One for each address of this machine's networks.
std::vector<UDPSocket::Line> lines();

/// The first IPv4 address that a name leads to, in numbers; waits for the system's search.
std::optional<std::string> ipv4Of(const std::string& name);

}  // namespace System
