#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Shell/Recipe.h"

namespace PlimMCP {

/// Where recipes are kept. All of it may throw. Names are valid ones.
class RecipeShelf {
 public:
  virtual ~RecipeShelf() = default;
  /// The newest first.
  virtual std::vector<PlimCore::Recipe> all() = 0;
  /// The whole file; missing when there is no recipe of that name.
  virtual std::optional<std::string> text(const std::string& name) = 0;
  /// Never replaces one.
  virtual void keep(const PlimCore::Recipe& recipe, const std::string& text) = 0;
};

}  // namespace PlimMCP
