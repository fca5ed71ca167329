#pragma once

#include <string>
#include <vector>

#include "PlimHost/Keys/RecordFile.h"
#include "PlimMCP/Handoff/HandoffKeys.h"

namespace plim_host {

/// The keys of programs that may ask for hand-offs: mcp-handoff-keys.json.
struct HandoffKeyFile : RecordFile<PlimMCP::HandoffKey> {
  HandoffKeyFile(const Base::Path& folder, Log log) : RecordFile(folder, "mcp-handoff-keys", std::move(log)) {}

  /// The sub-command "handoff-keys": lists the keys, or cuts them off. Gives the exit status.
  static int command(const std::vector<std::string>& arguments);
};

}  // namespace plim_host
