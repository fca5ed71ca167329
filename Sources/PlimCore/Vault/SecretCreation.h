#pragma once

#include <optional>
#include <stdexcept>
#include <string>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct VaultItem;

/// The proof that a store created an item because of one operation.
struct SecretCreationReceipt {
  std::string storeID;
  std::string operationID;
  std::string name;
  std::string revision;  ///< drawn by the store at the creation

  bool operator==(const SecretCreationReceipt&) const = default;
};
BASE_JSON(SecretCreationReceipt);

struct SecretCreationError : std::runtime_error {
  enum class Kind { unsupported, invalidItem, invalidValue, invalidIdentity, nameTaken };
  explicit SecretCreationError(Kind kind);
  Kind kind;
};

/// A store that can create an item exactly once for an operation.
class SecretCreationStore {
 public:
  virtual ~SecretCreationStore() = default;
  virtual bool supportsSecretCreation() const = 0;
  /// Never replaces an item. The receipt is kept with it. Throws SecretCreationError.
  virtual SecretCreationReceipt createSecret(const std::string& value, const VaultItem& item,
                                             const std::string& storeID, const std::string& operationID) = 0;
  /// The receipt of that item when that operation created it, also after a restart.
  virtual std::optional<SecretCreationReceipt> creationEvidence(const std::string& name, const std::string& storeID,
                                                                const std::string& operationID) = 0;
};

}  // namespace PlimCore
