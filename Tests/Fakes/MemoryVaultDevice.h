#pragma once

#include <optional>
#include <string>

#include "PlimVault/Book/VaultServer.h"

/// A device that holds its vault in memory.
struct MemoryVaultDevice : PlimVault::VaultDevice {
  std::optional<PlimVault::VaultHeld> load() override { return held; }
  void save(const PlimVault::VaultHeld& next) override {
    findRoom();
    held = next;
  }
  void forget() override {
    held.reset();
    state.reset();
  }
  std::optional<PlimVault::VaultState> lastState() override { return state; }
  void keepState(const PlimVault::VaultState& next) override { state = next; }
  PlimVault::VaultMemory memory(const std::string& vault) override { return memories[vault]; }
  void remember(const std::string& vault, const PlimVault::VaultMemory& memory) override {
    findRoom();
    memories[vault] = memory;
  }
  std::vector<PlimVault::VaultHeld> givenUp() override { return left; }
  void keepGivenUp(const std::vector<PlimVault::VaultHeld>& all) override { left = all; }
  std::optional<std::string> unshownCode() override { return code; }
  void keepUnshownCode(const std::optional<std::string>& seed) override { code = seed; }

  void findRoom() const {
    if (isFull) throw std::runtime_error("no space is left");
  }

  bool isFull = false;
  std::optional<PlimVault::VaultHeld> held;
  std::optional<PlimVault::VaultState> state;
  std::map<std::string, PlimVault::VaultMemory> memories;
  std::vector<PlimVault::VaultHeld> left;
  std::optional<std::string> code;
};
