#pragma once

#include <string>

#include "Base/JSON/Record.h"

/// Enumerations that grow: a text that this side does not know yet reads as `unknown`, and the rest of the record with
/// it. They have that case and a table of texts.
namespace PlimProtocol {

template <class E>
concept LenientValue = Base::HasTexts<E> && requires {
  E::unknown;
};

template <LenientValue E>
Base::JSON recordToJSON(const E& value, const Base::JSONForm&) {
  return Base::JSON(Base::textOf(value));
}

template <LenientValue E>
void recordFromJSON(E& value, const Base::JSON& json, const Base::JSONForm&) {
  if (!json.string()) Base::Records::wrongKind("text", json);
  value = Base::fromText<E>(*json.string()).value_or(E::unknown);
}

}  // namespace PlimProtocol
