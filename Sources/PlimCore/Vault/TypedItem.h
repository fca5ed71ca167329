#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>

#include "Base/JSON/Record.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {

struct Policy;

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
    /// In the short form that agents read, such as `missing("mail")`.
    std::string text() const;
    bool operator==(const Refusal&) const = default;
  };

  /// Why an agent may not keep this value under this name, in words for it; missing when it may.
  static std::optional<std::string> agentKeepRefusal(const std::string& name, const std::string& secret,
                                                     const Policy& policy);
};
constexpr auto textsOf(TypedItem::Refusal::Kind) {
  using enum TypedItem::Refusal::Kind;
  return Base::texts<TypedItem::Refusal::Kind>({{longValue, "longValue"},
                                                {longAccount, "longAccount"},
                                                {manyPlaces, "manyPlaces"},
                                                {badSite, "badSite"},
                                                {badApp, "badApp"},
                                                {taken, "taken"},
                                                {missing, "missing"},
                                                {noLogin, "noLogin"},
                                                {noValue, "noValue"},
                                                {noNote, "noNote"},
                                                {badName, "badName"},
                                                {emptyValue, "emptyValue"},
                                                {noAccount, "noAccount"},
                                                {oneTimeOffLogin, "oneTimeOffLogin"},
                                                {badOneTime, "badOneTime"}});
}

}  // namespace PlimCore
