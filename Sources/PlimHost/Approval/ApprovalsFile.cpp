#include "PlimHost/Approval/ApprovalsFile.h"

#include <fmt/format.h>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Log/StandingTrouble.h"

namespace plim_host::ApprovalsFile {

using PlimCore::ApprovalSettings;

Base::JSONFile<ApprovalSettings> file() { return PlimCore::PlimFolder::file<ApprovalSettings>("approvals.json"); }

ApprovalSettings load() {
  static Base::LastSeen<ApprovalSettings> seen;
  ApprovalSettings settings;
  try {
    settings = file().read().value_or(ApprovalSettings());
  } catch (const std::exception& error) {
    logStanding("approvals.json: " + std::string(error.what()) + "; every card asks");
  }
  if (std::optional<ApprovalSettings> before = seen.changed(settings)) {
    logLine(fmt::format("approvals: auto {} -> {}", Base::textOf(before->auto_), Base::textOf(settings.auto_)));
  }
  return settings;
}

}  // namespace plim_host::ApprovalsFile
