#pragma once

#include "plim-host/Loop/Event.h"

/// What the host does with news of the vault.
namespace plim_host {

/// It opened or locked.
Event vaultLockChanged(bool open);
/// A value was put in somewhere, or held back.
Event vaultUsed();

}  // namespace plim_host
