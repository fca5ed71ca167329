#include "PlimMCP/Dispatch/AgentTools.h"

#include "Base/Threads/Stopping.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimMCP/Acting/ScreenTask.h"
#include "PlimMCP/Calls/CallLog.h"
#include "PlimMCP/Dispatch/ToolTable.h"
#include "PlimMCP/PersonSteps/SignInWatching.h"
#include "PlimMCP/Runner/ResultPass.h"
#include "PlimMCP/Runner/Targets.h"
#include "PlimMCP/Tools/ToolCatalog.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP {
namespace {

/// Whether the tool does no more than act. Commands run side by side.
bool acts(std::string_view tool) {
  const std::optional<PlimCore::ActionName> action = ToolCatalog::action(tool);
  return tool == "batch" || (action && *action != PlimCore::ActionName::shell);
}

constexpr const char* blind =
    "the person's vault waits for their login password, and until it opens plim cannot tell what to hide from you; "
    "plim's panel asks them for it";

}  // namespace

ToolResult AgentTools::run(const std::string& name, const JSON::Object& arguments, const Caller& caller) {
  PlimCore::CallOrder::Place place(order_, caller.identity, acts(name) && !caller.identity.empty());
  auto inOrder = PlimCore::CallOrder::Place::current.with(&place);
  auto bound = PlimCore::Actor::current.with(caller.actor(door));
  ScreenTask task(*this, caller);
  auto own = ScreenTask::current.with(&task);
  std::optional<ToolCatalog::Folded> folded = ToolCatalog::folded(name, arguments);
  const JSON::Object settled = withApps(*this, folded ? folded->arguments : arguments);
  const Call call{folded ? folded->tool : name, settled, caller};
  if (reading && PlimCore::AgentWords::read(call.tool, PlimWords::Lang::ko)) reading(call.tool, caller);
  return watchSignIn(*this, call,
                     logged(*this, caller, call.tool, CallSubject::of(*this, call), [&] { return dispatch(call); }));
}

/// While the person has stopped agents, they read nothing either, also what a call under way had found. A call that
/// waits, also for the person, waits no longer.
ToolResult AgentTools::dispatch(const Call& call) {
  ToolResult result;
  const std::stop_token stopped = core.stopOfAgents();
  const Base::StoppingAlsoWith stopping(stopped);
  try {
    if (core.agentsStopped()) throw ToolFailure("denied", std::string(PlimCore::Arbiter::stopped));
    if (filter.isBlind()) throw ToolFailure("denied", blind);
    checkReach(*this, call);
    ToolFunction tool = toolFunction(call.tool);
    result = tool ? tool(*this, call) : ToolResult::failure("failed", "no tool " + call.tool);
  } catch (const std::exception& error) {
    result = failure(error);
  }
  if (stopped.stop_requested()) result = failure(PlimCore::AgentStopped());
  return passed(std::move(result), call.tool, filter);
}

}  // namespace PlimMCP
