#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "PlimWords/Phrase.h"

namespace PlimCore {

/// What a person or an agent types to put something into the vault.
struct TypedItem {
  /// Why the vault did not take it, in words for the person.
  struct Refusal {
    enum class Kind {
      longValue,
      longAccount,
      manyPlaces,
      badSite,
      badApp,
      taken,
      missing,
      noLogin,
      noValue,
      noNote,
      badName,
      emptyValue,
      noAccount,
      oneTimeOffLogin,
      badOneTime
    };

    Kind kind = Kind::badName;
    /// The limit of the first three, and the text as typed or the name of those up to `noNote`.
    std::variant<std::monostate, int64_t, std::string> about;

    PlimWords::Phrase phrase() const;
    bool operator==(const Refusal&) const = default;
  };
};

}  // namespace PlimCore
