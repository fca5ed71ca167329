#include "plim-host/Host/HostHandoffs.h"

#include "Desktop/Keyring/Keyring.h"
#include "Desktop/Session/Session.h"
#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "plim-host/Host/Credentials.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

std::unique_ptr<PeerHost> peerHost(const Ground& ground, PersonAnswers& answers) {
  try {
    return std::make_unique<PeerHost>(System::P256Key::fromPKCS8(ground.launch.identity.key), answers.confirmer,
                                      ground.web, ground.policy);
  } catch (const System::CryptoError&) {
    return nullptr;
  }
}

}  // namespace

HostHandoffs::HostHandoffs(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers, Credentials& credentials)
    : ground(ground),
      keyring(Desktop::makeKeyring()),
      shelf(secrets.filter, *keyring, ground.folder, logLine),
      keyFile(ground.folder, logLine),
      keys(ground.wall, keyFile),
      unwritten(ground.folder, "mcp-handoff-keys-unwritten", logLine),
      peerFile(ground.folder, logLine),
      peers(peerHost(ground, answers)),
      handoffs({.signIn = credentials.signIn,
                .keys = keys,
                .unwritten = unwritten,
                .shelf = shelf,
                .clock = ground.clock,
                .wall = ground.wall,
                .names = secrets.names,
                .remoteURL = RemoteDoorFile::address,
                .peers = peers ? std::optional(PlimMCP::HandoffPeers{PlimMCP::Peers(peerFile),
                                                                     peers->link(Desktop::computerName())})
                               : std::nullopt,
                .selfName = PeerHost::selfName(Desktop::computerName()),
                .openAsks = ServiceCommands::openAsksFile()}) {}

HostHandoffs::~HostHandoffs() = default;

void HostHandoffs::extend(PlimMCP::ToolDoor& door, PlimCore::AgentDoor which) {
  // The cards are the sign-in's, which a host without a door for agents from elsewhere lacks.
  if (which == PlimCore::AgentDoor::local && ground.launch.mcpRemotePort != 0) PlimMCP::addHandoffs(door, handoffs);
}

}  // namespace plim_host
