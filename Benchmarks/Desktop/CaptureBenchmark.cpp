#include <benchmark/benchmark.h>

#include "Desktop/Capture/Capture.h"
#include "Desktop/Windows/Windows.h"

using namespace Desktop;

/// On a desktop, such as scripts/in-test-desktop gives.
static void CaptureDisplay(benchmark::State& state) {
  auto windows = makeWindows();
  auto capture = makeCapture(*windows, [](const Window&) { return false; });
  if (!capture->allowed()) return state.SkipWithError("there is no display");
  const Subject display{Subject::Kind::display, windows->displays().front().id};
  for (auto _ : state) benchmark::DoNotOptimize(capture->still({display}));
}
BENCHMARK(CaptureDisplay)->Unit(benchmark::kMillisecond)->UseRealTime();

static void ListWindows(benchmark::State& state) {
  auto windows = makeWindows();
  for (auto _ : state) benchmark::DoNotOptimize(windows->windows(true));
}
BENCHMARK(ListWindows)->Unit(benchmark::kMillisecond)->UseRealTime();
