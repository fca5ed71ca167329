#pragma once

#include <optional>
#include <string>

#include "Base/Threads/Task.h"
#include "PlimMCP/Approval/PhoneCard.h"
#include "PlimMCP/Pairing/PairClient.h"
#include "System/Crypto/P256.h"

namespace PlimCore {
struct Policy;
}

namespace PlimMCP {
class PhoneConfirmer;
}
namespace System::HTTPS {
class Caller;
}

namespace plim_host {

/// How this machine asks other machines of the person for agent keys.
class PeerHost {
 public:
  /// `hostKey` signs what this machine asks. References outlive the object, which outlives its links.
  PeerHost(System::P256Key hostKey, PlimMCP::PhoneConfirmer& desk, const System::HTTPS::Caller& web,
           const PlimCore::Policy& policy)
      : hostKey_(std::move(hostKey)), desk_(desk), web_(web), policy_(policy) {}

  /// `computer` is this machine's name as the person reads it.
  PlimMCP::PeerLink link(const std::optional<std::string>& computer);
  PlimMCP::PairClient client(const PlimMCP::Peer& peer) const;

  /// By which peers know this machine.
  static std::string selfName(const std::optional<std::string>& computer);
  /// Shows the number that the person has to pick on the peer.
  static PlimMCP::PhoneCard numberCard(const std::string& number, const PlimMCP::Peer& peer);

 private:
  std::optional<PlimMCP::HTTPResponse> send(const PlimMCP::HTTPRequest& request, const std::string& door) const;

  const System::P256Key hostKey_;
  PlimMCP::PhoneConfirmer& desk_;
  const System::HTTPS::Caller& web_;
  const PlimCore::Policy& policy_;
};

}  // namespace plim_host
