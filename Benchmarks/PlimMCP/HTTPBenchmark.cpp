#include <benchmark/benchmark.h>

#include <array>

#include "PlimMCP/Door/HTTPConversation.h"

using namespace PlimMCP;

namespace {

const std::string ping =
    "POST /mcp HTTP/1.1\r\nHost: 127.0.0.1:4434\r\nContent-Type: application/json\r\nAccept: application/json, "
    "text/event-stream\r\nAuthorization: Bearer 0123456789abcdef0123456789abcdef0123456789abcdef0123456789abcdef\r\n"
    "MCP-Protocol-Version: 2025-06-18\r\nContent-Length: 40\r\n\r\n{\"jsonrpc\":\"2.0\",\"id\":1,\"method\":\"ping\"}";

class Answering : public HTTPDoor {
 public:
  HTTPResponse respond(const HTTPRequest&) const override {
    return {200, R"({"id":1,"jsonrpc":"2.0","result":{}})", "application/json"};
  }
};

void readRequest(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(HTTPRequest::parse(ping, HTTPLimits::body, 0));
}
BENCHMARK(readRequest);

/// A million requests over kept connections, one for each thread.
void answerPings(benchmark::State& state) {
  static std::unique_ptr<System::Server> server;
  if (state.thread_index() == 0) {
    auto listener = std::make_unique<System::Listener>("127.0.0.1", 0);
    server = serveHTTP(std::move(listener), std::make_shared<Answering>(), [](const std::string&) {});
  }
  std::unique_ptr<System::Stream> stream;
  std::array<char, 4096> answer;
  for (auto _ : state) {
    if (!stream) stream = System::connect("127.0.0.1", server->port());
    stream->write(ping);
    if (stream->read(answer) == 0) state.SkipWithError("the server hung up");
  }
  stream.reset();
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(answerPings)->Threads(1)->Iterations(1'000'000)->UseRealTime();
BENCHMARK(answerPings)->Threads(8)->Iterations(125'000)->UseRealTime();

}  // namespace
