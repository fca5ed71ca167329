#include "plim-host/Host/FileExchange.h"

#include "PlimCore/Records/AgentDeeds.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "plim-host/Loop/AgentSeen.h"

namespace plim_host {

FileExchange::FileExchange(const Ground& ground, const PlimCore::SessionCore& core, const PlimCore::AgentDeeds& deeds)
    : disk(ground.policy),
      links(disk, ground.clock, ground.policy,
            {.arrived =
                 [post = ground.post](const std::string& path, size_t bytes) {
                   logLine("files: " + std::to_string(bytes) + " bytes arrived at " + path);
                   post(agentSeen({.acted = {"remote", "fileArrived", std::nullopt}}));
                 },
             .areStopped = [&core] { return core.agentsStopped(); },
             .mayBeAgents = [&deeds](double at) { return deeds.mayHaveWorked(at); }}) {}

void FileExchange::equip(PlimMCP::RunnerServices& tools) {
  if (tools.door == PlimCore::AgentDoor::remote) tools.files = &links;
}

void FileExchange::extend(PlimMCP::ToolDoor& door, PlimCore::AgentDoor which) {
  if (which != PlimCore::AgentDoor::remote) return;
  disk.makeShares(logLine);
  PlimMCP::addFileLinks(door, links);
}

}  // namespace plim_host
