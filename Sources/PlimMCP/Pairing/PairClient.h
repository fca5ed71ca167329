#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "PlimMCP/Door/HTTPRequest.h"
#include "PlimMCP/Door/HTTPResponse.h"
#include "PlimMCP/Pairing/PairNumber.h"
#include "PlimMCP/Pairing/PairRequest.h"
#include "PlimMCP/Pairing/Pairs.h"

namespace PlimCore {
struct ToolPolicy;
}

namespace PlimMCP {

/// Asks a peer's door for an agent key. Any thread may use one client.
struct PairClient {
  struct Done {
    std::string keyID;
    std::string pair;                   ///< this machine's id in the peer's book
    std::optional<std::string> mcpURL;  ///< the peer's address for agents
    bool already = false;               ///< the peer had the key before
    bool operator==(const Done&) const = default;
  };
  /// One of the peer's error codes, or "unreachable", "unsigned", "bad_reply", "other_door".
  struct Failure {
    std::string code;
    std::optional<int64_t> retryAfter = {};  ///< seconds until the peer asks its person again
    std::string note = {};                   ///< the peer's own sentence
    bool operator==(const Failure&) const = default;
  };
  struct Ask {
    std::string name;  ///< by which this machine wants to be known
    std::string agent;
    AgentKeys::Reach reach;
    std::string keySHA256;  ///< of the key's secret, in lower-case hexadecimal
  };

  std::string hostKey;  ///< this machine's, in X9.63 form
  std::string door;     ///< the host in the address of the peer's door
  PairNumber::SHA256 sha256;
  std::function<std::optional<std::string>(const std::string& message)> sign;
  std::function<std::optional<HTTPResponse>(const HTTPRequest&)> send;  ///< to the peer's door

  /// `shown` puts the number before the person, who has to pick it for the other machine; it does not wait for them.
  std::variant<Done, Failure> ask(const Ask& ask, const std::function<void(const std::string& number)>& shown) const;

  /// How long `send` waits for the answer to that request, in seconds.
  static double wait(const HTTPRequest& request, const PlimCore::ToolPolicy& policy);
};

/// How a hand-off reaches other machines.
struct PeerLink {
  std::string selfName;  ///< this machine's, for its peers
  std::function<PairClient(const Peer&)> client;
  /// Shows the person the number to pick on the peer, for as long as what it gives lives; returns at once.
  std::function<std::shared_ptr<void>(const std::string& number, const Peer&)> shown;

  /// The status with which this machine's door passes a failure on.
  static int status(std::string_view code);
};

}  // namespace PlimMCP
