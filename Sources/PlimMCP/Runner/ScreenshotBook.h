#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "Base/Threads/Monitor.h"
#include "PlimMCP/Runner/Shot.h"

namespace PlimCore {
class IDRun;
}

namespace PlimMCP {

/// Where the latest screenshots were taken, for agents that name a point of one. Any thread may use it.
class ScreenshotBook {
 public:
  /// Keeps that many, at least one.
  ScreenshotBook(int64_t kept, PlimCore::IDRun& ids);

  /// Gives the screenshot its id.
  std::string add(const ShotGeometry& geometry);
  /// The point of the screen that a pixel of the screenshot shows; missing when it is not kept.
  std::optional<std::pair<double, double>> display(double x, double y, std::string_view screenshot) const;

 private:
  const size_t kept_;
  PlimCore::IDRun& ids_;
  mutable Base::Monitor monitor_;
  std::deque<std::pair<std::string, ShotGeometry>> shots_ GUARDED_BY(monitor_);  // oldest first
};

}  // namespace PlimMCP
