#pragma once

#include <string>
#include <vector>

#include "PlimHost/Keys/RecordFile.h"
#include "PlimMCP/SignIn/Grants.h"

namespace plim_host {

/// The sign-ins of remote agents: mcp-grants.json.
struct GrantFile : RecordFile<PlimMCP::Grants::Grant> {
  GrantFile(const Base::Path& folder, Log log) : RecordFile(folder, "mcp-grants", std::move(log)) {}

  /// The sub-command "tokens": lists the sign-ins, or cuts them off. Gives the exit status.
  static int command(const std::vector<std::string>& arguments);
};

}  // namespace plim_host
