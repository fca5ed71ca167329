#pragma once

#include "PlimHost/Approval/QueueLine.h"
#include "PlimHost/Reports/ApprovalObservationSender.h"
#include "PlimHost/Reports/CallTraceOutbox.h"
#include "PlimHost/Reports/HostPulseSender.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"

namespace plim_host {

struct HostSecrets;

/// What the host tells services of the person's about itself: that it runs, how it is used, and what became of asks in
/// the approval queue. It begins this run's mark, and tells how the last run ended.
struct HostReports : Capability {
  HostReports(const Ground& ground, const HostSecrets& secrets);

  /// Every call is told too. The records of calls are there before.
  void equip(PlimMCP::RunnerServices& tools) override;
  /// For the approval queue. Nothing is kept where it could never be sent.
  QueueLine::Observe observe();

  const std::optional<std::string> commit;  ///< of this build
  const ReportLine line;
  CallTraceOutbox traces;
  HostPulseSender pulse;
  std::optional<ApprovalObservationSender> observations;
};

}  // namespace plim_host
