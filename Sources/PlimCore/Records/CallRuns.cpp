#include "PlimCore/Records/CallRuns.h"

#include <algorithm>
#include <numeric>
#include <tuple>

namespace PlimCore {
namespace {

template <class Number>
int64_t sum(const std::vector<AgentCall>& calls, Number number) {
  return std::accumulate(calls.begin(), calls.end(), int64_t{0},
                         [&](int64_t sum, const AgentCall& call) { return sum + number(call); });
}

int64_t sum(const ToolTally::Counts& counts) {
  return std::accumulate(counts.begin(), counts.end(), int64_t{0},
                         [](int64_t sum, const auto& row) { return sum + row.second; });
}

ToolTally tally(const std::string& tool, const std::vector<const AgentCall*>& calls) {
  ToolTally out{.tool = tool, .calls = static_cast<int64_t>(calls.size())};
  std::vector<int64_t> ms;
  for (const AgentCall* call : calls) {
    ms.push_back(call->ms);
    if (call->failed()) out.codes[call->code]++;
    if (call->waiting()) out.waits[call->code]++;
  }
  std::ranges::sort(ms);
  out.p50 = ms[ms.size() / 2];
  out.p90 = ms[ms.size() * 9 / 10];
  return out;
}

}  // namespace

std::optional<std::string> CallRun::agent() const { return calls.empty() ? std::nullopt : calls.front().agent; }

double CallRun::start() const { return calls.empty() ? 0 : calls.front().at; }

double CallRun::end() const {
  return calls.empty() ? 0 : calls.back().at + static_cast<double>(calls.back().ms) / 1000;
}

int64_t CallRun::failed() const { return std::ranges::count_if(calls, &AgentCall::failed); }

int64_t CallRun::notFound() const {
  return std::ranges::count_if(calls,
                               [](const AgentCall& call) { return call.tool == "find" && call.code == "not_found"; });
}

int64_t CallRun::screenshots() const { return std::ranges::count(calls, "screenshot", &AgentCall::tool); }

int64_t CallRun::plimMs() const { return sum(calls, std::mem_fn(&AgentCall::ms)); }

int64_t CallRun::bytes() const { return sum(calls, std::mem_fn(&AgentCall::bytes)); }

std::vector<AgentCall> CallRun::repeats() const {
  auto same = [](const AgentCall& a, const AgentCall& b) {
    return std::tie(a.tool, a.code, a.about) == std::tie(b.tool, b.code, b.about);
  };
  std::vector<AgentCall> out;
  for (size_t i = 1; i < calls.size(); i++) {
    if (calls[i].failed() && same(calls[i - 1], calls[i])) out.push_back(calls[i]);
  }
  return out;
}

std::vector<std::pair<std::string, int64_t>> CallRun::detours() const {
  std::map<std::string, int64_t> times;
  for (const AgentCall& call : calls) {
    for (const CallStep& step : call.steps) times[step.what + " " + step.how]++;
  }
  std::vector<std::pair<std::string, int64_t>> out(times.begin(), times.end());
  std::ranges::stable_sort(out, std::greater(), &std::pair<std::string, int64_t>::second);
  return out;
}

int64_t ToolTally::failed() const { return sum(codes); }

int64_t ToolTally::waiting() const { return sum(waits); }

std::vector<CallRun> CallRuns::runs(std::vector<AgentCall> calls, double gap) {
  using Caller = std::tuple<AgentDoor, std::string, std::string>;
  std::ranges::stable_sort(calls, {}, &AgentCall::at);
  std::map<Caller, size_t> open;
  std::vector<CallRun> runs;
  for (AgentCall& call : calls) {
    Caller caller(call.door, call.identity.value_or(call.credential.value_or("")), call.client.value_or(""));
    auto found = open.find(caller);
    if (found == open.end() || call.at - runs[found->second].end() > gap) {
      open[caller] = runs.size();
      runs.push_back({.door = call.door, .client = call.client});
    }
    runs[open[caller]].calls.push_back(std::move(call));
  }
  return runs;
}

std::vector<ToolTally> CallRuns::tools(const std::vector<AgentCall>& calls) {
  std::map<std::string, std::vector<const AgentCall*>> byTool;
  for (const AgentCall& call : calls) byTool[call.tool].push_back(&call);
  std::vector<ToolTally> out;
  for (const auto& [tool, its] : byTool) out.push_back(tally(tool, its));
  std::ranges::stable_sort(out, std::greater(), &ToolTally::calls);
  return out;
}

}  // namespace PlimCore
