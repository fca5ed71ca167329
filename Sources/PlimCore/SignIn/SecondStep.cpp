#include "PlimCore/SignIn/SecondStep.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

using namespace Base::ASCII;

std::optional<std::string> codeOf(std::string_view typed, const CorePolicy& policy) {
  std::string code = Base::joined(Base::words(typed), "");
  if (!std::ranges::all_of(code, [](char c) { return isLetter(c) || isDigit(c) || c == '-'; })) return std::nullopt;
  const int64_t signs = std::ranges::count_if(code, [](char c) { return c != '-'; });
  if (signs < policy.givenCodeMinChars || signs > policy.givenCodeMaxChars) return std::nullopt;
  return code;
}

std::optional<std::string> shownDigits(std::string_view text, const CorePolicy& policy) {
  const bool fits = !text.empty() && text.size() <= static_cast<size_t>(policy.shownDigitsMax);
  return fits && std::ranges::all_of(text, isDigit) ? std::optional(std::string(text)) : std::nullopt;
}

}  // namespace PlimCore
