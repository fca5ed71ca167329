#pragma once

#include <optional>
#include <string>

#include "PlimVault/Book/VaultServer.h"

/// A device that holds its vault in memory.
struct MemoryVaultDevice : PlimVault::VaultDevice {
  std::optional<PlimVault::VaultHeld> load() override { return held; }
  void save(const PlimVault::VaultHeld& next) override { held = next; }
  void forget() override { held.reset(); }
  std::optional<std::string> unshownCode() override { return code; }
  void keepUnshownCode(const std::optional<std::string>& seed) override { code = seed; }

  std::optional<PlimVault::VaultHeld> held;
  std::optional<std::string> code;
};
