#include "PlimHost/Approval/ApprovalsFile.h"

#include <fmt/format.h>

namespace plim_host::ApprovalsFile {

using PlimCore::ApprovalSettings;

const PersonFile<ApprovalSettings>& file() {
  static const PersonFile<ApprovalSettings> file(
      {.name = "approvals.json",
       .then = "every card asks",
       .told = [](const ApprovalSettings& before, const ApprovalSettings& now) {
         return fmt::format("approvals: auto {} -> {}", Base::textOf(before.auto_), Base::textOf(now.auto_));
       }});
  return file;
}

ApprovalSettings load() { return file().load(); }

}  // namespace plim_host::ApprovalsFile
