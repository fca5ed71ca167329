#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "PlimCore/Records/AgentCall.h"

/// The call log summed up for its report.
namespace PlimCore {

/// One stretch of uninterrupted work of one caller.
struct CallRun {
  AgentDoor door = AgentDoor::local;
  std::optional<std::string> client;
  std::vector<AgentCall> calls;  ///< oldest first

  std::optional<std::string> agent() const;
  double start() const;  ///< since 1970; 0 when empty
  double end() const;    ///< when the last call ended
  int64_t failed() const;
  int64_t notFound() const;  ///< searches that found nothing
  int64_t screenshots() const;
  int64_t plimMs() const;
  int64_t bytes() const;
  /// The failed calls that do again what just failed the same way.
  std::vector<AgentCall> repeats() const;
  /// How often each kind of step occurred ("waited lane"), the most frequent first.
  std::vector<std::pair<std::string, int64_t>> detours() const;

  bool operator==(const CallRun&) const = default;
};

/// The calls of one tool.
struct ToolTally {
  using Counts = std::map<std::string, int64_t>;

  std::string tool;
  int64_t calls = 0;
  Counts codes;     ///< how the failed ones ended
  Counts waits;     ///< how the waiting ones ended
  int64_t p50 = 0;  ///< milliseconds
  int64_t p90 = 0;

  int64_t failed() const;
  int64_t waiting() const;

  bool operator==(const ToolTally&) const = default;
};

namespace CallRuns {
/// In the order in which they began. A pause of more than `gap` seconds ends a run.
std::vector<CallRun> runs(std::vector<AgentCall> calls, double gap);
/// The most used tool first.
std::vector<ToolTally> tools(const std::vector<AgentCall>& calls);
}  // namespace CallRuns

}  // namespace PlimCore
