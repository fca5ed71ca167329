#include "Desktop/Accessibility/Accessibility.h"

#include <benchmark/benchmark.h>

#include <thread>

#include "Desktop/Windows/Windows.h"

// Reads the window in front, so one has to be there:
//   scripts/in-test-desktop sh -c 'build/release/tests/QtFields 2000 & build/release/bin/DesktopBenchmarks
//   --benchmark_filter=ReadWindow'

static void readWindow(benchmark::State& state) {
  auto windows = Desktop::makeWindows();
  auto accessibility = Desktop::makeAccessibility(0.5, *windows);
  std::vector<Desktop::Element> shown;
  for (int tries = 0; shown.empty() && tries < 100; tries++) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    auto window = windows->active();
    auto application = window ? accessibility->application(window->pid) : std::nullopt;
    if (application) shown = accessibility->windows(*application).value;
  }
  size_t elements = 0;
  for (auto _ : state) elements += accessibility->walk(shown, {}).nodes.size();
  if (elements == 0) state.SkipWithError("no window in front");
  state.SetItemsProcessed(static_cast<int64_t>(elements));
}
BENCHMARK(readWindow)->Name("ReadWindow")->Unit(benchmark::kMillisecond)->UseRealTime();
