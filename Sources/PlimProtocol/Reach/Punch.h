#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimProtocol/Reach/UDPEndpoint.h"

/// How a device elsewhere and the host find a way through their routers. The rendezvous service carries what they say,
/// over a line that the host keeps open to it: the door.
namespace PlimProtocol {

struct PunchRequest {
  UDPEndpoint seen;                     ///< the device's socket, as a STUN server sees it
  std::optional<UDPEndpoint> alsoSeen;  ///< the same, as another one does
  Base::Data token;                     ///< of its probes
  int64_t at = 0;                       ///< seconds since 1970

  /// Why the request cannot be used; missing when it can.
  std::optional<std::string> unusable() const;
  /// How the device's router gives out its ports, for the log.
  std::string carrier() const;
  bool operator==(const PunchRequest&) const = default;
};
BASE_JSON(PunchRequest);

struct PunchAnswer {
  std::vector<UDPEndpoint> endpoints;  ///< where the host can be tried
  std::optional<UDPEndpoint> relay;
  std::optional<std::string> refused;  ///< why the host does nothing
  bool operator==(const PunchAnswer&) const = default;
};
BASE_JSON(PunchAnswer);

/// From the rendezvous service to the host; one message may carry several.
struct DoorMessage {
  struct Ask {
    std::string id;
    std::string request;
    bool operator==(const Ask&) const = default;
  };

  std::optional<std::string> challenge;  ///< to be signed
  std::optional<bool> open;
  std::optional<Ask> punch;   ///< a signed PunchRequest
  std::optional<Ask> review;  ///< a sealed letter
  bool operator==(const DoorMessage&) const = default;
};
BASE_JSON(DoorMessage::Ask);
BASE_JSON(DoorMessage);

/// From the host to the service: one of the two.
struct DoorReply {
  struct Proof {
    Base::Data key;
    Base::Data signature;
    bool operator==(const Proof&) const = default;
  };
  struct Answer {
    std::string id;  ///< the ask's
    std::string body;
    bool operator==(const Answer&) const = default;
  };

  std::optional<Proof> proof;
  std::optional<Answer> answer;
  bool operator==(const DoorReply&) const = default;
};
BASE_JSON(DoorReply::Proof);
BASE_JSON(DoorReply::Answer);
BASE_JSON(DoorReply);

/// Stands before a challenge when the host signs it, so that the signature counts for nothing else.
constexpr std::string_view punchProofPrefix = "plim-punch";

}  // namespace PlimProtocol
