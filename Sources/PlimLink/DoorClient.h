#pragma once

#include <functional>
#include <string>

#include "Base/Files/Files.h"
#include "PlimProtocol/Reach/Punch.h"

namespace PlimCore {
struct LinkPolicy;
}

namespace PlimLink {

/// The host's door at the rendezvous service: a WebSocket on which the service asks on behalf of devices elsewhere.
struct DoorClient {
  using Answer = std::function<std::string(const std::string& request)>;

  std::string url;
  const PlimCore::LinkPolicy& policy;
  std::function<PlimProtocol::DoorReply::Proof(const std::string& bytes)> prove;  ///< may throw
  // The asks are answered side by side, each on a thread of its own.
  Answer punch;
  Answer review;
  std::function<void(const std::string&)> log;
  Base::Path authorities = {};  ///< a PEM file, in place of the system's

  /// Keeps it open until the running task is stopped.
  void run() const;
};

}  // namespace PlimLink
