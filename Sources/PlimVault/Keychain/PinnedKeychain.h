#pragma once

#include <memory>
#include <stdexcept>
#include <string>

#include "Base/JSON/Record.h"

namespace PlimVault {

class KeychainStore;

/// A separate keychain file that carries a mark, so that it is known again, and no other is taken for it. Each function
/// throws Failure, KeychainError, or FileError.
namespace PinnedKeychain {

struct Identity {
  std::string path;
  std::string storeID;  ///< the mark, a UUID in lower case
  bool operator==(const Identity&) const = default;
};
BASE_JSON(Identity);

struct Failure : std::runtime_error {
  enum class Kind {
    invalidPath,  ///< not absolute, or no such file
    alreadyRegistered,
    changed,          ///< the file there is not the one that was marked
    invalidIdentity,  ///< the mark is no UUID, or the path leads to no plain file
    locked
  };
  explicit Failure(Kind kind);
  Kind kind;
};
constexpr auto textsOf(Failure::Kind) {
  using enum Failure::Kind;
  return Base::texts<Failure::Kind>({{invalidPath, "invalidPath"},
                                     {alreadyRegistered, "alreadyRegistered"},
                                     {changed, "changed"},
                                     {invalidIdentity, "invalidIdentity"},
                                     {locked, "locked"}});
}

/// Marks a keychain file, once for its whole life.
Identity register_(const std::string& path);
/// The vault in the marked file.
std::shared_ptr<KeychainStore> open(const Identity& identity);

}  // namespace PinnedKeychain

}  // namespace PlimVault
