#pragma once

#include <list>
#include <optional>
#include <stop_token>
#include <string>

#include "Base/JSON/JSON.h"
#include "Base/Threads/Monitor.h"
#include "PlimMCP/Server/Caller.h"

namespace PlimMCP {

/// The tool calls under way, so that their clients can take them back, and none of them takes the others' room. Any
/// thread may use it.
class RunningCalls {
 public:
  class Running;

  /// So many can be under way at once. Those with one credential have at most as many places as they leave free, so
  /// that whoever comes next finds one.
  explicit RunningCalls(size_t places) : places_(places) {}

  /// The client takes back its request with that id. Without a session nobody knows whose it is.
  void cancel(const Caller& caller, const Base::JSON& id);

 private:
  struct Entry {
    std::string credential;
    std::optional<std::string> session;
    Base::JSON id;
    std::stop_source stop = {};
  };

  const size_t places_;
  Base::Monitor monitor_;
  std::list<Entry> calls_ GUARDED_BY(monitor_);
};

/// One of them, for as long as it lives. It ends with the host, but not with its client's connection, which may only
/// have broken; clients of the newer version take a call back by closing it.
class RunningCalls::Running {
 public:
  Running(RunningCalls& calls, const Caller& caller, const Base::JSON& id, bool endsWithConnection);
  ~Running();
  Running(const Running&) = delete;
  Running& operator=(const Running&) = delete;

  std::stop_token stop() const { return call_->stop.get_token(); }
  /// Too many others with its credential are under way; missing when it may go on.
  const std::optional<size_t>& crowd() const { return crowd_; }

 private:
  struct Stop {
    std::stop_source source;
    void operator()() { source.request_stop(); }
  };

  RunningCalls& calls_;
  std::list<Entry>::iterator call_;
  std::optional<size_t> crowd_;
  std::optional<std::stop_callback<Stop>> withHost_, withConnection_;
};

}  // namespace PlimMCP
