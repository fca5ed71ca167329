#pragma once

#include "Base/Threads/Mailbox.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "plim-host/Loop/Event.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// The host's one stream of events and the loop that handles them, in the order in which they were posted.
class HostLoop {
 public:
  /// Any number may hold it; what is posted after the end is dropped.
  Post post() {
    return [this](Event event) { events_.put(std::move(event)); };
  }
  /// Handles events until `end`, and those posted before it.
  void run(Host& host);
  void end() { events_.close(); }

 private:
  Base::Mailbox<Event> events_;
};

/// Runs the handling of one event; the log tells when it took longer than it may.
void timed(const Event& event, const PlimCore::Policy& policy, const Base::Clock& clock,
           const std::function<void()>& handling);

/// What devices hear when the host ends.
PlimProtocol::Goodbye stopGoodbye();

/// The host is asked to end: devices get their goodbye, and a moment to receive it, before `end` is called. Asked
/// again, nothing happens.
Event stop(std::function<void()> end);

}  // namespace plim_host
