#pragma once

#include <utility>
#include <vector>

#include "Base/Threads/Monitor.h"

namespace Base {

/// Work that several ask for, and one of them does for all. Whoever asks while it runs leaves it to the one who runs
/// it, and goes on; it runs once more for them then. So nobody waits, no two runs are under way at once, and nobody is
/// served by one that began before they asked.
template <class Asker>
class SharedWork {
 public:
  /// `work` gets those whom it serves. What it throws comes here; whoever asked meanwhile is served by the next run.
  template <class Work>
  void run(Asker asker, Work work) {
    if (!begins(std::move(asker))) return;
    try {
      for (std::vector<Asker> served = next(); !served.empty(); served = next()) work(std::move(served));
    } catch (...) {
      Monitor::Hold hold(monitor_);
      runs_ = false;
      throw;
    }
  }

 private:
  bool begins(Asker asker) {
    Monitor::Hold hold(monitor_);
    waiting_.push_back(std::move(asker));
    return !std::exchange(runs_, true);
  }
  std::vector<Asker> next() {
    Monitor::Hold hold(monitor_);
    runs_ = !waiting_.empty();
    return std::exchange(waiting_, {});
  }

  Monitor monitor_;
  std::vector<Asker> waiting_ GUARDED_BY(monitor_);
  bool runs_ GUARDED_BY(monitor_) = false;
};

}  // namespace Base
