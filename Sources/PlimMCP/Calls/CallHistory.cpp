#include "PlimMCP/Calls/CallHistory.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"
#include "PlimCore/Records/CallRuns.h"

namespace PlimMCP {
namespace {

using PlimCore::AgentCall;
using PlimCore::CallRun;
using PlimCore::ToolTally;

std::string duration(double seconds) {
  if (seconds < 60) return fmt::format("{} s", Base::rounded(seconds));
  if (seconds < 3600) return fmt::format("{} min", Base::rounded(seconds / 60));
  return fmt::format("{:.1f} h", seconds / 3600);
}

std::string ago(double then, double now) { return duration(std::max(0.0, now - then)) + " ago"; }

std::string detours(const CallRun& run) {
  std::string text;
  size_t left = 4;
  for (const auto& [step, count] : run.detours()) {
    if (left-- == 0) break;
    text += fmt::format("{}{} ×{}", text.empty() ? "\n    detours: " : ", ", step, count);
  }
  return text;
}

std::string lineOf(size_t number, const CallRun& run, double now) {
  std::string who = run.agent().value_or(run.client.value_or(std::string(Base::textOf(run.door))));
  std::string line =
      fmt::format("#{} {} {}: {} calls, {} failed", number, ago(run.start(), now), who, run.calls.size(), run.failed());
  auto add = [&](int64_t count, std::string_view what) {
    if (count > 0) line += fmt::format(", {} {}", count, what);
  };
  add(run.notFound(), "find matched nothing");
  add(run.screenshots(), "screenshots");
  add(static_cast<int64_t>(run.repeats().size()), "same failure again");
  return line +
         fmt::format(", {} in plim of {}, {} KB back", duration(static_cast<double>(run.plimMs()) / 1000),
                     duration(run.end() - run.start()), run.bytes() / 1024) +
         detours(run);
}

std::string lineOf(const AgentCall& call, double now) {
  std::string line = fmt::format("{} {} {} {} ms {} B", ago(call.at, now), call.tool, call.code, call.ms, call.bytes);
  if (call.images > 0) line += fmt::format(" {} img", call.images);
  if (call.about) line += "  [" + *call.about + "]";
  if (call.reason) line += "\n    why: " + *call.reason;
  for (const PlimCore::CallStep& step : call.steps) {
    line += "\n    · " + step.what + " " + step.how;
    if (step.ms) line += fmt::format(" {} ms", *step.ms);
    if (step.detail) line += ": " + *step.detail;
  }
  return line;
}

/// "busy 3, denied 1", the most frequent first.
std::string codes(const ToolTally::Counts& counts) {
  std::vector<std::pair<std::string, int64_t>> rows(counts.begin(), counts.end());
  std::ranges::stable_sort(rows, std::greater(), &std::pair<std::string, int64_t>::second);
  std::string text;
  for (const auto& [code, count] : rows) text += fmt::format("{}{} {}", text.empty() ? "" : ", ", code, count);
  return text;
}

std::string lineOf(const ToolTally& tool) {
  std::string line = fmt::format("{}  {} calls, {} failed", tool.tool, tool.calls, tool.failed());
  if (tool.failed() > 0) line += fmt::format(" ({}%)", tool.failed() * 100 / tool.calls);
  if (!tool.codes.empty()) line += ": " + codes(tool.codes);
  if (!tool.waits.empty()) {
    line += fmt::format(", {} waiting (not failures): {}", tool.waiting(), codes(tool.waits));
  }
  return line + fmt::format(", p50 {} ms, p90 {} ms", tool.p50, tool.p90);
}

std::string joined(const std::vector<std::string>& lines, const std::string& none) {
  return lines.empty() ? none : Base::joined(lines, "\n");
}

/// The newest first.
std::vector<CallRun> newestRuns(const std::vector<AgentCall>& calls, double gap) {
  std::vector<CallRun> runs = PlimCore::CallRuns::runs(calls, gap);
  std::ranges::reverse(runs);
  return runs;
}

std::string runsView(const std::vector<AgentCall>& calls, double now, double gap, const std::string& time) {
  std::vector<std::string> lines;
  for (const CallRun& run : newestRuns(calls, gap)) lines.push_back(lineOf(lines.size() + 1, run, now));
  return joined(lines, "no calls in the last " + time);
}

std::string toolsView(const CallHistoryAsk& ask, std::vector<AgentCall> calls, const std::string& time) {
  if (ask.tool) std::erase_if(calls, [&](const AgentCall& call) { return call.tool != *ask.tool; });
  std::vector<std::string> lines;
  for (const ToolTally& tool : PlimCore::CallRuns::tools(calls)) lines.push_back(lineOf(tool));
  return joined(lines, "no calls in the last " + time);
}

std::string callsView(const CallHistoryAsk& ask, std::vector<AgentCall> calls, double now, double gap,
                      const std::string& time) {
  if (ask.run) {
    std::vector<CallRun> runs = newestRuns(calls, gap);
    size_t index = static_cast<size_t>(*ask.run) - 1;
    if (index >= runs.size()) return fmt::format("there are {} runs in the last {}", runs.size(), time);
    calls = std::move(runs[index].calls);
  }
  std::vector<std::string> lines;
  for (const AgentCall& call : calls) {
    bool shown = (!ask.tool || call.tool == *ask.tool) && (!ask.failed || call.code != "ok");
    if (shown) lines.push_back(lineOf(call, now));
  }
  return joined(lines, "no such calls in the last " + time);
}

}  // namespace

std::string callHistory(const CallHistoryAsk& ask, const std::vector<AgentCall>& calls, double now, double gap) {
  std::vector<AgentCall> recent;
  std::ranges::copy_if(calls, std::back_inserter(recent),
                       [&](const AgentCall& call) { return call.at >= now - ask.hours * 3600; });
  std::string time = Base::text(ask.hours) + " h";
  switch (ask.view) {
    case CallHistoryAsk::View::runs:
      return runsView(recent, now, gap, time);
    case CallHistoryAsk::View::tools:
      return toolsView(ask, std::move(recent), time);
    case CallHistoryAsk::View::calls:
      return callsView(ask, std::move(recent), now, gap, time);
  }
  return {};
}

}  // namespace PlimMCP
