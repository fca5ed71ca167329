#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct CorePolicy;

/// What a site asks for after the password.
enum class SecondStep { code, approve, passkey };
constexpr auto textsOf(SecondStep) {
  return Base::texts<SecondStep>(
      {{SecondStep::code, "code"}, {SecondStep::approve, "approve"}, {SecondStep::passkey, "passkey"}});
}

/// How a code reaches the person.
enum class CodeVia { app, sms, email, device };
constexpr auto textsOf(CodeVia) {
  return Base::texts<CodeVia>(
      {{CodeVia::app, "app"}, {CodeVia::sms, "sms"}, {CodeVia::email, "email"}, {CodeVia::device, "device"}});
}

/// A code as the person typed it, without white space; nothing when it cannot be one.
std::optional<std::string> codeOf(std::string_view typed, const CorePolicy& policy);
/// The digits that a site shows for the person to find on another device; nothing when the text is none.
std::optional<std::string> shownDigits(std::string_view text, const CorePolicy& policy);

}  // namespace PlimCore
