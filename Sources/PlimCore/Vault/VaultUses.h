#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Shared/NewestFirst.h"

namespace PlimCore {

struct Action;
struct SecretRef;
struct SecretUse;

/// One time that a vault value was put in or held back.
struct VaultUse {
  enum class Part { value, account, code };
  enum class Outcome { used, locked, refused, declined };

  double at = 0;  ///< seconds since 1970
  std::string name;
  Part part = Part::value;
  std::optional<AgentDoor> door;  ///< missing for the person, as are the next two
  std::optional<std::string> client;
  std::optional<std::string> place;
  Outcome outcome = Outcome::used;

  /// Nothing for a reference that names no vault item.
  static std::optional<VaultUse> of(const SecretRef& ref, const SecretUse& use, Outcome outcome, double at);

  bool operator==(const VaultUse&) const = default;
};
constexpr auto textsOf(VaultUse::Part) {
  return Base::texts<VaultUse::Part>(
      {{VaultUse::Part::value, "value"}, {VaultUse::Part::account, "account"}, {VaultUse::Part::code, "code"}});
}
constexpr auto textsOf(VaultUse::Outcome) {
  using enum VaultUse::Outcome;
  return Base::texts<VaultUse::Outcome>(
      {{used, "used"}, {locked, "locked"}, {refused, "refused"}, {declined, "declined"}});
}
BASE_JSON(VaultUse);

/// Every use of the vault, newest first. Any thread may call.
class VaultUses {
 public:
  /// Keeps the newest `kept` of `saved`, which may be in any order.
  VaultUses(size_t kept, const Base::WallClock& clock, std::vector<VaultUse> saved = {},
            NewestFirst<VaultUse>::Save save = {});

  void record(const SecretRef& ref, const SecretUse& use, VaultUse::Outcome outcome);
  /// An agent's action that the person declined: one entry for each vault value it named.
  void declined(const Action& action, const Actor& by);
  std::vector<VaultUse> all() const { return log_.all(); }

 private:
  const Base::WallClock& clock_;
  NewestFirst<VaultUse> log_;
};

}  // namespace PlimCore
