#include "plim-host/Host/Credentials.h"

#include <algorithm>

#include "PlimCore/Records/AgentCall.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Door/RemoteDoorFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/PairHost.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimMCP/SignIn/KeyRequest.h"
#include "plim-host/Devices/RemoteDoorNews.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {

Credentials::Credentials(const Ground& ground, const HostSecrets& secrets, PersonAnswers& answers,
                         PlimCore::CardAnswers& history)
    : ground(ground),
      secrets(secrets),
      answers(answers),
      keyFile(ground.folder, logLine),
      keys(ground.wall, keyFile),
      grantFile(ground.folder, logLine),
      grants(ground.policy, ground.wall, grantFile,
             [post = ground.post](const auto& grant) { post(signInStolen(grant.asker)); }),
      mirror(answers.queue, secrets.filter, ground.policy, ground.clock, logLine),
      signIn({.policy = ground.policy,
              .clock = ground.clock,
              .grants = grants,
              .desk = answers.desk,
              .agentKeys = &keys,
              .cards = &history,
              .mirror = &mirror,
              .isPaired =
                  [](const std::string& key) {
                    const PairingStore::Devices paired = PairingStore::known();
                    return std::ranges::find(paired, key, &PlimCore::DeviceRoster::Device::key) != paired.end();
                  }}),
      guard(ground.policy, ground.clock),
      pairFile(ground.folder, logLine),
      pairWindow(ground.policy, ground.clock, ground.wall) {}

void Credentials::equip(PlimMCP::RunnerServices& tools) {
  tools.agentKeys = &keys;
  tools.calls = [this, keep = std::move(tools.calls)](PlimCore::AgentCall call) {
    const std::optional<std::string> grant = PlimMCP::grantOf(call.credential.value_or(""));
    if (grant) grants.use(*grant, call.client);
    keep(std::move(call));
  };
}

void Credentials::extend(PlimMCP::ToolDoor& door, PlimCore::AgentDoor which) {
  const bool isRemote = which == PlimCore::AgentDoor::remote;
  if (isRemote) PlimMCP::addGrants(door, grants);
  PlimMCP::addAgentKeys(door, keys);
  // Cards for new keys are the sign-in's, which a host without a door for agents from elsewhere lacks.
  if (ground.launch.mcpRemotePort != 0) PlimMCP::addKeyRequests(door, signIn, secrets.names);
  if (!isRemote) return;
  PlimMCP::addSignIn(door, signIn);
  PlimMCP::Pairing pairing = PairHost::pairing(pairFile, pairWindow, keys, answers.confirmer, ground.policy);
  pairing.names = secrets.names;
  pairing.remoteURL = RemoteDoorFile::address;
  PlimMCP::addPairing(door, std::move(pairing));
  door.guardWith(guard);
}

}  // namespace plim_host
