#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// What a button of a card can mean. A card tells which of its buttons does.
enum class PromptAnswer { no, yes, always };
constexpr auto textsOf(PromptAnswer) {
  return Base::texts<PromptAnswer>(
      {{PromptAnswer::no, "no"}, {PromptAnswer::yes, "yes"}, {PromptAnswer::always, "always"}});
}

/// The index of the button that stands for each answer.
using PromptAnswers = std::map<PromptAnswer, int64_t>;

/// The form in which they travel to devices and back; keys that are no answer are left out.
std::map<std::string, int64_t> wire(const PromptAnswers& answers);
PromptAnswers readAnswers(const std::optional<std::map<std::string, int64_t>>& wire);

}  // namespace PlimCore
