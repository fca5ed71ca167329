#include <benchmark/benchmark.h>

#include "Desktop/Encoder/Encoder.h"
#include "Desktop/Encoder/Planes.h"
#include "Desktop/Picture.h"

using namespace Desktop;

namespace {

constexpr int width = 1280, height = 800, step = 7;

/// A page of dense marks as text has them, twice as high as the screen.
const Picture& page() {
  static const Picture page = [] {
    Picture made(width, 2 * height);
    made.fill({0, 0, width, 2 * height}, {255, 255, 255});
    uint32_t random = 1;
    for (int y = 4; y < 2 * height - 16; y += 18) {
      for (int x = 8; x < width - 16; x += 9) {
        random = random * 1664525 + 1013904223;
        if (random >> 28 == 0) continue;
        if (random >> 8 & 1) made.fill({x + 0.0, y + 0.0, 2, 12}, {20, 20, 20});
        if (random >> 9 & 1) made.fill({x + 0.0, y + (random >> 12 & 7) + 0.0, 7, 2}, {40, 40, 40});
        if (random >> 10 & 1) made.fill({x + 5.0, y + 4.0, 2, 8}, {90, 90, 90});
      }
    }
    return made;
  }();
  return page;
}

std::unique_ptr<Planes> scrolled(PlaneMaker& maker, int frame) {
  const int top = frame * step % height;
  return maker.make(page().pixels() + top * page().stride(), width, height, page().stride(), width, height);
}

}  // namespace

/// Each picture out of the call that took it in; the screen scrolls.
static void EncodeScrollingPage(benchmark::State& state) {
  auto encoder = makeEncoder({.width = width, .height = height, .fps = 60, .kbps = 10000});
  PlaneMaker maker;
  int frame = 0;
  for (auto _ : state) {
    state.PauseTiming();
    auto planes = scrolled(maker, frame++);
    state.ResumeTiming();
    benchmark::DoNotOptimize(encoder->encode(*planes, false));
  }
  state.counters["pictures"] = benchmark::Counter(state.iterations(), benchmark::Counter::kIsRate);
}
BENCHMARK(EncodeScrollingPage)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(3);

static void MakePlanes(benchmark::State& state) {
  PlaneMaker maker;
  const int part = state.range(0);
  for (auto _ : state) {
    benchmark::DoNotOptimize(maker.make(page().pixels(), width, height, page().stride(), width / part, height / part));
  }
}
BENCHMARK(MakePlanes)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

static void WritePNG(benchmark::State& state) {
  const Picture screen = Picture::ofBGRA(page().pixels(), width, height, page().stride(), true);
  for (auto _ : state) benchmark::DoNotOptimize(screen.png());
}
BENCHMARK(WritePNG)->Unit(benchmark::kMillisecond);
