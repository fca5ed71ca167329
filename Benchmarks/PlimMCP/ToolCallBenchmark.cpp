#include <benchmark/benchmark.h>

#include "Fakes/FakeRunner.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimMCP/Server/MCPServer.h"
#include "PlimMCP/Tools/ToolCatalog.h"

using namespace PlimMCP;

namespace {

/// One tool call as the door hands it on, with the real secret filter and a desktop that answers at once.
void answerToolCall(benchmark::State& state, const std::string& tool, const std::string& arguments) {
  FakeSession session;
  FakeObserver observer;
  PlimCore::IDRun ids;
  auto filter = PlimCore::RuleFilter::standard(session.policy);
  AgentTools runner({.core = session.core,
                     .clock = session.clock,
                     .wall = session.clock,
                     .policy = session.policy,
                     .filter = *filter,
                     .ids = ids,
                     .note = [](const std::string& line, const Caller&) { benchmark::DoNotOptimize(line.size()); },
                     .calls = [](PlimCore::AgentCall call) { benchmark::DoNotOptimize(call.ms); },
                     .observer = &observer});
  Sessions sessions;
  MCPServer server("1", ToolCatalog::all(), runner, sessions);
  Caller caller = Caller::tokenFile();
  std::string request = R"({"jsonrpc":"2.0","id":1,"method":"tools/call","params":{"name":")" + tool +
                        R"(","arguments":)" + arguments + "}}";
  std::string answer = server.handle({request}, caller).body.value_or("");
  if (answer.find("\"isError\":false") == std::string::npos) state.SkipWithError(answer.c_str());
  for (auto _ : state) benchmark::DoNotOptimize(server.handle({request}, caller));
}
BENCHMARK_CAPTURE(answerToolCall, openApp, "open_app", R"({"bundle_id":"org.gnome.TextEditor"})");
BENCHMARK_CAPTURE(answerToolCall, click, "click", R"({"target":{"element":"s3.e17"},"summary":"Save the letter"})");

}  // namespace
