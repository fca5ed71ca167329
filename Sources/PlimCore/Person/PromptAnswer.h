#pragma once

#include "Base/JSON/Record.h"

namespace PlimCore {

/// What a button of a card can mean. A card tells which of its buttons does.
enum class PromptAnswer { no, yes, always };
constexpr auto textsOf(PromptAnswer) {
  return Base::texts<PromptAnswer>(
      {{PromptAnswer::no, "no"}, {PromptAnswer::yes, "yes"}, {PromptAnswer::always, "always"}});
}

}  // namespace PlimCore
