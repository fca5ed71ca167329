#include "PlimDevice/Remote/StreamLayout.h"

#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimDevice/Remote/Latency.h"

using namespace PlimCore;

namespace {

const Policy policy;

TEST(Latency, EstimatesTheHostsClock) {
  ClockSync sync(policy);
  EXPECT_EQ(sync.hostTime(1), std::nullopt);
  sync.add(10, 99, 9);
  EXPECT_EQ(sync.best(), std::nullopt) << "received before it was sent";
  sync.add(10, 111, 12);
  sync.add(20, 125, 22);
  EXPECT_EQ(sync.best(), (ClockSync::Sample{2, 100}));
  for (int i = 0; i < policy.clockSyncWindow; i++) sync.add(30, 150, 34);
  EXPECT_EQ(sync.hostTime(1), 119);

  LatencyRecorder recorder;
  EXPECT_EQ(recorder.summary(), std::nullopt);
  for (int i = 100; i > 0; i--) recorder.record(i);
  EXPECT_EQ(recorder.summary(), (LatencySummary{100, 50, 95, 99, 100}));
  recorder.reset();
  recorder.record(7);
  EXPECT_EQ(recorder.summary(), (LatencySummary{1, 7, 7, 7, 7}));
}

TEST(StreamLayout, FitsTheDevice) {
  using Kind = StreamLayout::Kind;
  using Fold = StreamLayout::Fold;
  struct Case {
    double width, height;
    std::optional<Fold> fold;
    std::optional<double> share;
    StreamLayout layout;
  };
  const Case cases[] = {
      {900, 700, {}, {}, {Kind::flat}},
      {800, 400, {}, {}, {Kind::phone}},
      {700, 900, {}, {}, {Kind::desk, 531}},
      {700, 900, {}, 0.9, {Kind::desk, 675}},
      {700, 900, {}, 0.1, {Kind::desk, 315}},
      {390, 844, {}, {}, {Kind::phone}},
      {540, 720, {}, {}, {Kind::cover, 338}},
      {540, 720, Fold{0, 350, 540, 20}, {}, {Kind::desk, 350, 20}},
      {900, 700, Fold{440, 0, 20, 700}, {}, {Kind::book, 440, 20}},
      {900, 700, Fold{440, 0, 0, 700}, {}, {Kind::flat}},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(StreamLayout::of(each.width, each.height, each.fold, each.share, policy), each.layout) << each.width;
  }
  EXPECT_EQ(WindowFit::size(900, 100, 4), (WindowFit::Size{600, 150}));
  EXPECT_EQ(WindowFit::size(900, 0, 4), std::nullopt);
}

}  // namespace
