#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimMCP/Server/Caller.h"

namespace PlimCore {
struct ToolPolicy;
}

namespace PlimMCP {

/// Tokens with which a shell command calls the tools as the agent that runs it. A pass is good until its command has
/// ended, never longer than a command can run, and only while the agent's own credential holds. Any thread may use it.
class ShellPasses {
 public:
  // Where a command finds them in its environment.
  static constexpr const char* doorVariable = "PLIM_DOOR";
  static constexpr const char* tokenVariable = "PLIM_TOKEN";

  ShellPasses(const PlimCore::ToolPolicy& policy, const Base::Clock& clock) : policy_(policy), clock_(clock) {}

  /// The token of a new pass. It holds for as long as the call that runs the command.
  std::string issue(const Caller& caller);
  /// The command goes on without the call. Its time counts from here, so that nothing is lost to what the call waited
  /// for before the command began.
  void running(const std::string& token, const std::string& job);
  void end(const std::string& token);
  void endJob(const std::string& job);

  /// Who a presented token stands for.
  std::optional<Caller> caller(std::string_view token);

 private:
  struct Pass {
    Caller caller;
    std::optional<std::string> job = {};
    std::optional<double> until = {};  ///< on the clock; missing while the call runs
  };
  bool over(const Pass& pass) const { return pass.until && *pass.until <= clock_.now(); }

  const PlimCore::ToolPolicy& policy_;
  const Base::Clock& clock_;
  Base::Monitor monitor_;
  std::map<std::string, Pass> passes_ GUARDED_BY(monitor_);  // by token
};

}  // namespace PlimMCP
