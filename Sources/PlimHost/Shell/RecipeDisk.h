#pragma once

#include "Base/Files/Files.h"
#include "PlimMCP/Recipes/RecipeShelf.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Recipes as files, in the folder that the settings name.
class RecipeDisk : public PlimMCP::RecipeShelf {
 public:
  explicit RecipeDisk(const PlimCore::Policy& policy);

  std::vector<PlimCore::Recipe> all() override;
  std::optional<std::string> text(const std::string& name) override;
  void keep(const PlimCore::Recipe& recipe, const std::string& text) override;

 private:
  const Base::Path folder_;
};

}  // namespace plim_host
