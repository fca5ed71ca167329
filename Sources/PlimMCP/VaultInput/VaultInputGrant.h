#pragma once

#include <string>

#include "PlimMCP/VaultInput/VaultInputScope.h"

namespace PlimMCP {

/// The person lets an agent key ask them for one secret.
struct VaultInputGrant {
  enum class Mode { create, replace };

  std::string storeID;  ///< of the vault that the secret goes to
  Mode mode = Mode::create;
  VaultInputScope item;

  bool operator==(const VaultInputGrant&) const = default;
};
constexpr auto textsOf(VaultInputGrant::Mode) {
  return Base::texts<VaultInputGrant::Mode>(
      {{VaultInputGrant::Mode::create, "create"}, {VaultInputGrant::Mode::replace, "replace"}});
}
BASE_JSON(VaultInputGrant);

}  // namespace PlimMCP
