#include "PlimMCP/Acting/ScreenTask.h"

#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Settings/ToolPolicy.h"

namespace PlimMCP {

const Base::Bound<ScreenTask*> ScreenTask::current;

void ScreenTask::step(PlimCore::ActionName action) {
  // What a command does is part of the call that runs it.
  if (turn_ || caller_.inCommand || caller_.identity.empty()) return;
  PlimCore::AgentLane lane = PlimCore::AgentLane::screen();
  lane.name = caller_.identity;
  turn_.emplace(runner_.screenTasks, lane, action, PlimCore::CallBudget::cap(runner_.policy.agentLaneWait));
}

}  // namespace PlimMCP
