#pragma once

#include "PlimHost/Files/FileDisk.h"
#include "PlimMCP/Files/FileLinks.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"

namespace PlimCore {
class AgentDeeds;
class SessionCore;
}  // namespace PlimCore

namespace plim_host {

/// Files that agents from elsewhere take and bring.
struct FileExchange : Capability {
  FileExchange(const Ground& ground, const PlimCore::SessionCore& core, const PlimCore::AgentDeeds& deeds);

  void equip(PlimMCP::RunnerServices& tools) override;
  void extend(PlimMCP::ToolDoor& door, PlimCore::AgentDoor which) override;

  FileDisk disk;
  PlimMCP::FileLinks links;
};

}  // namespace plim_host
