#pragma once

#include "PlimCore/Admission/Approvals.h"
#include "PlimHost/Person/PersonFile.h"

/// What the person lets pass without a card: the file approvals.json.
namespace plim_host::ApprovalsFile {

const PersonFile<PlimCore::ApprovalSettings>& file();

/// The present choice. While the file cannot be read every card asks, and the log says so.
PlimCore::ApprovalSettings load();

}  // namespace plim_host::ApprovalsFile
