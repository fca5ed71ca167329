#include "System/Poll.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <optional>
#include <stop_token>
#include <vector>

#include "System/Waker.h"

namespace System {
namespace {

using std::chrono::nanoseconds;
using std::chrono::steady_clock;

std::optional<timespec> timeLeft(const Limit& limit) {
  if (!limit.clock) return std::nullopt;
  nanoseconds left = std::max(nanoseconds(0), nanoseconds(limit.clock->lookAgain(limit.moment) - steady_clock::now()));
  return timespec{left.count() / 1'000'000'000, left.count() % 1'000'000'000};
}

bool pollOnce(std::span<pollfd> watched, const Limit& limit) {
  std::optional<timespec> left = timeLeft(limit);
  return ppoll(watched.data(), watched.size(), left ? &*left : nullptr, nullptr) > 0;
}

Woken waitUnstoppable(std::span<pollfd> watched, const Limit& limit) {
  while (!pollOnce(watched, limit)) {
    if (limit.passed()) return Woken::late;
  }
  return Woken::ready;
}

}  // namespace

std::string because(std::string_view what, int number) {
  return std::string(what) + ": " + std::strerror(number) + ".";
}

Woken waitFor(std::span<pollfd> watched, const Limit& limit) {
  if (!limit.stop.stop_possible()) return waitUnstoppable(watched, limit);
  thread_local const Waker waker;
  std::vector<pollfd> all(watched.begin(), watched.end());
  all.push_back({waker.descriptor(), POLLIN, 0});
  {
    std::stop_callback wake(limit.stop, [&own = waker] { own.wake(); });
    while (!pollOnce(all, limit) && !limit.passed()) {
    }
  }
  if (limit.stopped()) waker.forget();
  std::copy(all.begin(), all.end() - 1, watched.begin());
  if (std::any_of(watched.begin(), watched.end(), [](const pollfd& each) { return each.revents != 0; })) {
    return Woken::ready;
  }
  return limit.stopped() ? Woken::stopped : Woken::late;
}

}  // namespace System
