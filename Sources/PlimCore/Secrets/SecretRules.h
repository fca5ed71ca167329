#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Secrets/ShownValue.h"
#include "PlimCore/Secrets/TextSource.h"

namespace PlimCore {

/// A pattern of the person's own: what matches is hidden.
struct SecretPattern {
  std::string name;
  std::string regex;

  bool operator==(const SecretPattern&) const = default;
};
BASE_JSON(SecretPattern);

/// What becomes of a text that is shaped like a key and of which nothing else is known.
enum class SecretLevel {
  strict,  ///< it is hidden, even when it reads as a name
  normal,  ///< it is hidden unless it reads as words
  loose    ///< it is hidden next to a word like "token" or in a place for a key
};
constexpr auto textsOf(SecretLevel) {
  return Base::texts<SecretLevel>(
      {{SecretLevel::strict, "strict"}, {SecretLevel::normal, "normal"}, {SecretLevel::loose, "loose"}});
}

/// Pages that show a key, mostly once: everything there that is shaped like one is one.
struct KeyPage {
  std::string site;                     ///< the host or a domain above it; any when empty
  std::vector<std::string> titleWords;  ///< the title holds one of them, in any case; any title when there are none

  bool covers(const TextPlace& place) const;
  static const std::vector<KeyPage>& builtIn();

  bool operator==(const KeyPage&) const = default;
};
BASE_JSON(KeyPage);

/// Whether an agent may have the person asked to show it a hidden value.
enum class RevealMode { ask, off };
constexpr auto textsOf(RevealMode) {
  return Base::texts<RevealMode>({{RevealMode::ask, "ask"}, {RevealMode::off, "off"}});
}

/// The person's rules, as their file holds them.
struct SecretRulesFile {
  std::optional<std::vector<SecretPattern>> patterns;
  std::optional<SecretLevel> level;  ///< normal when missing
  std::optional<std::vector<KeyPage>> keyPages;
  std::optional<RevealMode> reveal;  ///< ask when missing
  std::optional<std::vector<ShownValue>> shown;

  bool operator==(const SecretRulesFile&) const = default;
};
BASE_JSON(SecretRulesFile);

}  // namespace PlimCore
