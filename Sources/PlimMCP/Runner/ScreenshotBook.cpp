#include "PlimMCP/Runner/ScreenshotBook.h"

#include <algorithm>
#include <ranges>

#include "PlimCore/Outline/IDRun.h"

namespace PlimMCP {

ScreenshotBook::ScreenshotBook(int64_t kept, PlimCore::IDRun& ids)
    : kept_(static_cast<size_t>(std::max<int64_t>(kept, 1))), ids_(ids) {}

std::string ScreenshotBook::add(const ShotGeometry& geometry) {
  std::string id = "p" + std::to_string(ids_.next());
  Base::Monitor::Hold hold(monitor_);
  shots_.emplace_back(id, geometry);
  if (shots_.size() > kept_) shots_.pop_front();
  return id;
}

std::optional<std::pair<double, double>> ScreenshotBook::display(double x, double y,
                                                                 std::string_view screenshot) const {
  Base::Monitor::Hold hold(monitor_);
  for (const auto& [id, geometry] : std::views::reverse(shots_)) {
    if (id != screenshot) continue;
    return std::pair(geometry.originX + x * geometry.pointsPerPixel, geometry.originY + y * geometry.pointsPerPixel);
  }
  return std::nullopt;
}

}  // namespace PlimMCP
