#include "System/Poll.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <stdexcept>
#include <stop_token>
#include <vector>

namespace System {
namespace {

using std::chrono::nanoseconds;
using std::chrono::steady_clock;

/// Lets another thread end this thread's wait.
class Waker {
 public:
  int descriptor() const { return event_.get(); }
  void wake() const { eventfd_write(event_.get(), 1); }
  void forget() const {
    eventfd_t count;
    eventfd_read(event_.get(), &count);
  }

 private:
  Base::Descriptor event_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

/// For as long as the limit lets it, and no longer than `longest`.
bool pollOnce(std::span<pollfd> watched, const Limit& limit, nanoseconds longest = nanoseconds::max()) {
  nanoseconds left = longest;
  if (limit.clock) left = std::min<nanoseconds>(left, limit.clock->lookAgain(limit.moment) - steady_clock::now());
  const int64_t count = std::max<int64_t>(left.count(), 0);
  const timespec time{count / 1'000'000'000, count % 1'000'000'000};
  return ppoll(watched.data(), watched.size(), &time, nullptr) > 0;
}

Woken waitUnstoppable(std::span<pollfd> watched, const Limit& limit) {
  while (!pollOnce(watched, limit)) {
    if (limit.passed()) return Woken::late;
  }
  return Woken::ready;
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
  if (!limit.stop.stop_possible()) return waitUnstoppable(watched, limit);
  thread_local const Waker waker;
  // Without a descriptor for the waker the wait looks for itself, so that it never goes deaf.
  const nanoseconds longest = waker.descriptor() < 0 ? std::chrono::milliseconds(50) : nanoseconds::max();
  std::vector<pollfd> all(watched.begin(), watched.end());
  all.push_back({waker.descriptor(), POLLIN, 0});
  {
    std::stop_callback wake(limit.stop, [&own = waker] { own.wake(); });
    while (!pollOnce(all, limit, longest) && !limit.passed() && !limit.stopped()) {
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
