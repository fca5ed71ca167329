#include "PlimMCP/Recipes/RecipeTools.h"

#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Recipes/RecipeShelf.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

using PlimCore::Recipe;

namespace {

RecipeShelf& recipesOf(const CoreRunner& runner) {
  if (!runner.recipes) throw ToolFailure("failed", "this computer keeps no recipes");
  return *runner.recipes;
}

ToolResult show(const CoreRunner& runner, const std::string& name) {
  std::optional<std::string> text = Recipe::validName(name) ? recipesOf(runner).text(name) : std::nullopt;
  if (!text) throw ToolFailure("not_found", "no recipe " + name + "; recipes without name lists them");
  return {
      .structured = {{"name", name}, {"text", Recipe::scriptIn(*text)}, {"run", Recipe{name, {}}.run(runner.policy)}}};
}

}  // namespace

ToolResult listRecipes(CoreRunner& runner, const Call& call) {
  RecipeShelf& shelf = recipesOf(runner);
  if (auto name = ToolArguments::optionalString("name", call.arguments)) return show(runner, *name);

  JSON::Array recipes;
  for (const Recipe& each : shelf.all()) {
    if (static_cast<int64_t>(recipes.size()) >= runner.policy.recipesShown) break;
    recipes.push_back(JSON{{"name", each.name}, {"about", each.about}, {"run", each.run(runner.policy)}});
  }
  const char* note = recipes.empty() ? "none kept yet; recipes with keep keeps a script that worked"
                                     : "run one with shell and its run line plus arguments; name reads its script";
  return {.structured = {{"recipes", std::move(recipes)}, {"note", note}}};
}

ToolResult keepRecipe(CoreRunner& runner, const Call& call) {
  RecipeShelf& shelf = recipesOf(runner);
  const Recipe recipe{ToolArguments::string("name", call.arguments), ToolArguments::string("about", call.arguments)};
  const std::string script = ToolArguments::string("script", call.arguments);
  if (auto refusal = Recipe::refusal(recipe.name, recipe.about, script, runner.policy)) throw ArgumentError(*refusal);
  if (runner.filter.hide(script, PlimCore::TextSource::result) != script) {
    throw ArgumentError(
        "the script holds a value plim hides (a key, a kept value); take it as an argument ($1) instead");
  }
  if (shelf.text(recipe.name)) {
    throw ToolFailure("exists", "a recipe " + recipe.name +
                                    " is kept already and is never replaced; keep this one under another name");
  }
  shelf.keep(recipe, recipe.text(script));
  return {.structured = {{"kept", recipe.name}, {"run", recipe.run(runner.policy)}}};
}

}  // namespace PlimMCP
