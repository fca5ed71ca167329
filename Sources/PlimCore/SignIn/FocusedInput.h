#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimWords/Phrase.h"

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
FieldFocus fieldFocusOf(const std::optional<std::string>& role, const std::optional<std::string>& subrole);
/// Why nothing can be filled into that element, in Korean for the person; missing when it takes text.
std::optional<PlimWords::Phrase> fillRefusal(const std::optional<std::string>& role,
                                             const std::optional<std::string>& subrole);

/// The input that has the keyboard.
struct FocusedInput {
  FieldFocus kind = FieldFocus::other;
  std::optional<int64_t> held;  ///< how many characters it holds
  bool operator==(const FocusedInput&) const = default;

  /// From a page's answer to the question where the keyboard is: "password 12", "text 0" or "other". Missing for
  /// others.
  static std::optional<FocusedInput> of(std::string_view answer);
};

/// What stands as the account where a page asks for a password.
enum class AccountShown {
  fits,   ///< the right one, or the page asks for none
  other,  ///< another one or nothing, which can be replaced
  fixed   ///< another one, which stays
};

/// The page answered that the keyboard is in a frame that it may not look into.
namespace FocusFrame {

/// The frame's address; missing for any other answer.
std::optional<std::string> address(std::string_view answer);
/// The ids of the frames to ask in its place: those of that address, else those of its host.
std::vector<std::string> matching(const std::string& address, const std::map<std::string, std::string>& frames);

}  // namespace FocusFrame

}  // namespace PlimCore
