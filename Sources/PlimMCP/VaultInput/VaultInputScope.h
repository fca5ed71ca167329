#pragma once

#include <string>
#include <vector>

#include "PlimCore/Vault/VaultItem.h"
#include "PlimMCP/VaultInput/ClosedObject.h"

namespace PlimMCP {

/// What a secret will be that the person is asked to type, and where it may be used. Two that mean the same are equal.
struct VaultInputScope {
  enum class Kind { value, login };

  std::string name;
  Kind kind = Kind::value;
  std::vector<std::string> collections;      ///< in order, each once
  std::vector<PlimCore::VaultPlace> places;  ///< in the order of `sortKey`, each once
  PlimCore::VaultAgents agents = PlimCore::VaultAgents::all;

  /// Throws VaultInputError. With `accountReference` there may be one, which the caller reads.
  static VaultInputScope parse(const ClosedObject& object, bool accountReference = false);
  static std::string sortKey(const PlimCore::VaultPlace& place);

  bool operator==(const VaultInputScope&) const = default;
};
constexpr auto textsOf(VaultInputScope::Kind) {
  return Base::texts<VaultInputScope::Kind>(
      {{VaultInputScope::Kind::value, "value"}, {VaultInputScope::Kind::login, "login"}});
}
/// A stored one is read as strictly as one of an agent.
BASE_JSON(VaultInputScope);

/// Reads a stored record that is checked as one of an agent: what throws VaultInputError throws JSONError.
template <class Parse>
auto checkedAgain(Parse parse) {
  try {
    return parse();
  } catch (const VaultInputError& error) {
    throw Base::JSONError(error.what());
  }
}

}  // namespace PlimMCP
