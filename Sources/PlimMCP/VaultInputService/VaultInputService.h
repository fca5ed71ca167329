#pragma once

#include "PlimMCP/Server/ToolRunner.h"
#include "PlimMCP/VaultInputService/LiveVaultInputEffects.h"
#include "PlimMCP/VaultInputService/VaultInputOperations.h"

namespace PlimMCP {

struct Call;
class CoreRunner;

/// Has the person type secrets that agents ask for, into a vault of their own. Any thread may call.
class VaultInputService {
 public:
  struct Services {
    PlimCore::SwitchStore& vault;
    const KeyBook& keys;
    PhoneConfirmer& confirmer;
    const PlimCore::SecretFilter& filter;
    const PlimCore::ToolPolicy& policy;
    const Base::Clock& clock;
  };

  /// Throws VaultInputError and DurableJournalError when the vault in use is not the journal's.
  VaultInputService(const Services& services, VaultInputJournal journal);

  /// Carries out the call of the tool `vault_input`. A failure is a result too.
  ToolResult call(const JSON& arguments, const Caller& caller, PlimCore::AgentDoor door);
  void endLapsed() { operations_.endLapsed(); }

 private:
  JSON run(const VaultInputRequest& request, const std::string& owner);

  const KeyBook& keys_;
  const VaultInputJournal journal_;
  const VaultInputRequest::Context context_;
  const VaultInputCreationAdapter storage_;
  VaultInputCards cards_;
  LiveVaultInputEffects effects_;
  VaultInputOperations operations_;
};

/// The tool.
ToolResult vaultInput(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
