#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/Text/Pattern.h"

namespace PlimCore {

/// What stands in a text for a secret: agents and cards see the reference, never the value.
struct SecretRef {
  enum class Kind {
    seen,     ///< {{secret:ID}}, a value that was hidden from an agent
    named,    ///< {{vault:NAME}}, the value of a vault item
    account,  ///< {{account:NAME}}, the account of a login
    oneTime,  ///< {{totp:NAME}}, the current one-time code of a login
    given     ///< {{given:ID}}, a code that the person gave
  };

  Kind kind = Kind::seen;
  std::string text;  ///< the id, or the item's name

  /// As it is written in texts.
  std::string description() const;
  bool operator==(const SecretRef&) const = default;

  /// Every reference in the text with its place, in order.
  static std::vector<std::pair<Base::Range, SecretRef>> all(std::string_view text);
  static bool any(std::string_view text) { return !all(text).empty(); }
  /// The text is one reference and nothing else.
  static bool isOneRef(std::string_view text);

  static constexpr size_t maxName = 64;
  /// Whether a vault item can have that name: lower-case letters, digits, "-", "_" and ".", the first a letter or
  /// digit.
  static bool isName(std::string_view text);
};

}  // namespace PlimCore
