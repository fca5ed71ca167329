#pragma once

#include "PlimCore/Session/CallOrder.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// Runs the tools of one door. What a tool does is a function in the folder of its subject, listed in ToolTable.cpp.
class AgentTools : public CoreRunner {
 public:
  using CoreRunner::CoreRunner;

  ToolResult run(const std::string& name, const JSON::Object& arguments, const Caller& caller) override;

 private:
  ToolResult dispatch(const Call& call);

  PlimCore::CallOrder order_{clock};
};

}  // namespace PlimMCP
