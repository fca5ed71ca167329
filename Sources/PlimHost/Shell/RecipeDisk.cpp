#include "PlimHost/Shell/RecipeDisk.h"

#include <algorithm>

#include "Base/Files/NewFile.h"
#include "Base/Text/Text.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {
namespace {

using PlimCore::Recipe;

Base::Path folderOf(const PlimCore::Policy& policy) {
  const std::string home = Base::homeFolder();
  return PlimCore::FileShare::normalize(policy.recipeFolder, home).value_or(home + "/plim/recipes");
}

/// Missing when the file is no recipe.
std::optional<Recipe> recipeIn(const std::filesystem::directory_entry& file) {
  std::error_code ignored;
  const std::string name = file.path().filename();
  if (name.starts_with(".") || !file.is_regular_file(ignored)) return std::nullopt;
  try {
    std::optional<std::string> text = Base::readFile(file.path());
    return text && Base::isValidUTF8(*text) ? Recipe::read(name, *text) : std::nullopt;
  } catch (const Base::FileError&) {
    return std::nullopt;
  }
}

}  // namespace

RecipeDisk::RecipeDisk(const PlimCore::Policy& policy) : folder_(folderOf(policy)) {}

std::vector<Recipe> RecipeDisk::all() {
  if (!std::filesystem::exists(folder_)) return {};
  std::vector<std::pair<Base::Date, Recipe>> found;
  for (const auto& file : std::filesystem::directory_iterator(folder_)) {
    std::optional<Recipe> recipe = recipeIn(file);
    if (recipe) found.emplace_back(Base::changeDate(file.path()).value_or(Base::Date()), std::move(*recipe));
  }
  std::ranges::stable_sort(found, std::ranges::greater(), [](const auto& each) { return each.first; });
  std::vector<Recipe> recipes;
  for (auto& [date, recipe] : found) recipes.push_back(std::move(recipe));
  return recipes;
}

std::optional<std::string> RecipeDisk::text(const std::string& name) {
  return Base::readFile(folder_ / Recipe{name, {}}.file());
}

void RecipeDisk::keep(const Recipe& recipe, const std::string& text) {
  Base::makeFolders(folder_, 0700);
  Base::createFile(folder_ / recipe.file(), text);
  logLine("recipes: kept " + recipe.name);
}

}  // namespace plim_host
