#pragma once

#include <memory>

#include "PlimHost/Handoff/KeychainHandoffShelf.h"
#include "PlimHost/Keys/HandoffKeyFile.h"
#include "PlimHost/Person/MachineFile.h"
#include "PlimHost/Person/PeerHost.h"
#include "PlimMCP/HandoffDoor/Handoffs.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"

namespace plim_host {

struct Credentials;
struct HostSecrets;
struct PersonAnswers;

/// Secrets that other programs of this machine have moved between the vault and their own keeping.
struct HostHandoffs : Capability {
  HostHandoffs(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers, Credentials& credentials);
  ~HostHandoffs() override;

  void extend(PlimMCP::ToolDoor& door, PlimCore::AgentDoor which) override;

  const Ground& ground;
  const std::unique_ptr<Desktop::Keyring> keyring;
  KeychainHandoffShelf shelf;
  HandoffKeyFile keyFile;
  PlimMCP::HandoffKeys keys;
  RecordFile<PlimMCP::HandoffKeyUnwritten> unwritten;
  PeerFile peerFile;
  const std::unique_ptr<PeerHost> peers;  ///< missing when the host has no key with which peers could know it
  PlimMCP::Handoffs handoffs;
};

}  // namespace plim_host
