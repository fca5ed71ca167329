#include "PlimCore/Shell/Recipe.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

constexpr std::string_view ending = ".sh";
// A file begins with these lines. Behind them stands what runs the script, where that is not zsh.
constexpr std::string_view zshLine = "#!/bin/zsh\n", aboutLine = "# plim recipe: ";
constexpr std::string_view runsRest = " =(tail -n +4 -- \"$0\") \"$@\"; exit\n";

bool holds(std::string_view text, std::string_view what) { return text.find(what) != std::string_view::npos; }

/// Whether that is what runs recipes: "/bin/zsh", "/usr/bin/env zsh -e".
bool isZsh(std::string_view program) {
  return program.empty() || std::ranges::any_of(Base::words(program), [](std::string_view word) {
           return word == "zsh" || word.ends_with("/zsh");
         });
}

bool longer(std::string_view text, int64_t limit) { return Base::characters(text) > static_cast<size_t>(limit); }

}  // namespace

std::string Recipe::run(const CorePolicy& policy) const { return "zsh " + policy.recipeFolder + "/" + file(); }

std::string Recipe::scriptIn(std::string_view text) {
  const std::string_view head = text.starts_with(zshLine) ? text.substr(zshLine.size()) : std::string_view();
  if (!head.starts_with(aboutLine)) return std::string(text);
  const std::string_view script = head.substr(std::min(head.find('\n'), head.size() - 1) + 1);
  const size_t program = script.substr(0, script.find('\n') + 1).rfind(runsRest);
  if (program == script.npos) return std::string(script);
  return fmt::format("#!{}\n{}", script.substr(0, program), script.substr(program + runsRest.size()));
}

std::string Recipe::text(std::string_view given) const {
  const std::string own = scriptIn(given);
  std::string_view script = own;
  std::string runner;
  if (script.starts_with("#!")) {
    const size_t end = std::min(script.find('\n'), script.size());
    const std::string_view program = Base::trimmed(script.substr(2, end - 2));
    if (!isZsh(program)) runner = std::string(program) + std::string(runsRest);
    script.remove_prefix(std::min(end + 1, script.size()));
  }
  return std::string(zshLine) + std::string(aboutLine) + about + "\n" + runner + std::string(script);
}

std::optional<Recipe> Recipe::read(std::string_view file, std::string_view text) {
  if (!file.ends_with(ending)) return std::nullopt;
  std::string_view name = file.substr(0, file.size() - ending.size());
  if (!validName(name)) return std::nullopt;
  std::vector<std::string_view> lines = Base::split(text, '\n', true);
  for (size_t i = 0; i < std::min<size_t>(lines.size(), 3); i++) {
    if (!lines[i].starts_with(aboutLine)) continue;
    return Recipe{std::string(name), std::string(Base::trimmedBlanks(lines[i].substr(aboutLine.size())))};
  }
  return std::nullopt;
}

bool Recipe::validName(std::string_view name) {
  auto fits = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-' || c == '_' || c == '.';
  };
  return !name.empty() && name.size() <= 64 && !name.starts_with('.') && std::ranges::all_of(name, fits);
}

std::optional<std::string> Recipe::refusal(std::string_view name, std::string_view about, std::string_view script,
                                           const CorePolicy& policy) {
  if (!validName(name)) return "name is lower-case letters, digits, - _ . (up to 64), e.g. mail-unread-count";
  if (about.empty() || longer(about, policy.recipeAboutMaxChars) || holds(about, "\n")) {
    return "about is one line of at most " + std::to_string(policy.recipeAboutMaxChars) +
           " characters: what it does and its arguments";
  }
  if (Base::trimmed(script).empty()) return "script is empty";
  if (longer(script, policy.recipeMaxChars)) {
    return "script is over " + std::to_string(policy.recipeMaxChars) + " characters";
  }
  if (holds(script, "{{secret:") || holds(script, "{{vault:")) {
    return "a recipe holds no {{secret:…}} or {{vault:…}}: it runs with nobody to put one in. Take the value as an "
           "argument ($1) instead";
  }
  return std::nullopt;
}

}  // namespace PlimCore
