#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimCore/Session/Interfaces.h"
#include "PlimProtocol/Messages/AgentNotices.h"

namespace PlimCore {
class AgentDeeds;
class SecretFilter;
class VaultUses;
}  // namespace PlimCore

namespace plim_host {

/// An agent at work, as the person is shown it.
struct AgentSight {
  PlimProtocol::AgentActed acted;
  std::optional<double> waitingUntil = {};  ///< it waits for the person to be done
  bool reading = false;                     ///< it only looked
};

/// Writes down every action that was decided: a line in the log, and a deed in the person's history. Agents at work are
/// told on.
class HostLog : public PlimCore::ActionLog {
 public:
  /// References outlive the log. `tell` returns at once.
  struct Services {
    const PlimCore::SecretFilter& filter;
    PlimCore::AgentDeeds& deeds;
    PlimCore::VaultUses& uses;
    std::function<void(AgentSight)> tell;
  };
  explicit HostLog(Services services) : services_(std::move(services)) {}

  void record(const PlimCore::Action& action, const PlimCore::Actor& by, const std::optional<std::string>& summary,
              const PlimCore::Admission& outcome, const std::optional<std::string>& failure, double at) override;
  /// An agent only read something; `what` is the tool's name.
  void read(const std::string& what, PlimCore::AgentDoor door, const std::optional<std::string>& client);

 private:
  const Services services_;
};

}  // namespace plim_host
