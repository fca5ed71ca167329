#include "System/Poll.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <stdexcept>
#include <stop_token>
#include <vector>

#include "System/Waker.h"

namespace System {
namespace {

using std::chrono::milliseconds;
using std::chrono::nanoseconds;
using std::chrono::steady_clock;

/// This thread's; null when no descriptor is left for one.
const Waker* ownWaker() {
  try {
    thread_local const Waker waker;
    return &waker;
  } catch (const std::runtime_error&) {
    return nullptr;
  }
}

/// Waits for as long as the limit lets it, and no longer than `longest`.
bool pollOnce(std::span<pollfd> watched, const Limit& limit, nanoseconds longest) {
  nanoseconds left = longest;
  if (limit.clock) left = std::min<nanoseconds>(left, limit.clock->lookAgain(limit.moment) - steady_clock::now());
  const int64_t count = std::max<int64_t>(left.count(), 0);
  const timespec time{count / 1'000'000'000, count % 1'000'000'000};
  return ppoll(watched.data(), watched.size(), &time, nullptr) > 0;
}

}  // namespace

Base::Descriptor made(int descriptor) {
  if (descriptor < 0) throw std::runtime_error(because("There is no descriptor to wait with", errno));
  return Base::Descriptor(descriptor);
}

std::string because(std::string_view what, int number) {
  return std::string(what) + ": " + std::strerror(number) + ".";
}

Woken waitFor(std::span<pollfd> watched, const Limit& limit) {
  const Waker* waker = limit.stop.stop_possible() ? ownWaker() : nullptr;
  std::vector<pollfd> all(watched.begin(), watched.end());
  all.push_back({waker ? waker->descriptor() : -1, POLLIN, 0});
  // Without a waker the wait looks for itself whether it was stopped, so that it never goes deaf.
  const nanoseconds longest = waker || !limit.stop.stop_possible() ? nanoseconds::max() : milliseconds(50);
  {
    std::stop_callback wake(limit.stop, [=] {
      if (waker) waker->wake();
    });
    while (!pollOnce(all, limit, longest) && !limit.passed() && !limit.stopped()) {
    }
  }
  if (waker && limit.stopped()) waker->forget();
  std::copy(all.begin(), all.end() - 1, watched.begin());
  if (std::any_of(watched.begin(), watched.end(), [](const pollfd& each) { return each.revents != 0; })) {
    return Woken::ready;
  }
  return limit.stopped() ? Woken::stopped : Woken::late;
}

}  // namespace System
