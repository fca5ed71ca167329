#include "PlimMCP/Server/RunningCalls.h"

#include <algorithm>

#include "System/Net/Server.h"

namespace PlimMCP {

void RunningCalls::cancel(const Caller& caller, const Base::JSON& id) {
  if (!caller.session) return;
  std::stop_source stop(std::nostopstate);
  {
    Base::Monitor::Hold hold(monitor_);
    for (const Entry& each : calls_) {
      if (each.credential == caller.credential && each.session == caller.session && each.id == id) stop = each.stop;
    }
  }
  stop.request_stop();  // what it ends must not wait for the lock
}

RunningCalls::Running::Running(RunningCalls& calls, const Caller& caller, const Base::JSON& id, bool endsWithConnection)
    : calls_(calls) {
  {
    Base::Monitor::Hold hold(calls.monitor_);
    const size_t own = std::ranges::count(calls.calls_, caller.credential, &Entry::credential);
    if (own + calls.calls_.size() >= calls.places_) crowd_ = own;
    call_ = calls.calls_.insert(calls.calls_.end(), {caller.credential, caller.session, id});
  }
  const std::stop_token* host = System::Server::ending.get();
  withHost_.emplace(host ? *host : Base::currentStop(), Stop{call_->stop});
  if (endsWithConnection) withConnection_.emplace(Base::currentStop(), Stop{call_->stop});
}

RunningCalls::Running::~Running() {
  withConnection_.reset();
  withHost_.reset();
  Base::Monitor::Hold hold(calls_.monitor_);
  calls_.calls_.erase(call_);
}

}  // namespace PlimMCP
