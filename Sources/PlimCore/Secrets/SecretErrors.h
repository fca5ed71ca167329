#pragma once

#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Shared/Errors.h"

namespace PlimCore {

/// An error about one reference.
struct SecretError : AgentError {
  SecretError(SecretRef ref, const std::string& text) : AgentError(text), ref(std::move(ref)) {}
  SecretRef ref;
};

/// The reference stands for nothing.
struct SecretUnknown : SecretError {
  explicit SecretUnknown(const SecretRef& ref);
};

/// The value is not for this agent, or not for this place.
struct SecretRefused : SecretError {
  using SecretError::SecretError;
};

struct VaultLocked : SecretError {
  explicit VaultLocked(const SecretRef& ref);
};

/// The person cannot be asked to show it.
struct NotRevealable : SecretError {
  explicit NotRevealable(const SecretRef& ref);
};

}  // namespace PlimCore
