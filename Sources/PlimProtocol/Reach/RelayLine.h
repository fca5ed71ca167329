#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "Base/JSON/Record.h"

/// What the host and the relay for agents elsewhere say to each other, in lines of text.
namespace PlimProtocol {

/// A line that the host reads; without its line feed.
struct RelayLine {
  struct Greeting {
    std::string nonce;  ///< to be signed
    bool operator==(const Greeting&) const = default;
  };
  /// The proof was accepted.
  struct OK {
    std::string name;  ///< under which agents find the host
    bool operator==(const OK&) const = default;
  };
  struct No {
    std::string reason;
    bool operator==(const No&) const = default;
  };
  /// An agent waits for a connection.
  struct Open {
    std::string ticket;
    bool operator==(const Open&) const = default;
  };
  struct Ping {
    bool operator==(const Ping&) const = default;
  };
  struct Pong {
    bool operator==(const Pong&) const = default;
  };

  std::variant<Greeting, OK, No, Open, Ping, Pong> value;

  /// Missing for a line that says nothing known.
  static std::optional<RelayLine> read(std::string_view line);
  bool operator==(const RelayLine&) const = default;

  // The host's own lines, whole.
  static std::string hello(std::string_view key, std::string_view signature);
  static std::string take(std::string_view ticket);
  static constexpr std::string_view pingLine = "ping\n", pongLine = "pong\n";
};

namespace MCPRelay {

/// What the host signs for a hello.
std::string signedBytes(std::string_view nonce);
/// The DNS name of a host's door.
std::string doorName(std::string_view host, std::string_view domain);

}  // namespace MCPRelay

struct DoorNameRequest {
  int64_t at = 0;                   ///< seconds since 1970
  std::optional<std::string> acme;  ///< to be published while the certificate for the name is made
  bool operator==(const DoorNameRequest&) const = default;
};
BASE_JSON(DoorNameRequest);

struct DoorNameAnswer {
  std::string name;
  bool operator==(const DoorNameAnswer&) const = default;
};
BASE_JSON(DoorNameAnswer);

}  // namespace PlimProtocol
