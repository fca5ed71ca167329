#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Base/Files/JSONFile.h"
#include "PlimCore/Secrets/SecretRules.h"

/// The person's rules for what is a secret: the file secrets.json. Every call reads it anew.
namespace plim_host::SecretsFile {

Base::JSONFile<PlimCore::SecretRulesFile> file();

struct Loaded {
  /// Without the patterns that are no regular expressions; missing while the file cannot be read.
  std::optional<PlimCore::SecretRulesFile> rules;
  /// What can be read of a file that cannot be read as a whole, with the stricter choice for the rest.
  std::optional<PlimCore::SecretRulesFile> readable = {};
  std::string problem = {};  ///< what is wrong with the file; empty when nothing is
};
Loaded load();

/// The file as it is; the empty rules when it is missing or cannot be read.
PlimCore::SecretRulesFile rules();

/// Changes the rules in the file. Throws when it cannot be read or written; then it stays as it is.
void change(const std::function<void(PlimCore::SecretRulesFile&)>& change);

/// Writes the level, the reveal mode and the shown values. Patterns and key pages stay as the file has them. Throws
/// as `change` does.
void save(const PlimCore::SecretRulesFile& file);

/// Lets one more value be seen from now on. Throws as `change` does.
void show(const PlimCore::ShownValue& value);
/// Hides such a value again, told by its digest. Throws as `change` does.
void hideAgain(const std::string& digest);

}  // namespace plim_host::SecretsFile
