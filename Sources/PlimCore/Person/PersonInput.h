#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <variant>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct CorePolicy;
struct SignInPlace;
struct VaultItem;

/// A value that the person hands over on a card.
enum class PersonInput { account, password, email, phone, name, text };
constexpr auto textsOf(PersonInput) {
  using enum PersonInput;
  return Base::texts<PersonInput>({{account, "account"},
                                   {password, "password"},
                                   {email, "email"},
                                   {phone, "phone"},
                                   {name, "name"},
                                   {text, "text"}});
}

namespace PersonInputs {

/// The vault name of a kept value, for kinds of which a person has one.
std::optional<std::string> keptName(PersonInput kind);
/// The value belongs to a place where one signs in.
bool heldToPlace(PersonInput kind);
/// What the person typed as it is used; missing when it is empty, too long or has a line break.
std::optional<std::string> value(PersonInput kind, std::string_view typed, const CorePolicy& policy);
/// The new vault item that keeps the value.
VaultItem item(PersonInput kind, std::string name, const SignInPlace& at, const std::optional<std::string>& account);

/// A vault name made from a place.
std::string name(const SignInPlace& place);
/// The name, or the first of "name-2", "name-3" … that is not taken.
std::string free(const std::string& wanted, const std::set<std::string>& taken);

}  // namespace PersonInputs

/// What a card asks the person to type.
struct CardField {
  /// A one-time code.
  struct Code {
    bool operator==(const Code&) const = default;
  };
  /// The letters of a typed captcha.
  struct Captcha {
    bool operator==(const Captcha&) const = default;
  };

  std::variant<PersonInput, Code, Captcha> value;

  static CardField input(PersonInput kind) { return {kind}; }
  static CardField code() { return {Code{}}; }
  static CardField captcha() { return {Captcha{}}; }

  const PersonInput* input() const { return std::get_if<PersonInput>(&value); }
  /// The word by which devices know a field of plain text; passwords and codes have flags of their own.
  std::optional<std::string> entry() const;
  static constexpr std::string_view captchaEntry = "captcha";

  bool operator==(const CardField&) const = default;
};

}  // namespace PlimCore
