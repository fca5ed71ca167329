#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Shell/Recipe.h"

namespace PlimMCP {

/// Where kept scripts lie. All may throw; any thread may call.
class RecipeShelf {
 public:
  virtual ~RecipeShelf() = default;
  /// Newest first.
  virtual std::vector<PlimCore::Recipe> all() = 0;
  /// The whole file of the recipe; missing when there is none of that name.
  virtual std::optional<std::string> text(const std::string& name) = 0;
  /// Never replaces a recipe: throws when the name is taken.
  virtual void keep(const PlimCore::Recipe& recipe, const std::string& text) = 0;
};

}  // namespace PlimMCP
