#pragma once

#include <string>
#include <vector>

#include "PlimMCP/Handoff/HandoffOperationJournal.h"

namespace plim_host::HandoffOperationFile {

/// The host's journal of hand-off operations.
PlimMCP::HandoffOperationJournal journal();

/// The sub-command "handoff-operations": begins the journal. Gives the exit status.
int command(const std::vector<std::string>& arguments);

}  // namespace plim_host::HandoffOperationFile
