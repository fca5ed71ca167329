#pragma once

#include <functional>
#include <optional>
#include <string>

namespace PlimCore {
class PinComments;
}

namespace PlimMCP {

/// The person's comments with their pictures.
struct CommentShelf {
  PlimCore::PinComments& board;
  /// The PNG of that name; missing when it is gone.
  std::function<std::optional<std::string>(const std::string& name)> picture;
};

}  // namespace PlimMCP
