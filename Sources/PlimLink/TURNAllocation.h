#pragma once

#include <functional>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimLink/TURN.h"

namespace PlimCore {
struct LinkPolicy;
}

namespace PlimLink {

/// An address at a relay through which devices reach this machine. It sends nothing itself: each call gives what is to
/// be done. Times are seconds on one clock.
class TURNAllocation {
 public:
  using UDPEndpoint = PlimProtocol::UDPEndpoint;

  struct Credentials {
    std::string username;
    std::string password;
  };

  /// A datagram for the relay.
  struct Send {
    std::string bytes;
    bool operator==(const Send&) const = default;
  };
  /// Devices reach this machine there from now on.
  struct Relayed {
    UDPEndpoint address;
    bool operator==(const Relayed&) const = default;
  };
  /// A datagram that a device sent through the relay.
  struct Data {
    std::string bytes;
    UDPEndpoint from;
    bool operator==(const Data&) const = default;
  };
  /// For the log; it goes on.
  struct Note {
    std::string text;
    bool operator==(const Note&) const = default;
  };
  /// It is over.
  struct Failed {
    std::string why;
    bool operator==(const Failed&) const = default;
  };
  using Event = std::variant<Send, Relayed, Data, Note, Failed>;
  using Events = std::vector<Event>;

  /// The settings outlive it. `newID` gives 12 random bytes.
  TURNAllocation(UDPEndpoint server, Credentials credentials, const PlimCore::LinkPolicy& policy,
                 std::function<std::string()> newID);

  Events start(double now);
  /// A datagram came from the relay.
  Events heard(std::string_view datagram, double now);
  /// To be called steadily.
  Events tick(double now);
  /// Lets a device send through the relay, at once or as soon as there is an address.
  Events permit(const std::string& peer, double now);
  /// What to send to the relay so that a device gets the datagram; missing without an address.
  std::optional<std::string> send(std::string_view payload, const UDPEndpoint& to) const;
  /// Gives the address back.
  Events release(double now);

  const UDPEndpoint& server() const { return server_; }
  const std::optional<UDPEndpoint>& relayed() const { return relayed_; }

 private:
  /// A request without an answer.
  struct Pending {
    TURN::Method method;
    TURN::Attributes attributes;  ///< without those that prove who asks
    std::optional<std::string> peer;
    double sentAt = 0;
    int64_t tries = 1;
  };

  Event ask(TURN::Method method, TURN::Attributes attributes, std::optional<std::string> peer, double now);
  std::string encode(const Pending& request, const std::string& id) const;
  Events askPermission(const std::string& peer, double now);
  Events succeeded(const Pending& request, const TURN::Message& answer, double now);
  Events refused(const Pending& request, const TURN::Message& answer, double now);
  Events retry(double now);
  Event fail(std::string why);

  const UDPEndpoint server_;
  const Credentials credentials_;
  const PlimCore::LinkPolicy& policy_;
  const std::function<std::string()> newID_;
  std::optional<std::string> realm_, nonce_, key_;
  std::map<std::string, Pending> pending_;  ///< by the request's id
  std::optional<UDPEndpoint> relayed_;
  double expires_ = std::numeric_limits<double>::infinity();
  std::map<std::string, std::optional<double>> permissions_;  ///< devices, with the time of the last grant
  bool isFailed_ = false;
};

}  // namespace PlimLink
