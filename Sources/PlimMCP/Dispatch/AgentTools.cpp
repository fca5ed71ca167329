#include "PlimMCP/Dispatch/AgentTools.h"

#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Session/Caller.h"
#include "PlimMCP/Calls/CallLog.h"
#include "PlimMCP/Dispatch/ToolTable.h"
#include "PlimMCP/Runner/ResultPass.h"
#include "PlimMCP/Tools/ToolCatalog.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP {
namespace {

template <class T>
using Scope = std::optional<typename Base::Bound<T>::Scope>;

/// For as long as it lives, whatever the call reaches knows who calls.
class CallerBound {
 public:
  explicit CallerBound(const Caller& caller) {
    if (caller.session) session_.emplace(PlimCore::AgentSession::current, *caller.session);
    const std::optional<std::string>& name = caller.agent ? caller.agent : caller.client;
    if (name) name_.emplace(PlimCore::CallerName::current, *name);
  }

 private:
  Scope<PlimCore::AgentSession> session_;
  Scope<std::string> name_;
};

}  // namespace

ToolResult AgentTools::run(const std::string& name, const JSON::Object& arguments, const Caller& caller) {
  CallerBound bound(caller);
  std::optional<ToolCatalog::Folded> folded = ToolCatalog::folded(name, arguments);
  Call call = folded ? Call{folded->tool, folded->arguments, caller} : Call{name, arguments, caller};
  if (reading && PlimCore::AgentWords::read(call.tool, PlimWords::Lang::ko)) reading(call.tool, caller);
  return logged(*this, caller, call.tool, CallSubject::of(*this, call), [&] { return dispatch(call); });
}

ToolResult AgentTools::dispatch(const Call& call) {
  ToolResult result;
  try {
    checkReach(*this, call);
    ToolFunction tool = toolFunction(call.tool);
    result = tool ? tool(*this, call) : ToolResult::failure("failed", "no tool " + call.tool);
  } catch (const std::exception& error) {
    result = failure(error);
  }
  return passed(std::move(result), call.tool, filter);
}

}  // namespace PlimMCP
