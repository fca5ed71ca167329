#pragma once

#include <optional>
#include <string>

#include "Desktop/Geometry.h"
#include "PlimCore/Person/PinComment.h"

namespace plim_host {

class AXReader;

/// What lies under a point of the screen.
namespace AXPin {

struct Found {
  std::optional<std::string> app;  ///< the bundle id
  std::optional<std::string> appName;
  std::optional<std::string> window;  ///< its title
  std::optional<PlimCore::PinnedElement> element;
  bool operator==(const Found&) const = default;
};

/// Our own windows and those that are no application windows are looked through. `path`: with what the element lies in.
Found at(AXReader& reader, Desktop::Point point, bool path);

}  // namespace AXPin

}  // namespace plim_host
