#pragma once

#include <string>
#include <variant>

#include "PlimMCP/Journal/DurableEventJournal.h"
#include "PlimMCP/VaultInput/VaultInputRequest.h"

namespace PlimMCP {

/// What a vault tells of a secret that it has created.
struct VaultInputCommit {
  std::string operationID, storeID, name, revision;
  bool operator==(const VaultInputCommit&) const = default;
};

/// What happened to a request. Never holds what the person typed.
struct VaultInputEvent {
  struct Accepted {
    VaultInputRequest input;
    std::string operationID;
    VaultInputScope scope;
  };
  struct Approved {};
  struct Declined {};
  struct Expired {};
  struct Fenced {};     ///< the agent took it back
  struct Attempted {};  ///< the value goes to the vault now
  struct Confirmed {
    VaultInputCommit commit;
  };
  struct Rejected {
    VaultInputError::Code code;
  };
  struct Fact {
    std::variant<Accepted, Approved, Declined, Expired, Fenced, Attempted, Confirmed, Rejected> value;
  };

  std::string owner;  ///< the agent key at its door
  std::string requestID;
  double at = 0;  ///< in seconds of the host's clock, which begins anew with the machine
  Fact fact;
};
BASE_JSON(VaultInputEvent);

/// All that ever happened to requests for secrets of one vault (docs/vault-input.md).
class VaultInputJournal : public DurableEventJournal<VaultInputRequest::Context, VaultInputEvent> {
 public:
  using Identity = VaultInputRequest::Context;
  using DurableEventJournal::DurableEventJournal;

  /// Begins the journal of that vault, whose id is a UUID. Throws VaultInputError or DurableJournalError; files that
  /// are there stay as they are.
  Identity initialize(const std::string& storeID) const;
  Identity identity() const;
};

}  // namespace PlimMCP
