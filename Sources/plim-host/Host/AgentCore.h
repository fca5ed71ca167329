#pragma once

#include "Desktop/Input/PersonInput.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Log/HostLog.h"
#include "PlimHost/Settings/CommandLeave.h"
#include "PlimHost/Settings/SettingsGuard.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"

namespace plim_host {

struct AgentDesktop;
struct HostRecords;
struct HostReports;
struct HostSecrets;
struct PersonAnswers;

/// Decides what agents may do, and orders and records it. Shell commands that still run end with it.
struct AgentCore : Capability {
  AgentCore(const Ground& ground, HostSecrets& secrets, HostReports& reports, HostRecords& records,
            PersonAnswers& answers, AgentDesktop& desktop);
  ~AgentCore() override;

  void equip(PlimMCP::RunnerServices& tools) override;

  const bool wasStopped;  ///< by the person, before this run
  HostLog log;
  SettingsGuard guard;
  PlimCore::SessionCore core;
  Base::Task restart;                            ///< of the host, for a program that took its own one's place
  std::unique_ptr<System::LocalLine> commands;   ///< of the person, which change what the guard guards
  std::unique_ptr<Desktop::PersonInput> person;  ///< holds agents back
};

}  // namespace plim_host
