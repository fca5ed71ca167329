#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Reach/Backoff.h"
#include "PlimHost/Door/DoorCertificate.h"
#include "PlimLink/RendezvousPoster.h"
#include "PlimMCP/Door/HTTPDoor.h"
#include "PlimWords/Phrase.h"
#include "System/Net/Server.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// The door for agents elsewhere, under a name of its own in the DNS. A relay carries what they say, encrypted from
/// their client to this host, which keeps the certificate for the name current.
class RelayDoor {
 public:
  /// References outlive it.
  struct Services {
    const PlimCore::Policy& policy;
    const PlimLink::RendezvousPoster& poster;
    const System::HTTPS::Caller& web;
    std::shared_ptr<const PlimMCP::HTTPDoor> door;
    std::function<void(const std::string&)> log;
    /// Agents can come, or cannot for that reason.
    std::function<void(const std::optional<std::string>& why)> state;
  };

  explicit RelayDoor(Services services);

  /// The first of the services it needs that is not set up, by its host; empty when all are.
  static std::string missingService(const PlimCore::Policy& policy);
  /// What a person reads while the relay cannot be reached.
  static PlimWords::Phrase unreached(const PlimCore::Policy& policy, const std::string& why);

  /// Keeps the door open until the running task is stopped.
  void run();

 private:
  void serve(DoorCertificate certificate);
  void open(const DoorCertificate& certificate);
  DoorCertificate usable() const;
  DoorCertificate ordered(const DoorCertificate& certificate) const;
  std::string name(const std::optional<std::string>& proof = std::nullopt) const;

  const Services services_;
  PlimCore::Backoff backoff_;
  std::vector<std::unique_ptr<System::Server>> servers_;  ///< one for each certificate; new agents come to the last
  std::atomic<uint16_t> port_ = 0;                        ///< of that one
};

}  // namespace plim_host
