#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Shared/Passkey.h"
#include "PlimCore/Shared/WebOrigin.h"
#include "PlimCore/Vault/RefusedSignIn.h"

namespace PlimCore {

/// What a kept value is.
struct VaultKind {
  struct Login {
    std::string account;
    bool operator==(const Login&) const = default;
  };
  struct Value {
    bool operator==(const Value&) const = default;
  };
  /// Never given to agents.
  struct Note {
    bool operator==(const Note&) const = default;
  };
  /// A kind that a newer version wrote.
  struct Unknown {
    std::string word;
    bool operator==(const Unknown&) const = default;
  };

  std::variant<Value, Login, Passkey, Note, Unknown> value;

  static VaultKind login(std::string account) { return {Login{std::move(account)}}; }
  static VaultKind note() { return {Note{}}; }

  const Login* login() const { return std::get_if<Login>(&value); }
  const Passkey* passkey() const { return std::get_if<Passkey>(&value); }
  bool isValue() const { return std::holds_alternative<Value>(value); }
  bool isNote() const { return std::holds_alternative<Note>(value); }

  bool forAgents() const { return !passkey() && !isNote(); }
  /// A person can type it in.
  bool typed() const { return !passkey(); }
  /// As it is written in files and told to agents.
  std::string word() const;

  bool operator==(const VaultKind&) const = default;
};

/// Which agents may use an item, fewer and fewer.
enum class VaultAgents {
  all,
  local,  ///< those on this machine
  none
};
constexpr auto textsOf(VaultAgents) {
  return Base::texts<VaultAgents>(
      {{VaultAgents::all, "all"}, {VaultAgents::local, "local"}, {VaultAgents::none, "none"}});
}
bool lets(VaultAgents agents, AgentDoor door);

struct VaultSite {
  enum class Match {
    site,  ///< the origin's domain with all its subdomains
    host   ///< that origin alone
  };

  WebOrigin origin;
  Match match = Match::site;

  auto operator<=>(const VaultSite&) const = default;
};
constexpr auto textsOf(VaultSite::Match) {
  return Base::texts<VaultSite::Match>({{VaultSite::Match::site, "site"}, {VaultSite::Match::host, "host"}});
}

/// Where an item is used.
struct VaultPlace {
  struct App {
    std::string bundleID;
    auto operator<=>(const App&) const = default;
  };

  std::variant<VaultSite, App> value;

  static VaultPlace site(WebOrigin origin, VaultSite::Match match) { return {VaultSite{std::move(origin), match}}; }
  static VaultPlace app(std::string bundleID) { return {App{std::move(bundleID)}}; }

  const VaultSite* site() const { return std::get_if<VaultSite>(&value); }
  const std::string* bundleID() const {
    const App* app = std::get_if<App>(&value);
    return app ? &app->bundleID : nullptr;
  }
  /// As a person reads it: the bundle id, the host, or the whole origin of a place that is that origin alone.
  std::string text() const;
  static bool isBundleID(std::string_view text);

  auto operator<=>(const VaultPlace&) const = default;
};
BASE_JSON(VaultPlace);

/// All about a kept secret but its value, which lies apart under the item's name.
struct VaultItem {
  std::string name;
  VaultKind kind;
  std::vector<VaultPlace> places;
  bool hasOneTime = false;  ///< the seed of one-time codes lies with its value
  VaultAgents agents = VaultAgents::all;
  /// Once the person approved a use, the same agent may put it into the same place for a while without asking.
  bool hold = false;
  bool plain = false;  ///< a value that is no secret: nothing covers it and agents read it
  std::vector<std::string> formerNames;
  std::optional<RefusedSignIn> refused;
  std::vector<Passkey> passkeys;  ///< those of a login
  bool hasPassword = true;        ///< a login may hold only a seed or passkeys
  std::vector<std::string> collections;

  std::optional<std::string> collection() const;
  void setCollection(const std::optional<std::string>& name);
  /// A collection's name with single spaces, cut to what fits; missing when nothing is left.
  static std::optional<std::string> collectionName(std::string_view text);
  /// The same for each, without repeats.
  static std::vector<std::string> collectionNames(const std::vector<std::string>& texts);

  /// A login may hold passkeys alone.
  bool hasValue() const { return !kind.login() || hasPassword || hasOneTime; }
  /// The person can have its value shown.
  bool reveals() const { return (kind.isValue() || kind.login()) && hasValue(); }
  /// Whether agents of that door may use it.
  bool forAgents(AgentDoor door) const;
  /// Agents could use it, and only `agents` keeps it from that door.
  bool hiddenByScope(AgentDoor door) const;
  bool isOpen() const { return plain && kind.isValue(); }
  /// The passkeys to sign in with.
  std::vector<Passkey> signing() const;
  /// There is something to fill into a form.
  bool fills() const;

  /// Gives agents no more than the other item does: of two that become one the person may have kept either from them.
  void narrow(const VaultItem& other);

  bool operator==(const VaultItem&) const = default;
};
BASE_JSON(VaultItem);

}  // namespace PlimCore
