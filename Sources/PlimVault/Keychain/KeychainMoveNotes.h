#pragma once

#include "PlimCore/Vault/MoveNotes.h"
#include "PlimVault/Keychain/KeychainText.h"

namespace PlimVault {

/// What moves of the vault left behind, in the user's keychain. Throws KeychainError. Notes that cannot be read count
/// as none: then both values of a name are kept.
class KeychainMoveNotes : public PlimCore::MoveNotes {
 public:
  explicit KeychainMoveNotes(std::shared_ptr<const System::Keychain> keychain);

  std::string digest(const PlimCore::StoredItem& item) const override;
  std::map<std::string, Left> load() override;
  void save(const std::map<std::string, Left>& places) override;

 private:
  const KeychainText text_;
};

}  // namespace PlimVault
