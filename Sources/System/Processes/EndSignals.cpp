#include "System/Processes/EndSignals.h"

#include <signal.h>
#include <sys/signalfd.h>
#include <unistd.h>

#include "Base/Files/Files.h"
#include "System/Poll.h"

namespace System {

EndSignals::EndSignals(std::function<void()> asked) {
  sigset_t ends;
  sigemptyset(&ends);
  sigaddset(&ends, SIGINT);
  sigaddset(&ends, SIGTERM);
  struct sigaction hangUp;
  // nohup ignores it for us.
  if (sigaction(SIGHUP, nullptr, &hangUp) == 0 && hangUp.sa_handler != SIG_IGN) sigaddset(&ends, SIGHUP);
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);
  auto signals = std::make_shared<Base::Descriptor>(made(signalfd(-1, &ends, SFD_CLOEXEC | SFD_NONBLOCK)));
  wait_ = Base::Task("signals", [signals, asked = std::move(asked)] {
    pollfd watched{signals->get(), POLLIN, 0};
    signalfd_siginfo signal;
    while (waitFor({&watched, 1}, Limit()) == Woken::ready) {
      if (retried([&] { return read(signals->get(), &signal, sizeof signal); }) == sizeof signal) {
        Base::runGuarded("signals", asked);
      }
    }
  });
}

}  // namespace System
