#pragma once

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Records/AgentCall.h"

namespace PlimMCP {

/// The command line is wrong; `what()` is shown.
struct CommandUsage : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// What "plim history" is asked to show.
struct CallHistoryAsk {
  enum class View { runs, tools, calls };

  View view = View::runs;
  double hours = 24;
  std::optional<std::string> tool;
  bool failed = false;         ///< of the calls, only those that did not end "ok"
  std::optional<int64_t> run;  ///< the calls of that run; 1 is the newest

  /// The words behind "history". Throws CommandUsage.
  static CallHistoryAsk parse(const std::vector<std::string>& words);
  bool operator==(const CallHistoryAsk&) const = default;
};
constexpr auto textsOf(CallHistoryAsk::View) {
  using enum CallHistoryAsk::View;
  return Base::texts<CallHistoryAsk::View>({{runs, "runs"}, {tools, "tools"}, {calls, "calls"}});
}

/// The calls as a person reads about them. `gap` is the pause in seconds that ends a run.
std::string callHistory(const CallHistoryAsk& ask, const std::vector<PlimCore::AgentCall>& calls, double now,
                        double gap);

}  // namespace PlimMCP
