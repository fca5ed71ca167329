#pragma once

#include "Base/Files/JSONFile.h"
#include "PlimCore/Admission/Approvals.h"

/// What the person lets pass without a card: the file approvals.json.
namespace plim_host::ApprovalsFile {

Base::JSONFile<PlimCore::ApprovalSettings> file();

/// The present choice. While the file cannot be read every card asks, and the log says so.
PlimCore::ApprovalSettings load();

}  // namespace plim_host::ApprovalsFile
