#include "PlimMCP/Server/RunningCalls.h"

#include "System/Net/Server.h"

namespace PlimMCP {

void RunningCalls::cancel(const Caller& caller, const Base::JSON& id) {
  if (!caller.session) return;
  std::stop_source stop(std::nostopstate);
  {
    std::lock_guard hold(lock_);
    for (const Entry& each : calls_) {
      if (each.credential == caller.credential && each.session == caller.session && each.id == id) stop = each.stop;
    }
  }
  stop.request_stop();  // what it ends must not wait for the lock
}

RunningCalls::Running::Running(RunningCalls& calls, const Caller& caller, const Base::JSON& id, bool endsWithConnection)
    : calls_(calls) {
  {
    std::lock_guard hold(calls.lock_);
    call_ = calls.calls_.insert(calls.calls_.end(), {caller.credential, caller.session, id});
  }
  const std::stop_token* host = System::Server::ending.get();
  withHost_.emplace(host ? *host : Base::currentStop(), Stop{call_->stop});
  if (endsWithConnection) withConnection_.emplace(Base::currentStop(), Stop{call_->stop});
}

RunningCalls::Running::~Running() {
  withConnection_.reset();
  withHost_.reset();
  std::lock_guard hold(calls_.lock_);
  calls_.calls_.erase(call_);
}

}  // namespace PlimMCP
