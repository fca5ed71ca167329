#pragma once

#include <memory>

#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"

namespace PlimMCP {
class VaultInputService;
}

namespace plim_host {

struct Credentials;
struct HostSecrets;
struct PersonAnswers;

/// Lets agents from elsewhere have the person type a secret. Only when the vault lies in the separate keychain for
/// that.
class VaultInputHost : public Capability {
 public:
  VaultInputHost(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers, const Credentials& credentials);
  ~VaultInputHost() override;

  void equip(PlimMCP::RunnerServices& tools) override;
  /// The questions of agents whom the person has cut off.
  void endLapsed();

 private:
  const std::unique_ptr<PlimMCP::VaultInputService> service_;
};

}  // namespace plim_host
