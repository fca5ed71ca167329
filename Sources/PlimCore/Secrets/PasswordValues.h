#pragma once

#include <string_view>

/// What a text is that stands where a password or a short key would: one, or a word about it.
namespace PlimCore::PasswordValues {

enum class Stands {
  inText,     ///< a word of a letter, or a name of a program
  asArgument  ///< quoted, or set apart by the shell: whatever it is, it is the value
};

bool mayBePassword(std::string_view value, Stands stands);

/// A key that is too short to be told by its own form.
bool mayBeKey(std::string_view value, Stands stands);

/// The value is put in later: `$NAME`, `<password>`, `{{ name }}`, or a word that says what belongs there.
bool standsForOne(std::string_view value);

}  // namespace PlimCore::PasswordValues
