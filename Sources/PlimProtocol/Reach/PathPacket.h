#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace PlimProtocol {

/// What a datagram at the host's public port is.
struct PathPacket {
  enum class Kind {
    quic,   ///< anything else
    probe,  ///< asks whether a path works
    pong,   ///< answers a probe, with its token and number
    stun    ///< an answer to a question for this machine's public address
  };
  static constexpr size_t size = 29, tokenSize = 16;

  Kind kind = Kind::quic;
  std::string token;  ///< of a probe or pong: names the device
  uint64_t tx = 0;    ///< of a probe or pong: the prober's number

  static std::string newToken();
  /// The datagram of a probe or pong.
  std::string bytes() const;
  static PathPacket read(std::string_view datagram);
  bool operator==(const PathPacket&) const = default;
};

}  // namespace PlimProtocol
