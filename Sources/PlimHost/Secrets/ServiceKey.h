#pragma once

#include <stdexcept>
#include <string>

#include "PlimCore/Shared/BearerKey.h"

namespace plim_host {

class FileFilter;

/// A kept value is no key that a header can carry. Its words hold nothing of the value.
struct BadServiceKey : std::runtime_error {
  explicit BadServiceKey(PlimCore::BearerKey::Refusal refusal);
  PlimCore::BearerKey::Refusal refusal;
};

/// The key for an outside service that the vault keeps under that name. It is read anew each time, so that a changed
/// one counts from the next use on. Throws BadServiceKey, and SecretUnknown or VaultLocked when it is not to be had.
PlimCore::BearerKey serviceKey(const FileFilter& filter, const std::string& name);

}  // namespace plim_host
