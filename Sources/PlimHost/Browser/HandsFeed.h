#pragma once

#include <cstdint>
#include <deque>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Browser/HandsBatch.h"
#include "PlimCore/Session/Interfaces.h"

namespace plim_host {

/// Commands that wait for the extension in the person's own browser: nobody can call it, so it asks. Any thread.
class HandsFeed {
 public:
  /// Keeps so many; a reader that falls further behind misses the oldest.
  HandsFeed(size_t keep, const PlimCore::TimeSource& clock) : keep_(keep), clock_(clock) {}

  void add(std::string json);
  /// Those after `seq`; waits for one, so many seconds at most. A negative `seq` only asks where the feed is.
  PlimCore::HandsBatch after(int64_t seq, double wait);

 private:
  const size_t keep_;
  const PlimCore::TimeSource& clock_;
  Base::Monitor monitor_;
  std::deque<std::string> events_ GUARDED_BY(monitor_);  // the oldest first
  int64_t last_ GUARDED_BY(monitor_) = 0;                // the number of the newest, the first is 1
};

}  // namespace plim_host
