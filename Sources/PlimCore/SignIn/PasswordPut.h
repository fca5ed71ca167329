#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/SignIn/FocusedInput.h"

namespace PlimCore {

struct KeptSecret;

/// Which part of what a reference puts into a text.
struct VaultPart {
  enum class Part { account, password, value, oneTimeCode, seen, given };

  std::string name;  ///< the item's, or the reference's id
  Part part = Part::value;

  /// One for each reference, in order.
  static std::vector<VaultPart> all(std::string_view text, const std::vector<KeptSecret>& items);
  bool operator==(const VaultPart&) const = default;
};
constexpr auto textsOf(VaultPart::Part) {
  using enum VaultPart::Part;
  return Base::texts<VaultPart::Part>({{account, "account"},
                                       {password, "password"},
                                       {value, "value"},
                                       {oneTimeCode, "2fa_code"},
                                       {seen, "seen"},
                                       {given, "given"}});
}

/// A login's password goes into a password field, alone, and in place of what the field held.
namespace PasswordPut {

/// Whether the text is one reference, at most with a Return behind it.
bool standsAlone(std::string_view text);
/// The login whose password the text puts in; missing when it puts in none.
std::optional<std::string> login(std::string_view text, const std::vector<KeptSecret>& items);

struct Refuse {
  std::string message;  ///< for the agent
  bool operator==(const Refuse&) const = default;
};
/// The field's text is selected first.
struct Replace {
  bool operator==(const Replace&) const = default;
};
struct AsIs {
  bool operator==(const AsIs&) const = default;
};
using Step = std::variant<Refuse, Replace, AsIs>;

/// What to do with a text that puts a password in. `focus` is missing when nobody can tell; `isPage` in the agent
/// browser.
Step step(std::string_view text, std::optional<FieldFocus> focus, bool isPage);

}  // namespace PasswordPut

}  // namespace PlimCore
