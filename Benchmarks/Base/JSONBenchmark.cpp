#include "Base/JSON/JSON.h"

#include <benchmark/benchmark.h>

using Base::JSON;

namespace {

/// An answer with a long text, as most of what agents read, or one of many small members, as a list of elements.
JSON answer(bool longText) {
  JSON::Array lines;
  std::string text;
  for (int i = 0; i < 400; i++) {
    const std::string label = "Save changes \"" + std::to_string(i) + "\" 한글";
    text += " e" + std::to_string(i) + " AXButton " + label + "\n";
    lines.push_back({{"role", "AXButton"}, {"label", label}, {"enabled", true}, {"x", 17.5}, {"handle", i}});
  }
  return {{"id", 1}, {"result", longText ? JSON(text) : JSON(lines)}};
}

void parse(benchmark::State& state) {
  const std::string text = answer(state.range(0)).encoded();
  for (auto _ : state) benchmark::DoNotOptimize(JSON::parse(text));
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
}
BENCHMARK(parse)->ArgName("text")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void encode(benchmark::State& state) {
  const JSON json = answer(state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(json.encoded());
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(json.encoded().size()));
}
BENCHMARK(encode)->ArgName("text")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
