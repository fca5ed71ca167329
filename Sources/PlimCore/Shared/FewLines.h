#pragma once

#include <functional>
#include <string>

#include "Base/Threads/Monitor.h"

namespace PlimCore {

/// Lines of a log that strangers cause, as often as they like: a few go through each minute, the others are counted.
/// Any thread may call.
class FewLines {
 public:
  /// `others` is said of those that were left out, behind their number.
  FewLines(std::function<void(const std::string&)> log, std::string others,
           const Base::Clock& clock = Base::monotonicClock())
      : log_(std::move(log)), others_(std::move(others)), clock_(clock) {}

  void add(const std::string& line);

 private:
  const std::function<void(const std::string&)> log_;
  const std::string others_;
  const Base::Clock& clock_;
  Base::Monitor monitor_;
  double since_ GUARDED_BY(monitor_) = 0;
  int told_ GUARDED_BY(monitor_) = 0, left_ GUARDED_BY(monitor_) = 0;  // since then
};

}  // namespace PlimCore
