#pragma once

#include <chrono>
#include <cstdint>

/// The clock by which the host stamps pictures and answers devices, in nanoseconds: it stands still while the machine
/// sleeps.
namespace PlimLink::HostClock {

inline uint64_t nowNs() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return static_cast<uint64_t>(std::chrono::duration_cast<std::chrono::nanoseconds>(now).count());
}

constexpr double seconds(uint64_t ns) { return double(ns) / 1e9; }

/// From one moment to another; 0 when they are the other way round.
constexpr uint64_t since(uint64_t start, uint64_t end) { return end > start ? end - start : 0; }

}  // namespace PlimLink::HostClock
