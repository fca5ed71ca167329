#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// A shell script that an agent kept in the recipe folder, to be run again by its name.
struct Recipe {
  std::string name;
  std::string about;  ///< one line: what it does and its arguments

  std::string file() const { return name + ".sh"; }
  /// The command that runs it.
  std::string run(const CorePolicy& policy) const;
  /// The whole file for this script, which may be such a file itself.
  std::string text(std::string_view script) const;
  /// The script in such a file, as it was given.
  static std::string scriptIn(std::string_view text);

  /// Missing when the file is no recipe.
  static std::optional<Recipe> read(std::string_view file, std::string_view text);
  static bool validName(std::string_view name);
  /// Why a recipe may not be kept, for the agent; missing when it may.
  static std::optional<std::string> refusal(std::string_view name, std::string_view about, std::string_view script,
                                            const CorePolicy& policy);

  bool operator==(const Recipe&) const = default;
};

}  // namespace PlimCore
