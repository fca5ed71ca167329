#include <benchmark/benchmark.h>

#include "PlimProtocol/Messages/MessageReader.h"

using namespace PlimProtocol;

/// Messages of one size out of the bytes of a connection, which come 64 kB at a time.
static void readMessages(benchmark::State& state) {
  const std::string message = framed(MessageKind::videoFrame, std::string(static_cast<size_t>(state.range(0)), 'x'));
  std::string sent;
  while (sent.size() < 4'000'000) sent += message;
  for (auto _ : state) {
    MessageReader reader;
    for (std::string_view left = sent; !left.empty(); left.remove_prefix(std::min<size_t>(left.size(), 65536))) {
      reader.append(left.substr(0, 65536));
      while (auto each = reader.next()) benchmark::DoNotOptimize(each->payload.size());
    }
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(sent.size()));
}
BENCHMARK(readMessages)->Arg(40)->Arg(20'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
