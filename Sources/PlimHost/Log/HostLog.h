#pragma once

#include "PlimCore/Session/Interfaces.h"

namespace PlimCore {
class AgentDeeds;
class SecretFilter;
}  // namespace PlimCore

namespace plim_host {

/// Writes down every action that was decided: a line in the log, and a deed in the person's history.
class HostLog : public PlimCore::ActionLog {
 public:
  /// Both outlive the log.
  HostLog(const PlimCore::SecretFilter& filter, PlimCore::AgentDeeds& deeds) : filter_(filter), deeds_(deeds) {}

  void record(const PlimCore::Action& action, const PlimCore::Actor& by, const std::optional<std::string>& summary,
              const PlimCore::Admission& outcome, const std::optional<std::string>& failure, double at) override;

 private:
  const PlimCore::SecretFilter& filter_;
  PlimCore::AgentDeeds& deeds_;
};

}  // namespace plim_host
