#pragma once

#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Vault/EarlierPasswords.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimFill/SignIn/LoginMerge.h"
#include "PlimVault/Shared/E2EStore.h"

namespace plim_host {

/// What is known of something that takes time to read.
template <class T>
struct VaultRead {
  struct Reading {
    bool operator==(const Reading&) const = default;
  };
  struct Failed {
    PlimWords::Phrase why;
    bool operator==(const Failed&) const = default;
  };
  std::variant<Reading, T, Failed> value;

  const T* read() const { return std::get_if<T>(&value); }
  const PlimWords::Phrase* failed() const {
    const Failed* failed = std::get_if<Failed>(&value);
    return failed ? &failed->why : nullptr;
  }
  bool operator==(const VaultRead&) const = default;
};

/// The vault as the host's rows show it.
struct VaultSnapshot {
  VaultRead<std::vector<PlimCore::KeptSecret>> names;
  std::map<std::string, PlimCore::EarlierPasswords> earlier;  ///< of the items that have any
  PlimFill::LoginMerge::Groups twins;                         ///< logins that are kept twice
  // Of the vault that devices share; missing where there is none.
  std::optional<VaultRead<PlimVault::E2EStore::Here>> here;
  std::optional<VaultRead<std::vector<PlimVault::E2EStore::Seat>>> seats;
  std::optional<PlimVault::VaultDoubt::About> doubt;  ///< what the person has to say something about
  /// With how many items they can go on while it cannot be read.
  size_t copied = 0;

  /// Waits for the stores; what fails is in it.
  static VaultSnapshot of(PlimCore::SecretStore& store, PlimVault::E2EStore* shared);
  bool operator==(const VaultSnapshot&) const = default;
};

}  // namespace plim_host
