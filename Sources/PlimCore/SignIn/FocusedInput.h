#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// What a field does with what is typed.
enum class FieldFocus {
  password,  ///< hides it
  text,      ///< shows it
  other      ///< takes none
};
constexpr auto textsOf(FieldFocus) {
  return Base::texts<FieldFocus>(
      {{FieldFocus::password, "password"}, {FieldFocus::text, "text"}, {FieldFocus::other, "other"}});
}

/// By the role and subrole of an element in a window.
inline FieldFocus fieldFocusOf(const std::optional<std::string>& role, const std::optional<std::string>& subrole) {
  if (role == "AXSecureTextField" || subrole == "AXSecureTextField") return FieldFocus::password;
  bool takesText = role == "AXTextField" || role == "AXTextArea" || role == "AXComboBox";
  return takesText ? FieldFocus::text : FieldFocus::other;
}

/// The input that has the keyboard.
struct FocusedInput {
  FieldFocus kind = FieldFocus::other;
  std::optional<int64_t> held;  ///< how many characters it holds
  bool operator==(const FocusedInput&) const = default;
};

}  // namespace PlimCore
