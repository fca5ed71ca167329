#pragma once

#include <functional>
#include <optional>
#include <string>
#include <variant>

#include "PlimMCP/VaultInputService/VaultInputJournal.h"

namespace PlimMCP {

/// A request that may be put before the person.
struct VaultInputPrepared {
  VaultInputScope scope;
  std::string binding;  ///< by which the effects know the request and its key again
};

/// What the person did with the card.
struct VaultInputDecision {
  struct Declined {};
  struct Expired {};
  std::variant<Expired, Declined, std::string, VaultInputError::Code> value;

  const std::string* typed() const { return std::get_if<std::string>(&value); }
};

/// The vault has the value, or refused it.
using VaultInputWrite = std::variant<VaultInputCommit, VaultInputError::Code>;

/// How requests reach keys, vault and person. None of it calls back. Only `ask` waits for the person; all but it,
/// `withdraw` and `currentStoreID` throw VaultInputError and the errors of files.
class VaultInputEffects {
 public:
  virtual ~VaultInputEffects() = default;

  /// Of the vault in which the host keeps things now; empty when it is none that can take a secret.
  virtual std::string currentStoreID() = 0;
  /// The owner may read how a request stands. Both are missing for one that was never accepted.
  virtual void authorizeReceipt(const std::string& owner, const VaultInputRequest* input,
                                const VaultInputScope* scope) = 0;
  virtual VaultInputPrepared prepare(const std::string& owner, const VaultInputRequest& input) = 0;
  virtual VaultInputDecision ask(const std::string& operationID, const std::string& owner,
                                 const VaultInputRequest& input, const VaultInputPrepared& prepared) = 0;
  /// Runs the body while nobody can take from the owner the right to what was prepared.
  virtual void withCommitAuthority(const std::string& owner, const VaultInputPrepared& prepared,
                                   const std::function<void()>& body) = 0;
  /// When it throws, the value may be kept or not.
  virtual VaultInputWrite write(const std::string& operationID, const VaultInputRequest& input,
                                const VaultInputPrepared& prepared, const std::string& value) = 0;
  /// What the vault tells of an earlier write of that operation.
  virtual std::optional<VaultInputCommit> evidence(const std::string& operationID, const VaultInputRequest& input) = 0;
  /// Takes the card back, and returns once its `ask` is over.
  virtual void withdraw(const std::string& operationID) = 0;
};

}  // namespace PlimMCP
