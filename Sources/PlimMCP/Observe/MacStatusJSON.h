#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimMCP/Runner/MacStatus.h"
#include "PlimMCP/Server/ToolRunner.h"

/// The state of the desktop as agents read it.
namespace PlimMCP {

JSON::Object statusJSON(const MacStatus& status);
/// All applications in short, or the one with that id in full; missing when it does not run.
std::optional<JSON> appsJSON(const std::vector<RunningApp>& apps, const std::optional<std::string>& only);

}  // namespace PlimMCP
