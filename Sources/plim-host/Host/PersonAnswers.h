#pragma once

#include <atomic>

#include "PlimHost/Approval/ApprovalQueueNet.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "System/Processes/Programs.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"

namespace plim_host {

struct HostReports;
struct HostSecrets;

/// How the person is asked, and what they answered and no call has used yet. Open cards end with it.
struct PersonAnswers : Capability {
  /// `history` keeps what was answered.
  PersonAnswers(const Ground& ground, const HostSecrets& secrets, HostReports& reports, PlimCore::CardAnswers& history);

  void equip(PlimMCP::RunnerServices& tools) override;

  /// Whether an agent started the program. The one who knows sets it, before agents come in.
  std::function<bool(pid_t)> isAgents = System::isInAgentShell;
  /// Whether somebody has the cards that are shown. The host's loop keeps it.
  std::atomic<bool> seen = false;
  PlimCore::YesBook yeses;
  ApprovalQueueNet queue;
  PlimMCP::CardDesk desk;
  PlimMCP::PhoneConfirmer confirmer;
};

}  // namespace plim_host
