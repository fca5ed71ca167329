#pragma once

#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Person/MachineFile.h"
#include "PlimMCP/Door/TokenGuard.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/Pairing/PairWindow.h"
#include "PlimMCP/SignIn/Grants.h"
#include "PlimMCP/SignIn/SignIn.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"

namespace plim_host {

struct HostSecrets;
struct PersonAnswers;

/// With what agents come in, and how they get it: agent keys, sign-ins from elsewhere, other machines of the person.
struct Credentials : Capability {
  Credentials(const Ground& ground, const HostSecrets& secrets, PersonAnswers& answers, PlimCore::CardAnswers& history);

  void equip(PlimMCP::RunnerServices& tools) override;
  void extend(PlimMCP::ToolDoor& door, PlimCore::AgentDoor which) override;

  const Ground& ground;
  const HostSecrets& secrets;
  PersonAnswers& answers;
  AgentKeyFile keyFile;
  PlimMCP::KeyBook keys;
  GrantFile grantFile;
  PlimMCP::Grants grants;
  PlimMCP::CardMirror mirror;
  PlimMCP::SignIn signIn;
  PlimMCP::TokenGuard guard;
  PairFile pairFile;
  PlimMCP::PairWindow pairWindow;
};

}  // namespace plim_host
