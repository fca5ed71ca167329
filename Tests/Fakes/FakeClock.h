#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>

#include "Base/Time/Clock.h"

/// A clock that stands still until the test moves it. Who waits on it looks again every millisecond of real time. With
/// `hurries` it jumps to the moment that somebody waits for, so that no wait takes time.
class FakeClock : public Base::Clock, public Base::WallClock {
 public:
  explicit FakeClock(double now = 1000) : now_(now) {}

  double now() const override { return now_; }
  double since1970() const override { return now_; }
  std::chrono::steady_clock::time_point lookAgain(double until) const override {
    waitsUntil_ = until;
    if (hurries && now_ < until) now_ = until;
    return std::chrono::steady_clock::now() + std::chrono::milliseconds(1);
  }

  void set(double now) { now_ = now; }
  void advance(double seconds) { now_ = now_ + seconds; }
  /// The moment for which somebody last waited; 0 when nobody did.
  double waitsUntil() const { return waitsUntil_; }

  std::atomic<bool> hurries = false;

 private:
  mutable std::atomic<double> now_;
  mutable std::atomic<double> waitsUntil_ = 0;
};
