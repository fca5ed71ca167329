#include "PlimMCP/Runner/CoreRunner.h"

#include "PlimCore/Settings/ToolPolicy.h"

namespace PlimMCP {

CoreRunner::CoreRunner(RunnerServices services)
    : RunnerServices(std::move(services)), screenshots(policy.agentScreenshotsKept, ids), screenTasks(clock) {}

}  // namespace PlimMCP
