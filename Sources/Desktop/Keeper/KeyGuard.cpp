#include "Desktop/Keeper/KeyGuard.h"

#include <sys/socket.h>

#include "System/Poll.h"
#include "System/Processes/Programs.h"

namespace Desktop {

void KeyGuard::keepOut(uint32_t window, uint32_t home) {
  Base::Monitor::Hold hold(monitor_);
  keep({KeyOrder::What::keep, window, home});
  hold.changed();
  if (!watch_.joinable()) watch_ = Base::Task("plim.keys", [this] { watch(); });
}

void KeyGuard::keep(const KeyOrder& order) {
  if (!orders_) start();
  kept_ = order;
  tell(order);
}

/// A program that is stopped or gone holds up the person's keys, or lets them through, and nobody would notice.
void KeyGuard::watch() {
  const Base::Clock& clock = Base::monotonicClock();
  const std::stop_token stop = Base::currentStop();
  Base::Monitor::Hold hold(monitor_);
  const auto isKept = [&]() HOLDING(monitor_) { return kept_.window != 0; };
  while (hold.wait(isKept) && !stop.stop_requested()) {
    const auto isLetGo = [&]() HOLDING(monitor_) { return !kept_.window; };
    if (hold.wait(clock, clock.now() + 1, isLetGo) || stop.stop_requested()) continue;
    goOn(KeyOrder::What::answer);
  }
}

/// Another keeper takes over where this one has come to harm.
void KeyGuard::goOn(KeyOrder::What what) {
  const KeyOrder kept = kept_;
  tell({what});
  if (kept_.window) return;
  keep(kept);
  if (kept_.window) tell({what});
}

KeyGuard::Open::Open(KeyGuard& guard) __attribute__((no_thread_safety_analysis))
: guard_(guard), hold_(guard.monitor_) {
  if (guard_.kept_.window) guard_.goOn(KeyOrder::What::letIn);
}

KeyGuard::Open::~Open() __attribute__((no_thread_safety_analysis)) {
  if (guard_.kept_.window) guard_.goOn(KeyOrder::What::keepOn);
}

void KeyGuard::start() {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) < 0) return;
  orders_ = Base::Descriptor(ends[0]);
  const Base::Descriptor theirs(ends[1]);
  try {
    keeper_.emplace(System::Launch{.program = System::companion("plim-keys"), .descriptors = {{3, theirs.get()}}});
  } catch (const System::ProcessError&) {
    orders_.close();
  }
}

/// It may be bringing back the person's window just now. One that takes longer has come to harm, and holds up nobody
/// once it is gone.
void KeyGuard::tell(const KeyOrder& order) {
  constexpr double patience = 3;
  const Base::Clock& clock = Base::monotonicClock();
  pollfd answer{orders_.get(), POLLIN, 0};
  char done = 0;
  const bool isTold = orders_ && send(orders_.get(), &order, sizeof order, MSG_NOSIGNAL) == ssize_t{sizeof order} &&
                      System::waitFor({&answer, 1}, {&clock, clock.now() + patience, {}}) == System::Woken::ready &&
                      recv(orders_.get(), &done, 1, 0) == 1;
  if (isTold) return;
  keeper_.reset();
  orders_.close();
  kept_ = {};
}

}  // namespace Desktop
