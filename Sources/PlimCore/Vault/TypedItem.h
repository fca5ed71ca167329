#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Vault/VaultItem.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {

struct CorePolicy;
class SecretStore;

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

  struct Site {
    std::string address;
    bool thisHostOnly = false;
    bool operator==(const Site&) const = default;
  };
  struct App {
    std::string bundleID;
    bool operator==(const App&) const = default;
  };
  using Place = std::variant<Site, App>;

  enum class Mode {
    add,      ///< a new name
    replace,  ///< whether or not the name is kept
    edit      ///< the kept item of that name; an empty secret leaves the one it has
  };

  std::string name;
  VaultKind kind;  ///< a login, a value or a note
  std::vector<Place> places;
  std::string secret;
  std::optional<std::string> oneTime;
  Mode mode = Mode::add;

  /// The item as it would be kept, without its secrets, or why not.
  std::variant<VaultItem, Refusal> checked(const CorePolicy& policy) const;
  /// Why it may not change a kept item of that kind, missing when there is none of the name; nothing when it may.
  std::optional<Refusal> edits(const VaultKind* kept) const;

  /// Why an agent may not keep this value under this name, in words for it; missing when it may.
  static std::optional<std::string> agentKeepRefusal(const std::string& name, const std::string& secret,
                                                     const CorePolicy& policy);
};

/// Keeps it at that time in seconds since 1970. What the vault knows of an item of the name stays: who may use it, its
/// collections and passkeys. A refusal changes nothing.
std::optional<TypedItem::Refusal> keep(SecretStore& store, const TypedItem& typed, const CorePolicy& policy, double at);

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
