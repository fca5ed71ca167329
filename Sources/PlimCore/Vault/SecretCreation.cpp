#include "PlimCore/Vault/SecretCreation.h"

namespace PlimCore {
namespace {

std::string sentence(SecretCreationError::Kind kind) {
  using enum SecretCreationError::Kind;
  switch (kind) {
    case unsupported:
      return "this store does not create secrets";
    case invalidItem:
      return "this item cannot be created";
    case invalidValue:
      return "the store does not take this value";
    case invalidIdentity:
      return "the store's id cannot be used";
    case nameTaken:
      return "an item of that name exists already";
  }
  return {};
}

}  // namespace

BASE_FIELDS(SecretCreationReceipt) {
  field("storeID", it.storeID);
  field("operationID", it.operationID);
  field("name", it.name);
  field("revision", it.revision);
}

SecretCreationError::SecretCreationError(Kind kind) : std::runtime_error(sentence(kind)), kind(kind) {}

}  // namespace PlimCore
