#include "PlimHost/Stream/PointerSampler.h"

#include "Desktop/Capture/Capture.h"
#include "Desktop/Input/Input.h"

namespace plim_host {

std::optional<PointerSampler::Sample> PointerSampler::sample() {
  if (auto cursor = capture_.cursor()) return Sample{cursor->place, changedShape(*cursor)};
  const std::optional<Desktop::Point> location = input_.pointer();
  return location ? std::optional(Sample{*location, {}}) : std::nullopt;
}

std::optional<PlimProtocol::CursorShape> PointerSampler::changedShape(const Desktop::Cursor& cursor) {
  if (cursor.serial == last_) return std::nullopt;
  auto png = cursor.picture.png();
  if (!png) return std::nullopt;
  last_ = cursor.serial;
  return PlimProtocol::CursorShape{static_cast<float>(cursor.hotSpot.x), static_cast<float>(cursor.hotSpot.y),
                                   static_cast<float>(cursor.picture.width()),
                                   static_cast<float>(cursor.picture.height()), std::move(*png)};
}

}  // namespace plim_host
